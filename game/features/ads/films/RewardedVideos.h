#pragma once

// Films that the player chooses to watch (game/feature/Films.h), as the phone's advertising network has them. One is
// fetched ahead, so that nobody waits for it.

#include "game/economy/Shop.h"
#include "game/feature/Films.h"
#include "game/features/ads/films/CoolDowns.h"
#include "game/features/ads/films/FilmGifts.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/levelplay/PlayFlow.h"

namespace features::ads {

class RewardedVideoPresenter final : public Films {
public:
    RewardedVideoPresenter(AdNetwork& network, const AdConfigurationProvider& rules, RewardedVideoCoolDowns& coolDowns,
                           views::IViewPresentation& views)
        : network(network), rules(rules), coolDowns(coolDowns), views(views) {}

    bool MayOffer(const std::string& place) const override {
        return IsAllowed(place) && network.IsReady(AdFormat::RewardedVideo);
    }
    int WatchedToday(const std::string& place) const override { return coolDowns.WatchedToday(place); }
    Routine<bool> Watch(FilmOffer offer, Earned earned) override;

    bool IsEnabled(const std::string& place) const;
    std::string WhyNot(const std::string& place) const;  // none may be offered there now; empty: one may

private:
    bool IsAllowed(const std::string& place) const;
    Routine<bool> WaitUntilReady();

    AdNetwork& network;
    const AdConfigurationProvider& rules;
    RewardedVideoCoolDowns& coolDowns;
    views::IViewPresentation& views;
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
        AdNetwork& network;
        AdConfigurationProvider& rules;
        views::IViewPresentation& views;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        Day& day;
        InventoryService& inventory;
        levelplay::LevelAttempts& attempts;
        levelplay::PlayFlowEvents& flows;
        Shop& shop;
        GameItemsDistributor& items;
    } needs;
    PROVIDES RewardedVideoCoolDowns coolDowns{needs.rules, needs.settings, needs.storage, needs.day};
    PROVIDES RewardedVideoPresenter rewardedVideoPresenter{needs.network, needs.rules, coolDowns, needs.views};
    PROVIDES FilmGifts filmGifts{rewardedVideoPresenter, needs.rules,    coolDowns,
                                 needs.inventory,        needs.attempts, needs.flows};
    RewardedVideoPurchaseHandler purchases{rewardedVideoPresenter, needs.items};
    composition::Step sells{[this] { needs.shop.RegisterPurchaseHandler<RewardedVideoPurchase>(purchases); }};
    // Where there was none before, there may be one now.
    On begun;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   begun = On(flow.LevelSessionStarted, [this](auto&) { needs.network.Refresh(); });
               }};
};

}  // namespace features::ads
