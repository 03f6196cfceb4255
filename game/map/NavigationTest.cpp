#include "game/map/Navigation.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "game/map/Baking.h"
#include "game/map/spare/Outlines.h"

using namespace map;

namespace {

// A field with a wall across it that leaves a gap on one side, and a closed yard.
struct NavigationTest : testing::Test {
    NavigationTest() {
        engine::Clock::MakeVirtual();
        field.ground = {{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}};
        field.AllData = {{{{0, 480}, {800, 480}, {800, 520}, {0, 520}}},
                         {{{600, 800}, {900, 800}, {900, 980}, {600, 980}}}};
        navigation.Load(field);
    }
    MapCollisionsAsset field;
    MapNavigationMesh navigation;
};

}  // namespace

TEST_F(NavigationTest, WaysLeadAroundWhatIsInTheWay) {
    const Vec3 start{100, 0, 100}, end{100, 0, 900};
    const auto way = navigation.GetPath(start, end);
    ASSERT_TRUE(way);
    EXPECT_EQ(way->front(), start);
    EXPECT_EQ(way->back(), end);
    for (size_t i = 1; i < way->size(); ++i)
        for (float part = 0; part < 1; part += 0.01f) {
            const Vec3 at = glm::mix((*way)[i - 1], (*way)[i], part);
            EXPECT_FALSE(at.x < 810 && at.z > 475 && at.z < 525) << "through the wall at " << at.x << ", " << at.z;
        }
    EXPECT_EQ(navigation.GetPath(start, {300, 0, 200})->size(), 2u) << "nothing is in the way";
}

// A bed across the field, with a lawn around it or without.
TEST_F(NavigationTest, WaysSpareGroundThatCostsMoreOrIsNotAllowed) {
    constexpr int bed = 2;
    constexpr unsigned anywhere = ~0u, notThere = ~(1u << bed);
    struct Case {
        const char* what;
        float cost, length;
        unsigned allowed;
        bool isFound, isThroughTheBed;
    };
    const Vec3 start{100, 0, 100}, end{900, 0, 100};
    for (auto& [what, cost, length, allowed, isFound, isThroughTheBed] :
         {Case{"costs the same", 1, 500, anywhere, true, true}, Case{"costs more", 10, 500, anywhere, true, false},
          Case{"not allowed", 1, 500, notThere, true, false}, Case{"no way round", 10, 1000, anywhere, true, true},
          Case{"not allowed, and no way round", 1, 1000, notThere, false, false}}) {
        SCOPED_TRACE(what);
        field.AllData = {{{{400, 0}, {600, 0}, {600, length}, {400, length}}, bed, cost}};
        navigation.Load(field);
        while (navigation.IsBuildingMesh()) std::this_thread::yield();
        const auto way = navigation.GetPath(start, end, allowed);
        ASSERT_EQ(way.has_value(), isFound);
        bool isInBed = false;
        for (size_t i = 1; way && i < way->size(); ++i)
            for (float part = 0; part < 1; part += 0.01f) {
                const Vec3 at = glm::mix((*way)[i - 1], (*way)[i], part);
                isInBed |= at.x > 420 && at.x < 580 && at.z < length - 20;
            }
        EXPECT_EQ(isInBed, isThroughTheBed);
    }
    EXPECT_FALSE(FindCollision(field, {500, 100})) << "one can stand there";
}

TEST_F(NavigationTest, WaysSpareTheFlowersThatAnAuthorHasPlanted) {
    const std::string folder = fmt::format("{}/flowers-{}", testing::TempDir(), getpid());
    const OnExit undo{[&] {
        engine::Files::SetAssetFolder("");
        engine::Resources::Reset();
        engine::Files::Delete(folder);
    }};
    engine::Files::Write(folder + "/resources/ClientGameSetup.json", R"({"class": "ClientGameSetup"})");
    engine::PackBundle(folder + "/bundles/Yard_All.assetbundle",
                       {{"Ground.json", R"({"class": "MapTileDatabase", "across": 1, "down": 1,
                                            "lowerLeft": [-500, -500], "size": [1000, 1000]})"},
                        {"Scenes/Yard.view",
                         "object Yard +MapArea\n"
                         "    object Bed +MapObstacle outline=[[-80,-80],[80,-80],[80,80],[-80,80]] layerIndex=2 "
                         "traversalCost=10\n"}});
    engine::Files::SetAssetFolder(folder);
    engine::Resources::Reset();
    engine::Files::Write(folder + "/resources/Yard.json", BakeMaps().files.at("MapCollisionsAsset_Yard.json").Write());
    engine::Resources::Reset();
    const auto yard = engine::Resources::Load<MapCollisionsAsset>("Yard");
    ASSERT_TRUE(yard);
    navigation.Load(*yard);
    while (navigation.IsBuildingMesh()) std::this_thread::yield();

    const Vec3 bed{0, 0, 0};
    EXPECT_LT(glm::distance(navigation.FindClosestPosition(bed).value(), bed), 1) << "one can stand there";
    const auto way = navigation.GetPath({-250, 0, -250}, {250, 0, 250});
    ASSERT_TRUE(way);
    for (size_t i = 1; i < way->size(); ++i)
        for (float part = 0; part < 1; part += 0.01f) {
            const Vec3 at = glm::mix((*way)[i - 1], (*way)[i], part);
            EXPECT_FALSE(std::abs(at.x) < 60 && std::abs(at.z) < 60) << "through the bed at " << at.x << ", " << at.z;
        }
}

TEST_F(NavigationTest, ARayFindsTheGroundWhereOneCanWalk) {
    EXPECT_EQ(RayCast(navigation, {100, 200, 100}, {0, -2, 0}), 100);
    EXPECT_FALSE(RayCast(navigation, {100, 200, 500}, {0, -2, 0})) << "the wall";
    EXPECT_FALSE(RayCast(navigation, {100, 200, 100}, {0, 2, 0}));
    EXPECT_FALSE(RayCast(MapNavigationMesh(), {100, 200, 100}, {0, -2, 0}));
}

TEST_F(NavigationTest, WhoIsSentIntoAThingGoesToItAndStandsThere) {
    const Vec3 inside{750, 0, 890};
    const auto way = navigation.GetPath({100, 0, 900}, inside);
    ASSERT_TRUE(way);
    EXPECT_EQ(way->back(), inside);
    const auto beside = navigation.FindClosestPosition(inside);
    ASSERT_TRUE(beside);
    EXPECT_TRUE(beside->x < 600 || beside->x > 900 || beside->z < 800 || beside->z > 980);
    EXPECT_FALSE(navigation.IsBuildingMesh());
    navigation.Unload();
    EXPECT_FALSE(navigation.GetPath({100, 0, 900}, inside));
    EXPECT_TRUE(navigation.IsBuildingMesh()) << "who waits for ways waits for those of the next map";
    navigation.Load({});
    EXPECT_FALSE(navigation.IsBuildingMesh()) << "that one has none";
}

TEST_F(NavigationTest, APackedMeshIsTakenAndADamagedOneMadeAnew) {
    const Vec3 start{100, 0, 100}, end{100, 0, 900};
    field.mesh = MapNavigationMesh::Pack(field);
    field.AllData.clear();  // now only the mesh knows of the wall
    navigation.Load(field);
    EXPECT_GT(navigation.GetPath(start, end)->size(), 2u);
    field.ground[0].x = -10;
    field.mesh.resize(40);
    navigation.Load(field);
    EXPECT_EQ(navigation.GetPath(start, end)->size(), 2u);
}
