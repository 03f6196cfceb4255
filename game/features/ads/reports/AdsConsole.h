#pragma once

// Commands for who looks at advertisements.

#include "game/features/ads/network/AdNetwork.h"

namespace features::ads {

COMMAND("ShowConfiguration", "Shows current configuration being used") std::string ShowConfiguration(
    AdConfigurationProvider& rules);
COMMAND("InitializeAdMediations", "Initializes all registered mediation SDKs that are not initialized yet.") void
InitializeAdMediations(AdNetwork& network);
COMMAND("LaunchMediationDebugger", "Opens the network's mediation debugger.") void LaunchMediationDebugger();
COMMAND("ValidateAdVerification", "Opens the ad-verification service's own check.") void ValidateAdVerification();
COMMAND("LaunchCreativeDebugger", "Opens the network's creative debugger.") void LaunchCreativeDebugger();

COMMAND("RequestInterstitial", "Requests an interstitial to be able to show.") void RequestInterstitial(
    AdNetwork& network);
COMMAND("IsInterstitialReady", "Log if interstitial is ready to be shown.") std::string IsInterstitialReady(
    AdNetwork& network);
COMMAND("ShowInterstitial", "Shows an available interstitial.") std::string ShowInterstitial(AdNetwork& network);
COMMAND("ShowLastShownInterstitialInfo", "Shows info about the last interstitial that was shown.") std::string
ShowLastShownInterstitialInfo(AdNetwork& network);
COMMAND("RequestRewardedVideo", "Requests a video to be able to show.") void RequestRewardedVideo(AdNetwork& network);
COMMAND("IsRewardedVideoReady", "Log if rewarded video is ready to be shown.") std::string IsRewardedVideoReady(
    AdNetwork& network);
COMMAND("ShowRewardedVideo", "Shows an available rewarded video.") std::string ShowRewardedVideo(AdNetwork& network);
COMMAND("ShowRewardedVideoWithPlacement", "Shows an available rewarded video, as that place would.") std::string
ShowRewardedVideoWithPlacement(AdNetwork& network, SCHEMAENUM("AdGroupContext") const std::string& placementName);
COMMAND("ShowLastShownRewardedVideoInfo", "Shows info about the last rewarded video that was shown.") std::string
ShowLastShownRewardedVideoInfo(AdNetwork& network);

COMMAND("ToggleHasConsentedBefore", "Marks the consent form as shown for this session.") void ToggleHasConsentedBefore(
    platform::UserMessagingPlatform& platform);

}  // namespace features::ads
