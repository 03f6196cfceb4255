#pragma once

// What a race over the pond is, as the service says it, and how the player stands in it.

#include "game/economy/GameItems.h"
#include "game/liveops/Features.h"

namespace features::battle_royale {

using economy::GameItemsPackage;

struct CONFIG("BattleRoyale") BattleRoyaleConfig {
    KEY("FeatureEnabled") bool FeatureEnabled = true;
    KEY("UnlocksAtLevel") int UnlocksAtLevel = 20;
};

// ---- "meta" in the schedule ----

struct FinalPlayersAmountWeight {
    KEY("amountOfPlayers") int AmountOfPlayers = 0;
    KEY("weight") int Weight = 0;  // how often it comes, compared to the others
};
struct WeightRange {
    KEY("minWeight") int MinWeight = 0;
    KEY("maxWeight") int MaxWeight = 0;  // no longer part of it
};
struct LevelTypeEliminationWeights {
    KEY("levelType") std::string LevelType;  // "normal", "hard", …
    KEY("weightRange") battle_royale::WeightRange WeightRange;
};
struct ProgressEliminationWeightMultipliers {
    KEY("weightMultipliers") std::vector<int> WeightMultipliers;  // of the first level, the second …
};
struct EliminationAlgorithmPrecalculatedSettings {
    KEY("finalPlayersAmount") std::vector<FinalPlayersAmountWeight> FinalPlayersAmounts;
    KEY("levelTypeEliminationWeights") std::vector<battle_royale::LevelTypeEliminationWeights>
        LevelTypeEliminationWeights;
    KEY("progressEliminationWeightMultipliers") battle_royale::ProgressEliminationWeightMultipliers
        ProgressEliminationWeightMultipliers;
};

struct FeaturePurchaseSettings {
    KEY("enabled") bool Enabled = false;
    KEY("coinPrice") int CoinPrice = 0;
};
struct ReplaySprintPurchaseSettings : FeaturePurchaseSettings {
    KEY("purchaseCount") int PurchaseCount = 0;  // so many in one event; below 1: as many as he likes
};
struct ContinuePurchaseTypesSettings {
    KEY("cancelCooldown") FeaturePurchaseSettings CancelCooldown;
    KEY("replaySprint") ReplaySprintPurchaseSettings ReplaySprint;
};
struct BattleRoyaleStageRewardSettings {
    KEY("stage") int Stage = 0;  // 1: with the first level that is won
    KEY("rewards") GameItemsPackage Rewards;
};
ENUMVALUES("BattleRoyaleSkin") std::vector<std::string> BattleRoyaleSkins();
struct HollowmereBattleRoyaleCustomSettings {
    KEY("stagesRewards") std::vector<BattleRoyaleStageRewardSettings> StagesRewards;
    KEY("skin") SCHEMAENUM("BattleRoyaleSkin") std::string Skin;
    KEY("continuePurchaseTypesSettings") battle_royale::ContinuePurchaseTypesSettings ContinuePurchaseTypesSettings;
};

struct SCHEDULED("battle-royale") BattleRoyaleMetaData : liveops::FeatureMetaData {
    KEY("progressRequiredForCompletion") REQUIRED int ProgressRequiredForCompletion = 0;  // levels to win in a row
    KEY("startingNumberOfPlayers") REQUIRED int StartingNumberOfPlayers = 0;              // with the player
    KEY("cooldownTimerEnabled") REQUIRED bool CooldownTimerEnabled = false;
    KEY("cooldownTimeDuration") REQUIRED int CooldownTimeDuration = 0;  // seconds
    KEY("rewards") REQUIRED GameItemsPackage Rewards;                   // the first item is shared by all who arrive
    KEY("precalculatedSettings") EliminationAlgorithmPrecalculatedSettings EliminationAlgorithmPrecalculatedSettings;
    KEY("customSettings") REQUIRED TITLE("Client Specific Settings")
        HollowmereBattleRoyaleCustomSettings CustomSettings;

    GameItemsPackage GetStageReward(int stage) const;  // empty if there is none
    int GetGrandPrize() const { return Rewards.items.empty() ? 0 : Rewards.items.front().amount; }
};

// ---- What the player has reached ----

enum class BattleRoyaleProgressionState { Ready = 0, InProgress = 1, Completed = 2, Failed = 3 };

// What he has been shown of it.
struct HollowmereBattleRoyaleInstanceCustomData {
    KEY("llsid") std::string LastLevelSessionId;  // the latest level that counted
    KEY("ips") bool InvitationPlacementShown = false;
    KEY("rsps") bool ReplaySprintPlacementShown = false;    // in this sprint
    KEY("csps") bool CancelCooldownPlacementShown = false;  // in this sprint
    KEY("sscp") bool ShouldShowCooldownPlacement = false;
    KEY("hsmv") bool HasSeenMainViewInCurrentSprint = false;
    KEY("rspc") int ReplaySprintPurchaseCount = 0;
    KEY("ccpc") int CancelCooldownPurchaseCount = 0;
    int CountBought() const { return ReplaySprintPurchaseCount + CancelCooldownPurchaseCount; }  // sprints
};

struct OpenedChest {
    KEY("s") int Sprint = 0;
    KEY("p") int Players = 0;                                                           // who have shared it
    bool operator==(const OpenedChest& other) const { return Sprint == other.Sprint; }  // each has one
};

struct BattleRoyaleInstanceCustomData : liveops::FeatureInstanceCustomData {
    KEY("ps") BattleRoyaleProgressionState ProgressionState = BattleRoyaleProgressionState::Ready;
    KEY("ca") int CurrentAttempt = 0;  // sprints that he has begun
    KEY("stt") int Progress = 0;       // levels won in this one
    KEY("cpc") int NumberOfPlayersInCurrentRun = 100;
    KEY("rtcr") bool ReadyToClaimReward = false;
    KEY("rc") bool RewardClaimed = false;
    KEY("patpm") std::vector<int> PlayerAmountToProgressMap;  // who is left after each level that is won
    KEY("cu") int64_t CooldownUntil = 0;                      // by the service's clock
    KEY("oc") std::vector<OpenedChest> OpenedChests;
    KEY("pt") std::vector<OpenedChest> PaidTwice;  // on two phones: to be taken back once
    KEY("gcd") Json SerializedGameCustomData() const;
    void SetSerializedGameCustomData(Json json);  // what can't be read is a fresh one, and the sprint goes on

    HollowmereBattleRoyaleInstanceCustomData GameCustomData;
    std::string ToString() const;  // for the log
    bool IsPrizeWaiting() const { return ReadyToClaimReward && !RewardClaimed; }
    void NoteOpenedChest();
    void MergeFromOther(const BattleRoyaleInstanceCustomData& newest, const BattleRoyaleInstanceCustomData* last);
};

}  // namespace features::battle_royale
