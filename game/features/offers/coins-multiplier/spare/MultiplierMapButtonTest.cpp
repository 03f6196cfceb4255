#include "game/features/offers/coins-multiplier/spare/MultiplierMapButton.h"

#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"

namespace features::coins_multiplier {

TEST(MultiplierMapButtonTest, LeadsToTheShopWhileThereAreMoreCoins) {
    TestGame game;
    game.Configure(R"({"ShopCoinsMultiplierConfig": {"Enabled": true}})");
    const MultiplierMapButton own{game.Get<ShopCoinsMultiplier>(), game.Get<ButtonAreaRegistration>()};
    game.Schedule({{.Id = "more",
                    .Type = "shop-coins-multiplier",
                    .EndAt = game.Now() + 7200,
                    .Meta = Json::Parse(R"({"multiplier": 3})"),
                    .MetaVersion = 1}});
    game.Seconds(1);
    game.ShowMap();
    game.Await<ShopCoinsMultiplierEventStartedView>().CloseClicked();
    game.Play("until ShopCoinsMultiplierMapButton\nwait 1\ntap ShopCoinsMultiplierMapButton");
    game.Await<shop::ShopView>();
}

}  // namespace features::coins_multiplier
