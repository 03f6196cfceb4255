#pragma once

// The player has pressed a chest to see what is in it. Each feature tells it of its own:
//
//     needs.analytics.LogEvent(TooltipEvent{.FeatureType = "Story", .RewardID = index + 1, .RewardQuantity = count});

#include "game/analytics/Events.h"

namespace analytics {

// The Tooltip event is sent everytime a tooltip with a reward is pressed
struct EVENT("Tooltip", "RewardsFlow") TooltipEvent : BasicEvent {
    std::optional<std::string> FeatureInstanceID;
    std::string FeatureType;
    DESCRIPTION(
        "Only for features with 2 sets of rewards: For season pass: Freepass and Seasonpass. For "
        "tournaments/collections: Regular and GroupGoals")
    std::optional<std::string> SubFeatureName;
    DESCRIPTION("For LR, gacha, beginner's luck, Story, group goals in tournaments/gatherings: 1 to 3. League: rank.")
    int RewardID = 0;
    int RewardQuantity = 0;                    // Total number of chests in the (sub)feature
    std::optional<std::string> RewardContext;  // For SP and gacha: chest or other (pet, outfit)
};

}  // namespace analytics
