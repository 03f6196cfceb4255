#pragma once

// For the console.

#include "game/features/contests/attempts-tournament/AttemptsTournamentSystems.h"

namespace features::contests {

COMMAND("AttemptsTournament.AddFakeLeaderboardUsers",
        "Adds 49 made-up players to the garden show's list, or with \"false\" takes them away again") void
AddGrowers(AttemptsTournamentMP& system, std::optional<bool> shown = {});
COMMAND("AttemptsTournament.ForceAllowRewards",
        "Whether the garden show's end comes, with all rewards, at each visit to the map") void
GiveAgain(AttemptsTournamentMP& system, std::optional<bool> again = {});

}  // namespace features::contests
