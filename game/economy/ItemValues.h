#pragma once

// What each thing that a player can win is worth, in coins. Whoever decides what a feature gives weighs it by these, so that
// a coin is worth the same everywhere; a new item gets its value in configuration.list/ItemValues.json.
//
//     values->Of({{"Coin", 50}, {"BoosterRocket", 1}})          // 77

#include "game/economy/Items.h"

namespace economy {

struct CONFIG("ItemValues") ItemValues {
    KEY("Values") std::map<std::string, double> Values;  // of one; of what lasts a while, of an hour
    double Of(const ItemAmount& item) const;             // throws if nobody knows it
    double Of(const std::vector<ItemAmount>& items) const;
};

}  // namespace economy
