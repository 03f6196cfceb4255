#pragma once

// The level rush: for some days each won level sets a pot on a tower, and presents wait at certain heights. The service schedules
// it; or it begins by itself, when the player reaches certain levels. Here is what is kept and configured; LevelRushSystem.h
// joins it to levels and map.

#include "game/analytics/Events.h"
#include "game/features/contests/level-rush/LevelPresents.h"
#include "game/foundation/Configuration.h"
#include "game/liveops/LiveFeature.h"

namespace features::level_rush {

using namespace liveops;

struct CONFIG("LevelRushConfig") LevelRushConfig {
    KEY("Enabled") bool FeatureEnabled = false;
    KEY("LevelRequired") int LevelRequired = 0;                   // levels that he has won, for one that is scheduled
    KEY("MaxPlayTimeDuration") int MaxPlayTimeDurationLocal = 0;  // seconds, of one that begins by itself
    KEY("UseTriggerLevels") bool UseTriggerLevels = false;
    KEY("TriggerLevels") std::vector<int> TriggerLevels;  // it begins by itself before these, as the player counts
    KEY("Rewards") LevelRewards Rewards;                  // where the schedule has none
    KEY("FeatureNotificationSettings") std::optional<liveops::FeatureNotificationSettings> FeatureNotificationSettings;
};

struct SCHEDULED("level-rush") TITLE("🏁 Level Rush")
    DESCRIPTION("Bumped metadata version to include new inventory items in the dashboard dropdown") LevelRushMetaData
    : FeatureMetaData {
    KEY("MinimumLevelsRemaining") int MinimumLevelsRemaining = 0;  // before the last level of the game
    KEY("Rewards") LevelRewards Rewards;
};

struct LevelRushInstanceCustomData : FeatureInstanceCustomData {
    KEY("rl") int Progress = 0;               // levels won
    KEY("lrc") int LatestRewardClaimed = -1;  // index of the last present
    KEY("pt") std::vector<int> PaidTwice;     // on two phones: to be taken back once
    // Levels that were won on both phones are the same ones.
    void MergeFromOther(const LevelRushInstanceCustomData& newest, const LevelRushInstanceCustomData* last) {
        if (last)
            PaidTwice = MergedSteps(PaidTwice, features::PaidTwice(LatestRewardClaimed, newest.LatestRewardClaimed,
                                                                   last->LatestRewardClaimed));
        Progress = std::max(Progress, newest.Progress);
        LatestRewardClaimed = std::max(LatestRewardClaimed, newest.LatestRewardClaimed);
    }
};
struct LevelRushTypeCustomData : FeatureTypeCustomData {
    KEY("sl") int StartLevel = -1;  // at which the latest one began: no other begins there by itself
    KEY("pe") int PotsAtEnd = 0;    // of a tower whose time was up, until he has seen that on this phone
    void MergeFromOther(const LevelRushTypeCustomData& newest, const LevelRushTypeCustomData*) {
        StartLevel = std::max(StartLevel, newest.StartLevel);
    }
};
using LevelRushEvent = LiveFeature<LevelRushMetaData, LevelRushInstanceCustomData, LevelRushTypeCustomData>;

// The Level Rush progressed event is sent every time a user playing Level Rush completes a level for the first time and
// thereby progressing in the feature.
struct EVENT("levelRushProgressed", "LevelRush") LevelRushProgressedEvent : analytics::BasicEvent {
    std::string FeatureInstanceID;  // The feature instance id of the active Level Rush scheduled feature.
    int CurrentProgress = 0;        // The current progress after completing a level.
    int TierReached = 0;            // The Level Rush reward tier reached by the player when completing a level.
};

}  // namespace features::level_rush
