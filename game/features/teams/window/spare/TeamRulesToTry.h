#pragma once

// Rules for trying out the teams, whatever is configured: help lasts minutes, and one may ask for it every ten seconds.

#include "game/features/teams/team/MyTeam.h"

namespace features::teams {

inline TeamConfig TeamRulesToTry() {
    using Item = economy::InventoryItem;
    return {
        .Enabled = true,
        .RequestCooldownDuration = 10,
        .EnableBoostersHelpRequests = true,
        .BoosterTiers = {{3, 2}, {6, 5}, {10, 10}},
        .HelpBoosters = {
            {Item::BoosterRocket_Unlimited, 1}, {Item::BoosterBomb_Unlimited, 1}, {Item::BoosterMagic_Unlimited, 1}}};
}

}  // namespace features::teams
