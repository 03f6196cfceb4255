#include "game/home/HomeScreen.h"

#include "engine/base/Clock.h"
#include "engine/device/Console.h"
#include "engine/graphics/PictureFile.h"
#include "engine/scene/Scene.h"
#include "game/content/RequiredDownloads.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/MapButtons.h"
#include "game/home/MapTools.h"
#include "game/map/ChooseProp.h"
#include "game/map/MapCamera.h"

using namespace home;

TEST(HomeScreenTest, AFlowThatHasTheMapToItselfStopsAllElseUntilItEnds) {
    features::TestGame game;
    auto& map = game.ShowMap();
    game.Frames(10);
    int steps = 0, quiet = 0;
    On stepped{map.Stepped, [&](float) { ++steps; }};
    On idle{map.MapIdleHook.Register([count = &quiet](this auto, MainMapState&) -> Routine<bool> {
        ++*count;
        co_return false;
    })};
    const auto count = [&] {
        steps = quiet = 0;
        game.Frames(5);
        return std::pair(steps > 0, quiet > 0);
    };
    EXPECT_EQ(count(), std::pair(true, true));
    bool isOver = false;
    const auto wait = [](this auto, bool* ended) -> Routine<> {
        OnExit end{[=] { *ended = true; }};
        co_await Wait{1000};
    };
    map.StartCustomFlow(wait(&isOver));
    game.Frames(2);
    EXPECT_EQ(count(), std::pair(false, false));
    map.StartCustomFlow(Routine<>());
    EXPECT_TRUE(isOver) << "a newer one takes its place";
    game.Frames(2);
    EXPECT_EQ(count(), std::pair(true, true));
}

TEST(HomeScreenTest, WhatIsToldAtTheStartIsNotHeldUpByAnotherFlow) {
    features::TestGame game;
    game.Frames(1);
    const auto map = game.Get<MainMapStateFactory>().CreateState();
    int left = 100, flowSteps = 0;
    map->IsStoryInProgress = [&left] { return left > 0; };
    On told{map->Stepped, [&left](float) { --left; }};
    bool isQuiet = false;
    On idle{map->MapIdleUiAnimationsHook.Register([&isQuiet](MainMapState&) {
        isQuiet = true;
        return Routine<>();
    })};
    game.Get<FlowStack>().Push(map);
    map->StartCustomFlow([](this auto, int* steps) -> Routine<> {
        for (;; ++*steps) co_await Frame{};
    }(&flowSteps));
    while (!map->IsMapIdle()) game.Frames(1);
    game.Frames(110);
    EXPECT_GE(flowSteps, 100);
    EXPECT_EQ(left, 0) << "and then it has the map to itself";
    EXPECT_FALSE(isQuiet);
}

TEST(HomeScreenTest, OtherButtonsMayTakeThePlaceOfItsOwn) {
    features::TestGame game;
    auto& map = game.ShowMap();
    struct : map::IMapUI {
        Routine<> HideUI() override { return {}; }
        Routine<> ShowUI() override { return {}; }
        engine::Camera* UICamera() const override { return nullptr; }
    } other;
    map.SetUI(&other);
    EXPECT_EQ(&map.GetUI(), &other);
    map.SetUI(nullptr);
    EXPECT_EQ(&map.GetUI(), &map.UI);
}

// The story changes the map below the buttons.
TEST(HomeScreenTest, ItsButtonsAreAsWasWantedLastHoweverQuicklyThatChanges) {
    features::TestGame game;
    game.ShowMap();
    auto& ui = game.Get<FlowStack>().Find<MainMapState>()->UI;
    const auto& root = ui.ButtonsView()->GetButtonAreaRoot();
    const auto toggle = [&](bool show) { return show ? ui.ShowUI() : ui.HideUI(); };
    for (const bool isShown : {true, false})
        for (int frames = 0; frames < 16; ++frames) {
            SCOPED_TRACE(fmt::format("{} after {} frames", isShown ? "shown" : "hidden", frames));
            Fiber settled(toggle(isShown));
            game.Seconds(0.5f);
            Fiber first(toggle(!isShown));
            game.Frames(frames);
            Fiber second(toggle(isShown));
            game.Seconds(0.5f);
            EXPECT_EQ(root.IsActive(), isShown);
            if (isShown) EXPECT_EQ(root.transform.LocalScale(), Vec3(1));
        }
}

// A busy device takes its time.
TEST(HomeScreenTest, TheGardenIsShownOnceItsGroundAndPlantsAreThere) {
    features::TestGame game;
    auto& screen = game.ShowMap();
    auto& map = game.Get<map::Map>();
    map.IsGroundComing = true;
    Fiber change(game.Get<FullScreenManager>().ChangeToSameScreen());
    game.Seconds(3);
    EXPECT_FALSE(screen.IsMapIdle());
    map.IsGroundComing = false;
    game.Seconds(1);
    EXPECT_TRUE(screen.IsMapIdle());
}

// A scene shows only a small part of the garden, and at its end all of it again.
TEST(HomeScreenTest, TheGroundJustOutsideOfTheScreenStaysThere) {
    features::TestGame game;
    auto& camera = game.ShowMap().GetMap().Camera;
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
    while (!loading.IsTerminated()) game.Frames(1);
    game.Seconds(12);
    int squares = 0;
    for (auto& [picture, file] : engine::PictureFile::All()) {
        if (!std::isdigit(picture->name[0])) continue;  // a square is named by its place
        ++squares;
        EXPECT_LT(engine::Clock::Time() - file.expectedAt, 1) << picture->name;
    }
    const Vec2 seen{camera.View().width, camera.View().height};
    EXPECT_GT(squares, seen.x * seen.y / (512 * 512));
}

TEST(HomeScreenTest, NothingComesUpWhileAnotherMapIsFetched) {
    features::TestGame game;
    game.Get<map::MainMapLocationSwitch>();
    auto& map = game.ShowMap();
    int quiet = 0;
    On idle{map.MapIdleUiAnimationsHook.Register([&quiet](MainMapState&) {
        ++quiet;
        return Routine<>();
    })};
    game.Frames(10);
    EXPECT_GT(quiet, 0);
    map.GetMap().DoorEntered.Raise("Moon");
    game.Await<content::MissingAreasView>();
    quiet = 0;
    game.Frames(10);
    EXPECT_EQ(quiet, 0);
}

TEST(BackToGardenButtonTest, IsThereOnEveryOtherMap) {
    features::TestGame game;
    game.Get<BackToGardenButtonSystem>();
    game.ShowMap();
    const auto isThereOn = [&](const char* map) {
        Fiber loading(game.Get<map::MapLoader>().LoadMap(map));
        while (!loading.IsTerminated()) game.Frames(1);
        return engine::Scene::Find("BackToGardenButton(Clone)")->IsActive();
    };
    EXPECT_FALSE(isThereOn("Main"));
    EXPECT_TRUE(isThereOn("House"));
    EXPECT_FALSE(isThereOn("Main"));
}

TEST(MapToolsTest, ADeveloperSeesHowFarEachPlaceReaches) {
    features::TestGame game;
    auto& tools = game.Get<MapTools>();
    auto& map = game.ShowMap().GetMap();
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
    while (!loading.IsTerminated()) game.Frames(1);
    const auto frames = [&] {
        game.Frames(1);
        return static_cast<size_t>(std::ranges::count_if(
            engine::Scene::Roots(), [](auto& object) { return object->name.starts_with("Bounds of "); }));
    };
    tools.ShowAreas();
    EXPECT_EQ(frames(), map.AreaSceneController.Database()->areaScenes.size());
    tools.ShowAreas();
    EXPECT_EQ(frames(), 0u);

    auto& fountain = *map.AreasService.GetMapComponent<map::MapProp>("Fountain");
    EXPECT_EQ(engine::Console::Complete("ChooseProp fount").line, "ChooseProp Fountain ");
    game.Play("ChooseProp Fountain 2");
    EXPECT_EQ(fountain.CurrentVariationId(), 2);
    game.Play("ChooseProp Fountain\nuntil ChoosePropView");
    EXPECT_EQ(fountain.CurrentVariationId(), 2) << "until he takes another look";
    Fiber leaves(game.Get<foundation::FullScreenManager>().ChangeToSameScreen());
    game.Seconds(2);
    EXPECT_FALSE(game.View<map::ChoosePropView>()) << "with the map";
}
