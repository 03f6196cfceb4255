#include "game/devtools/Commands.h"

#include "engine/device/Console.h"
#include "engine/scene/Application.h"
#include "game/devtools/ManagedCamera.h"
#include "game/feature/testing/TestGame.h"

using namespace devtools;
using engine::Console;

TEST(CommandsTest, ChangeWhatThePlayerHas) {
    features::TestGame game;
    game.Get<story::StoryProgressCheater>();
    game.Get<UnlimitedItemsService>();
    game.Seconds(1);
    for (auto [line, answer] : {std::pair{"Inventory.Deplete Coin", "Coin 0"},
                                {"Inventory.Give Coin 10", "Coin 10"},
                                {"Inventory.AddUnlimitedBooster BoosterBomb_Unlimited 60", "60 s are left"},
                                {"Inventory.ClearUnlimitedBooster BoosterBomb_Unlimited", ""},
                                {"Inventory.AddUnlimitedBooster BoosterBomb_Unlimited 5", "5 s are left"}})
        EXPECT_EQ(Console::Run(line), answer) << line;
    EXPECT_TRUE(Console::Run("levels 007").contains("Normal"));
    EXPECT_THROW(Console::Run("ExecuteMethod null Nobody Nothing"), std::invalid_argument);
}

TEST(CommandsTest, TellTimesByTheirLargestUnit) {
    for (auto [seconds, text] : {std::pair{0.999, "999 ms"},
                                 {1.0, "1 sec(s)"},
                                 {-90.0, "-1 min(s)"},
                                 {3599.0, "59 min(s)"},
                                 {86'400.0, "1 day(s)"}})
        EXPECT_EQ(FormatTime(seconds), text);
}

TEST(ManagedCameraTest, LooksAtItsCentre) {
    auto& object = engine::Object::Create("camera");
    auto& camera = object.Add<McpManagedCamera>();
    camera.center = {10, 0, 20};
    const auto look = [&](CameraMode mode) {
        camera.mode = mode;
        camera.Apply();
        const auto ahead = object.transform.DirectionToWorld({0, 0, 1});
        const auto way = camera.center - object.transform.Position();
        EXPECT_NEAR(glm::length(way), camera.distance, 0.001f);
        EXPECT_NEAR(glm::dot(glm::normalize(way), ahead), 1, 0.001f);
    };
    look(CameraMode::OrthographicTopDown);
    EXPECT_TRUE(object.Get<engine::Camera>()->orthographic);
    look(CameraMode::FixedPerspective);
    camera.yawDegrees = 90;
    look(CameraMode::FixedPerspective);
    EXPECT_FALSE(object.Get<engine::Camera>()->orthographic);
    object.Destroy();
}
