#pragma once

// Films that the player chooses to watch (game/feature/Films.h), as the phone's advertising network has them. One is
// fetched ahead, so that nobody waits for it.

#include "engine/device/Plugin.h"
#include "game/economy/Shop.h"
#include "game/feature/Films.h"
#include "game/features/account/consent/PersonalizedAds.h"
#include "game/features/ads/films/FilmGifts.h"

namespace features::ads {

class RewardedVideoPresenter final : public Films {
public:
    struct Services {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        const AdConfigurationProvider& rules;
        RewardedVideoCoolDowns& coolDowns;
    };
    explicit RewardedVideoPresenter(Services services);

    bool MayOffer(const std::string& place) const override { return IsAllowed(place) && IsReady(); }
    Routine<bool> Watch(FilmOffer offer, Earned earned) override;
    bool IsPlayingVideo() const { return isPlaying; }

private:
    bool IsAllowed(const std::string& place) const;
    void TellConsent() const;
    void RequestVideo();
    bool IsReady() const;
    Routine<bool> WaitUntilReady();
    Routine<bool> Show(FilmOffer offer, Earned earned);

    const Services services;
    engine::Plugin& ads;
    bool isLoading = false, isPlaying = false;
    Fiber asking;  // after a film, while the player gets what he has earned
    On told, boot, consentChanged;
};

// What a film buys in the shop: a RewardedVideoPurchase, sold as everything else.
class RewardedVideoPurchaseHandler final : public IPurchaseHandler {
public:
    RewardedVideoPurchaseHandler(Films& films, GameItemsDistributor& items) : films(films), items(items) {}

    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                              std::string analyticsTag) override;
    std::string GetFormattedPrice(const economy::Purchase&) const override;
    bool IsOffered(const economy::Purchase& purchase) const override { return films.MayOffer(PlaceOf(purchase)); }

private:
    static const std::string& PlaceOf(const economy::Purchase& purchase) {
        return dynamic_cast<const RewardedVideoPurchase&>(purchase).RewardedVideoContext;
    }
    Films& films;
    GameItemsDistributor& items;
};

struct AdsSystemComposer : composition::SystemComposer {
    struct Needs {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        AdConfigurationProvider& rules;
        ILocalStorage& storage;
        Day& day;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        Shop& shop;
        GameItemsDistributor& items;
    } needs;
    PROVIDES RewardedVideoCoolDowns coolDowns{needs.rules, needs.storage, needs.day};
    PROVIDES RewardedVideoPresenter rewardedVideoPresenter{
        {needs.life, needs.views, needs.platform, needs.form, needs.rules, coolDowns}};
    PROVIDES FilmGifts filmGifts{rewardedVideoPresenter, needs.rules, coolDowns, needs.results, needs.flows};
    RewardedVideoPurchaseHandler purchases{rewardedVideoPresenter, needs.items};
    composition::Step sells{[this] { needs.shop.RegisterPurchaseHandler<RewardedVideoPurchase>(purchases); }};
};

}  // namespace features::ads
