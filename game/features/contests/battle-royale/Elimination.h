#pragma once

// Who is still in the race after each level that the player wins. Nobody else plays it: this is drawn when his sprint
// begins, and stays as it is. Hard levels, and late ones, put out more players than others.
//
//     DrawPlayersLeft(*meta, {"normal", "hard", "normal"}, random)      // of 100 players: 77, 32, 9

#include "game/features/contests/battle-royale/BattleRoyaleData.h"
#include "game/foundation/Random.h"

namespace features::battle_royale {

// `levels` are the types of those that he will play, in their order. None without levels.
std::vector<int> DrawPlayersLeft(const BattleRoyaleMetaData& meta, const std::vector<std::string>& levels,
                                 foundation::IRandom& random);

// From `all` players to the `final` ones, each level by its share of the weights.
std::vector<int> DistributePlayers(int all, int final, const std::vector<int>& levelWeights);

}  // namespace features::battle_royale
