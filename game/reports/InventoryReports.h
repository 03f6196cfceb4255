#pragma once

// Where coins, lives and boosters come from, and what they are spent on. Changes without a cause are nobody's business.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/economy/GameItems.h"
#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"

namespace accounts {
class ExternalAccountRepository;
}

namespace reports {

struct EVENT() BasicItemsChangedEvent : analytics::BasicEvent {
    int TotalAmount = 0;          // after the change
    std::string ShopItemProduct;  // the cause: what he has bought, or what it was given or spent for
};
struct EVENT() ItemsChangedEvent : BasicItemsChangedEvent {
    std::string ItemType;  // the item's id
};
// The player has got coins.
struct EVENT("coinsReceived", "Inventory") CoinsReceivedEvent : BasicItemsChangedEvent {
    int AmountReceived = 0;                        // by this change
    std::optional<std::string> TransactionId;      // of a purchase for money
    std::optional<std::string> PurchaseSessionId;  // of the visit to the shop
};
// The player has spent coins.
struct EVENT("coinsUsed", "Inventory") CoinsUsedEvent : BasicItemsChangedEvent {
    int AmountUsed = 0;  // by this change
};
// The player has got something else than coins.
struct EVENT("itemsReceived", "Inventory") ItemsReceivedEvent : ItemsChangedEvent {
    int AmountReceived = 0;                        // by this change; where an amount was set, all that there is
    std::optional<std::string> TransactionId;      // of a purchase for money
    std::optional<std::string> PurchaseSessionId;  // of the visit to the shop
};
// The player has used something else than coins.
struct EVENT("itemsUsed", "Inventory") ItemsUsedEvent : ItemsChangedEvent {
    int AmountUsed = 0;  // by this change
};

// Something costs nothing for a while.
struct EVENT("unlimitedItemActivated", "Inventory") UnlimitedItemActivatedEvent : analytics::BasicEvent {
    std::string ItemType;          // the unlimited item's id
    int TimeUnlimited = 0;         // seconds that came on top
    bool CurrentlyActive = false;  // before
    int TotalTimeUnlimited = 0;    // seconds, with what was left before
    std::string ShopItemProduct;   // the cause: what he has bought, or what it was given for
};

// What the player has won or spent on his other devices.
struct EVENT("itemsAndCoinsReceivedFromCloudMerging", "Inventory") ItemsAndCoinsReceivedFromCloudMergingEvent {
    std::string ItemType;                   // the item's id
    int AmountReceived = 0;                 // may be negative
    int TotalAmount = 0;                    // here, after that
    std::string Context;                    // The current context in which the user has started playing the game.
    std::string FlowLocation;               // A path of flows, that contains all currently active flows for the user
    int UserLives = 0;                      // The amount of lives the user has.
    int UserProgression = 0;                // The highest level human number that the user can play.
    std::optional<std::string> FacebookId;  // of who has signed in there
    std::optional<std::string> AppleId;     // of who has signed in there
};

// Gifts of kinds that are not the inventory's.
struct EVENT("gameItemsReceived") GameItemsReceivedEvent {
    std::string PackageId;  // the same for all that came together
    std::string Domain;     // the kind
    std::string Item;       // its id among those of its kind
    int Amount = 0;         // of it
};

struct GameItemsReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        economy::GameItemsDistributor& items;
    } needs;
    On given{needs.items.PackageDistributed, [this](const economy::GameItemsDistributionPackage& given) {
                 for (auto& [id, amount] : given.Package.items)
                     needs.analytics.LogEvent(GameItemsReceivedEvent{given.Package.id, id.domain, id.item, amount});
             }};
    On lost{needs.items.ItemNotConsumed, [this](const economy::GameItemAmount& item) {
                needs.analytics.LogEvent(analytics::ClientErrorEvent{
                    .errorName = fmt::format("GameItem '{}' was not consumed", item.id.ToString())});
            }};
};

struct InventoryReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        economy::InventoryService& inventory;
        economy::UnlimitedItemsService& unlimitedItems;
        accounts::ExternalAccountRepository& accounts;
    } needs;
    On changed{needs.inventory.Counted,
               [this](const economy::ItemChangeInfo& change, int total) { Tell(change, total); }};
    On merged{needs.inventory.ItemMerged, [this](const std::string& item, int change) { TellOfMerged(item, change); }};
    On unlimited{needs.unlimitedItems.UnlimitedItemAdded, [this](const economy::ItemChangeInfo& change, int before) {
                     needs.analytics.LogEvent(
                         UnlimitedItemActivatedEvent{.ItemType = change.Item,
                                                     .TimeUnlimited = change.ChangeByAmount,
                                                     .CurrentlyActive = before > 0,
                                                     .TotalTimeUnlimited = before + change.ChangeByAmount,
                                                     .ShopItemProduct = change.ProductOrCause.value_or("")});
                 }};

    void Tell(const economy::ItemChangeInfo& change, int total) const;
    void TellOfMerged(const std::string& item, int change) const;
};

}  // namespace reports
