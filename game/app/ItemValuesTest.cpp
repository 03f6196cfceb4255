#include "game/economy/ItemValues.h"

#include "engine/assets/Resources.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/Shop.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Sprite.h"

namespace app {

TEST(ItemValuesTest, AllThatCanBeWonHasOneAndAPictureAndTheShopAgrees) {
    features::TestGame game;
    auto& picture = engine::Object::Create("picture").Add<ui::UISprite>();
    auto& configuration = game.Get<foundation::ConfigurationService>();
    const auto values = configuration.GetConfiguration<economy::ItemValues>();
    for (auto& path : engine::Resources::List("InventoryItemsDefinition")) {
        const std::string item = path.substr(path.rfind('/') + 1);
        EXPECT_TRUE(values->Values.contains(item)) << path << " has no value";
        economy::SetSpriteForItem(game.Get<economy::InventoryService>(), picture, item);
        EXPECT_TRUE(picture.Sprite()) << path << ".json: there is no picture '" << picture.SpriteName << "'";
    }
    for (auto& item : configuration.GetConfiguration<economy::ShopCatalogConfig>()->CatalogItems) {
        if (item.CoinPrice() == 0 || item.Category == "DailyReward") continue;  // whose price counts days
        double worth = 0;
        for (auto& one : item.Purchase->Rewards) worth += values->Of({one.ItemId, one.Amount});
        EXPECT_NEAR(item.CoinPrice(), worth, 0.05 * worth) << item.Identifier;
    }
}

}  // namespace app
