#pragma once

// Nobody plays against the player; these are who he sees. They come from the event's id and the number of his sprint: the
// same faces at the same places until the next one begins, also after a restart.
//
//     const auto others = GetAvatars(SeedOf(race), 99);

#include "game/accounts/Portraits.h"
#include "game/features/contests/battle-royale/BattleRoyale.h"

namespace features::battle_royale {

int SeedOf(const BattleRoyale& race);
std::vector<accounts::Avatar> GetAvatars(int seed, int amount);  // the first of more are the same
// x from -1 to 1, y from 0 to 1: how far each stands from where he would.
std::vector<Vec2> GetOffsets(int seed, int amount);

}  // namespace features::battle_royale
