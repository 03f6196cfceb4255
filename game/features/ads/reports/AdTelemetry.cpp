#include "game/features/ads/reports/AdTelemetry.h"

namespace features::ads {

static void Report(const AdInfo& ad, const std::string& what, const char* kind) {
    const Json about = Json::Object{{"message", ad.ErrorMessage},
                                    {"errorCode", std::to_string(ad.ErrorCode)},
                                    {"network", ad.NetworkName},
                                    {"adUnit", ad.AdUnitIdentifier},
                                    {"uniqueIdentifier", ad.CreativeId}};
    engine::Plugin::Find("CrashTelemetry")->Call("message", what, kind, about);
}

void AdTelemetry::Tell(AdEvent event, const AdInfo& ad) {
    auto& telemetry = *engine::Plugin::Find("CrashTelemetry");
    const bool isFilm = ad.Format == AdFormat::RewardedVideo;
    const std::string kind = isFilm ? "AdMediation rewarded video" : "AdMediation interstitial";
    const std::string view =
        isFilm ? fmt::format("AdMediation RewardedVideo ({})", ad.Placement) : "AdMediation Interstitial";
    const auto trace = [&](const char* what) {
        telemetry.Call("breadcrumb", fmt::format("{} {} ({})", kind, what, ad.NetworkName));
    };
    switch (event) {
        case AdEvent::Loaded:
            return trace("loaded");
        case AdEvent::Clicked:
            return trace("ad clicked");
        case AdEvent::LoadError:
            return Report(ad, kind + " load error", "Warning");
        case AdEvent::OpenError:
            return Report(ad, kind + " failed to show", "Error");
        case AdEvent::Opened:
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
            telemetry.Call("endView", view);
            telemetry.Call("sessionProperty", "ActiveAd", "");
            return;
        case AdEvent::Requested:
        case AdEvent::Rewarded:
        case AdEvent::ImpressionRevenue:
            return;
    }
}

}  // namespace features::ads
