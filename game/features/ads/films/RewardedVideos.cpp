#include "game/features/ads/films/RewardedVideos.h"

#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/views/SharedViews.h"

namespace features::ads {

bool RewardedVideoPresenter::IsEnabled(const std::string& place) const {
    const auto* config = rules.GetRewardedVideoPlacementConfig(place);
    return config && config->IsActive;
}

bool RewardedVideoPresenter::IsAllowed(const std::string& place) const {
    return IsEnabled(place) && !network.IsShowing() && coolDowns.SecondsLeft(place) == 0 &&
           network.IsAllowed(AdFormat::RewardedVideo, place);
}

std::string RewardedVideoPresenter::WhyNot(const std::string& place) const {
    if (!IsEnabled(place)) return "not enabled for this player";
    if (network.IsShowing()) return "another one is on screen";
    if (const int seconds = coolDowns.SecondsLeft(place)) return fmt::format("the next one comes in {} s", seconds);
    if (!network.IsAllowed(AdFormat::RewardedVideo, place)) return "another feature wants none";
    return network.IsReady(AdFormat::RewardedVideo) ? "" : "the network has none now";
}

Routine<bool> RewardedVideoPresenter::Watch(FilmOffer offer, Earned earned) {
    Chosen.Raise(offer);
    const bool isAllowed = IsAllowed(offer.Place);
    if (!isAllowed || !co_await WaitUntilReady()) {
        Log::Warning("Ads", "Failed showing rewarded video, {} ({})",
                     isAllowed ? "no provider had a rewarded video available." : WhyNot(offer.Place), offer.Place);
        co_await views::Tell(views, L::Get("Oh no!"), L::Get("There is no video right now. Please try again later."));
        co_return false;
    }
    co_return co_await network.Show(AdFormat::RewardedVideo, offer.Place, [&] {
        coolDowns.VideoWasCompleted(offer.Place);
        if (earned) earned(offer.Gifts);
        Watched.Raise(offer);
    });
}

Routine<bool> RewardedVideoPresenter::WaitUntilReady() {
    constexpr double longestWait = 5;
    const auto isReady = [this] { return network.IsReady(AdFormat::RewardedVideo); };
    if (isReady()) co_return true;
    views::SpinnerViewController spinner(views);
    spinner.ShowView(L::Get("Please wait..."));
    network.Request(AdFormat::RewardedVideo);
    const double start = engine::Clock::RealTime();
    while (!isReady() && network.IsLoading(AdFormat::RewardedVideo) && engine::Clock::RealTime() < start + longestWait)
        co_await Frame{};
    if (isReady()) co_return true;
    Log::Info("Ads", "No rewarded video were available for provider {}.", mediationName);
    co_return false;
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
