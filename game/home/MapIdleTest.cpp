// What becomes of jumping buttons and of offers when the player has something better to look at.

#include "game/feature/MapButton.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/LevelPlaying.h"
#include "game/liveops/Placements.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

using namespace features;

TEST(MapIdleTest, AButtonRestsWhenATaskIsPaidFor) {
    TestGame game;
    MapButton button{
        game.Get<ButtonAreaRegistration>(),
        {.area = ButtonAreaCategory::Settings, .look = "Settings/SettingsButton", .hasNews = [] { return true; }}};
    game.ShowMap();
    const auto height = [&] { return button.Live()->GetTransform().LocalPosition().y; };
    const auto range = [&](int frames) {
        float low = height(), high = low;
        for (; frames > 0; --frames, game.Frames(1)) low = std::min(low, height()), high = std::max(high, height());
        return high - low;
    };
    ASSERT_GT(range(6), 20) << "it jumps";

    game.Get<story::StoryEvents>().TaskCompletedByCurrency.Raise(story::ITaskInfo{}, std::nullopt);
    game.Frames(1);
    EXPECT_EQ(range(30), 0);
}

struct Offered {
    explicit Offered(TestGame& game)
        : popUp(game.Get<liveops::Placements>(), "Offer", liveops::Turn::Offer, [this](auto&) -> Routine<> {
              ++times;
              return {};
          }) {
        game.Get<levelplay::HomecomingSystem>();
        game.ShowMap();
        game.Seconds(1);
        EXPECT_EQ(times, 1);
    }
    int times = 0;
    const liveops::NoBreakPopUp popUp;
};

TEST(MapIdleTest, NothingIsForSaleAtTheReturnFromALostLevel) {
    TestGame game;
    const Offered offered(game);
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(17);  // without a lesson
    game.LeaveLevel();
    game.Seconds(1);
    EXPECT_EQ(offered.times, 1);
    game.WinLevel();
    game.Seconds(1);
    EXPECT_EQ(offered.times, 2);
}

TEST(MapIdleTest, NothingIsForSaleAtTheFirstReturnAfterAScene) {
    TestGame game;
    const Offered offered(game);
    game.Get<story::StoryEvents>().TaskStarted.Raise(story::ITaskInfo{});
    for (const int expected : {1, 2}) {
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(1);
        EXPECT_EQ(offered.times, expected);
    }
}
