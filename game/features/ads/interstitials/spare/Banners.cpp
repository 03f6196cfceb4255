#include "game/features/ads/interstitials/spare/Banners.h"

namespace features::ads {

bool BannerPresenter::CanShow() const {
    const auto* config = needs.rules.GetBannerConfig();
    return config && !needs.store.user->IsPayingUser && placementsShown > config->PlacementsToSkipBeforeFirstAd &&
           needs.day.SecondsSince(history.Load().LastBannerHidden) >= config->CooldownInSeconds;
}

void BannerPresenter::ShowBanner(const std::string& place) {
    if (isActive || !CanShow()) return;
    isActive = true;
    auto& ads = *engine::Plugin::Find("AdMediation");
    ads.Call("createBanner", place);
    ads.Call("showBanner", place);
    Remember(&BannerProviderData::LastBannerShown);
}

void BannerPresenter::HideBanner() {
    if (!std::exchange(isActive, false)) return;
    engine::Plugin::Find("AdMediation")->Call("hideBanner");
    Remember(&BannerProviderData::LastBannerHidden);
}

void BannerPresenter::Remember(DateTime BannerProviderData::* moment) const {
    auto data = history.Load();
    data.*moment = needs.day.Utc();
    data.PlacementsShownThisSession = placementsShown;
    history.Save(data);
}

}  // namespace features::ads
