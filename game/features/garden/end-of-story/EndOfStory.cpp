#include "game/features/garden/end-of-story/EndOfStory.h"

#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "engine/device/Simulators.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace features::end_of_story {

void EndOfStoryContentView::HandleButtons(bool notificationsIsTurnedOn, bool hasPage) {
    notificationButton->SetActive(!notificationsIsTurnedOn);
    facebookButton->SetActive(notificationsIsTurnedOn && hasPage);
}

void EndOfStoryContentView::ShowNextDay(int day, bool isWritten, const std::string& otherwise) {
    auto* own = teasers->FindChild(std::to_string(day));
    const auto& all = teasers->Children();
    for (auto& one : all) one->SetActive(one.get() == (own ? own : all.back().get()));
    words->SetText(otherwise);
    if (isWritten) updateDescriptionLabel->SetText(L::Format("Day {0}", day));
}

std::string TimeUntil(DateTime nextUpdate) {
    const auto days = static_cast<int>((nextUpdate - DateTime::UtcNow()) / oneDay);
    if (days < 1) return L::Get("Soon");
    return L::Format(days == 1 ? "{0} day" : "{0} days", days);
}

Routine<bool> EndOfStory::ShowIfDue() {
    if (!std::exchange(isDue, false) || !needs.storylines.GetMainStorylineProgression().IsOutOfContent())
        co_return false;
    co_await Show();
    co_return true;
}

// Where a button was that he taps twice there is another one now, which leads out of the game.
static Routine<> PassOverSecondTap() {
    const ui::InputLock lock;
    co_await Wait{0.4f};
}

Routine<> EndOfStory::Show() {
    const int day = NextDay();
    const bool isTooNew = !needs.chapters.CanRead({story::StorylineDatabase::Main, day});  // for this game
    if (isTooNew || (!IsWritten(day) && needs.version.DoesVersionNeedUpdating()))
        co_return co_await needs.version.Offer(needs.views, true);
    auto& view = Create<EndOfStoryContentView>("EndOfContent/EndOfStoryContentView");
    view.ShowNextDay(day, IsWritten(day), story::WordsBetweenDays(needs.storylines.GetMainStorylineProgression()));
    view.nextUpdateLabel->SetText(TimeUntil(NextDate()));
    const auto page = std::ranges::find(social->Platforms, SocialPlatform::Facebook, &SocialConfig::Page::Platform);
    const std::string address = page == social->Platforms.end() ? "" : page->AppURL;
    view.HandleButtons(needs.asking.HasUserAcceptedNotifications() || needs.asking.IsRegisteredForNotifications(),
                       !address.empty());
    needs.promotion.Initialize(*view.crossPromoButton);
    On promoted{view.OnCrossPromoClicked, [this] { needs.promotion.OnCrossPromoClicked(); }};
    Fiber pause;
    On accepted{view.OnAcceptNotificationClicked, [&] {
                    AcceptNotifications();
                    view.HandleButtons(true, !address.empty());
                    pause = Fiber(PassOverSecondTap());
                }};
    if (co_await views::Ask<bool>(needs.views, view, {{view.OnCloseClicked, false}, {view.OnFacebookClicked, true}}))
        engine::OpenAddress(address);
}

int EndOfStory::NextDay() const {
    const auto& story = needs.storylines.GetMainStorylineProgression();
    return story.CurrentChapter() + !story.AllTasks().empty();
}

bool EndOfStory::IsWritten(int day) const {
    const auto database = needs.assets.LoadAsset<story::StorylineDatabase>();
    return database && day <= database->mainStorylineData.ChapterCount();
}

// By the phone's clock, which may be wrong.
DateTime EndOfStory::NextDate() const {
    if (!IsWritten(NextDay())) return needs.version.config->ExpectedUtcDate;
    std::optional<int64_t> first;
    for (auto& release : needs.features.Schedule().upcoming)
        if (release.Type == "vistel-release") first = std::min(first.value_or(INT64_MAX), release.StartUnixTime);
    if (!first) return {};
    return DateTime::UtcNow().AddSeconds(static_cast<double>(*first - needs.features.ServerTime()));
}

// By his own clock: nobody is woken for it.
static DateTime OnceHeIsAwake(DateTime when) {
    constexpr int hour = 3600, morning = 9 * hour, evening = 21 * hour;
    const auto local = static_cast<int64_t>(when.ToUnix()) + engine::Clock::UtcOffsetSeconds();
    const auto time = static_cast<int>((local % oneDay + oneDay) % oneDay);
    return when.AddSeconds(time < morning ? morning - time : time > evening ? oneDay + morning - time : 0);
}

void EndOfStory::AcceptNotifications() {
    needs.asking.UserNotificationAcceptance();
    needs.push.Accept();
    const DateTime next = NextDate();
    if (next > DateTime::UtcNow())
        needs.notifications.ScheduleNotification({.Id = "next_update",
                                                  .UtcWhen = OnceHeIsAwake(next),
                                                  .Title = L::Get("To be continued!"),
                                                  .Body = L::Get("Is there a new day in the garden? Come and see!")});
}

}  // namespace features::end_of_story
