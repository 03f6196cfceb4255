#include "game/features/ads/films/RewardedVideos.h"

#include "game/foundation/Localization.h"
#include "game/views/SharedViews.h"

namespace features::films {

constexpr auto format = "rewarded", unit = "garden";
constexpr int firstLevel = 11;  // nobody is offered a film before he knows the game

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

bool RewardedVideoPresenter::MayOffer(const std::string&) const {
    return services.levels.GetFarthestUnlockedHumanNumber() >= firstLevel && IsReady();
}

Routine<bool> RewardedVideoPresenter::Watch(FilmOffer offer, Earned earned) {
    if (!co_await WaitUntilReady()) {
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
    if (IsReady()) co_return true;
    views::SpinnerViewController spinner(services.views);
    spinner.ShowView(L::Get("Please wait..."));
    RequestVideo();
    while (isLoading) co_await Frame{};
    co_return IsReady();
}

Routine<bool> RewardedVideoPresenter::Show(FilmOffer offer, Earned earned) {
    bool isEarned = false, isOver = false;
    On heard{ads.Told, [&](const std::string& what, const Json&) {
                 if (what == "earnedReward" && !std::exchange(isEarned, true)) {
                     if (earned) earned(offer.Gifts);
                     Watched.Raise(offer);
                 }
                 isOver |= what == "dismissed" || what == "failedToShow";
             }};
    ads.Call("show", format, unit, offer.Place);
    while (!isOver) co_await Frame{};
    co_return isEarned;
}

// ---- In the shop ----

std::string RewardedVideoPurchaseHandler::GetFormattedPrice(const economy::Purchase&) const {
    return L::Get("Watch a video");
}

Routine<CompletedPurchaseResult> RewardedVideoPurchaseHandler::Purchase(std::shared_ptr<economy::Purchase> purchase,
                                                                        std::string analyticsTag) {
    FilmOffer offer{dynamic_cast<const RewardedVideoPurchase&>(*purchase).RewardedVideoContext, {}};
    for (auto& reward : purchase->Rewards) offer.Gifts.push_back({reward.ItemId, reward.Amount});
    const bool wasWatched = co_await films.Watch(
        std::move(offer), [&](auto&) { items.GiveItems(purchase->Rewards, {.AnalyticsTag = analyticsTag}); });
    co_return CompletedPurchaseResult{.Success = wasWatched, .AreRewardsGiven = true};
}

}  // namespace features::films
