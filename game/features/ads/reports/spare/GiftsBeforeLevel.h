#pragma once

// What AdReports::giftsBeforeLevel holds, in short, for statistics.

#include "game/economy/Items.h"

namespace features::ads {

int CountBoosters(const std::vector<economy::ItemAmount>& gifts);   // all but moves
std::string TextOf(const std::vector<economy::ItemAmount>& gifts);  // "ExtraMoves:3,BoosterBomb:1"

}  // namespace features::ads
