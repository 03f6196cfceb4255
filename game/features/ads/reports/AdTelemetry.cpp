#include "game/features/ads/reports/AdTelemetry.h"

namespace features::ads {

static void Report(const AdInfo& ad, const std::string& what, const char* kind) {
    const Json about =
        Json::Object{{"message", ad.ErrorMessage},
                     {"errorCode", std::to_string(ad.ErrorCode)},
                     {"networkErrorCode", ad.NetworkErrorCode ? Json(std::to_string(*ad.NetworkErrorCode)) : Json()},
                     {"networkMessage", ad.NetworkErrorMessage},
                     {"network", ad.NetworkName},
                     {"adUnit", ad.AdUnitIdentifier},
                     {"uniqueIdentifier", ad.CreativeId}};
    engine::Plugin::Find("CrashTelemetry")->Call("message", what, kind, about);
}

void AdTelemetry::TellStart(bool hasStarted) {
    const char* how = hasStarted ? "SDK Initialized" : "SDK failed to initialize";
    engine::Plugin::Find("CrashTelemetry")->Call("breadcrumb", fmt::format("{} {}", mediationName, how));
}

static void TellBanner(AdEvent event, const AdInfo& ad) {
    const std::string what = event == AdEvent::Opened    ? "Banner shown at " + ad.Placement
                             : event == AdEvent::Closed  ? "Banner hidden at " + ad.Placement
                             : event == AdEvent::Clicked ? fmt::format("banner clicked ({})", ad.NetworkName)
                                                         : "";
    if (!what.empty()) engine::Plugin::Find("CrashTelemetry")->Call("breadcrumb", mediationName + (" " + what));
}

void AdTelemetry::Tell(AdEvent event, const AdInfo& ad) {
    if (ad.Format == AdFormat::Banner) return TellBanner(event, ad);
    auto& telemetry = *engine::Plugin::Find("CrashTelemetry");
    const bool isFilm = ad.Format == AdFormat::RewardedVideo;
    const std::string kind = fmt::format("{} {}", mediationName, isFilm ? "rewarded video" : "interstitial");
    const std::string view = isFilm ? fmt::format("{} RewardedVideo ({})", mediationName, ad.Placement)
                                    : fmt::format("{} Interstitial", mediationName);
    const auto trace = [&](const char* what) {
        telemetry.Call("breadcrumb", fmt::format("{} {} ({})", kind, what, ad.NetworkName));
    };
    const auto leave = [&](bool hasFailed) {
        if (hasFailed)
            telemetry.Call("message", isFilm ? "Failed to show RewardedVideo" : "Failed to show Interstitial",
                           "Warning", Json(Json::Object{{"providerName", mediationName}, {"context", ad.Placement}}));
        telemetry.Call("endView", view);
        telemetry.Call("sessionProperty", "ActiveAd", "");
    };
    switch (event) {
        case AdEvent::Loaded:
            return trace("loaded");
        case AdEvent::Clicked:
            return trace("ad clicked");
        case AdEvent::LoadError:
            return Report(ad, kind + " load error", "Warning");
        case AdEvent::OpenError:
            telemetry.Call("startView", view);  // which ends here
            Report(ad, kind + " failed to show", "Error");
            return leave(true);
        case AdEvent::Opened:
            isUnseen = isFilm;
            trace("opened");
            telemetry.Call("startView", view);
            telemetry.Call("sessionProperty", "ActiveAd",
                           Json(Json::Object{{"context", isFilm ? ad.Placement : "Interstitial"},
                                             {"network", ad.NetworkName},
                                             {"uniqueIdentifier", ad.CreativeId},
                                             {"adUnit", ad.AdUnitIdentifier}})
                               .Write());
            return;
        case AdEvent::Closed:
            trace("closed");
            return leave(std::exchange(isUnseen, false));
        case AdEvent::GivenUp:
            isUnseen = false;  // its end may still come
            return leave(true);
        case AdEvent::Rewarded:
            isUnseen = false;
            return;
        case AdEvent::Requested:
        case AdEvent::ImpressionRevenue:
            return;
    }
}

}  // namespace features::ads
