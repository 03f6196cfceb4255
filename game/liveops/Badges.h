#pragma once

// The small mark on a feature's button: a number of gifts that wait, or that there is something new.
//
//     NotificationBadge badge{badges, {.redNumber = [this] { return GiftsWaiting(); }, .seenIn = "DailyGiftView"}};
//
// A feature says what it could show. "Notification Badges" in the configuration says which of it is shown, the first
// before the others. What the player has seen in the feature's own view is not shown again until it changes.
//
// It is asked anew whenever the button's view comes on top, so the player sees the change, and that of a MapButton every
// second: a gift may come while he looks at the map. Whoever comes back to the map finds it as he left it, and then it changes.

#include "engine/scene/Component.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace foundation {
class FullScreenManager;
}
namespace views {
class UIViewManager;
}

namespace liveops {

ENUMVALUES("NotificationBadgeTypePriority") std::vector<std::string> BadgeTypes();

struct NotificationBadgeTypePriority {
    KEY("bt") TITLE("Type") SCHEMAENUM("NotificationBadgeTypePriority") std::string BadgeType;
};
struct CONFIG("Notification Badges") NotificationBadgesConfig {
    KEY("e") TITLE("1. Show notification badges") MARK("Proposed", true) bool Enabled = false;
    KEY("pob") TITLE("2. Priority") std::vector<NotificationBadgeTypePriority> PriorityOfBadges;
};

struct BadgeLook {
    bool isGreen = false;
    int number = 0;  // 0: an exclamation mark
    friend bool operator==(const BadgeLook&, const BadgeLook&) = default;
};

class COMPONENT() REQUIRES(ui::UISprite) NotificationBadgeVisuals : public Component {
public:
    FIELD() Handle<ui::UILabel> label;
    FIELD() float changeNumberDuration = 0.15f;  // in which it gets small before a larger number, in seconds
    FIELD() float appearDuration = 0.35f;        // and in which it comes up
    FIELD() float appearSwing = 0.35f;           // so far beyond its size, and back
    void Show(std::optional<BadgeLook> look, bool animated);

protected:
    void Disabled() override;

private:
    Routine<> Pop(bool counts);
    void Draw();
    std::optional<BadgeLook> shown;
    Fiber fiber{FiberBucket::Update};
};

class NotificationBadges {
public:
    struct Sources {
        std::function<int()> redNumber, greenNumber;  // shown if above 0
        std::function<bool()> redSign, greenSign;
        std::string seenIn;  // part of a view's name
    };
    NotificationBadges(ConfigurationService& configuration, views::UIViewManager& views, FullScreenManager& screens);

private:
    friend class NotificationBadge;
    std::vector<BadgeLook> Choose(const Sources& sources) const;
    bool IsScreenCovered() const;
    const ConfigGetter<NotificationBadgesConfig> config;
    views::UIViewManager& views;
    FullScreenManager& screens;
    bool isCovered = false;
    Event<> ScreenUncovered;
    On covers, uncovered;
};

class NotificationBadge {
public:
    NotificationBadge(NotificationBadges& badges, NotificationBadges::Sources sources);
    void ShowOn(const Object& button);  // a new instance of it
    void Refresh();                     // if he can see it
    void Remind();                      // of what the player has seen already

private:
    void Update();
    NotificationBadges& badges;
    const NotificationBadges::Sources sources;
    std::vector<BadgeLook> seen;      // in the feature's view
    std::optional<BadgeLook> latest;  // on its button
    Handle<NotificationBadgeVisuals> visuals;
    On pushed, popped, uncovered, opened;
};

}  // namespace liveops
