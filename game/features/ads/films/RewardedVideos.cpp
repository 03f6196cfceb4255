#include "game/features/ads/films/RewardedVideos.h"

#include "engine/audio/Audio.h"
#include "engine/base/Clock.h"
#include "game/foundation/Localization.h"
#include "game/views/SharedViews.h"

namespace features::ads {

constexpr auto format = "rewarded", unit = "garden";
constexpr float longestFilm = 180;  // seconds: who has not heard of its end by then goes on without it

RewardedVideoPresenter::RewardedVideoPresenter(Services services)
    : services(services), ads(*engine::Plugin::Find("AdMediation")) {
    told = On(ads.Told, [this](const std::string& what, const Json&) {
        if (what == "started") RequestVideo();
        if (what == "loaded" || what == "loadFailed") isLoading = false;
    });
    boot = On(services.life.BootCompleted, [this] {
        TellConsent();
        ads.Call("start", "", "");
    });
    consentChanged = On(services.platform.Changed, [this] { TellConsent(); });
}

// Without it he sees any advertisement, not one that was chosen for him.
void RewardedVideoPresenter::TellConsent() const {
    const auto allowed = services.platform.GetUserConsent();
    ads.Call("setConsent", allowed.MayUseData() && allowed.MayPersonalizeAds());
}

void RewardedVideoPresenter::RequestVideo() {
    if (!std::exchange(isLoading, true)) ads.Call("load", format, unit);
}

bool RewardedVideoPresenter::IsReady() const { return ads.Call<bool>("isReady", format, unit); }

bool RewardedVideoPresenter::IsAllowed(const std::string& place) const {
    const auto* config = services.rules.GetRewardedVideoPlacementConfig(place);
    return config && config->IsActive && !isPlaying && services.coolDowns.SecondsLeft(place) == 0;
}

Routine<bool> RewardedVideoPresenter::Watch(FilmOffer offer, Earned earned) {
    if (!IsAllowed(offer.Place) || !co_await WaitUntilReady()) {
        co_await views::Tell(services.views, L::Get("Oh no!"),
                             L::Get("There is no video now. Please try again later."));
        co_return false;
    }
    const bool wasWatched = co_await Show(offer, earned);
    RequestVideo();
    if (asking.IsTerminated()) asking.Start(services.form.AskIfDue());
    co_return wasWatched;
}

Routine<bool> RewardedVideoPresenter::WaitUntilReady() {
    constexpr double longestWait = 5;
    if (IsReady()) co_return true;
    views::SpinnerViewController spinner(services.views);
    spinner.ShowView(L::Get("Please wait..."));
    RequestVideo();
    const double start = engine::Clock::RealTime();
    while (isLoading && engine::Clock::RealTime() < start + longestWait) co_await Frame{};
    co_return IsReady();
}

Routine<bool> RewardedVideoPresenter::Show(FilmOffer offer, Earned earned) {
    isPlaying = true;
    OnExit ended([this] { isPlaying = false; });
    const engine::Silence silence;
    bool isEarned = false, isOver = false;
    On heard{ads.Told, [&](const std::string& what, const Json&) {
                 if (what == "earnedReward" && !std::exchange(isEarned, true)) {
                     services.coolDowns.VideoWasCompleted(offer.Place);
                     if (earned) earned(offer.Gifts);
                     Watched.Raise(offer);
                 }
                 isOver |= what == "dismissed" || what == "failedToShow";
             }};
    On left{services.life.ApplicationWillEnterForeground, [&] { isOver = true; }};  // by a link, past the film
    ads.Call("show", format, unit, offer.Place);
    const double start = engine::Clock::RealTime();
    while (!isOver && engine::Clock::RealTime() < start + longestFilm) co_await Frame{};
    co_return isEarned;
}

// ---- In the shop ----

std::string RewardedVideoPurchaseHandler::GetFormattedPrice(const economy::Purchase&) const {
    return L::Get("Watch a video");
}

Routine<CompletedPurchaseResult> RewardedVideoPurchaseHandler::Purchase(std::shared_ptr<economy::Purchase> purchase,
                                                                        std::string analyticsTag) {
    FilmOffer offer{PlaceOf(*purchase), {}};
    for (auto& reward : purchase->Rewards) offer.Gifts.push_back({reward.ItemId, reward.Amount});
    const bool wasWatched = co_await films.Watch(
        std::move(offer), [&](auto&) { items.GiveItems(purchase->Rewards, {.AnalyticsTag = analyticsTag}); });
    co_return CompletedPurchaseResult{.Success = wasWatched, .AreRewardsGiven = true};
}

}  // namespace features::ads
