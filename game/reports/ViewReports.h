#pragma once

// Which views the player sees, for how long, and by which button he leaves them.

#include "engine/scene/Application.h"
#include "game/analytics/Events.h"
#include "game/composition/Container.h"
#include "game/views/ViewManager.h"

namespace reports {

// This event is sent whenever a UIView is shown. Note; view analytics events may be toggled off for individual views.
struct EVENT("viewShown", "BrindleUI") ViewShownEvent {
    REQUIRED std::string ViewName;  // The name of the view that was shown.
    DESCRIPTION("A comma separated string of all parameters passed to the 'ViewLoad' method.")
    std::optional<std::string> ViewParams;
};
// This event is sent whenever a UIView is closed. Note; view analytics events may be toggled off for individual views.
struct EVENT("viewClosed", "BrindleUI") ViewClosedEvent {
    REQUIRED std::string ViewName;    // The name of the view that was closed.
    REQUIRED std::string ViewButton;  // The name of the button that triggered the close action.
    DESCRIPTION("A comma separated string of all parameters passed to the 'ViewLoad' method.")
    std::optional<std::string> ViewParams;
    DESCRIPTION("How many seconds passed from the view being shown to it being closed.")
    std::optional<int> SecondsOpen;  // without those that the player was elsewhere
};

struct ViewReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        views::UIViewManager& views;
    } needs;
    struct Shown {
        Handle<const views::UIView> view;
        double since;
    };
    std::vector<Shown> shown;
    std::optional<double> left;  // when he went, if he is away
    double away = 0;             // for how long in all, before that
    On appears{needs.views.ViewWillAppear, [this](views::UIView& view) { Appear(view); }};
    On disappears{needs.views.ViewWillDisappear, [this](views::UIView& view) { Disappear(view); }};
    On focus{engine::Application::FocusChanged, [this](bool isBack) { ChangeFocus(isBack); }};

    void Appear(const views::UIView& view);
    void Disappear(const views::UIView& view);
    void ChangeFocus(bool isBack);
    double SecondsHere() const;  // that the player has been here, since the game began
};

}  // namespace reports
