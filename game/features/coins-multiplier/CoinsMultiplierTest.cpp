#include "game/features/coins-multiplier/CoinsMultiplier.h"

#include "engine/base/Clock.h"
#include "game/feature/testing/TestGame.h"

namespace features::coins_multiplier {

class CoinsMultiplierTest : public testing::Test {
protected:
    CoinsMultiplierTest() { Begin(); }
    void Begin() {
        game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true, "Level Requirement": 2}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(2);
        game.Get<ShopCoinsMultiplier>();
        game.Schedule({{.Id = "more",
                        .Type = "shop-coins-multiplier",
                        .EndAt = end,
                        .Meta = Json::Parse(R"({"multiplier": 3})"),
                        .MetaVersion = 1}});
        game.Seconds(1);  // its pictures arrive
        game.ShowMap();
    }
    int Multiplier() { return game.Get<ShopCoinsMultiplier>().Multiplier(); }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    TestGame game;
    const int64_t end = game.Now() + 7200;
};

TEST_F(CoinsMultiplierTest, CoinsForMoneyComeThreefoldOnce) {
    game.Await<ShopCoinsMultiplierEventStartedView>().UsePressed.Raise();
    game.Await<shop::ShopView>().CloseClicked.Raise();
    game.Seconds(2);
    game.Away(60);
    Begin();
    game.Seconds(3);
    EXPECT_EQ(Multiplier(), 3);
    EXPECT_FALSE(game.View<ShopCoinsMultiplierEventStartedView>()) << "he knows";

    game.Get<shop::ShopScreen>().Push(0);
    game.Await<shop::ShopView>().BuyClicked.Raise("coins1");
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(Coins(), 3000);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 3000);
    EXPECT_EQ(Multiplier(), 1);
    EXPECT_FALSE(game.View<shop::ShopView>());
}

TEST_F(CoinsMultiplierTest, ItEndsInTimeEvenIfTheShopIsOpenedInTheLastSecond) {
    game.Await<ShopCoinsMultiplierEventStartedView>().UsePressed.Raise();
    game.Await<shop::ShopView>().CloseClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(Multiplier(), 3);
    engine::Clock::SetUtcMilliseconds((end + 1) * 1000);
    game.Get<shop::ShopScreen>().Push(0);
    game.Await<shop::ShopView>();
    EXPECT_EQ(Multiplier(), 1);
}

}  // namespace features::coins_multiplier
