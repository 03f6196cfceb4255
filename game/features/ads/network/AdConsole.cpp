/*
 * Console commands that request, check and show advertisements directly on the network, without
 * the presenter that paces interstitials in the game. What they tell about the last one comes from
 * the record that AdConsole keeps of closed advertisements.
 */
#include "game/features/ads/network/AdConsole.h"

namespace features::ads {

static std::string Describe(const AdConsole& ads, AdFormat format, const char* none) {
    const auto last = ads.last.find(format);
    return last == ads.last.end()
               ? none
               : fmt::format("Network: {}\nAuctionId: {}", last->second.NetworkName, last->second.CreativeId);
}
static void Show(AdConsole& ads, AdFormat format, const std::string& place) {
    // Thrown before a fiber is started, so the command itself fails.
    if (!ads.needs.network.IsReady(format)) throw std::runtime_error("None is ready to be shown.");
    // The command returns while the advertisement is still on. The place is therefore a parameter
    // by value, kept in the coroutine's own frame; a reference to the caller's string could dangle
    // after the first wait.
    FiberCtrl::Pool.Run(
        [](this auto, AdNetwork& network, AdFormat format, std::string place) -> Routine<> {
            co_await network.Show(format, place);
        }(ads.needs.network, format, place),
        false);
}
static std::string IsReady(const AdConsole& ads, const char* what, AdFormat format) {
    return fmt::format("{} Ready? {}", what, ads.needs.network.IsReady(format) ? "True" : "False");
}

void RequestInterstitial(AdConsole& ads) { ads.needs.network.Request(AdFormat::Interstitial); }
std::string IsInterstitialReady(AdConsole& ads) { return IsReady(ads, "Interstitial", AdFormat::Interstitial); }
// The place may stay empty, as the network puts its own name in for an interstitial.
void ShowInterstitial(AdConsole& ads) { Show(ads, AdFormat::Interstitial, ""); }
std::string ShowLastShownInterstitialInfo(AdConsole& ads) {
    return Describe(ads, AdFormat::Interstitial, "No interstitial shown this session!");
}
void RequestRewardedVideo(AdConsole& ads) { ads.needs.network.Request(AdFormat::RewardedVideo); }
std::string IsRewardedVideoReady(AdConsole& ads) { return IsReady(ads, "Rewarded Video", AdFormat::RewardedVideo); }
void ShowRewardedVideo(AdConsole& ads, const std::string& placementName) {
    Show(ads, AdFormat::RewardedVideo, placementName);
}
std::string ShowLastShownRewardedVideoInfo(AdConsole& ads) {
    return Describe(ads, AdFormat::RewardedVideo, "No rewarded video shown this session!");
}

}  // namespace features::ads
