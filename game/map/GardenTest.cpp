#include <malloc.h>

#include "game/feature/testing/TestGame.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"
#include "game/map/Residents.h"
#include "game/map/Stage.h"

using namespace map;

namespace {

// The garden as the player gets it, with all of its places open.
struct GardenTest : testing::Test {
    GardenTest() { game.ShowMap(); }
    void Until(const std::function<bool()>& isDone) {  // pictures are read in their own time
        const auto start = std::chrono::steady_clock::now();
        while (!isDone() && std::chrono::steady_clock::now() - start < std::chrono::seconds(60)) game.Frames(1);
        ASSERT_TRUE(isDone());
    }
    void Load(const std::string& mapId) {
        Fiber loading(game.Get<MapLoader>().LoadMap(mapId));
        Until([&] { return loading.IsTerminated(); });
    }
    void Look(const Rect& at) {
        world.Camera.SetPosition(ClientGameSetup::Get().OnGround(at.Center()));
        game.Frames(2);
    }
    MapArea& Open(const MapAreaSceneInfo& area) {
        Look(area.seenAt);
        Until([&] { return world.AreaSceneController.IsAreaLoaded(area.areaName); });
        auto& opened = *world.AreasService.GetArea(area.areaName)->Get<MapArea>();
        opened.SetOpen(true);
        return opened;
    }

    features::TestGame game;
    Map& world = game.Get<Map>();
};

}  // namespace

// Whatever he built can be touched where he sees it, whatever stands before it.
TEST_F(GardenTest, EveryPropIsHitWhereItIsSeen) {
    Load("Main");
    int count = 0;
    for (auto& area : world.AreaSceneController.Database()->areaScenes) {
        if (area.props.empty()) continue;
        Open(area);
        for (auto& id : area.props) {
            auto* prop = world.AreasService.GetMapComponent<MapProp>(id);
            ASSERT_TRUE(prop) << id;
            if (!prop->FirstPickableVariation()) continue;  // the story alone decides how it looks
            prop->SetCurrentVariation(prop->FirstPickableVariation());
            const Rect seen = SeenAt(prop->GetObject());
            Look(seen);
            const Rect view = world.Camera.View();
            const Vec2 screen = world.Camera.CachedCamera()->TargetSize();
            int hits = 0;
            for (int x = 1; x < 12; ++x)
                for (int y = 1; y < 12; ++y) {
                    const Vec2 place = Vec2(seen.x, seen.y) + Vec2(x, y) / 12.f * Vec2(seen.width, seen.height);
                    const Vec2 pixel = (place - Vec2(view.x, view.y)) / Vec2(view.width, view.height) * screen;
                    auto* hit = world.ClickableManager.FindTopClickableAtLocation(pixel);
                    hits += hit && hit->Prop() == prop;
                }
            EXPECT_GE(hits, 12) << id << ", of 121 places";
            ++count;
        }
    }
    EXPECT_EQ(count, 31);
}

// Nobody spends his day behind a tree or a post.
TEST_F(GardenTest, WhoRestsSomewhereIsSeen) {
    for (const std::string mapId : {"Main", "House", "Woods", "Hill"}) {
        Load(mapId);
        Stage stage;
        for (auto& area : world.AreaSceneController.Database()->areaScenes) {
            auto& opened = Open(area);
            stage.AddArea(opened.bundle, opened.GetObject());
        }
        for (auto* spot : world.AreasService.IterateComponents<MapIdlepoint>())
            EXPECT_TRUE(stage.IsSeen(spot->GetTransform().Position())) << mapId << ": " << spot->GetObject().Path();
    }
}

// Parts of the ground's pictures: the room is seen as if its front had been lifted off, behind the hill lies a valley.
TEST_F(GardenTest, NobodyWalksThroughWallsNorOnWaterNorOnMist) {
    const std::map<std::string, std::vector<Vec3>> nowhere{
        {"House", {{1100, 0, -230}, {740, 0, -560}}}, {"Hill", {{684, 0, -259}}}, {"Woods", {{1313, 0, -196}}}};
    for (auto& [mapId, places] : nowhere) {
        Load(mapId);
        for (auto& place : places) {
            const auto free = world.Navigation.FindClosestPosition(place);
            ASSERT_TRUE(free);
            EXPECT_GT(glm::distance(*free, place), 30) << mapId;
        }
    }
}

TEST(GardenMemoryTest, AClosedGameGivesItsMemoryBack) {
    auto megabytesAfterAGame = [] {
        features::TestGame game;
        Fiber loading(game.Get<MapLoader>().LoadMap("Main"));
        game.Frames(30);
        game.Kill();
        return (mallinfo2().uordblks + mallinfo2().hblkhd) >> 20;
    };
    const auto first = megabytesAfterAGame();
    EXPECT_LT(megabytesAfterAGame(), first + 5);
}
