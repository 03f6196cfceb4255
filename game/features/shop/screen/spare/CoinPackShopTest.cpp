/*
 * Visits the coin pack shop with a goal of 200 coins and buys a pack of 100 twice. The purchases
 * are free ones from the test's own configuration, and the view's event stands for the press. The
 * visit must outlast the first purchase and end after the second.
 */
#include "game/features/shop/screen/spare/CoinPackShop.h"

#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/screen/ShopScreen.h"

namespace features::shop {

TEST(CoinPackShopTest, ClosesOnceThePlayerHasEnough) {
    TestGame game;
    // Only "few" may be listed: "strange" has no purchase, and "lives" is of another category.
    game.Configure(R"({"ShopCatalogConfig": {"CatalogItems": [
        {"Identifier": "few", "Category": "CoinPack", "Purchase": {"_type_": "FreePurchase",
         "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 100}]}},
        {"Identifier": "strange", "Category": "CoinPack"},
        {"Identifier": "lives", "Category": "Lives", "Purchase": {"_type_": "FreePurchase",
         "Rewards": [{"itemType": "Inventory", "itemId": "ExtraLives", "amount": 1}]}}]}})");
    auto& system = game.Get<ShopSystem>();
    game.Seconds(2);
    CoinPackShop shop({game.Get<ConfigurationService>().GetConfiguration<ShopCatalogConfig>(), game.Get<Shop>(),
                       game.Get<store::Store>(), game.Get<InventoryService>(), game.Get<BoughtItems>(), system.assets,
                       game.Get<views::IViewPresentation>()});
    Fiber visit(shop.Run(200));
    // After the first round he has 100 coins and the shop stays; after the second 200, which is
    // just enough.
    for (const bool isEnough : {false, true}) {
        auto& view = game.Await<ShopView>();
        game.Seconds(1);
        EXPECT_EQ(view.GetObject().FindAllBelow<PurchasableShopViewItem>().size(), 1u) << "no lives";
        view.BuyClicked.Raise("few");
        game.Play("tap touch\nwait 4");
        EXPECT_EQ(visit.IsTerminated(), isEnough);
    }
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 200);
}

}  // namespace features::shop
