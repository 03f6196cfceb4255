/*
 * Turns events of the network into calls to the service for crashes: breadcrumbs for what went
 * well, messages for failures, and a view with the property ActiveAd for as long as something is
 * on screen. Banners go their own way and leave just breadcrumbs. For films isUnseen is carried
 * from Opened to the end, to tell a film that was watched from one that was turned off.
 */
#include "game/features/ads/reports/AdTelemetry.h"

#include "game/reports/TellOfCrashes.h"

namespace features::ads {

using reports::TellOfCrashes;

// The network's own code is optional and becomes a null when missing; the field itself stays.
static Json ErrorOf(const AdInfo& ad) {
    return Json::Object{{"message", ad.ErrorMessage},
                        {"errorCode", std::to_string(ad.ErrorCode)},
                        {"networkErrorCode", ad.NetworkErrorCode ? Json(std::to_string(*ad.NetworkErrorCode)) : Json()},
                        {"networkMessage", ad.NetworkErrorMessage}};
}

// Leaves the field out when there is no context, instead of sending an empty one.
static Json InContext(const std::string& context) {
    return context.empty() ? Json::Object{} : Json::Object{{"context", context}};
}

// Takes the object by value and adds to that copy, so it can be put around the result of ErrorOf
// or InContext.
static Json WithAd(Json about, const AdInfo& ad) {
    about["network"] = ad.NetworkName;
    about["uniqueIdentifier"] = ad.CreativeId;
    about["adUnit"] = ad.AdUnitIdentifier;
    return about;
}

void AdTelemetry::TellStart(bool hasStarted) {
    const char* how = hasStarted ? "SDK Initialized" : "SDK failed to initialize";
    TellOfCrashes("breadcrumb", fmt::format("{} {}", mediationName, how));
}

static void TellBanner(AdEvent event, const AdInfo& ad) {
    // Events other than these three give no text, and then nothing is sent.
    const std::string what = event == AdEvent::Opened    ? "Banner shown at " + ad.Placement
                             : event == AdEvent::Closed  ? "Banner hidden at " + ad.Placement
                             : event == AdEvent::Clicked ? fmt::format("banner clicked ({})", ad.NetworkName)
                                                         : "";
    if (!what.empty()) TellOfCrashes("breadcrumb", mediationName + (" " + what));
}

void AdTelemetry::Tell(AdEvent event, const AdInfo& ad) {
    if (ad.Format == AdFormat::Banner) return TellBanner(event, ad);
    const bool isFilm = ad.Format == AdFormat::RewardedVideo;
    const std::string kind = fmt::format("{} {}", mediationName, isFilm ? "rewarded video" : "interstitial");
    // Begins and ends a view under the same name. For a film the place is part of it, so the
    // events of one showing have to carry the same Placement, or the end will not match the start.
    const std::string view = isFilm ? fmt::format("{} RewardedVideo ({})", mediationName, ad.Placement)
                                    : fmt::format("{} Interstitial", mediationName);
    const auto trace = [&](const char* what) {
        TellOfCrashes("breadcrumb", fmt::format("{} {} ({})", kind, what, ad.NetworkName));
    };
    // Ends a showing in every case: first the message, if it has failed, then the view, and last
    // ActiveAd is emptied, so that a later crash is not put down to this advertisement.
    const auto leave = [&](bool hasFailed) {
        if (hasFailed) {
            Json about = InContext(isFilm ? ad.Placement : "");
            about["providerName"] = mediationName;
            TellOfCrashes("message", isFilm ? "Failed to show RewardedVideo" : "Failed to show Interstitial", "Warning",
                          about);
        }
        TellOfCrashes("endView", view);
        TellOfCrashes("sessionProperty", "ActiveAd", "");
    };
    switch (event) {
        case AdEvent::Loaded:
            return trace("loaded");
        case AdEvent::Clicked:
            return trace("ad clicked");
        case AdEvent::LoadError:
            TellOfCrashes("message", kind + " load error", "Warning", ErrorOf(ad));
            return;
        // Comes instead of Opened, so the view is started here for leave to have one to end. It
        // leaves two messages: an error with the details, and the warning that leave sends for
        // each failure.
        case AdEvent::OpenError:
            TellOfCrashes("startView", view);  // which ends here
            TellOfCrashes("message", kind + " failed to show", "Error", WithAd(ErrorOf(ad), ad));
            return leave(true);
        case AdEvent::Opened:
            // Also sets it to false for an interstitial, which has no reward to wait for and so
            // never counts as failed when closed.
            isUnseen = isFilm;
            trace("opened");
            TellOfCrashes("startView", view);
            TellOfCrashes("sessionProperty", "ActiveAd",
                          WithAd(InContext(isFilm ? ad.Placement : "Interstitial"), ad).Write());
            return;
        case AdEvent::Closed:
            trace("closed");
            // Reads the flag and clears it in one step. Opened, Closed finds true and tells of a
            // failure; with Rewarded in between it finds false.
            return leave(std::exchange(isUnseen, false));
        case AdEvent::GivenUp:
            // Cleared because the failure is told right here; a Closed after it would otherwise
            // tell of it again.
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
