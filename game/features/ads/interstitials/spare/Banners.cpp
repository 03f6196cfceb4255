#include "game/features/ads/interstitials/spare/Banners.h"

#include "game/foundation/Logging.h"

namespace features::ads {

bool BannerPresenter::CanShow() const {
    const auto* config = needs.rules.GetBannerConfig();
    return config && !needs.store.user->IsPayingUser && placementsShown > config->PlacementsToSkipBeforeFirstAd &&
           needs.day.SecondsSince(history.Load().LastBannerHidden) >= config->CooldownInSeconds;
}

static engine::Plugin& Ads() { return *engine::Plugin::Find("AdMediation"); }
static constexpr auto unitId = "garden";

void BannerPresenter::RequestBanner() {
    if (unit != Unit::Empty) return;
    unit = Unit::Loading;
    Ads().Call("createBanner", unitId);
    Log::Info("Ads", "Banner created.");
    needs.network.Happened.Raise(AdEvent::Requested, {.Format = AdFormat::Banner, .AdUnitIdentifier = unitId});
}

void BannerPresenter::Hear(AdEvent event) {
    if (unit != Unit::Loading) return;
    if (event == AdEvent::Loaded) unit = Unit::Ready;
    if (event == AdEvent::LoadError) unit = Unit::Off;
    if (unit != Unit::Loading) Log::Info("Ads", "Banner {}.", unit == Unit::Ready ? "loaded" : "failed to load");
}

void BannerPresenter::ShowBanner(const std::string& place) {
    if (needs.network.hasBanner || !CanShow()) return;
    if (unit != Unit::Ready) return Log::Info("Ads", "banners not available.");
    Log::Info("Ads", "Showing banner.");
    needs.network.hasBanner = true;
    shownAt = place;
    Ads().Call("showBanner", unitId, place);
    Remember(&BannerProviderData::LastBannerShown);
}

void BannerPresenter::HideBanner() {
    if (!std::exchange(needs.network.hasBanner, false)) return;
    Ads().Call("hideBanner", unitId, shownAt);
    Log::Info("Ads", "Banner hidden.");
    Remember(&BannerProviderData::LastBannerHidden);
}

void BannerPresenter::DestroyBanner() {
    HideBanner();
    if (unit == Unit::Loading || unit == Unit::Ready) Ads().Call("destroyBanner", unitId);
    if (unit != Unit::Off) unit = Unit::Empty;
}

void BannerPresenter::Remember(DateTime BannerProviderData::* moment) const {
    auto data = history.Load();
    data.*moment = needs.day.Utc();
    data.PlacementsShownThisSession = placementsShown;
    history.Save(data);
}

}  // namespace features::ads
