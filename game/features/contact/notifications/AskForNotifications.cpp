#include "game/features/contact/notifications/AskForNotifications.h"

#include "engine/scene/Template.h"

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
    if (!co_await views::Ask<bool>(*views, view, {{view.Accepted, true}, {view.Dismissed, false}})) co_return;
    needs.answer.UserNotificationAcceptance();
    needs.push.Accept();
}

}  // namespace features::notifications
