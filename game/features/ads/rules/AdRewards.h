#pragma once

// What a film brings, by the place where it is offered. One of several forms stands in the configuration:
//
//     {"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "ExtraMoves", "Amount": 5}}
//     {"_type_": "RandomRewardPlacementRewards", "Rewards": [{"ItemId": "BoosterBomb", "Amount": 1, "weight": 3}, …]}
//     {"_type_": "ConsecutivePlacementRewards", "RewardsPerAd": [{"Rewards": …}, {"Rewards": …}]}    several in a row
//     {"_type_": "VariablePlacementRewards", "VariableRewardsPerAd": [{"adsWatched": 0, "Rewards": …}, …]}
//
// The last one changes with the films that the player has seen there today.

#include "engine/types/Marks.h"
#include "game/economy/GameItems.h"
#include "game/foundation/Proposed.h"

namespace features::ads {

// All that a film may bring: items, and after a win so many tenths of its coins.
ENUMVALUES("AdRewards") std::vector<std::string> AdRewardIds();

struct AdRewardData {
    KEY("ItemId") SCHEMAENUM("AdRewards") std::string ItemId;
    KEY("Amount") int Amount = 0;
    economy::ItemAmount AsItemAmount() const { return {ItemId, Amount}; }

    static constexpr const char* Domain = "Ads";  // of films' gifts among other game items
    economy::GameItem AsGameItem() const { return {Domain, ItemId, Amount}; }
    static AdRewardData Of(const economy::GameItem& item) { return {item.ItemId, item.Amount}; }
};
struct WeightedAdRewardData : AdRewardData {
    KEY("weight") int Weight = 0;  // its chance among the others; the first wins if none has one
};

struct PlacementTypeRewards {
    virtual ~PlacementTypeRewards() = default;
    virtual const PlacementTypeRewards* Today(int /*watched*/) const { return this; }  // or none
    // One of these comes of the film with this index in a row.
    virtual std::vector<WeightedAdRewardData> Choices(int film) const = 0;
    virtual bool AreSeveralInARow() const { return false; }
};
struct FullPlacementTypeRewards : PlacementTypeRewards {};        // may stand among those that change
struct SimplePlacementTypeRewards : FullPlacementTypeRewards {};  // also among several in a row

struct JSONTYPE("SimplePlacementRewards") SimplePlacementRewards : SimplePlacementTypeRewards {
    KEY("Reward") std::optional<AdRewardData> Reward;
    std::vector<WeightedAdRewardData> Choices(int film) const override;
};
struct JSONTYPE("RandomRewardPlacementRewards") RandomRewardPlacementRewards : SimplePlacementTypeRewards {
    KEY("Rewards") std::vector<WeightedAdRewardData> Rewards;
    std::vector<WeightedAdRewardData> Choices(int /*film*/) const override { return Rewards; }
};

struct RewardsPerAd {
    KEY("Rewards") std::shared_ptr<SimplePlacementTypeRewards> Rewards;
};
struct JSONTYPE("ConsecutivePlacementRewards") ConsecutivePlacementRewards : FullPlacementTypeRewards {
    KEY("RewardsPerAd") std::vector<RewardsPerAd> RewardsPerAd;  // the last one stands for all that follow
    std::vector<WeightedAdRewardData> Choices(int film) const override;
    bool AreSeveralInARow() const override { return true; }
};

struct VariablePlacementRewardPerAd {
    KEY("adsWatched") int AdsWatched = 0;  // today, from which on
    KEY("Rewards") std::shared_ptr<FullPlacementTypeRewards> Rewards;
};
struct JSONTYPE("VariablePlacementRewards") VariablePlacementRewards : PlacementTypeRewards {
    KEY("VariableRewardsPerAd") std::vector<VariablePlacementRewardPerAd> RewardsPerAd;  // rising
    const PlacementTypeRewards* Today(int watched) const override;
    std::vector<WeightedAdRewardData> Choices(int /*film*/) const override { return {}; }
};

// How likely it is that the film is offered at all.
struct AdPlacementProbability {
    KEY("probabilityList") std::vector<int> ProbabilityList{100};  // percent, by the films seen there today
    DESCRIPTION("From this attempt at a level on always; -1: no")
    KEY("overrideFromLevelAttempt") PROPOSED(-1) int OverrideFromLevelAttempt = 0;
    // In an attempt at a level in which it was offered once, it has this further chance.
    KEY("overrideThisLevelAttempt") bool OverrideThisLevelAttempt = false;
    KEY("overrideThisLevelAttemptPercentage") PROPOSED(100) int OverrideThisLevelAttemptPercentage = 0;
    KEY("overrideFirstTime") bool OverrideFirstTime = false;  // always, as long as he has not seen it there today

    int PercentAfter(int watched) const;
};

struct JSONTYPE("RewardedAdRewards") RewardedAdRewards {
    virtual ~RewardedAdRewards() = default;
    KEY("Rewards") std::shared_ptr<PlacementTypeRewards> Rewards;
    KEY("probabilityConfig") AdPlacementProbability AdPlacementProbability;
    KEY("shouldHideReward") bool ShouldHideReward = false;  // a gift says nothing of what is in it
    DESCRIPTION("Level attempts required for this context to be active. Only available for OutOfMoves.")
    KEY("attempts") TITLE("Attempts") int Attempts = 0;
    DESCRIPTION(
        "Percentage of times (in average) the placement will be available for the user. Possible values: 0-100.")
    KEY("probability") TITLE("Probability") int Probability = 100;  // nothing reads it: probabilityConfig counts
    DESCRIPTION("How many times a user could use this placement in the same level. Only available for OutOfMoves.")
    KEY("placementLimitForThisLevel") TITLE("Placement Limit for current level") int PlacementLimitForThisLevel = 0;
};

// None from an empty list.
std::optional<economy::ItemAmount> SelectOneRewardRandomly(const std::vector<WeightedAdRewardData>& choices);

}  // namespace features::ads
