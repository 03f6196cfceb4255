#pragma once

// For the console: how the list looks with others in it, and how a name climbs.

#include "game/features/contests/one-life-league/OneLifeLeague.h"

namespace features::contests {

COMMAND("OneLifeLeague.AddFakeLeaderboardUsers",
        "Adds 49 made-up players to the list; their points are multiplied by this") void
AddClimbers(OneLifeLeague& system, int multiplier = 1);
COMMAND("OneLifeLeague.ReplayLeaderboardAnimation",
        "Whether the player's name climbs from the last place whenever the list opens") void
ClimbAgain(OneLifeLeague& system, bool again = true);

}  // namespace features::contests
