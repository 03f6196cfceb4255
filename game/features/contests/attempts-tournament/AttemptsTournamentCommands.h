#pragma once

// For the console.

#include "game/features/contests/attempts-tournament/AttemptsTournamentSystems.h"

namespace features::contests {

COMMAND("AttemptsTournament.AddFakeLeaderboardUsers", "Adds 49 made-up players to the garden show's list") void
AddGrowers(AttemptsTournamentMP& system);
COMMAND("AttemptsTournament.ForceAllowRewards",
        "Whether the garden show's end comes, with all rewards, at each visit to the map") void
GiveAgain(AttemptsTournamentMP& system, bool again);

}  // namespace features::contests
