#include "game/devtools/Commands.h"

#include "engine/device/Console.h"
#include "game/devtools/ManagedCamera.h"
#include "game/devtools/Samples.h"
#include "game/feature/testing/TestGame.h"
#include "game/levelplay/Tutorial.h"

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
    for (auto* line : {"ExecuteMethod null Nobody Nothing", "ExecuteMethod null UIButton OnClick"})
        EXPECT_THROW(Console::Run(line), std::invalid_argument) << line;
}

TEST(CommandsTest, AreCompletedAndSayWhichValuesThereAre) {
    features::TestGame game;
    game.Get<InventoryService>();
    game.Seconds(1);
    for (auto [line, completed] : {std::pair{"Inventory.G", "Inventory.Give "},
                                   {"Inventory.Give coi", "Inventory.Give Coin "},
                                   {"item BoosterB", "item BoosterBomb"},
                                   {"Inventory.Give Coin 10", "Inventory.Give Coin 10"},
                                   {"EnableTutorials t", "EnableTutorials true "},
                                   {"nothing here", "nothing here"}})
        EXPECT_EQ(Console::Complete(line).line, completed) << line;
    EXPECT_EQ(Console::Complete("item BoosterB").choices.size(), 2u);
    try {
        Console::Run("Inventory.Give Sock 1");
        ADD_FAILURE();
    } catch (const std::exception& error) {
        EXPECT_TRUE(std::string(error.what()).contains("BoosterRocket, ")) << error.what();
    }
    EXPECT_TRUE(Console::Run("help unlimited").contains("Inventory.AddUnlimitedLives"));
    EXPECT_FALSE(Console::Run("help unlimited").contains("reload"));
    EXPECT_TRUE(Console::Run("help contact/support").contains("\nFetchMessages")) << "its folder";
}

TEST(CommandsTest, ChoicesAreRememberedOnRequest) {
    features::TestGame game;
    const auto afterRestart = [&] {
        game.Seconds(1);
        game.Kill();
        levelplay::EnableGameboardTutorials(true);
        game.Get<CheatSettings>();
        return levelplay::AreGameboardTutorialsEnabled() && game.Get<liveops::Placements>().only.empty();
    };
    game.Get<CheatSettings>();
    Console::Run("EnableGameboardTutorials false");
    EXPECT_TRUE(afterRestart());
    Console::Run("RememberChoices true");
    Console::Run("EnableGameboardTutorials false");
    Console::Run("popups none");
    EXPECT_FALSE(afterRestart());
    EXPECT_FALSE(levelplay::AreGameboardTutorialsEnabled());
    EXPECT_EQ(game.Get<liveops::Placements>().only, "none");
    Console::Run("RememberChoices false");
    EXPECT_TRUE(afterRestart());
}

TEST(CommandsTest, HaveSwitchesOnScreenThatShowHowThingsStand) {
    features::TestGame game;
    game.Get<CheatSettings>();
    game.Seconds(1);
    const auto showsPlacements = [&] {
        Console::Run("developer");
        auto& view = game.Await<DeveloperView>();
        game.Seconds(1);
        return view.placementsToggle->isOn;
    };
    EXPECT_TRUE(showsPlacements());
    game.Play("tap DeveloperView(Clone)/dialog/placements\ntap DeveloperView(Clone)/dialog/close\nwait 1");
    EXPECT_EQ(game.Get<liveops::Placements>().only, "none");
    EXPECT_FALSE(showsPlacements());
}

TEST(CommandsTest, TellTimesByTheirLargestUnit) {
    for (auto [seconds, text] : {std::pair{0.999, "999 ms"},
                                 {1.0, "1 sec(s)"},
                                 {-90.0, "-1 min(s)"},
                                 {3599.0, "59 min(s)"},
                                 {86'400.0, "1 day(s)"}})
        EXPECT_EQ(FormatTime(seconds), text);
}

TEST(SampleTest, TellsWhatGoesOnAndWhatItHasTaken) {
    Sample::timings.clear();  // of whoever was here before
    {
        const Sample outer("Map");
        {
            const Sample inner("Areas"), again("Map");
            const std::string open = Sample::DescribeStack();
            EXPECT_LT(open.find("Areas"), open.find("Map"));
            EXPECT_EQ(open.find("Map"), open.rfind("Map"));
        }
        EXPECT_TRUE(LogSamples().starts_with("Map - -1.000ms\nAreas - ")) << "it goes on";
    }
    EXPECT_FALSE(LogSamples().contains("-1.000"));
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
    camera.distance = 0.01f;  // as near as it comes
    camera.yawDegrees = 180;
    look(CameraMode::FixedPerspective);
    camera.distance = 10;
    EXPECT_FALSE(object.Get<engine::Camera>()->orthographic);
    camera.followTarget = &engine::Object::Create("target");
    camera.followTarget->transform.SetPosition(camera.center);
    camera.followOffset = {0, camera.distance, 0};  // from right above
    look(CameraMode::Follow);
    camera.followTarget->Destroy();
    object.Destroy();
}
