#include "game/features/contests/one-life-league/OneLifeLeagueCommands.h"

namespace features::contests {

// Three far ahead, the others close together.
void AddClimbers(OneLifeLeague& system, std::optional<int> multiplier, std::optional<bool> shown) {
    if (!shown.value_or(true)) return system.league.MakeUpPlayers(nullptr);
    system.league.MakeUpPlayers([times = multiplier.value_or(1)](int place) {
        return times * (place < 3 ? 60 - 15 * place : (49 - place) / 2);
    });
}

void ClimbAgain(OneLifeLeague& system, std::optional<bool> again) { system.league.climbsAgain = again.value_or(true); }

}  // namespace features::contests
