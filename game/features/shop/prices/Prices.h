#pragma once

// What a coin costs in each place where the game sells something for money: read from the packaged configuration and the
// schedule, with all other goods weighed by game/economy/ItemValues.h.
//
//     build/dev/prices >docs/prices.md
//
// An offer must be worth its name: whoever buys it gets more for his money than by any pack of coins up to its price. The test
// beside this refuses one that isn't, and a discount that is larger on its label than in truth, or than from its struck-out price.

#include "game/economy/ItemValues.h"
#include "game/foundation/Names.h"

namespace features::prices {

struct Sold {
    std::string where, what;
    double price = 0;      // in the currency of the list
    bool inCoins = false;  // or in coins
    std::vector<economy::ItemAmount> goods;
    double before = 0;  // its struck-out price, as the price is; 0: none
    int discount = 0;   // percent, as its label says
    double worth = 0;   // in coins
    double CoinsForOne() const { return worth / price; }
    bool IsCoinsOnly() const { return goods.size() == 1 && goods.front().ItemId == economy::InventoryItem::Coin; }
};
std::vector<Sold> AllThatIsSold();  // the cheapest first
// By the best pack of coins that costs no more.
double CoinsForOneInShop(const std::vector<Sold>& all, const Sold& other);

std::string PricePage(const std::vector<Sold>& all);

}  // namespace features::prices
