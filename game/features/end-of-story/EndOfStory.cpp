#include "game/features/end-of-story/EndOfStory.h"

#include "engine/device/Simulators.h"
#include "game/foundation/Localization.h"

namespace features::end_of_story {

void EndOfStoryContentView::HandleButtons(bool notificationsIsTurnedOn) {
    notificationButton->SetActive(!notificationsIsTurnedOn);
    facebookButton->SetActive(notificationsIsTurnedOn);
}

std::string TimeUntil(DateTime nextUpdate) {
    const auto days = static_cast<int>((nextUpdate - DateTime::UtcNow()) / 86400);
    if (days < 1) return L::Get("Soon");
    return L::Format(days == 1 ? "{0} day" : "{0} days", days);
}

Routine<bool> EndOfStory::ShowIfDue() {
    if (!std::exchange(isDue, false) || !needs.storylines.GetMainStorylineProgression().IsOutOfContent())
        co_return false;
    co_await Show();
    co_return true;
}

Routine<> EndOfStory::Show() {
    if (needs.version.DoesVersionNeedUpdating()) co_return co_await needs.version.Offer(needs.views);
    auto& view = Create<EndOfStoryContentView>("EndOfContent/EndOfStoryContentView");
    view.nextUpdateLabel->SetText(TimeUntil(needs.version.config->ExpectedUtcDate));
    view.HandleButtons(needs.asking.HasUserAcceptedNotifications() || needs.asking.IsRegisteredForNotifications());
    On accepted{view.OnAcceptNotificationClicked, [&] {
                    AcceptNotifications();
                    view.HandleButtons(true);
                }};
    if (!co_await views::Ask<bool>(needs.views, view, views::Closes::InHandler,
                                   {{view.OnCloseClicked, false}, {view.OnFacebookClicked, true}}))
        co_return;
    const auto& pages = social->Platforms;
    const auto page = std::ranges::find(pages, SocialPlatform::Facebook, &SocialConfig::Page::Platform);
    if (page != pages.end()) engine::OpenAddress(page->AppURL);
}

void EndOfStory::AcceptNotifications() {
    needs.asking.UserNotificationAcceptance();
    const DateTime next = needs.version.config->ExpectedUtcDate;
    if (next > DateTime::UtcNow())
        needs.notifications.ScheduleNotification({.Id = "next_update",
                                                  .UtcWhen = next,
                                                  .Title = L::Get("To be continued!"),
                                                  .Body = L::Get("Is there a new day in the garden? Come and see!")});
}

}  // namespace features::end_of_story
