#include "game/economy/VisualInventory.h"

#include "game/economy/Inventory.h"
#include "game/foundation/Logging.h"

namespace economy {

VisualInventory::VisualInventory(InventoryService& inventory, RewardArea& rewardArea)
    : RewardAreaModel(rewardArea), inventory(inventory) {
    changed = On(inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (animations == 0) VisualInventoryChanged.Raise(change.Item);
    });
}

int VisualInventory::AmountNotSeen(const std::string& item) const {
    int amount = 0;
    NotSeen.Raise(item, amount);
    return amount;
}

int VisualInventory::AmountSeen(const std::string& item) const {
    return inventory.GetAmount(item) - AmountNotSeen(item);
}

int VisualInventory::ExactAmount(const std::string& item) const {
    if (!IsFrozen()) return AmountSeen(item);
    const auto found = snapshot.find(item);
    return found == snapshot.end() ? 0 : found->second;
}

void VisualInventory::SetVisualAmount(const std::string& item, int amount) {
    snapshot[item] = amount;
    VisualInventoryChanged.Raise(item);
}

void VisualInventory::TakeSnapshot() {
    if (IsFrozen()) return;
    snapshot.clear();
    for (auto& [item, amount] : inventory.AllAmounts()) snapshot[item] = AmountSeen(item);
    for (auto& [item, amount] : onTheWay) snapshot[item] -= amount;  // was there before anybody began to show it
}

void VisualInventory::Hold(int& count) {
    TakeSnapshot();
    ++count;
}

void VisualInventory::Release(int& count) {
    if (count == 0) return;
    --count;
    if (!IsFrozen()) TellOfDifferences();
}

void VisualInventory::ResetUpdates() {
    if (std::exchange(pauses, 0) > 0 && !IsFrozen()) TellOfDifferences();
}

// The counters may have stood still already, since before he got them.
std::shared_ptr<void> VisualInventory::HoldBack(const std::vector<ItemAmount>& items) {
    PauseUpdates();
    for (auto& item : ItemAmount::GetMergedItems(items)) {
        const int before = AmountSeen(item.ItemId) - item.Amount;
        SetVisualAmount(item.ItemId, std::min(ExactAmount(item.ItemId), before));
    }
    return {nullptr, [this](void*) { UnpauseUpdates(); }};
}

// What has changed meanwhile, such as a life that came back while coins were flying.
void VisualInventory::TellOfDifferences() {
    auto shown = std::exchange(snapshot, {});
    for (auto& [item, amount] : inventory.AllAmounts()) shown.try_emplace(item, 0);
    for (auto& [item, amount] : shown)
        if (amount != AmountSeen(item)) VisualInventoryChanged.Raise(item);
}

std::shared_ptr<InventoryItemAnimator> VisualInventory::CreateAnimator(InventoryItemAnimator::Options options) {
    return std::make_shared<InventoryItemAnimator>(*this, inventory, std::move(options));
}

Routine<> VisualInventory::Animate(std::vector<ItemAmount> items, StartPoint itemPositions) {
    auto animator = CreateAnimator({.reportInstantly = false, .initialize = false});
    for (auto& item : items) animator->AddAnimatingItemTransaction(item.ItemId, item.Amount);
    co_await animator->Animate(std::move(itemPositions), false);
}

Routine<> VisualInventory::AnimateDeltaValues(std::vector<ItemAmount> items, StartPoint itemPositions) {
    auto animator = CreateAnimator({.reportInstantly = false, .initialize = false});
    for (auto& item : items) animator->AddAnimatingItem(item.ItemId, item.Amount);
    co_await animator->Animate(std::move(itemPositions), false);
}

// ---- Transactions ----

void InventoryItemTransaction::Add(const std::vector<ItemAmount>& rewardItems, const std::string& analyticsTag) {
    for (auto& item : rewardItems)
        if (const ItemAmount given = Grant(item, analyticsTag); given.Amount != 0) items.push_back(given);
}

void VisualInventoryTransaction::ShowLater() {
    notSeen.emplace(visual.NotSeen, [this](const std::string& item, int& amount) {
        amount += ItemAmount::GetAmount(GetItems(), item);
    });
    Resume();
}

void VisualInventoryTransaction::BeginShow() {
    if (!std::exchange(isPaused, true)) visual.PauseUpdates();
    notSeen.reset();
}

Routine<> VisualInventoryTransaction::Animate(StartPoint itemPositions) {
    BeginShow();
    OnExit resume{[this] { Resume(); }};
    co_await visual.Animate(GetItems(), std::move(itemPositions));
}

Routine<> VisualInventoryDeltaValuesTransaction::Animate(StartPoint itemPositions) {
    visual.PauseUpdates();
    OnExit resume{[this] { visual.UnpauseUpdates(); }};
    co_await visual.AnimateDeltaValues(GetItems(), std::move(itemPositions));
}

ItemAmount InventoryTransaction::Grant(const ItemAmount& item, const std::string& analyticsTag) {
    const ItemAmount given = inventory.WhatHeGets(item);
    if (given.Amount <= 0 || !inventory.DoesItemExist(given.ItemId)) {  // nor will he see it
        Log::Warning("Rewards", "There is no reward of {} '{}'", item.Amount, item.ItemId);
        return {};
    }
    inventory.Add(given.ItemId, given.Amount, analyticsTag);
    return given;
}

}  // namespace economy
