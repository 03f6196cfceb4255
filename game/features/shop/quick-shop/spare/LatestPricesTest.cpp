/*
 * Raises purchases through the store's own event and checks that prices stay only once a limit is
 * set, and that a negative limit empties the list.
 */
#include "game/features/shop/quick-shop/spare/LatestPrices.h"

#include "game/feature/testing/TestGame.h"
#include "game/persistence/UserSettings.h"

namespace features::quick_shop {

TEST(LatestPricesTest, AreKeptOnRequest) {
    TestGame game;
    auto& store = game.Get<store::Store>();
    LatestPrices prices(game.Get<persistence::UserSettings>(), store);
    const auto pay = [&](float price) { store.PurchaseSucceeded.Raise({"c1", price, ""}); };
    pay(5);
    EXPECT_EQ(prices.GetAverageSpent(), 0);
    prices.SetMaxTrackedPurchasesCount(2);
    for (const float price : {100.f, 1.f, 3.f}) pay(price);
    // The 100 has given way: (1 + 3) / 2 = 2.
    EXPECT_EQ(prices.GetAverageSpent(), 2);
    prices.SetMaxTrackedPurchasesCount(-1);
    EXPECT_EQ(prices.GetCurrentTrackedPurchasesCount(), 0);
}

}  // namespace features::quick_shop
