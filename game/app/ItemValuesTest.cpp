#include "game/economy/ItemValues.h"

#include "engine/assets/Resources.h"
#include "game/economy/Shop.h"
#include "game/feature/testing/TestGame.h"

namespace app {

TEST(ItemValuesTest, AllThatCanBeWonHasOneAndTheShopAgrees) {
    features::TestGame game;
    auto& configuration = game.Get<foundation::ConfigurationService>();
    const auto values = configuration.GetConfiguration<economy::ItemValues>();
    for (auto& path : engine::Resources::List("InventoryItemsDefinition"))
        EXPECT_TRUE(values->Values.contains(path.substr(path.rfind('/') + 1))) << path << " has no value";
    for (auto& item : configuration.GetConfiguration<economy::ShopCatalogConfig>()->CatalogItems) {
        if (item.CoinPrice() == 0 || item.Category == "DailyReward") continue;  // whose price counts days
        double worth = 0;
        for (auto& one : item.Purchase->Rewards) worth += values->Of({one.ItemId, one.Amount});
        EXPECT_NEAR(item.CoinPrice(), worth, 0.05 * worth) << item.Identifier;
    }
}

}  // namespace app
