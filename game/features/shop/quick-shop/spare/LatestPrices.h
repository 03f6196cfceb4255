#pragma once

// What the player has paid in his latest purchases, for whoever wants to offer him something that fits. Nobody keeps any yet: how
// many, says the record, and it says 0.
//
//     LatestPrices prices{{needs.settings, needs.store}};
//     prices.SetMaxTrackedPurchasesCount(5);
//     const float usual = prices.GetAverageSpent();

#include "game/features/shop/store/Store.h"

namespace features::quick_shop {

struct RECORD("quickShop") QuickShopPersistableState {
    KEY("tp") std::vector<float> TrackedPurchases;  // prices, the oldest first
    KEY("mtpc") int MaxTrackedPurchasesCount = 0;
    void MergeFromOther(const QuickShopPersistableState&, const QuickShopPersistableState*) {}  // of this phone
};

class LatestPrices {
public:
    LatestPrices(persistence::UserSettings& settings, store::Store& store)
        : state(settings), paid(store.PurchaseSucceeded, [this](auto& purchase) { Note(purchase.Price); }) {}

    int MaxTrackedPurchasesCount() const { return state->MaxTrackedPurchasesCount; }
    void SetMaxTrackedPurchasesCount(int count);
    int GetCurrentTrackedPurchasesCount() const { return static_cast<int>(state->TrackedPurchases.size()); }
    float GetAverageSpent() const;  // 0: nothing

private:
    void Note(float price);
    void Shorten();
    const persistence::Saved<QuickShopPersistableState> state;
    On paid;
};

}  // namespace features::quick_shop
