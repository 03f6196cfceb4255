#pragma once

// Shows the player what he has just bought, and already has:
//
//     const auto result = co_await needs.shop.Purchase(purchase, "Shop");
//     if (result.Success) co_await needs.bought.Show(purchase->Rewards);

#include "game/economy/GameItems.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/RewardGiver.h"

namespace features {

class BoughtItems {
public:
    BoughtItems(VisualInventoryDeltaValuesTransactionFactory& transactions, IRewardFlowFactory& flows)
        : shows(transactions, flows) {}

    Routine<> Show(std::vector<ItemAmount> items, std::string context = {}) const;
    Routine<> Show(const std::vector<GameItem>& items, std::string context = {}) const {  // what is in the inventory
        return Show(InInventory(items), std::move(context));
    }
    Routine<> ShowAt(Vec3 place, std::vector<ItemAmount> items) const;  // quickly, where they were bought
    static std::vector<ItemAmount> InInventory(const std::vector<GameItem>& items);
    // What he gets for them now, to be asked before he has it: then another booster would be meant by "any", and coins by
    // an animal.
    static std::vector<GameItem> GivenFor(std::vector<GameItem> items, const InventoryService& inventory);

private:
    const RewardGiver shows;
};

}  // namespace features
