#include "game/features/contact/live-version/LiveVersion.h"

#include "engine/device/Simulators.h"
#include "engine/scene/Scene.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"

namespace features::live_version {

class LiveVersionTest : public testing::Test {
protected:
    LiveVersionTest() { Start(); }
    void Start() {
        game.Get<LiveVersion>();
        game.Configure(R"({"Placements": {"MapIdle": {"Skippable": [{"ID": "LiveVersionUpdate", "Enabled": true}]}}})");
    }
    void Newest(int version, int oldest, const char* reward = "Coin") {
        game.Configure(fmt::format(R"({{"LiveVersionConfig": {{"VersionNumber": {}, "ForceUpdateVersionNumber": {},
            "NotifyAll": true, "ForceUpdateRewards": [{{"id": "Inventory|{}", "amount": 50}}]}}}})",
                                   version, oldest, reward));
    }
    TestGame game;
};

TEST_F(LiveVersionTest, ANewVersionIsOfferedOnceAndWaitsForThePlayersReturn) {
    Newest(1'000'000'000, 0);
    Fiber start(game.Get<BeforeStart>().Update.InvokeAll());
    game.Await<LiveVersionUpdateView>().NotNow.Raise();
    game.Seconds(1);
    EXPECT_TRUE(start.IsTerminated());
    game.ShowMap();
    game.Seconds(2);
    EXPECT_FALSE(game.View<LiveVersionUpdateView>());
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    Fiber back(game.Get<FullScreenManager>().ChangeToSameScreen());
    EXPECT_TRUE(&game.Await<LiveVersionUpdateView>());
}

TEST_F(LiveVersionTest, WhomTheStorysEndHasOfferedItIsNotAskedOnceMore) {
    Newest(1'000'000'000, 0);
    Fiber endOfStory(game.Get<LiveVersion>().Offer(game.Get<views::IViewPresentation>()));
    auto& view = game.Await<LiveVersionUpdateView>();
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    view.NotNow.Raise();
    game.Seconds(1);
    game.ShowMap();
    game.Seconds(2);
    EXPECT_FALSE(game.View<LiveVersionUpdateView>());
}

TEST_F(LiveVersionTest, OneThatIsTooOldIsNotPlayedAndItsUpdateGivesAReward) {
    Newest(0, 1'000'000'000);
    Fiber start(game.Get<BeforeStart>().Update.InvokeAll());
    game.Await<LiveVersionUpdateView>().Update.Raise();
    game.Seconds(5);
    EXPECT_FALSE(start.IsTerminated());
    EXPECT_TRUE(game.View<LiveVersionUpdateView>());
    start.Terminate();

    game.Away(600);  // and the new version opens
    Start();
    Newest(0, 0);
    for (int visit = 0; visit < 2; ++visit) {
        game.ShowMap();
        game.Seconds(8);
        EXPECT_EQ(game.Get<InventoryService>().Coins(), 50) << visit;
        Fiber back(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(1);
    }
}

TEST_F(LiveVersionTest, NobodyIsThankedWithWhatThisVersionCannotGive) {
    game.Get<LiveVersion>().storage.Save({.PerformedForceUpdate = true});
    Newest(0, 0, "of a later version");
    game.ShowMap();
    game.Frames(10);
    EXPECT_FALSE(engine::Scene::Find("ForceUpdateRewardView(Clone)"));
    EXPECT_FALSE(game.Get<LiveVersion>().storage.Load().PerformedForceUpdate);
}

TEST_F(LiveVersionTest, WhoHasLevelsToPlayIsNotBothered) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    game.Configure(R"({"LiveVersionConfig": {"MaxLevelsFromEndLevelNotificationRequirement": 20}})");
    auto& version = game.Get<LiveVersion>();
    EXPECT_FALSE(version.IsAllowedToNotify());
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels() - 22);
    EXPECT_FALSE(version.IsAllowedToNotify());
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels() - 21);
    EXPECT_TRUE(version.IsAllowedToNotify());
}

}  // namespace features::live_version
