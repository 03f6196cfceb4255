// What becomes of the buttons' jumping when the player has something better to look at.

#include "game/feature/MapButton.h"
#include "game/feature/testing/TestGame.h"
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
