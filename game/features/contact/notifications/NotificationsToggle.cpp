#include "game/features/contact/notifications/NotificationsToggle.h"

#include "engine/scene/Template.h"

namespace features::notifications {

bool NotificationsToggle::Read() const {
    const bool isOn = IsOn();
    if (isOn) needs.push.RequestAuthorization();  // nobody is asked: his phone may have another token by now
    return isOn;
}

void NotificationsToggle::Set(bool on) {
    on ? needs.local.EnableNotifications() : needs.local.DisableNotifications();
    needs.push.Enable(on);
    NotificationsEnabledChanged.Raise();
    if (on && !needs.phone.IsRegisteredForNotifications()) asking.Start(AskPhone());
}

Routine<> NotificationsToggle::AskPhone() {
    constexpr float answerTime = 0.5f;  // it answers at once if it has been told never to ask again
    needs.phone.UserNotificationAcceptance();
    needs.push.RequestAuthorization();
    co_await Wait{answerTime};
    line.Refresh();
    if (needs.phone.IsRegisteredForNotifications()) co_return;
    auto& view = Create<EnableSystemNotificationsView>("EnableSystemNotificationsView");
    if (!co_await views::Ask<bool>(needs.views, view,
                                   {{view.EnableNotificationsTriggered, true}, {view.CloseViewTriggered, false}}))
        co_return;
    co_await Wait{0.2f};
    needs.push.OpenSettings();
}

}  // namespace features::notifications
