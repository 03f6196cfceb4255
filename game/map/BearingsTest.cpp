#include "game/map/spare/Bearings.h"

#include "game/map/spare/IdlePoints.h"
#include "game/map/spare/Outlines.h"

using namespace map;

TEST(BearingsTest, AWayThatFollowsTheCompassBendsOnceAtMost) {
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
    EXPECT_EQ(GetCardinalOnlyPath({0, 0}, {10, 0.1f}, 5).size(), 2u);
    for (bool useAlternate : {false, true}) {
        const auto path = GetCardinalOnlyPath({0, 0}, {10, 15}, 1, useAlternate);
        ASSERT_EQ(path.size(), 3u);
        EXPECT_TRUE(IsDirectionCardinal(path[1] - path[0], 0.1f) && IsDirectionCardinal(path[2] - path[1], 0.1f));
    }
}

TEST(OutlinesTest, TheyKnowWhatStandsInTheWay) {
    MapCollisionsAsset obstacles;
    obstacles.AllData = {{{{0, 0}, {10, 0}, {10, 10}, {0, 10}}}, {{{20, 0}, {30, 0}, {25, 10}}}};
    EXPECT_EQ(FindCollision(obstacles, {25, 3}), &obstacles.AllData[1]);
    EXPECT_EQ(FindCollision(obstacles, {15, 5}), nullptr);
    EXPECT_TRUE(RayCast(obstacles, {-5, 5}, {5, 5}));
    EXPECT_TRUE(IsPathValid(obstacles, {{-5, -5}, {15, -5}, {15, 20}}));
    EXPECT_FALSE(IsPathValid(obstacles, {{-5, -5}, {15, -5}, {-5, 15}}));
    EXPECT_FALSE(IsPointInPolygon({0, 0}, {}));
}

TEST(IdlePointsTest, TheFirstOfItsNameIsFound) {
    MapIdlePoints points;
    points.idlePoints = {{.IdlePointId = "Well", .IdlePointTag = "old"}, {.IdlePointId = "Well"}};
    EXPECT_EQ(points.FindIdlePoint("Well")->IdlePointTag, "old");
    EXPECT_EQ(points.FindIdlePoint("Bench"), nullptr);
}
