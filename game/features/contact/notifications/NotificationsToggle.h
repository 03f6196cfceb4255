#pragma once

// The switch in the settings: messages come only if both the player and his phone allow them.

#include "game/features/contact/notifications/PushNotifications.h"
#include "game/platform/Activity.h"
#include "game/platform/Notifications.h"
#include "game/settings/Settings.h"

namespace features::notifications {

// Says that the phone keeps the game's messages back, and leads to where he can change that.
class COMPONENT() EnableSystemNotificationsView : public views::UIView {
public:
    BUTTON(EnableNotifications) Event<> EnableNotificationsTriggered;
    BUTTON(CloseClicked) Event<> CloseViewTriggered;
};

struct NotificationsToggle : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
        views::IViewPresentation& views;
        platform::LocalNotifications& local;
        platform::AskForNotifications& phone;
        PushNotifications& push;
    } needs;
    Event<> NotificationsEnabledChanged;  // by this switch
    Fiber asking;
    settings::SettingsSwitch line{needs.areas, "Settings/NotificationsToggleButton", [this] { return Read(); },
                                  [this](bool on) { Set(on); }};
    On answered{platform::ActivityManager::onRequestPermissionsResultEvent, [this](bool) { line.Refresh(); }};
    bool wasAllowed = false;
    On asked{needs.push.AuthorizationCompleted, [this](bool isAllowed) {  // by another screen above the settings
                 if (std::exchange(wasAllowed, isAllowed) != isAllowed) line.Refresh();
             }};
    bool IsOn() const { return needs.local.AreNotificationsEnabled() && needs.phone.IsRegisteredForNotifications(); }

private:
    bool Read() const;  // as it is shown
    void Set(bool on);
    Routine<> AskPhone();
};

}  // namespace features::notifications
