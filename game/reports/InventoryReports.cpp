/*
 * Reports changes of the inventory as analytics events. Tell picks one of four event types by coin
 * or item and by the sign of the change, while TellOfMerged reports what a merge brought, with the
 * signed-in account.
 */
#include "game/reports/InventoryReports.h"

#include "game/accounts/ExternalAccounts.h"

namespace reports {

void InventoryReports::Tell(const economy::ItemChangeInfo& change, int total) const {
    if (!change.ProductOrCause || change.ChangeByAmount == 0) return;
    auto log = [&](auto event) {
        event.TotalAmount = total;
        event.ShopItemProduct = *change.ProductOrCause;
        // Coin events have no ItemType, so the field is filled only where the type has one.
        if constexpr (requires { event.ItemType; }) event.ItemType = change.Item;
        if constexpr (requires { event.AmountUsed; }) {
            // Used amounts are sent as positive numbers: a change of -3 becomes AmountUsed 3.
            event.AmountUsed = -change.ChangeByAmount;
        } else {
            event.AmountReceived = change.ChangeByAmount;
            event.TransactionId = change.TransactionId;
            event.PurchaseSessionId = change.PurchaseSessionId;
        }
        needs.analytics.LogEvent(event);
    };
    const bool isCoin = change.Item == economy::InventoryItem::Coin, isUsed = change.ChangeByAmount < 0;
    if (isCoin)
        isUsed ? log(CoinsUsedEvent()) : log(CoinsReceivedEvent());
    else
        isUsed ? log(ItemsUsedEvent()) : log(ItemsReceivedEvent());
}

void InventoryReports::TellOfMerged(const std::string& item, int change) const {
    ItemsAndCoinsReceivedFromCloudMergingEvent event{
        .ItemType = item, .AmountReceived = change, .TotalAmount = needs.inventory.GetAmount(item)};
    // Without a user, or with another account type, both ids stay empty.
    if (const auto user = needs.accounts.GetUser()) {
        if (user->AccountType == "facebook") event.FacebookId = user->Id;
        if (user->AccountType == "apple") event.AppleId = user->Id;
    }
    needs.analytics.LogEvent(event);
}

}  // namespace reports
