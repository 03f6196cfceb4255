#include "game/features/contests/attempts-tournament/AttemptsTournamentCommands.h"

namespace features::contests {

// Every fifth one has as many points as the one before.
void AddGrowers(AttemptsTournamentMP& system, std::optional<bool> shown) {
    if (!shown.value_or(true)) return system.show.league.MakeUpPlayers(nullptr);
    system.show.league.MakeUpPlayers([](int place) { return 490 - 10 * place + (place % 5 == 0 ? 10 : 0); });
}

void GiveAgain(AttemptsTournamentMP& system, std::optional<bool> again) {
    system.show.league.givesAgain = again.value_or(true);
}

}  // namespace features::contests
