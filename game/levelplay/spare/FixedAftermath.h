#pragma once

// What a win is worth wherever the show after it is tried without the game's settings:
//
//     const auto plan = CoinAftermath::MakePlan(board, fixedAftermath);

#include "game/levelplay/Aftermath.h"

namespace levelplay {

inline const CoinAftermathConfigSettings fixedAftermath{
    .BaseCoinsAmount = 50,
    .BoostersSettings = {.Rocket = {1, 5}, .Bomb = {2, 1}, .Magic = {3}, .HelperMissile = {1}, .Cross = {2}}};

}  // namespace levelplay
