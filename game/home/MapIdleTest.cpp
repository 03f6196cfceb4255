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
    game.Frames(6);
    ASSERT_GT(height(), 20) << "it jumps";

    game.Get<story::StoryEvents>().TaskCompletedByCurrency.Raise(story::ITaskInfo{}, std::nullopt);
    for (int frame = 0; frame < 30; ++frame, game.Frames(1)) EXPECT_EQ(height(), 0);
}
