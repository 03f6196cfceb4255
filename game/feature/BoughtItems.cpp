#include "game/feature/BoughtItems.h"

#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Assets.h"
#include "game/views/UISetup.h"

namespace features {

// An animal ends there, too.
std::vector<ItemAmount> BoughtItems::InInventory(const std::vector<GameItem>& items) {
    std::vector<ItemAmount> amounts;
    for (auto& item : items)
        if (item.ItemType == InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE || item.ItemType == "Pet")
            amounts.push_back({item.ItemId, item.Amount});
    return amounts;
}

std::vector<GameItem> BoughtItems::GivenFor(std::vector<GameItem> items, const InventoryService& inventory) {
    for (auto& [type, item, amount] : items) {
        if (type != InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE) continue;
        const ItemAmount given = inventory.WhatHeGets({item, amount});
        std::tie(item, amount) = std::tie(given.ItemId, given.Amount);
    }
    return items;
}

Routine<> BoughtItems::Show(std::vector<ItemAmount> items, std::string context) const {
    if (items.empty()) co_return;
    audio::Sounds::Play(foundation::SingletonAsset<views::UISetup>::Instance().purchaseSuccessful);
    DefaultRewardData show;
    show.BlockOtherViews = true;
    show.Context = std::move(context);
    co_await shows.Show(shows.Grant(items, ""), show);
}

Routine<> BoughtItems::ShowAt(Vec3 place, std::vector<ItemAmount> items) const {
    QuickRewardData show;
    show.WorldPos = place;
    co_await shows.Show(shows.Grant(items, ""), show);
}

}  // namespace features
