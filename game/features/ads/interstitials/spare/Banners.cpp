/*
 * Loads, shows, hides and destroys one banner through the mediation plugin. The unit goes from
 * Empty to Loading on a request, and the plugin's answer, heard through the network's events,
 * makes it Ready or Off. Showing needs a Ready unit and the rules in WhyNot; hiding stores the
 * moment from which the next cooldown counts.
 */
#include "game/features/ads/interstitials/spare/Banners.h"

#include "game/foundation/Logging.h"

namespace features::ads {

std::string BannerPresenter::WhyNot() const {
    const auto* config = needs.rules.GetBannerConfig();
    if (!config) return "Could not get the banner configuration for the requirements.";
    // Counted from the last hiding, not the last showing, so a banner that stays long doesn't use
    // up its own cooldown.
    if (needs.day.SecondsSince(history.Load().LastBannerHidden) < config->CooldownInSeconds)
        return "Requirement not met: cooldown";
    if (needs.store.user->IsPayingUser) return "Requirement not met: not paying user";
    // With 2 to skip, the counts 1 and 2 are refused and the third placement is the first that may
    // have a banner.
    if (placementsShown <= config->PlacementsToSkipBeforeFirstAd) return "Requirement not met: skip placement";
    return "";
}

bool BannerPresenter::CanShow() const {
    const std::string missing = WhyNot();
    if (!missing.empty()) Log::Debug("Ads", "{}", missing);
    return missing.empty();
}

static engine::Plugin& Ads() { return *engine::Plugin::Find("AdMediation"); }
static constexpr auto unitId = "garden";

void BannerPresenter::RequestBanner() {
    if (unit != Unit::Empty) return;
    unit = Unit::Loading;
    Log::Debug("Ads", "Requesting banner from '{}'", mediationName);
    Ads().Call("createBanner", unitId);
    Log::Info("Ads", "Banner created.");
    needs.network.Happened.Raise(AdEvent::Requested, {.Format = AdFormat::Banner, .AdUnitIdentifier = unitId});
}

void BannerPresenter::Hear(AdEvent event, const AdInfo& ad) {
    if (event == AdEvent::Opened) Log::Info("Ads", "Banner displayed!");
    // An answer that comes after DestroyBanner finds the unit Empty and changes nothing.
    if (unit != Unit::Loading) return;
    if (event == AdEvent::Loaded) {
        unit = Unit::Ready;
        Log::Info("Ads", "Banner loaded!");
    } else if (event == AdEvent::LoadError) {
        unit = Unit::Off;
        Log::Info("Ads", "Failed loading banner. Error: {} {}", ad.ErrorCode, ad.ErrorMessage);
    }
}

void BannerPresenter::ShowBanner(const std::string& place) {
    if (needs.network.hasBanner || !CanShow() || !needs.network.IsAllowed(AdFormat::Banner, place)) return;
    if (unit != Unit::Ready) return Log::Info("Ads", "banners not available.");
    Log::Info("Ads", "Showing banner.");
    needs.network.hasBanner = true;
    shownAt = place;
    Ads().Call("showBanner", unitId, place);
    Remember(&BannerProviderData::LastBannerShown);
    if (asking.IsTerminated()) asking.Start(needs.form.AskIfDue());
}

void BannerPresenter::HideBanner() {
    // Without a banner on screen nothing is stored, so a needless call can't start the cooldown
    // anew.
    if (!std::exchange(needs.network.hasBanner, false)) return;
    Ads().Call("hideBanner", unitId, shownAt);
    Log::Info("Ads", "Banner hidden...");
    Remember(&BannerProviderData::LastBannerHidden);
}

void BannerPresenter::DestroyBanner() {
    HideBanner();
    if (unit == Unit::Loading || unit == Unit::Ready) Ads().Call("destroyBanner", unitId);
    // Off survives, which makes RequestBanner return at once for the rest of the run.
    if (unit != Unit::Off) unit = Unit::Empty;
}

void BannerPresenter::Remember(DateTime BannerProviderData::* moment) const {
    // Loaded afresh and saved whole, so that the other moment is kept.
    auto data = history.Load();
    data.*moment = needs.day.Utc();
    data.PlacementsShownThisSession = placementsShown;
    history.Save(data);
}

}  // namespace features::ads
