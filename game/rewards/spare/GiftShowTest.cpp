#include "game/rewards/spare/GiftShow.h"

#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"

namespace rewards {

TEST(GiftShowTest, AGiftThatHoldsOnlyAPictureOpensAtATapAndGoes) {
    features::TestGame game;
    game.Seconds(1);
    const GiftShow show{game.Get<InventoryService>(), game.Get<VisualInventory>(),
                        game.Get<views::IViewPresentation>()};
    Fiber run(show.Run(std::make_shared<DefaultGiftRewardData>(), {.tapToOpen = true, .tapToContinue = false}));
    game.Seconds(5);
    ASSERT_TRUE(game.View<BasicRewardView>()) << "it waits";
    game.View<BasicRewardView>()->Tap();
    game.Seconds(5);
    EXPECT_FALSE(game.View<BasicRewardView>());
    EXPECT_TRUE(run.IsTerminated());
}

}  // namespace rewards
