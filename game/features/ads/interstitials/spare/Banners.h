#pragma once

// A strip at the edge of the screen, for a place that wants one. None does so far.
//
//     banners.RequestBanner();                                // loads while nobody sees it
//     banners.RegisterPlacementShown();                       // each time that there could be one
//     if (banners.CanShow()) banners.ShowBanner("MainMap");
//     banners.HideBanner();
//     banners.DestroyBanner();                                // no more until one is requested
//
// A network that has none is not asked again before the next start.

#include "engine/base/DateTime.h"
#include "game/feature/Day.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/features/shop/store/Store.h"

namespace features::ads {

struct BannerProviderData {
    KEY("LastBannerShown") DateTime LastBannerShown;
    KEY("LastBannerHidden") DateTime LastBannerHidden;
    KEY("PlacementsShownThisSession") int PlacementsShownThisSession = 0;
};

struct BannerPresenter : composition::SystemComposer {
    struct Needs {
        AdNetwork& network;
        AdConfigurationProvider& rules;
        store::Store& store;
        ILocalStorage& storage;
        Day& day;
        consent::PersonalizedAdsForm& form;
    } needs;
    const persistence::DeviceRecord<BannerProviderData> history{needs.storage, "Banner", "BannerProviderData"};
    int placementsShown = 0;  // in this run of the game
    std::string shownAt;
    enum class Unit { Empty, Loading, Ready, Off } unit = Unit::Empty;
    On happened{needs.network.Happened, [this](AdEvent event, const AdInfo& ad) {
                    if (ad.Format == AdFormat::Banner) Hear(event, ad);
                }};
    Fiber asking;  // after the first one, as after any other advertisement

    void RequestBanner();
    void RegisterPlacementShown() { ++placementsShown; }
    bool CanShow() const;
    void ShowBanner(const std::string& place);
    void HideBanner();
    void DestroyBanner();

private:
    std::string WhyNot() const;  // empty: one may be shown
    void Hear(AdEvent event, const AdInfo& ad);
    void Remember(DateTime BannerProviderData::* moment) const;
};

}  // namespace features::ads
