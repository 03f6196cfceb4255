/*
 * Declares console commands that switch the race on or off and set how far the current sprint has
 * come, all working on the system they are given.
 */
#pragma once

// For the console.

#include "game/features/contests/battle-royale/BattleRoyaleSystem.h"

namespace features::battle_royale {

COMMAND("BattleRoyale.TryActivate", "Attempts to activate the feature") std::string TryActivate(
    BattleRoyaleSystem& system);
COMMAND("BattleRoyale.TryDeactivate", "Attempts to deactivate the feature") std::string TryDeactivate(
    BattleRoyaleSystem& system);
COMMAND("BattleRoyale.StartNewSprint", "Starts a new sprint") void StartNewSprint(BattleRoyaleSystem& system);
COMMAND("BattleRoyale.SetSuccess", "Set to success") void SetSuccess(BattleRoyaleSystem& system);
COMMAND("BattleRoyale.SetCurrentNumberOfPlayers", "Sets current number of players") void SetCurrentNumberOfPlayers(
    BattleRoyaleSystem& system, int numberOfPlayers);
// Counts levels already won, so one less than required leaves a single level to win.
COMMAND("BattleRoyale.SetSuccessIndex", "Sets current number of successes") void SetCurrentSuccessIndex(
    BattleRoyaleSystem& system, int successIndex);

}  // namespace features::battle_royale
