#pragma once

// The gifts behind links, from the console. What the service answers comes in the log.

#include "engine/types/Marks.h"

namespace features::engagement_rewards {

struct EngagementRewards;

COMMAND("PrintPendingRewardIdentifiers", "Logs all pending reward identifiers.") std::string
PrintPendingRewardIdentifiers(EngagementRewards& rewards);
COMMAND("GetRewards", "Logs all pending rewards.") std::string GetRewards(EngagementRewards& rewards);
COMMAND("ConsumeRewards", "Consume all pending rewards.") std::string ConsumeRewards(EngagementRewards& rewards);

}  // namespace features::engagement_rewards
