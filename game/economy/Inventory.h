#pragma once

// What the player owns. Read this first.
//
//     inventory.Add(InventoryItem::Coin, 50, "LevelReward");              // the tag says why, for statistics
//     if (inventory.GetAmount("Coin") >= price) inventory.Consume("Coin", price, "Continue");
//     On changed{inventory.InventoryChanged, [this](const ItemChangeInfo& change) { … }};
//
// Amounts live in one saved record. Whoever shows them to the player asks the VisualInventory, which waits until a reward
// has flown to its counter. What refills or runs out by itself: TimedItems.h. Lives: Lives.h.

#include "engine/base/Event.h"
#include "game/economy/Items.h"
#include "game/persistence/Saved.h"

namespace economy {

class InventoryItemMetaData;
class InventoryItemsDefinitions;

struct RECORD("in") InventoryPersistableState {
    KEY("it") std::map<std::string, int> items;
    // By a meeting with another phone of which nobody has heard yet; also if nothing changed.
    std::set<std::string> merged{};
    // What he can have only once and has bought, and its price. Whoever has done so on two phones pays once.
    KEY("once") std::map<std::string, ItemAmount> boughtOnce{};

    // What the player has gained or lost elsewhere since the last common state comes on top; of lives, the larger number.
    void MergeFromOther(const InventoryPersistableState& newest, const InventoryPersistableState* last);
    // Before it meets one with which it has nothing in common: then the larger number counts, and what is left of purchases
    // that only one of them knows shall come on top. What each game begins with was not paid for.
    using Amounts = std::map<std::string, int64_t>;
    void AddPaid(const InventoryPersistableState& other, const Amounts& paidHere, const Amounts& paidThere,
                 const Amounts& atFirst);
    int Get(const std::string& item) const {
        const auto found = items.find(item);
        return found == items.end() ? 0 : found->second;
    }
};

struct ItemChangeInfo {
    static constexpr auto Merged = "merge";  // as a cause: what other devices did; the amount is the new one
    std::string Item;
    int ChangeByAmount = 0;                     // what Set reports is the new amount
    std::optional<std::string> ProductOrCause;  // none: not for statistics
    std::optional<std::string> PurchaseSessionId, TransactionId;
};

class InventoryService {
public:
    InventoryService(const InventoryItemsDefinitions& definitions, persistence::UserSettings& settings);
    InventoryService(const InventoryService&) = delete;

    // At once, and in the order of subscription. A handler may change the inventory again: others then hear of the
    // later change first.
    Event<const ItemChangeInfo&> InventoryChanged;
    // Before that, for statistics: a change on this device, and how much there is after it.
    Event<const ItemChangeInfo&, int> Counted;
    // And by how much the player's other devices have changed an item: at each meeting for all that they have, also by 0.
    Event<const std::string&, int> ItemMerged;

    using Tag = std::optional<std::string>;
    // An item that is not defined is passed over; a negative amount throws.
    void Add(const std::string& item, int amount, Tag analyticsTag, std::string purchaseSessionId = {},
             std::string purchaseTransactionId = {});
    void Consume(const std::string& item, int amount, Tag analyticsTag);  // nothing if there is less than that
    // The same for a thing that he can have only once: he may buy it on his other phone too, before the two have met.
    void PayOnce(const std::string& thing, const std::string& item, int price, Tag analyticsTag);
    void Set(const std::string& item, int amount, Tag analyticsTag);
    int GetAmount(const std::string& item) const { return state->Get(item); }
    int Coins() const { return GetAmount(InventoryItem::Coin); }
    int Lives() const { return GetAmount(InventoryItem::Life); }

    std::string WhatIsMeantBy(const std::string& item) const;  // a wildcard's booster, or the item itself
    // By item: what the player gets in its place while it would be of no use to him; empty: the item itself.
    std::map<std::string, std::function<std::string()>> GivenInstead;
    // Of what he can have only once, and has: how many coins he gets in its place; 0: it is his.
    std::function<int(const std::string& item)> CoinsInstead = [](auto&) { return 0; };
    ItemAmount WhatHeGets(const ItemAmount& item) const;  // if it is given to him now

    bool DoesItemExist(const std::string& item) const { return Definition(item); }
    // Else there is nothing of it, or only later versions know it: what the service lists is for all versions.
    bool CanGive(const ItemAmount& item) const { return item.Amount > 0 && DoesItemExist(item.ItemId); }
    std::vector<ItemAmount> WhatCanBeGiven(std::vector<ItemAmount> items) const;  // coins for what he has already
    // Of a kind in ItemDefinitions.h; none if there is no such item, or if it is of another kind.
    template <class T = InventoryItemMetaData> T* GetItemMetaData(const std::string& item) const {
        return dynamic_cast<T*>(Definition(item));
    }
    const InventoryItemsDefinitions& Definitions() const { return definitions; }
    const std::map<std::string, int>& AllAmounts() const { return state->items; }

private:
    InventoryItemMetaData* Definition(const std::string& item) const;
    void Record(ItemChangeInfo change, int before);
    void TellOfMerged();

    const InventoryItemsDefinitions& definitions;
    persistence::UserSettings& settings;
    const persistence::Saved<InventoryPersistableState> state;
    std::map<std::string, int> known;  // as everybody has heard
    On synced;
};

COMMAND("item", "Adds to what the player has, or takes away: item NAME AMOUNT") std::string ChangeItem(
    InventoryService& inventory, SCHEMAENUM("InventoryItems") const std::string& item, int amount);

}  // namespace economy
