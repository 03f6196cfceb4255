/*
 * Presses a shop button twice before the shop appears, then closes the view once.
 */
#include "game/features/shop/screen/spare/ShopButton.h"

#include "engine/scene/Object.h"
#include "game/feature/testing/TestGame.h"

namespace features::shop {

TEST(ShopButtonTest, OpensTheShopOnce) {
    TestGame game;
    game.Get<ShopButtons>();
    game.Seconds(2);
    auto& button = engine::Object::Create("button").Add<ShopButton>();
    button.ButtonClicked.Raise();
    button.ButtonClicked.Raise();
    auto& view = game.Await<ShopView>();
    view.CloseClicked.Raise();
    game.Seconds(2);
    // Had the second press queued another shop, it would be open by now.
    EXPECT_FALSE(game.Get<ShopScreen>().IsOpen());
}

}  // namespace features::shop
