#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/economy/LivesViews.h"
#include "game/foundation/Localization.h"

namespace standins {

using composition::StandIn;

// Sells lives for coins at a fixed price, without a shop behind it.
class LivesPurchaser : public StandIn, public economy::ILivesPurchaser {
public:
    explicit LivesPurchaser(economy::InventoryService& inventory) : inventory(inventory) {}
    std::string GetFormattedPrice() const override { return L::FormatNumber(price); }
    Routine<bool> TryBuyLives() override {
        if (inventory.Coins() < price) co_return false;
        inventory.Consume(economy::InventoryItem::Coin, price, "Lives");
        inventory.Add(economy::InventoryItem::ExtraLives, 1, "Lives");
        co_return true;
    }

private:
    static constexpr int64_t price = 900;
    economy::InventoryService& inventory;
};

}  // namespace standins
