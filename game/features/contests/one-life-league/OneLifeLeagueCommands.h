#pragma once

// For the console: how the list looks with others in it, and how a name climbs.

#include "game/features/contests/one-life-league/OneLifeLeague.h"

namespace features::contests {

COMMAND("OneLifeLeague.AddFakeLeaderboardUsers",
        "Adds 49 made-up players to the list; their points are multiplied by this. With \"false\" behind it they go "
        "again") void
AddClimbers(OneLifeLeague& system, std::optional<int> multiplier = {}, std::optional<bool> shown = {});
COMMAND("OneLifeLeague.ReplayLeaderboardAnimation",
        "Whether the player's name climbs from the last place whenever the list opens") void
ClimbAgain(OneLifeLeague& system, std::optional<bool> again = {});

}  // namespace features::contests
