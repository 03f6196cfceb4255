// What becomes of the buttons' jumping when the player has something better to look at.

#include "game/feature/MapButton.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/MapIdle.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

using namespace features;

// The way that it goes up and down meanwhile.
static float RangeOf(TestGame& game, const MapButton& button, int frames) {
    const auto height = [&] { return button.Live()->GetTransform().LocalPosition().y; };
    float low = height(), high = low;
    for (; frames > 0; --frames, game.Frames(1)) low = std::min(low, height()), high = std::max(high, height());
    return high - low;
}

TEST(MapIdleTest, AButtonRestsWhenATaskIsPaidFor) {
    TestGame game;
    MapButton button{
        game.Get<ButtonAreaRegistration>(),
        {.area = ButtonAreaCategory::Settings, .look = "Settings/SettingsButton", .hasNews = [] { return true; }}};
    game.ShowMap();
    ASSERT_GT(RangeOf(game, button, 6), 20) << "it jumps";

    game.Get<story::StoryEvents>().TaskCompletedByCurrency.Raise(story::ITaskInfo{}, std::nullopt);
    game.Frames(1);
    EXPECT_EQ(RangeOf(game, button, 30), 0);
}

TEST(MapIdleTest, AButtonThatHasNotJumpedBeforeATaskIsPaidForDoesNotAfterwards) {
    TestGame game;
    bool isBusy = true, hasNews = true;
    game.Get<home::MapIdleHandler>().WaitWhile([&] { return isBusy; });
    MapButton button{game.Get<ButtonAreaRegistration>(),
                     {.area = ButtonAreaCategory::Settings, .look = "Settings/SettingsButton", .hasNews = [&] {
                          return std::exchange(hasNews, false);
                      }}};
    game.ShowMap();
    game.Frames(10);
    ASSERT_TRUE(hasNews);
    game.Get<story::StoryEvents>().TaskCompletedByCurrency.Raise(story::ITaskInfo{}, std::nullopt);
    isBusy = false;
    EXPECT_EQ(RangeOf(game, button, 60), 0);
}
