#pragma once

// Films that the player chooses to watch (game/feature/Films.h), as the phone's advertising network has them. One is
// fetched ahead, so that nobody waits for it.

#include "engine/device/Plugin.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Shop.h"
#include "game/feature/Films.h"
#include "game/features/account/consent/PersonalizedAds.h"
#include "game/levelplay/MainLevels.h"

namespace features::films {

using namespace foundation;
using namespace economy;

class RewardedVideoPresenter final : public Films {
public:
    struct Services {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        levelplay::MainLevelsManager& levels;
    };
    explicit RewardedVideoPresenter(Services services);

    bool MayOffer(const std::string& place) const override;
    Routine<bool> Watch(FilmOffer offer, Earned earned) override;

private:
    void TellConsent() const;
    void RequestVideo();
    bool IsReady() const;
    Routine<bool> WaitUntilReady();
    Routine<bool> Show(FilmOffer offer, Earned earned);

    const Services services;
    engine::Plugin& ads;
    bool isLoading = false;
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

private:
    Films& films;
    GameItemsDistributor& items;
};

struct AdsSystemComposer : composition::SystemComposer {
    struct Needs {
        composition::ApplicationLifeCycleEvents& life;
        views::IViewPresentation& views;
        platform::UserMessagingPlatform& platform;
        consent::PersonalizedAdsForm& form;
        levelplay::MainLevelsManager& levels;
        Shop& shop;
        GameItemsDistributor& items;
    } needs;
    PROVIDES RewardedVideoPresenter rewardedVideoPresenter{
        {needs.life, needs.views, needs.platform, needs.form, needs.levels}};
    RewardedVideoPurchaseHandler purchases{rewardedVideoPresenter, needs.items};
    composition::Step sells{[this] { needs.shop.RegisterPurchaseHandler<RewardedVideoPurchase>(purchases); }};
};

}  // namespace features::films
