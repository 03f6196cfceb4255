#include "game/levelplay/OutOfLivesGift.h"

#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/platform/Notifications.h"

namespace levelplay {

TEST(OutOfLivesGiftTest, IsForWhoHasNoLifeAndThenHePlays) {
    features::TestGame game;
    auto& gift = game.Get<OutOfLivesTutorialSystemComposer>().flow;
    game.Frames(1);
    EXPECT_FALSE(gift.CouldBeShown()) << "he has all his lives";
    game.Get<economy::InventoryService>().Set(economy::InventoryItem::Life, 0, {});
    const LevelSessionRunner* session = nullptr;
    On begun, created{game.Get<PlayFlowEvents>().PlayFlowCreated, [&](CorePlayFlow& flow) {
                          begun = On(flow.LevelSessionStarted, [&](LevelSessionRunner& one) { session = &one; });
                      }};
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>().PlayButtonClicked.Raise();
    game.Await<OutOfLivesTutorialView>().ClaimedFreeUnlimitedLives.Raise();
    game.Await<GameView>();
    EXPECT_TRUE(game.Get<economy::LivesManager>().HasUnlimitedLives());
    EXPECT_GT(session->LevelStartInfo->UnlimitedLivesTimeLeft, 3500) << "as it is told";
    game.Get<economy::InventoryService>().Set(economy::InventoryItem::Life, 0, {});
    EXPECT_FALSE(gift.CouldBeShown()) << "once is enough";
}

TEST(LivesTest, ThePhoneCallsWhenAllLivesAreBack) {
    features::TestGame game;
    game.Get<economy::LivesManager>();
    game.Frames(1);
    game.Get<economy::InventoryService>().Set(economy::InventoryItem::Life, 2, {});
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("lives_regenerated"));
}

}  // namespace levelplay
