#include "game/reports/InventoryReports.h"

namespace reports {

void InventoryReports::Tell(const economy::ItemChangeInfo& change) const {
    if (!change.ProductOrCause || change.ChangeByAmount == 0) return;
    if (change.ProductOrCause == economy::ItemChangeInfo::Merged) return;  // told for itself
    auto log = [&](auto event) {
        event.TotalAmount = needs.inventory.GetAmount(change.Item);
        event.ShopItemProduct = *change.ProductOrCause;
        if constexpr (requires { event.ItemType; }) event.ItemType = change.Item;
        if constexpr (requires { event.AmountUsed; }) {
            event.AmountUsed = -change.ChangeByAmount;
        } else {
            event.AmountReceived = change.ChangeByAmount;
            if (change.TransactionId && !change.TransactionId->empty()) event.TransactionId = change.TransactionId;
            if (change.PurchaseSessionId && !change.PurchaseSessionId->empty())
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

}  // namespace reports
