#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "game/map/AreaLoading.h"
#include "game/map/MapCamera.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Pictures.h"
#include "game/map/spare/AreaSummary.h"
#include "game/map/spare/NoDownloads.h"
#include "game/map/spare/Places.h"
#include "game/ui/Sprite.h"

using namespace map;

namespace {

// A pond before the camera, and an orchard far away.
struct AreaScenesTest : testing::Test {
    AreaScenesTest() {
        engine::Device::SetScreenSize({720, 1280});
        database.mapID = "Main";
        database.bounds = {-9000, -9000, 18000, 18000};
        for (auto [name, x] : {std::pair("Pond", -100.f), {"Orchard", 8000.f}})
            database.areaScenes.push_back(
                {.areaName = name, .assetBundleId = {name, {}}, .seenAt = {x, -100, 200, 200}, .videoRamUsage = 1});
        world.map.Camera.SwitchMap(database.GetMapBoundsInfo());
    }
    ~AreaScenesTest() override { engine::Files::Delete(folder); }
    void Bring(const std::string& name, const std::string& component = "MapArea") {
        const std::string file = folder + "/" + name + ".assetbundle";
        engine::PackBundle(file,
                           {{"Scenes/" + name + ".json",
                             fmt::format(R"({{"name": "{}", "components": [{{"class": "{}"}}]}})", name, component)}});
        world.bundles.files[name] = file;
    }
    int Count(std::string_view name) {
        return static_cast<int>(std::ranges::count_if(world.areas.IterateComponents<MapArea>(), [&](auto* one) {
            return one->GetObject().name.starts_with(name);
        }));
    }
    const std::string folder = fmt::format("/tmp/areas-test-{}", getpid());
    TestMap world;
    MapAreaSceneDatabase& database = world.assets.Add<MapAreaSceneDatabase>();
    MapAreaSceneController& areas = world.map.AreaSceneController;
};

}  // namespace

TEST_F(AreaScenesTest, WhatFailsToLoadComesLater) {
    std::string told;
    On started{areas.SceneLoadingStarted, [&](MapAreaScene& area) { told += area.Info.areaName + " "; }};
    On ended{areas.SceneLoadingEnded, [&] { told += "ended"; }};
    areas.Load(database);
    world.Pass(3);
    EXPECT_FALSE(areas.IsAreaLoaded("Pond"));
    EXPECT_EQ(world.bundles.downloads, 1) << "not again at once";
    EXPECT_EQ(areas.TryGetAreaSceneFromName("Pond")->LoadingProgress(), 0) << "or it would look ready";
    Bring("Pond", "MapObjectID");  // it holds no area
    world.Pass(5);
    EXPECT_FALSE(areas.IsAreaLoaded("Pond"));
    EXPECT_EQ(told, "Pond ") << "the mist over its place stays until then";
    Bring("Pond");
    world.Pass(6);
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
    EXPECT_EQ(told, "Pond ended");
    EXPECT_EQ(Count("Pond"), 1);
}

TEST_F(AreaScenesTest, WhereANewerPlaceCantBeReadTheGamesOwnIsSeen) {
    Bring("Pond");
    world.bundles.own["Pond"] = world.bundles.files["Pond"];
    const std::string newer = testing::TempDir() + "/newer-pond";
    engine::PackBundle(newer, {{"Scenes/Pond.json", R"({"children": [3]})"}});
    world.bundles.files["Pond"] = newer;
    areas.Load(database);
    world.Pass(1);
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
}

TEST_F(AreaScenesTest, AToolThatNeedsNoDownloadsHearsOfNoFailure) {
    MapAreaEditorDownloader none;
    int failures = 0;
    On failed{none.DownloadError, [&](auto&, auto&) { ++failures; }};
    MapAreaSceneController tool({none, world.performance, {}, {}});
    tool.Initialize(world.map.Camera);
    tool.Load(database);
    world.Pass(6);
    EXPECT_FALSE(tool.IsAreaLoaded("Pond"));
    EXPECT_FALSE(tool.IsStreaming());
    EXPECT_EQ(failures, 0);
}

TEST_F(AreaScenesTest, WithoutANetworkNothingIsAskedForAgainAndAgain) {
    auto& line = engine::Phone::Get().reachability;
    OnExit restore{[&, before = line] { line = before; }};
    line = 0;
    areas.Load(database);
    world.Pass(60);
    EXPECT_EQ(world.bundles.downloads, 1);
    line = 2;
    world.Pass(6);
    EXPECT_GT(world.bundles.downloads, 1);
    line = 0;
    Bring("Pond");  // somebody else has fetched it
    world.Pass(6);
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
}

TEST_F(AreaScenesTest, APlaceOnTheDeviceIsNotReadyBeforeItIsThere) {
    Bring("Pond");
    areas.Load(database);
    auto& pond = *areas.TryGetAreaSceneFromName("Pond");
    float progress = 0;
    for (int frames = 0; frames < 100 && !pond.IsLoaded(); ++frames) {
        EXPECT_TRUE(areas.IsLoading(&progress));
        EXPECT_LT(progress, 1) << "after " << frames << " frames";
        world.Pass(1 / 60.f);
    }
    EXPECT_FALSE(areas.IsLoading(&progress));
    EXPECT_EQ(progress, 1);
}

TEST_F(AreaScenesTest, WhoWaitsForPlacesOnASlowPhoneWaitsNoLonger) {
    world.map.IsGroundComing = true;
    const Fiber waiting(world.map.WaitForAreas(5));
    world.Pass(4, 1);
    EXPECT_FALSE(waiting.IsTerminated());
    world.Pass(2, 1);
    EXPECT_TRUE(waiting.IsTerminated());
}

TEST_F(AreaScenesTest, TheMistOverAPlaceWaitsWhileThereIsNoLine) {
    auto& line = engine::Phone::Get().reachability;
    OnExit restore{[&, before = line] { line = before; }};
    line = 2;
    auto& mist = Create<AreaLoadingUI>("AreaLoading/Mist");
    for (auto& [reachability, progress, isWaiting] :
         std::vector<std::tuple<int, float, bool>>{{2, 0.01f, true}, {2, 0.011f, false}, {0, 0.6f, true}}) {
        line = 2;
        mist.SetLoadingProgress(progress);
        line = reachability;  // it goes in the middle
        world.Pass(0.1f);
        EXPECT_EQ(mist.waitingPivot->IsActive(), isWaiting) << progress;
        EXPECT_EQ(mist.loadingPivot->IsActive(), !isWaiting) << progress;
    }
}

// Who comes without a line stands on a lawn; the floor of his room follows as soon as it can.
TEST_F(AreaScenesTest, TheGroundIsAskedForUntilItHasCome) {
    MapLoader loader(world.map, world.assets, world.bundles);
    Fiber loading(loader.LoadMap("Main"));
    world.Pass(7);
    EXPECT_TRUE(loading.IsTerminated());
    EXPECT_FALSE(world.map.TileRenderer.IsLoaded());
    Bring("Main_Ground");
    world.Pass(6);
    EXPECT_TRUE(world.map.TileRenderer.IsLoaded());
    float progress = 0;
    EXPECT_FALSE(world.map.IsLoading(progress));
    loading.Start(loader.UnloadMap());
    EXPECT_FALSE(world.map.TileRenderer.IsLoaded());
}

TEST_F(AreaScenesTest, AWeakPhoneGetsOnePlaceAfterTheOther) {
    database.areaScenes[1].seenAt = database.areaScenes[0].seenAt;
    for (auto& area : database.areaScenes) Bring(area.areaName);
    for (const bool isWeak : {false, true}) {
        world.configuration.Update(engine::Json::Parse(fmt::format(
            R"({{"VistelMapPerformanceConfig": {{"HighPerformanceConfig": {{"LimitToOneMapLoadingTaskAtATime": {}}}}}}})",
            isWeak)));
        world.bundles.downloads = 0;
        areas.Load(database);
        EXPECT_EQ(world.bundles.downloads, isWeak ? 1 : 2);
        world.Pass(2);
        EXPECT_TRUE(areas.IsAreaLoaded("Pond") && areas.IsAreaLoaded("Orchard"));
    }
}

TEST_F(AreaScenesTest, PicturesOfAPlaceAreHastenedUntilTheyAreThere) {
    Bring("Pond");
    world.configuration.Update(engine::Json::Parse(
        R"({"VistelMapPerformanceConfig": {"HighPerformanceConfig": {"HighBackgroundLoadingPriority": true}}})"));
    engine::Texture water(64, 64);
    ui::UIAtlas atlas;
    atlas.textures = {water};
    On loaded{areas.SceneDidLoad, [&](Object& pond) {
                  water.isArriving = true;
                  pond.Get<MapArea>()->atlas = atlas;
              }};
    for (const bool isLeft : {false, true}) {
        areas.Load(database);
        world.Pass(1);
        EXPECT_TRUE(engine::PictureHaste::IsOn());
        isLeft ? areas.Unload() : water.Uploaded();
        world.Pass(0.1f);
        EXPECT_FALSE(engine::PictureHaste::IsOn()) << isLeft;
    }
}

TEST_F(AreaScenesTest, ADownloadWaitsWhileThereAreMoreThanTheServerAllows) {
    for (auto name : {"Meadow", "Terrace"})
        database.areaScenes.push_back({.areaName = name, .assetBundleId = {name, {}}});
    for (auto& area : database.areaScenes) area.seenAt = database.areaScenes[0].seenAt;
    for (auto [most, begun] : {std::pair(-1, 1), {0, 1}, {1, 2}, {3, 4}}) {
        world.configuration.Update(engine::Json::Parse(fmt::format(
            R"({{"VistelMapPerformanceConfig": {{"HighPerformanceConfig": {{"MaxSimultaneousAreaDownloads": {}}}}}}})",
            most)));
        world.bundles.downloads = 0;
        areas.Load(database);
        EXPECT_EQ(world.bundles.downloads, begun) << most;
    }
}

TEST_F(AreaScenesTest, AMapThatIsLeftWhileItLoadsLeavesNothingBehind) {
    Bring("Pond");
    for (int frames : {0, 1, 2, 3, 5}) {
        areas.Load(database);
        for (int i = 0; i < frames; ++i) world.Pass(1 / 60.f);
        areas.Unload();
        world.Pass(0.5f);
        EXPECT_EQ(Count("Pond"), 0) << "left after " << frames;
        EXPECT_FALSE(areas.IsStreaming());
    }
    areas.Load(database);
    world.Pass(1);
    EXPECT_EQ(Count("Pond"), 1);
}

TEST_F(AreaScenesTest, WhileTheCameraRestsTheOthersComeToo) {
    Bring("Pond");
    Bring("Orchard");
    EXPECT_EQ(SummarizeAreas(areas), "NoLoaded");
    areas.Load(database);
    EXPECT_EQ(SummarizeAreas(areas), "{Pond-1mb(Loading)}");
    world.Pass(0.4f);
    EXPECT_EQ(SummarizeAreas(areas), "{Pond-1mb(Loaded)}");
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
    EXPECT_FALSE(areas.IsAreaLoaded("Orchard"));
    world.Pass(2);
    EXPECT_TRUE(areas.IsAreaLoaded("Orchard"));

    engine::Resources::Load<engine::Template>("Effects/PropBuilt");
    engine::Application::LowMemory.Raise();
    EXPECT_EQ(engine::Resources::UnloadUnused(), 0) << "what nobody needs has gone";
    world.Pass(3);
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
    EXPECT_FALSE(areas.IsAreaLoaded("Orchard")) << "only once it is seen";
}

TEST_F(AreaScenesTest, WhoNeedsAThingAsksForItsPlaces) {
    for (auto& area : database.areaScenes) area.props = {"Fence"};
    database.areaScenes[0].props.push_back("Boat");
    EXPECT_TRUE(FindAreaScenesWithProp(areas, "Boat").empty()) << "there is no map yet";
    Bring("Pond");
    areas.Load(database);
    const auto fence = FindAreaScenesWithProp(areas, "Fence"), boat = FindAreaScenesWithProp(areas, "Boat");
    EXPECT_EQ(fence.size(), 2u);
    EXPECT_FALSE(AreAllAreaScenesLoaded(areas, boat));
    world.Pass(1);
    EXPECT_TRUE(AreAllAreaScenesLoaded(areas, boat));
    EXPECT_FALSE(AreAllAreaScenesLoaded(areas, fence));
    const MapAreaSceneInfo elsewhere{.areaName = "Orchard"};
    EXPECT_TRUE(AreAllAreaScenesLoaded(areas, {&elsewhere})) << "of another map";
    EXPECT_EQ(GetSubAreaBoundsInfo(database, "Orchard").bounds.x, 8000);
    EXPECT_THROW(GetSubAreaBoundsInfo(database, "Moon"), std::out_of_range);
}

TEST_F(AreaScenesTest, WhatIsOnItsWayWhileMemoryIsLowGoesToo) {
    Bring("Pond");
    Bring("Orchard");
    areas.Load(database);
    auto& orchard = *areas.TryGetAreaSceneFromName("Orchard");
    for (int i = 0; i < 200 && !orchard.IsLoading(); ++i) world.Pass(1 / 60.f);
    ASSERT_TRUE(orchard.IsLoading());
    engine::Application::LowMemory.Raise();
    world.Pass(3);
    EXPECT_TRUE(areas.IsAreaLoaded("Pond"));
    EXPECT_FALSE(orchard.IsLoaded());
}

TEST_F(AreaScenesTest, NoneGoesWhileThereIsRoomForAll) {
    database.areaScenes.push_back(
        {.areaName = "Meadow", .assetBundleId = {"Meadow", {}}, .seenAt = {-8000, -100, 200, 200}});
    for (auto& area : database.areaScenes) {
        area.videoRamUsage = 0.3f * world.performance.MaximumMemory();
        Bring(area.areaName);
    }
    areas.Load(database);
    world.Pass(6);
    for (auto& area : database.areaScenes) EXPECT_TRUE(areas.IsAreaLoaded(area.areaName)) << area.areaName;
    EXPECT_EQ(world.bundles.downloads, 3);
}

TEST_F(AreaScenesTest, APlaceThatComesOnceThePlayerHasGoneOnLeavesRoomForWhatHeSees) {
    for (auto& area : database.areaScenes) {
        area.videoRamUsage = 0.6f * world.performance.MaximumMemory();
        Bring(area.areaName);
    }
    world.bundles.frames = 10;
    areas.Load(database);
    world.map.Camera.SetPosition(ClientGameSetup::Get().OnGround({8100, 0}));
    world.Pass(1);
    EXPECT_TRUE(areas.IsAreaLoaded("Orchard"));
    EXPECT_FALSE(areas.IsAreaLoaded("Pond"));
}
