#pragma once

// What the game tells analytics, as it happens: `events.watch` in the console. A press on an event shows its parameters.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/ui/Button.h"
#include "game/ui/ListPanels.h"
#include "game/views/ViewManager.h"

namespace analytics {
class EventReporter;
}

namespace devtools {

class COMPONENT() EventEntryElement : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> text;
};

class COMPONENT() EventView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> eventCount;
    FIELD() Handle<ui::UIListPanel> eventList;
    FIELD() Handle<EventEntryElement> entry;
    FIELD() Handle<engine::Object> closeButton;
    BUTTON(CloseClicked) Event<> CloseButtonClicked;

    void Follow(analytics::IAnalytics& analytics, const analytics::EventReporter& reporter);
    void AddEvent(const engine::Json& record);                       // as it goes to the service
    void HideCloseButton() const { closeButton->SetActive(false); }  // for who shows it for good

protected:
    void Update() override;

private:
    struct Entry {
        int number;
        std::string name;
        engine::Json encoded, defaults;  // its own parameters, and what each event has
        bool isOpen = false;
        std::string Text() const;
    };
    void Fill();
    std::deque<Entry> entries;  // the newest first
    int count = 0;
    bool isChanged = true;
    std::vector<On> clicks;
    On logged, closed;
};

struct EventViewSystem : composition::SystemComposer {
    struct Needs {
        analytics::Analytics& analytics;
        analytics::EventReporter& reporter;
        views::UIViewManager& views;
    } needs;
    composition::Step known{[this] { present = this; }};
    void Show() const;
    static inline const EventViewSystem* present = nullptr;
};

COMMAND("events.watch", "Shows what is told to analytics as it happens") void WatchEvents();

}  // namespace devtools
