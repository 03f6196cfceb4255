#include "game/features/notifications/AskForNotifications.h"

namespace features::notifications {

bool AskForNotificationSystem::ShouldShow(int level) const {
    const int first = config->LevelRequired, step = config->RepeatStep;
    if (needs.answer.HasUserAcceptedNotifications() || needs.answer.IsRegisteredForNotifications()) return false;
    if (level < first || step < 1 || level == stored.Load().LastLevel) return false;
    stored.Save({level});
    return (level - first) % step == 0;
}

Routine<> AskForNotificationSystem::Run(views::IViewPresentation* views) const {
    if (!ShouldShow(needs.levels.GetFarthestUnlockedHumanNumber())) co_return;
    auto& view = Create<AskForNotificationView>("AskForNotification/AskForNotificationView");
    if (!co_await views::Ask<bool>(*views, view, views::Closes::InHandler,
                                   {{view.Accepted, true}, {view.Dismissed, false}}))
        co_return;
    needs.answer.UserNotificationAcceptance();
    needs.push.RequestAuthorization();
}

void NotificationsToggle::Set(bool on) {
    needs.push.Enable(on);
    if (on) {
        needs.local.EnableNotifications();
        if (!needs.phone.IsRegisteredForNotifications()) asking.Start(AskPhone());
    } else {
        needs.local.DisableNotifications();
    }
}

Routine<> NotificationsToggle::AskPhone() {
    constexpr float answerTime = 0.5f;  // it answers at once if it has been told never to ask again
    needs.phone.UserNotificationAcceptance();
    needs.push.RequestAuthorization();
    co_await FiberHelper::Wait(answerTime);
    line.Refresh();
    if (needs.phone.IsRegisteredForNotifications()) co_return;
    auto& view = Create<EnableSystemNotificationsView>("EnableSystemNotificationsView");
    if (!co_await views::Ask<bool>(needs.views, view, views::Closes::InHandler,
                                   {{view.EnableNotificationsTriggered, true}, {view.CloseViewTriggered, false}}))
        co_return;
    co_await FiberHelper::Wait(0.2f);
    needs.push.OpenSettings();
}

}  // namespace features::notifications
