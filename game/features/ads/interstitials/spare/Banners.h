#pragma once

// A strip at the edge of the screen, for a place that wants one. None does so far.
//
//     banners.RegisterPlacementShown();                       // each time that there could be one
//     if (banners.CanShow()) banners.ShowBanner("MainMap");
//     banners.HideBanner();

#include "engine/base/DateTime.h"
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
        AdConfigurationProvider& rules;
        store::Store& store;
        ILocalStorage& storage;
        Day& day;
    } needs;
    const persistence::DeviceRecord<BannerProviderData> history{needs.storage, "Banner", "BannerProviderData"};
    int placementsShown = 0;  // in this run of the game
    bool isActive = false;

    void RegisterPlacementShown() { ++placementsShown; }
    bool CanShow() const;
    void ShowBanner(const std::string& place);
    void HideBanner();

private:
    void Remember(DateTime BannerProviderData::* moment) const;
};

}  // namespace features::ads
