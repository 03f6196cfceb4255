#include "game/features/contests/one-life-league/OneLifeLeagueCommands.h"

namespace features::contests {

// Three far ahead, the others close together.
void AddClimbers(OneLifeLeague& system, int multiplier) {
    system.league.MakeUpPlayers(
        [multiplier](int place) { return multiplier * (place < 3 ? 60 - 15 * place : (49 - place) / 2); });
}

void ClimbAgain(OneLifeLeague& system, bool again) { system.league.climbsAgain = again; }

}  // namespace features::contests
