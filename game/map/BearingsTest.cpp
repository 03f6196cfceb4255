/*
 * Tests the geometry that the map is built on, with shapes small enough to work out by hand:
 * compass ways, crossings, curves, outlines, meshes and the ground that is drawn from them, and
 * besides these the idle points. Outlines are given in both directions where the result must not
 * depend on it. Objects that a test creates itself are destroyed at its end, so that the next one
 * doesn't meet them.
 */
#include "game/map/spare/Bearings.h"

#include "game/map/MapTestTypes.h"
#include "game/map/spare/Backgrounds.h"
#include "game/map/spare/IdlePoints.h"
#include "game/map/spare/Meshes.h"
#include "game/map/spare/Outlines.h"
#include "game/map/spare/Polygons.h"

using namespace map;

TEST(BearingsTest, AWayThatFollowsTheCompassBendsOnceAtMost) {
    // Bearings go clockwise from north, which is (0, 1); no way at all counts as north. Exactly on
    // a direction both neighbours are equally near, and the one with the smaller bearing is
    // expected: for E that is NE (45), not SE (135). At 354.3 there is no tie, and NW is nearer
    // than NE.
    for (auto& [way, bearing, nearest, second] :
         std::vector<std::tuple<Vec2, float, CardinalDirection, CardinalDirection>>{
             {{1, 0}, 90, CardinalDirection::E, CardinalDirection::NE},
             {{0, -1}, 180, CardinalDirection::S, CardinalDirection::SE},
             {{-1, 0}, 270, CardinalDirection::W, CardinalDirection::SW},
             {{0, 0}, 0, CardinalDirection::N, CardinalDirection::NE},
             {{-0.1f, 1}, 354.3f, CardinalDirection::N, CardinalDirection::NW}}) {
        EXPECT_NEAR(CalculateBearing(way), bearing, 0.1f);
        EXPECT_EQ(GetNearestCardinalDirection(way), nearest);
        EXPECT_EQ(GetSecondNearestCardinalDirection(way), second);
    }
    // Just 0.1 aside is not worth a bend: only start and end are left.
    EXPECT_EQ(GetCardinalOnlyPath({0, 0}, {10, 0.1f}, 5).size(), 2u);
    for (bool useAlternate : {false, true}) {
        // 10 across and 15 up is no compass direction, so one corner is needed, whichever of the
        // two ways is taken.
        const auto path = GetCardinalOnlyPath({0, 0}, {10, 15}, 1, useAlternate);
        ASSERT_EQ(path.size(), 3u);
        EXPECT_TRUE(IsDirectionCardinal(path[1] - path[0], 0.1f) && IsDirectionCardinal(path[2] - path[1], 0.1f));
    }
}

TEST(BearingsTest, LinesInSpaceMayPassEachOther) {
    // A line along x at z = 1. Its direction is 2 long, which must not change where the crossing
    // lies.
    const Vec3 point(0, 0, 1), way(2, 0, 0);
    EXPECT_EQ(GetCrossing(point, way, {3, 5, 1}, {0, 1, 0}), Vec3(3, 0, 1));
    // At z = 2 the upright line passes 1 behind the other: seen from above they seem near, but
    // they never meet.
    EXPECT_EQ(GetCrossing(point, way, {3, 5, 2}, {0, 1, 0}), std::nullopt);
    // Parallel lines have no single crossing.
    EXPECT_EQ(GetCrossing(point, way, {3, 5, 1}, way), std::nullopt);
}

TEST(BearingsTest, ACurveIsAsLongAsItsWay) {
    // Start and end come first, then the two handles. With all four on one line the curve is as
    // long as the straight way.
    EXPECT_NEAR(ApproxLength({0, 0, 0}, {10, 0, 0}, {3, 0, 0}, {7, 0, 0}), 10, 0.001f);
    constexpr float round = 0.5523f;  // a quarter of a circle
    // With radius 1 the arc is as long as its angle in radians, about 1.571.
    EXPECT_NEAR(ApproxLength({1, 0, 0}, {0, 1, 0}, {1, round, 0}, {round, 1, 0}), glm::radians(90.f), 0.001f);
}

TEST(OutlinesTest, TheyKnowWhatStandsInTheWay) {
    MapCollisionsAsset obstacles;
    // A square from 0 to 10 and a triangle from 20 to 30, with a gap between them.
    obstacles.AllData = {{{{0, 0}, {10, 0}, {10, 10}, {0, 10}}}, {{{20, 0}, {30, 0}, {25, 10}}}};
    // The very obstacle in the list is returned, not a copy.
    EXPECT_EQ(FindCollision(obstacles, {25, 3}), &obstacles.AllData[1]);
    EXPECT_EQ(FindCollision(obstacles, {15, 5}), nullptr);
    EXPECT_TRUE(RayCast(obstacles, {-5, 5}, {5, 5}));
    // Below the square and then up through the gap at x = 15.
    EXPECT_TRUE(IsPathValid(obstacles, {{-5, -5}, {15, -5}, {15, 20}}));
    // All three corners are free, but the last leg runs along x + y = 10, right across the square.
    EXPECT_FALSE(IsPathValid(obstacles, {{-5, -5}, {15, -5}, {-5, 15}}));
    EXPECT_FALSE(IsPointInPolygon({0, 0}, {}));
}

TEST(OutlinesTest, APartOfTheGroundIsAsLargeAsABox) {
    auto& pond = engine::Object::Create("pond").Add<MapAreaLayer>();
    EXPECT_FALSE(pond.IsObjectWithinArea({0, 0, 0}));
    pond.SetBounds({{3, 0, 4}, {7, 5, 6}});
    EXPECT_EQ(pond.GetTransform().Position(), Vec3(3, 0, 4));
    // Inside, although 9 is above the box's height of 5: the height doesn't count.
    EXPECT_TRUE(pond.IsObjectWithinArea({4, 9, 5}));
    EXPECT_FALSE(pond.IsObjectWithinArea({2, 0, 1}));
    // Half a turn about its corner (3, 0, 4): the 4 along x and 2 along z now reach the other way,
    // to x = -1 and z = 2.
    pond.GetTransform().SetLocalAngles({0, 180, 0});
    const auto box = pond.GetBoundingBox();
    EXPECT_NEAR(glm::distance(box.min, Vec3(-1, 0, 2)), 0, 0.001f);
    EXPECT_NEAR(glm::distance(box.max, Vec3(3, 0, 4)), 0, 0.001f);
    pond.GetObject().DestroyNow();
}

TEST(IdlePointsTest, TheFirstOfItsNameIsFound) {
    MapIdlePoints points;
    points.idlePoints = {{.IdlePointId = "Well", .IdlePointTag = "old"}, {.IdlePointId = "Well"}};
    EXPECT_EQ(points.FindIdlePoint("Well")->IdlePointTag, "old");
    EXPECT_EQ(points.FindIdlePoint("Bench"), nullptr);
}

TEST(IdlePointsTest, TheSpotsOfAMapBecomeData) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Bench 0,0,200 +MapIdlepoint IdlePointTag=Pemmet IdlePointActions=[Sit])");
    size_t told = 0;
    // Has to listen before GenerateIdlePoints runs, which tells of the points while it works.
    On generated{IdlePointsGenerated, [&](const MapIdlePoints& points) { told = points.idlePoints.size(); }};
    const auto points = GenerateIdlePoints(world.map.AreasService);
    EXPECT_EQ(told, 1u);
    auto* bench = points->FindIdlePoint("Bench");
    ASSERT_TRUE(bench);
    EXPECT_EQ(bench->Location.Position, Vec3(0, 0, 200));
    EXPECT_EQ(bench->IdlePointActions.at(0).actionID, "Sit");
}

TEST(MeshesTest, AnOutlineWithADentBecomesAMeshThatCanBeAsked) {
    // The corner (5, 2) cuts a dent from above, down almost to the lower side.
    const std::vector<Vec2> dented{{0, 0}, {10, 0}, {10, 10}, {5, 2}, {0, 10}};
    for (bool isReversed : {false, true}) {
        SCOPED_TRACE(isReversed);
        auto outline = dented;
        if (isReversed) std::ranges::reverse(outline);
        engine::Mesh mesh;
        for (auto& corner : outline) mesh.vertices.push_back({.position = Vec3(corner, 0)});
        mesh.indices = Triangulate(outline);
        // Five corners make three triangles, whichever way round they go.
        EXPECT_EQ(mesh.indices.size(), 9u);
        // (5, 1) is just below the dent's tip and (5, 7) in the dent itself. A mesh that simply
        // spanned the corners would fail on the latter.
        for (auto& [point, isInside] : {std::pair(Vec2(2, 2), true), {{8, 3}, true}, {{5, 1}, true}, {{5, 7}, false}})
            EXPECT_EQ(MeshContainsPoint(mesh, point), isInside) << point.x << " " << point.y;

        auto& object = engine::Object::Create("mesh");
        object.transform.SetPosition({100, 0, 50});
        object.transform.SetLocalScale({2, 2, 2});
        // Less the position and halved by the scale, (104, 4) is (2, 2) in the mesh. The depth is
        // ignored here.
        EXPECT_TRUE(MeshContainsWorldPoint(mesh, object.transform, {104, 4, 0}));
        EXPECT_FALSE(MeshContainsWorldPoint(mesh, object.transform, {4, 4, 0}));
        // Moved by 5 and scaled by 2, the mesh lies at z = 50 + 10 = 60, where the ray must hit.
        const auto hit = DoMeshRayCast(object.transform, OffsetMesh(mesh, {0, 0, 5}), {104, 4, 0}, {0, 0, 7});
        ASSERT_TRUE(hit);
        EXPECT_NEAR(glm::distance(*hit, Vec3(104, 4, 60)), 0, 0.001f);
        EXPECT_FALSE(DoMeshRayCast(object.transform, mesh, {104, 4, 0}, {0, 0, -7}));
        // (110, 14) is (5, 7) in the mesh, so the ray goes through the dent.
        EXPECT_FALSE(DoMeshRayCast(object.transform, mesh, {110, 14, 0}, {0, 0, 7}));
        object.DestroyNow();
    }
    EXPECT_TRUE(Triangulate({{0, 0}, {1, 1}}).empty());

    const auto block = GetExtrudedOutlineMesh(dented, 4, {2, 1});
    EXPECT_EQ(block.vertices.size(), 10u);
    // Two triangles for each of the five walls, three each for lid and floor.
    EXPECT_EQ(block.indices.size(), 3u * (5 * 2 + 3 * 2));
    auto& object = engine::Object::Create("block");
    // The outline lies flat here, and the 4 reaches both up and down from it, so the block is 8
    // high.
    EXPECT_EQ(DoMeshRayCast(object.transform, block, {4, 9, 2}, {0, -1, 0}), Vec3(4, 4, 2)) << "its lid";
    EXPECT_EQ(DoMeshRayCast(object.transform, block, {4, -9, 2}, {0, 1, 0}), Vec3(4, -4, 2)) << "its floor";
    EXPECT_EQ(DoMeshRayCast(object.transform, block, {4, 0, -9}, {0, 0, 1}), Vec3(4, 0, 0)) << "a wall";
    object.DestroyNow();
}

TEST(BackgroundsTest, GroundFadesOutsideOfItsOutline) {
    engine::Texture grass(2, 2);
    auto& ground = engine::Object::Create("ground").Add<MapBackground>();
    ground.texture = grass;
    for (const bool isReversed : {false, true}) {
        ground.outline = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
        if (isReversed) std::ranges::reverse(ground.outline);
        std::vector<engine::Submesh> drawn;
        ground.Collect(drawn);
        ASSERT_EQ(drawn.size(), 1u);
        const auto& corners = drawn[0].mesh->vertices;
        ASSERT_EQ(corners.size(), 8u);
        // Two triangles fill the square, and two on each side make the border that fades.
        EXPECT_EQ(drawn[0].mesh->indices.size(), 3u * (2 + 8));
        for (int i = 0; i < 4; ++i) {
            const Vec3 inner = corners[i].position, outer = corners[i + 4].position;
            EXPECT_NEAR(glm::distance(inner, outer), 10, 0.01f);
            // The border must lie outside. If the direction of the outline decided that, one of
            // the two rounds would push it inwards.
            EXPECT_GT(glm::distance(outer, Vec3(50, 0, 50)), glm::distance(inner, Vec3(50, 0, 50)));
            EXPECT_EQ(corners[i + 4].color.a, 0);
        }
    }
    ground.GetObject().DestroyNow();
}

TEST(BackgroundsTest, AFloorIsLaidRowByRow) {
    engine::Texture board(30, 20);
    auto& floor = engine::Object::Create("floor").Add<MapBackgroundFloor>();
    floor.textures.assign(5, board);
    floor.GetTransform().SetPosition({7, 0, 9});
    const auto drawn = [&] {
        std::vector<engine::Submesh> all;
        floor.Collect(all);
        return all;
    };
    ASSERT_EQ(drawn().size(), 5u);
    // With two boards to a row the fourth is the second of the second row: 30 to the right and two
    // heights of 20 down.
    EXPECT_EQ(drawn()[3].mesh->vertices[0].position, Vec3(30, -40, 0));
    // The corners are relative to the floor; its place is in the matrix, whose last column holds
    // the shift.
    EXPECT_EQ(Vec3((*drawn()[3].toWorld)[3]), Vec3(7, 0, 9));
    floor.texturesAcross = 0;
    EXPECT_TRUE(drawn().empty());
    floor.GetObject().DestroyNow();
}
