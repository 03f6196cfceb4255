#pragma once

// The player has pressed a chest to see what is in it. Each feature tells it of its own:
//
//     needs.analytics.LogEvent(TooltipEvent{.FeatureType = "Story", .RewardID = index + 1, .RewardQuantity = count});

#include "game/analytics/Events.h"

namespace analytics {

struct EVENT("Tooltip", "RewardsFlow") TooltipEvent : BasicEvent {
    std::optional<std::string> FeatureInstanceID;
    std::string FeatureType;
    std::optional<std::string> SubFeatureName;  // where a feature has two rows of rewards: Regular, GroupGoals …
    int RewardID = 0;                           // from 1; or the rank
    int RewardQuantity = 0;                     // of all
    std::optional<std::string> RewardContext;   // chest, pet …
};

}  // namespace analytics
