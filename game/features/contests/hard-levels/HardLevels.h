#pragma once

// The thorny trail: for some days levels start with fewer moves, if the player wants that, and each that he wins brings him
// nearer to great presents. Here is what the schedule says of it, and what is kept; HardLevelsSystem.h joins it to levels
// and map.

#include "game/features/contests/level-rush/LevelPresents.h"
#include "game/levelplay/Levels.h"
#include "game/liveops/LiveFeature.h"

namespace features::hard_levels {

using namespace economy;
using namespace liveops;
using level_rush::LevelReward, level_rush::LevelRewards;

// Moves that a level starts without.
struct HardLevelsMovesReductionDefinition {
    KEY("DefaultNormalLevelDecrease") int DefaultNormalLevelDecrease = 0;
    KEY("DefaultHardLevelDecrease") int DefaultHardLevelDecrease = 0;  // one that is hard anyway
};
struct HardLevelsMovesReductions {
    KEY("EarlyGameMovesReduction") HardLevelsMovesReductionDefinition EarlyGameMovesReduction;
    KEY("EarlyGameLevelThreshold") int EarlyGameLevelThreshold = 0;  // the first level that is no longer early
    KEY("MidGameMovesReduction") HardLevelsMovesReductionDefinition MidGameMovesReduction;
    KEY("MidGameLevelThreshold") int MidGameLevelThreshold = 0;
    KEY("LateGameMovesReduction") HardLevelsMovesReductionDefinition LateGameMovesReduction;
    const HardLevelsMovesReductionDefinition& At(int humanNumber) const;
};
struct HardLevelDefinition {  // a level with moves of its own
    KEY("HumanNumber") int HumanNumber = 0;
    KEY("HardMoves") int HardMoves = 0;
};
struct SCHEDULED("hard-levels-vistel") HardLevelsMetaData : FeatureMetaData {
    KEY("LevelDatabaseContext") std::string LevelDatabaseContext = "Main";
    KEY("RequiredLevel") int RequiredLevel = 0;       // the first one that is harder; the player must have reached it
    KEY("ShowInfoViews") bool ShowInfoViews = false;  // nothing reads it
    KEY("MovesReduction") HardLevelsMovesReductions MovesReductions;
    KEY("HardLevelsDefinitions") std::vector<HardLevelDefinition> HardLevelsDefinitions;
    KEY("HardLevelRushRewards") LevelRewards HardLevelRushRewards;

    std::optional<int> StartingMoves(const levelplay::LevelProxy& level) const;  // none: its own
};

struct HardLevelsInstanceCustomData : FeatureInstanceCustomData {
    KEY("ShowedStartedPopup") bool ShowedStartedPopup = false;  // what is what on the trail
    KEY("LastLevelFailed") bool LastLevelFailed = false;
    KEY("p") int Progress = 0;                // levels won
    KEY("lrc") int LatestRewardClaimed = -1;  // index of the last present
    KEY("pt") std::vector<int> PaidTwice;     // on two phones: to be taken back once
    // Levels that were won on both phones are the same ones.
    void MergeFromOther(const HardLevelsInstanceCustomData& newest, const HardLevelsInstanceCustomData* last) {
        if (last)
            PaidTwice = MergedSteps(PaidTwice, features::PaidTwice(LatestRewardClaimed, newest.LatestRewardClaimed,
                                                                   last->LatestRewardClaimed));
        Progress = std::max(Progress, newest.Progress);
        LatestRewardClaimed = std::max(LatestRewardClaimed, newest.LatestRewardClaimed);
        ShowedStartedPopup |= newest.ShowedStartedPopup;
    }
};
using HardLevelsEvent = LiveFeature<HardLevelsMetaData, HardLevelsInstanceCustomData>;

struct RECORD("hrps") HardLevelsPersistableState {
    KEY("lrfi") std::string LastRejectedFeatureID;  // he did not want that one, and is not asked again
    void MergeFromOther(const HardLevelsPersistableState& newest, const HardLevelsPersistableState* last) {
        const bool hasRejectedHere = last && last->LastRejectedFeatureID != LastRejectedFeatureID;
        if (!newest.LastRejectedFeatureID.empty() && !hasRejectedHere)
            LastRejectedFeatureID = newest.LastRejectedFeatureID;
    }
};

}  // namespace features::hard_levels
