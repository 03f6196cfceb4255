#include "game/levelplay/Boosters.h"

#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"

namespace levelplay {

int BoosterConfig::GetUnlockAmount(const std::string& boosterId) const {
    const auto found = std::ranges::find(UnlockAmounts, boosterId, &UnlockAmount::BoosterId);
    return found == UnlockAmounts.end() ? 0 : std::max(found->Amount, 0);
}

Booster::Booster(const BoosterMetaData& metaData, const economy::InventoryService& inventory,
                 economy::UnlimitedItemsService& unlimitedItems, const MainLevelsManager& levels)
    : MetaData(metaData), inventory(inventory), unlimitedItems(unlimitedItems), levels(levels) {
    for (auto* item : inventory.Definitions().GetAllItemsMetaData<UnlimitedBoosterMetaData>())
        if (!unlimited && item->CorrespondingItem == Id()) unlimited = item;
    if (unlimited)
        expired = On(unlimitedItems.UnlimitedItemExpired, [this](const std::string& item) {
            if (item == unlimited->Id()) SetSelected(false);
        });
}

void Booster::SetSelected(bool value) {
    selected = value;
    SelectedChanged.Raise(*this);
}

void Booster::SetFree(bool value) {
    free = value;
    FreeChanged.Raise(*this);
}

int Booster::GetUnlimitedTimeLeft() const { return unlimited ? unlimitedItems.GetTimeLeft(unlimited->Id()) : 0; }

BoosterModel::BoosterModel(economy::InventoryService& inventory, economy::UnlimitedItemsService& unlimitedItems,
                           const MainLevelsManager& levels, const std::vector<std::string>& order)
    : inventory(inventory), unlimitedItems(unlimitedItems) {
    changed =
        On(inventory.InventoryChanged, [this](const economy::ItemChangeInfo& change) { InventoryChanged(change); });
    for (auto* item : inventory.Definitions().GetAllItemsMetaData<BoosterMetaData>())
        boosters.push_back(std::make_unique<Booster>(*item, inventory, unlimitedItems, levels));
    std::ranges::stable_sort(boosters, {}, [&](auto& booster) {
        const auto place = std::ranges::find(order, booster->Id());
        return place == order.end() ? -1 : place - order.begin();
    });
    for (auto& booster : boosters)
        selections.emplace_back(booster->SelectedChanged, [this](Booster& changedOne) {
            (changedOne.Selected() ? BoosterSelected : BoosterDeselected).Raise(changedOne);
        });
}

Booster* BoosterModel::Find(const std::string& id) const {
    const auto found = std::ranges::find(boosters, id, [](auto& booster) { return booster->Id(); });
    return found == boosters.end() ? nullptr : found->get();
}

void BoosterModel::DeselectAll() {
    for (auto& booster : boosters) booster->SetSelected(false);
}

// Of an unlimited booster one owns seconds, and they run from now on.
void BoosterModel::InventoryChanged(const economy::ItemChangeInfo& change) {
    if (change.ChangeByAmount < 1 || !inventory.GetItemMetaData<UnlimitedBoosterMetaData>(change.Item)) return;
    inventory.Consume(change.Item, change.ChangeByAmount, "");
    unlimitedItems.Add(change.Item, change.ChangeByAmount, change.ProductOrCause.value_or(""),
                       change.PurchaseSessionId.value_or(""), change.TransactionId.value_or(""));
}

int Booster::Amount() const { return inventory.GetAmount(Id()); }

}  // namespace levelplay
