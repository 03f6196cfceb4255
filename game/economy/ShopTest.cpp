#include "game/economy/Shop.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/UserSettings.h"

namespace economy {

struct ShopTest : testing::Test {
    static std::shared_ptr<CoinPurchase> Bomb(int price, std::string item = "BoosterBomb") {
        auto bomb = std::make_shared<CoinPurchase>();
        bomb->CoinPrice = price;
        bomb->Rewards = {{"Inventory", std::move(item), 3}};
        return bomb;
    }
    Routine<> Run(std::shared_ptr<Purchase> purchase) { isBought = (co_await shop.Purchase(purchase, "Test")).Success; }
    bool Buy(std::shared_ptr<Purchase> purchase) {  // without a frame's wait
        isBought = false;
        Fiber fiber(Run(std::move(purchase)));
        return isBought;
    }
    Routine<> GetMore(int price) {
        needed = price;
        inventory.Add("Coin", 400, {});
        co_return;
    }
    bool isBought = false;
    int needed = 0;

    MemoryStorage storage;
    persistence::UserSettings settings{storage};
    InventoryItemsDefinitions definitions;
    InventoryService inventory{definitions, settings};
    GameItemsDistributor items;
    InventorySupportedGameItems inventoryItems{inventory};
    analytics::Analytics analytics;
    Shop shop{items, analytics};
    InventoryPurchaseHandler coins{
        inventory, "Coin", [](auto& purchase) { return dynamic_cast<const CoinPurchase&>(purchase).CoinPrice; }};
    ShopTest() {
        items.RegisterSupportedGameItems(inventoryItems);
        shop.RegisterPurchaseHandler<CoinPurchase>(coins);
        inventory.Set("Coin", 300, {});
    }
};

TEST_F(ShopTest, WhoHasTooFewCoinsIsOfferedSomeFirst) {
    EXPECT_TRUE(Buy(Bomb(100)));
    EXPECT_EQ(inventory.Coins(), 200);
    EXPECT_EQ(inventory.GetAmount("BoosterBomb"), 3);
    EXPECT_FALSE(Buy(Bomb(100)->With({}))) << "nothing is in it";
    EXPECT_FALSE(Buy(Bomb(500)));
    coins.TryGetMore = [this](int price) { return GetMore(price); };
    EXPECT_TRUE(Buy(Bomb(500)));
    EXPECT_EQ(needed, 500);
    EXPECT_EQ(inventory.Coins(), 100);
    coins.CanMakePurchase = {[](auto&) { return false; }, [](auto&) { return true; }};
    EXPECT_FALSE(Buy(Bomb(900)));
    EXPECT_EQ(inventory.Coins(), 100);
}

TEST_F(ShopTest, APriceIsThatOfItsKind) {
    auto pack = Bomb(900);
    pack->Rewards = {{"Inventory", "a", 100}, {"Inventory", "b", 200}, {"Inventory", "c", 300}};
    EXPECT_EQ(shop.GetFormattedPrice(*pack), "900");
    EXPECT_FLOAT_EQ(shop.GetPricePerItem(*pack), 1.5f);
    EXPECT_EQ(shop.GetPriceWithSign(*pack), "[C] 900");
    EXPECT_EQ(shop.GetFormattedPrice(*Bomb(1200)), "1,200") << "as the counter above it";
    EXPECT_EQ(shop.GetFormattedPrice(FreePurchase()), "");
    EXPECT_EQ(shop.GetPriceWithSign(FreePurchase()), "FREE");
    EXPECT_NE(shop.GetPriceWithSign(StarPurchase()), "FREE") << "nobody knows its price here";
    EXPECT_EQ(shop.GetPrice(FreePurchase()), 0);
}

TEST_F(ShopTest, WhatOnlyALaterVersionCanGiveIsNotForSaleNorIsNothing) {
    using Goods = std::vector<GameItem>;
    for (auto& [price, goods, isOffered] :
         {std::tuple(50, Goods{{"Inventory", "BoosterBomb", 1}, {"Inventory", "UnlimitedLives", 0}}, true),
          {50, Goods{{"Inventory", "BoosterBomb", 1}, {"Inventory", "Unicorn", 1}}, false},
          {50, Goods{{"Stable", "Horse", 1}}, false},
          {50, Goods{{"Inventory", "BoosterBomb", 0}}, false},
          {50, Goods{{"Inventory", "BoosterBomb", 1}, {"Inventory", "Coin", -1}}, false},
          {50, Goods{}, false},
          {-50, Goods{{"Inventory", "BoosterBomb", 1}}, false}})
        EXPECT_EQ(shop.IsOffered(*Bomb(price)->With(goods)), isOffered) << (goods.empty() ? "" : goods.back().ItemId);
    EXPECT_FALSE(Buy(Bomb(-50)));
    EXPECT_EQ(inventory.Coins(), 300) << "nobody is paid for it";
}

}  // namespace economy
