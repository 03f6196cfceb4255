#pragma once

// A path of small gifts: some are free, some cost money, and each opens the next. After the first ones others come again and
// again, so that the path never ends while it is on.
//
//     {"type": "endless-offer", "start": "25d", "end": "28d", "meta": {
//         "offerId": "spring", "defaultTiers": [{"reward": [{"Type": "Coin", "Amount": 100}]}, …], "loopingTiers": […]}}

#include "game/features/offers/endless-offer/EndlessOfferView.h"
#include "game/features/offers/special-offers/Offers.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/MetaUpgrades.h"

namespace features::offers {

struct EndlessOfferTierData {
    KEY("iapIdentifier") TITLE("[IAP type only] The IAP identifier for the Sale Price") std::string IapIdentifier;
    KEY("reward") REQUIRED TITLE("Rewards") ARRAYFORMAT(table) std::vector<ItemAmount> Rewards;
    KEY("rewardChest") TITLE("Rewards Chest (put 0 or leave blank for no chest)") int RewardChest = 0;
    OfferPrice Price() const {
        return {IapIdentifier.empty() ? SpecialOfferTypeEnum::Free : SpecialOfferTypeEnum::IAP, IapIdentifier, ""};
    }
};
struct SCHEDULED("endless-offer") TITLE("💸 Endless Offer") EndlessOfferMetaData : FeatureMetaData {
    DESCRIPTION("This should be unique for every offer.")
    KEY("offerId") TITLE("Offer ID") std::string OfferId;
    DESCRIPTION("The tiers that will be presented to the player first.")
    KEY("defaultTiers") TITLE("Default Tiers") std::vector<EndlessOfferTierData> Tiers;
    DESCRIPTION("The tiers that will keep looping once the player complete the default tiers.")
    KEY("loopingTiers") TITLE("Looping Tiers") std::vector<EndlessOfferTierData> LoopingTiers;
    const EndlessOfferTierData* TierAt(int position) const;  // none where the path ends after all
};
struct CONFIG("EndlessOffer") EndlessOfferConfig {
    DESCRIPTION("The unlocked human number level requirement to show EndlessOffer.")
    KEY("LevelRequired") int LevelRequired = 0;
    DESCRIPTION("Kill switch")
    KEY("Enabled") REQUIRED bool Enabled = false;  // one that is on goes on
    DESCRIPTION("The cooldown between 2 successive automatic popups")
    KEY("GlobalCooldown") int GlobalCooldown = 0;
};

struct EndlessOfferInstanceCustomData : SpecialOfferInstanceCustomDataBase {
    KEY("p") int Progress = 0;  // how many he has taken
    void MergeFromOther(const EndlessOfferInstanceCustomData& newest, const EndlessOfferInstanceCustomData*) {
        MergeShown(newest);
        Progress = std::max(Progress, newest.Progress);
    }
};
using EndlessOfferEvent = LiveFeature<EndlessOfferMetaData, EndlessOfferInstanceCustomData, SpecialOfferCustomData>;

struct EVENT("endlessOfferClaimed", "EndlessOffer") DESCRIPTION(
    "The Endless offer reward claimed event is triggered when we claim a free reward or buy a premium reward.")
    EndlessOfferRewardClaimedEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;  // The scheduled feature instance.
    std::string Rewards;            // The list of rewards.
    int RewardNumber = 0;           // The reward number. The first one is 1 here.
    bool Paid = false;              // Is the reward paid.
    int Cost = 0;                   // cents
    std::string ProductId;          // Iap identifier.
};
struct EVENT("endlessOfferChestViewed", "EndlessOffer") DESCRIPTION("The Endless offer chest viewed.")
    EndlessOfferChestViewedEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;  // The scheduled feature instance.
    std::string Rewards;            // The list of rewards.
    int RewardNumber = 0;           // The reward number. The first one is 0 here.
    bool Paid = false;              // Is the reward paid.
    double Cost = 0;                // cents
    int CurrentReward = 0;          // The current reward number.
};

class EndlessOffer final : public Offers {
public:
    EndlessOffer(OfferServices& services, EndlessOfferEvent& live, const FeatureBundle& assets)
        : Offers(services, live, "EndlessOfferPopup"), live(live), assets(assets) {}

    int Progress() const;            // 0 while there is none
    void SetProgress(int progress);  // for who helps a player

private:
    std::optional<OfferOverviewBase> OverviewOf(const std::string& id) const override;
    Pictures PicturesOf(const std::string&) const override { return {}; }
    std::string ProblemOf(const std::string& id) const override;
    std::optional<Sale> SaleOf(const std::string& id, const std::string& part) const override;
    SpecialOfferInstanceCustomDataBase* DataOf(const std::string& id) const override { return live.Data(id); }
    SpecialOfferCustomData& Type() const override { return live.Always(); }
    int Cooldown() const override { return config->GlobalCooldown; }
    MapButton::Options ButtonOf(const std::string& id) override;
    bool CountSale(const std::string& id, const std::string& part) override;
    Routine<bool> Show(std::string id, views::IViewPresentation& views) override;

    static std::optional<Sale> SaleAt(const EndlessOfferMetaData& path, const std::string& id, int position);
    EndlessOfferView::Content ContentAt(const EndlessOfferView& view, const EndlessOfferMetaData& path,
                                        int position) const;
    Routine<> Advance(Handle<EndlessOfferView> view, Sale sale, Vec3 place, EndlessOfferView::Content last,
                      bool isOver) const;
    std::string PriceOf(const EndlessOfferTierData& tier) const;
    int CentsOf(const EndlessOfferTierData& tier) const;
    void TellOfChest(int position) const;

    EndlessOfferEvent& live;
    const FeatureBundle& assets;
    const ConfigGetter<EndlessOfferConfig> config = services.needs.configuration.GetConfiguration<EndlessOfferConfig>();
};

struct EndlessOfferSystemBuilder : composition::SystemComposer {
    struct Needs {
        OfferServices& services;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    EndlessOfferEvent live{needs.services.needs.features,
                           {.type = "endless-offer", .moment = Moment::Own, .upgrade = StaysAsItIs}};
    const ConfigGetter<EndlessOfferConfig> config =
        needs.services.needs.configuration.GetConfiguration<EndlessOfferConfig>();
    FeatureBundle assets{needs.bundles, needs.life, [this] { return std::string(IsNeeded() ? "endless-offer" : ""); }};
    PROVIDES EndlessOffer offer{needs.services, live, assets};

private:
    bool IsNeeded() const {  // one is on, or could begin
        const int level = needs.services.needs.levels.GetFarthestUnlockedHumanNumber();
        return live.Data() || (config->Enabled && level >= config->LevelRequired && !live.AllMetaData().empty());
    }
};

}  // namespace features::offers
