#include "game/economy/Inventory.h"

#include "engine/assets/Resources.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/Localization.h"
#include "game/persistence/UserSettings.h"

namespace economy {

// ---- Items ----

int ItemAmount::GetAmount(const std::vector<ItemAmount>& list, const std::string& item) {
    const auto found = std::ranges::find(list, item, &ItemAmount::ItemId);
    return found == list.end() ? 0 : found->Amount;
}

std::vector<ItemAmount> ItemAmount::GetMergedItems(const std::vector<ItemAmount>& list) {
    std::vector<ItemAmount> merged;
    for (auto& entry : list) {
        const auto found = std::ranges::find(merged, entry.ItemId, &ItemAmount::ItemId);
        if (found == merged.end()) {
            merged.push_back(entry);
        } else {
            found->Amount += entry.Amount;
        }
    }
    return merged;
}

std::string InventoryItemMetaData::GetFormattedString(int value) const {
    return L::Format("x{0}", L::FormatNumber(value));
}
std::string UnlimitedItemMetaData::GetFormattedString(int value) const {
    return L::FormatSecondsAsColumnSeparated(value, "", DetailedHoursFormatting);
}

InventoryItemsDefinitions::Items InventoryItemsDefinitions::LoadItems() {
    return engine::Resources::LoadAll<InventoryItemMetaData>("InventoryItemsDefinition");
}

std::vector<std::string> InventoryItemIds() {
    std::vector<std::string> ids;
    for (auto& item : engine::Resources::LoadAll<InventoryItemMetaData>("InventoryItemsDefinition"))
        ids.push_back(item->Id());
    return ids;
}

// ---- Inventory ----

InventoryService::InventoryService(const InventoryItemsDefinitions& definitions, persistence::UserSettings& settings)
    : definitions(definitions), settings(settings), state(settings) {
    known = state->items;
    synced = On(settings.SettingsSynced, [this] { TellOfMerged(); });
}

InventoryItemMetaData* InventoryService::Definition(const std::string& item) const {
    return definitions.GetItemMetaData(item);
}

std::string InventoryService::WhatIsMeantBy(const std::string& item) const {
    if (const auto instead = GivenInstead.find(item); instead != GivenInstead.end())
        if (const std::string other = instead->second(); !other.empty()) return other;
    auto* wildcard = GetItemMetaData<WildcardBoosterMetaData>(item);
    if (!wildcard) return item;
    return GetAmount(wildcard->boosterB) < GetAmount(wildcard->boosterA) ? wildcard->boosterB : wildcard->boosterA;
}

static ItemAmount InCoins(const InventoryService& inventory, const ItemAmount& item) {
    const int coins = inventory.CoinsInstead(item.ItemId);
    return coins > 0 ? ItemAmount{InventoryItem::Coin, coins * item.Amount} : item;
}

ItemAmount InventoryService::WhatHeGets(const ItemAmount& item) const {
    const ItemAmount given = InCoins(*this, item);
    return {WhatIsMeantBy(given.ItemId), given.Amount};
}

std::vector<ItemAmount> InventoryService::WhatCanBeGiven(std::vector<ItemAmount> items) const {
    std::erase_if(items, [this](auto& item) { return !CanGive(item); });
    for (auto& item : items) item = InCoins(*this, item);
    return items;
}

void InventoryService::Add(const std::string& named, int count, Tag analyticsTag, std::string purchaseSessionId,
                           std::string purchaseTransactionId) {
    if (count < 0) throw std::invalid_argument("Should not Add Negative amount");
    if (!DoesItemExist(named)) return;
    const auto [item, amount] = WhatHeGets({named, count});
    const int before = GetAmount(item);
    state->items[item] = static_cast<int>(std::min<int64_t>(int64_t{before} + amount, INT32_MAX));
    Record({item, amount, std::move(analyticsTag), std::move(purchaseSessionId), std::move(purchaseTransactionId)},
           before);
}

void InventoryService::Consume(const std::string& item, int amount, Tag analyticsTag) {
    const int before = GetAmount(item);
    if (before < amount) return;
    state->items[item] = before - amount;
    Record({item, -amount, std::move(analyticsTag)}, before);
}

void InventoryService::PayOnce(const std::string& thing, const std::string& item, int price, Tag analyticsTag) {
    if (GetAmount(item) < price) return;
    state->boughtOnce[thing] = {item, price};
    Consume(item, price, std::move(analyticsTag));
}

void InventoryService::Set(const std::string& item, int amount, Tag analyticsTag) {
    const int before = std::exchange(state->items[item], amount);
    Record({item, amount, std::move(analyticsTag)}, before);
}

std::string ChangeItem(InventoryService& inventory, const std::string& item, int amount) {
    if (!inventory.DoesItemExist(item)) throw std::invalid_argument("there is no item " + item);
    if (amount >= 0) {
        inventory.Add(item, amount, "Console");
    } else {
        inventory.Consume(item, std::min(-amount, inventory.GetAmount(item)), "Console");
    }
    return fmt::format("{} {}", item, inventory.GetAmount(item));
}

// What came from another phone meanwhile is told once the two are through with each other.
void InventoryService::Record(ItemChangeInfo change, int before) {
    known[change.Item] += GetAmount(change.Item) - before;
    Counted.Raise(change, GetAmount(change.Item));
    InventoryChanged.Raise(change);
    settings.SaveLocalSettings();
}

void InventoryService::TellOfMerged() {
    const auto before = std::exchange(known, state->items);
    const auto merged = std::exchange(state->merged, {});
    for (auto& [item, amount] : std::map(known)) {
        const auto found = before.find(item);
        const bool hasChanged = found == before.end() || found->second != amount;
        if (merged.contains(item))  // and not all that another player on this phone has
            ItemMerged.Raise(item, amount - (found == before.end() ? 0 : found->second));
        if (hasChanged) InventoryChanged.Raise({item, amount, ItemChangeInfo::Merged});
    }
}

void InventoryPersistableState::MergeFromOther(const InventoryPersistableState& newest,
                                               const InventoryPersistableState* last) {
    std::map<std::string, int64_t> paidTwice;
    for (auto& [thing, price] : newest.boughtOnce) {
        if (last && boughtOnce.contains(thing) && !last->boughtOnce.contains(thing))
            paidTwice[price.ItemId] += price.Amount;
        boughtOnce[thing] = price;
    }
    for (auto& [item, amount] : newest.items) {
        const bool isLarger = !last || item == InventoryItem::Life;
        const int64_t sum =
            isLarger ? std::max(amount, Get(item)) : int64_t{amount} + Get(item) - last->Get(item) + paidTwice[item];
        items[item] = static_cast<int>(std::clamp<int64_t>(sum, 0, INT32_MAX));
        merged.insert(item);
    }
}

void InventoryPersistableState::AddPaid(const InventoryPersistableState& other, const Amounts& paidHere,
                                        const Amounts& paidThere, const Amounts& atFirst) {
    Amounts all = paidHere;
    all.insert(paidThere.begin(), paidThere.end());
    for (auto& item : std::views::keys(all)) {
        if (item == InventoryItem::Life) continue;
        const auto in = [&](const Amounts& amounts) {
            const auto found = amounts.find(item);
            return found == amounts.end() ? 0 : found->second;
        };
        const auto left = [&](const InventoryPersistableState& state, const Amounts& paid) {
            return std::clamp<int64_t>(state.Get(item) - in(atFirst), 0, in(paid));
        };
        const int64_t sum =
            persistence::LargerWithPaid(Get(item), left(*this, paidHere), other.Get(item), left(other, paidThere));
        items[item] = static_cast<int>(std::min<int64_t>(sum, INT32_MAX));
    }
}

}  // namespace economy
