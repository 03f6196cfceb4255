/*
 * Declares the console commands for advertisements and the small record behind them. AdConsole
 * listens to the network and keeps the latest closed advertisement of each format, which the two
 * info commands read; the others pass their request on to the network.
 */
#pragma once

// Advertisements from the console. `plugin.calls AdMediation` shows what the network is asked.

#include "game/features/ads/network/AdNetwork.h"

namespace features::ads {

struct AdConsole : composition::SystemComposer {
    struct Needs {
        AdNetwork& network;
    } needs;
    // One entry for each format, in memory only, so it is empty after a start.
    std::map<AdFormat, AdInfo> last;  // that was closed
    On happened{needs.network.Happened, [this](AdEvent what, const AdInfo& ad) {
                    // One that failed to open or was given up leaves the older entry in place,
                    // since neither raises Closed by itself.
                    if (what == AdEvent::Closed) last.insert_or_assign(ad.Format, ad);
                }};
};

COMMAND("RequestInterstitial", "Requests an interstitial to be able to show.") void RequestInterstitial(AdConsole& ads);
COMMAND("IsInterstitialReady", "Log if interstitial is ready to be shown.") std::string IsInterstitialReady(
    AdConsole& ads);
COMMAND("ShowInterstitial", "Shows an available interstitial.") void ShowInterstitial(AdConsole& ads);
COMMAND("ShowLastShownInterstitialInfo", "Shows info about the last interstitial that was shown.") std::string
ShowLastShownInterstitialInfo(AdConsole& ads);
COMMAND("RequestRewardedVideo", "Requests a video to be able to show.") void RequestRewardedVideo(AdConsole& ads);
COMMAND("IsRewardedVideoReady", "Log if rewarded video is ready to be shown.") std::string IsRewardedVideoReady(
    AdConsole& ads);
COMMAND("ShowRewardedVideo", "Shows an available rewarded video.") void ShowRewardedVideo(
    AdConsole& ads, const std::string& placementName = {});
COMMAND("ShowLastShownRewardedVideoInfo", "Shows info about the last rewarded video that was shown.") std::string
ShowLastShownRewardedVideoInfo(AdConsole& ads);

}  // namespace features::ads
