#include "game/features/ads/rewarded-videos/RewardedVideos.h"

#include "game/foundation/Localization.h"
#include "game/views/SharedViews.h"

namespace features::rewarded_videos {

constexpr auto format = "rewarded", unit = "garden";

RewardedVideos::RewardedVideos(composition::ApplicationLifeCycleEvents& life, views::IViewPresentation& views,
                               Shop& shop, platform::UserMessagingPlatform& platform,
                               consent::PersonalizedAdsForm& form)
    : views(views), platform(platform), form(form), ads(*engine::Plugin::Find("AdMediation")) {
    shop.RegisterPurchaseHandler<RewardedVideoPurchase>(*this);
    told = On(ads.Told, [this](const std::string& what, const Json&) {
        if (what == "started") RequestVideo();
        if (what == "loaded" || what == "loadFailed") isLoading = false;
    });
    boot = On(life.BootCompleted, [this] {
        TellConsent();
        ads.Call("start", "", "");
    });
    consentChanged = On(platform.Changed, [this] { TellConsent(); });
}

// Without it he sees any advertisement, not one that was chosen for him.
void RewardedVideos::TellConsent() const {
    const auto allowed = platform.GetUserConsent();
    ads.Call("setConsent", allowed.MayUseData() && allowed.MayPersonalizeAds());
}

std::string RewardedVideos::GetFormattedPrice(const economy::Purchase&) const { return L::Get("Watch a video"); }

bool RewardedVideos::IsReady() { return ads.Call<bool>("isReady", format, unit); }

void RewardedVideos::RequestVideo() {
    if (!std::exchange(isLoading, true)) ads.Call("load", format, unit);
}

Routine<CompletedPurchaseResult> RewardedVideos::Purchase(std::shared_ptr<economy::Purchase> purchase, std::string) {
    const std::string context = dynamic_cast<const RewardedVideoPurchase&>(*purchase).RewardedVideoContext;
    CompletedPurchaseResult result;
    if (co_await WaitUntilReady()) {
        result.Success = co_await Show(context);
        RequestVideo();
        if (asking.IsTerminated()) asking.Start(form.AskIfDue());
    } else {
        co_await views::Tell(views, L::Get("Oh no!"), L::Get("There is no video now. Please try again later."));
    }
    co_return result;
}

Routine<bool> RewardedVideos::WaitUntilReady() {
    if (IsReady()) co_return true;
    views::SpinnerViewController spinner(views);
    spinner.ShowView(L::Get("Please wait..."));
    RequestVideo();
    while (isLoading) co_await Frame{};
    co_return IsReady();
}

Routine<bool> RewardedVideos::Show(std::string context) {
    bool isEarned = false, isOver = false;
    On watched{ads.Told, [&](const std::string& what, const Json&) {
                   isEarned |= what == "earnedReward";
                   isOver |= what == "dismissed" || what == "failedToShow";
               }};
    ads.Call("show", format, unit, context);
    while (!isOver) co_await Frame{};
    co_return isEarned;
}

}  // namespace features::rewarded_videos
