#include "game/foundation/Geometry.h"

using namespace foundation;

TEST(GeometryTest, CurvesAndDirections) {
    const Vec3 a(0, 0, 0), b(1, 0, 0), up(0, 4, 0);
    EXPECT_EQ(Bezier::CalculateBezierPoint(a, b, up, 0.5f), Vec3(0.25f, 2, 0));
    EXPECT_EQ(Bezier::CalculateBezierPoint(a, b, up, up, 1), b);
    EXPECT_EQ(Bezier::GetPerpendicularControlPoint(a, b, 2, 1), Vec3(0, -2, 0));
    EXPECT_EQ(Bezier::CalculateBezierPoint(a, a, 2, 1, 0.5f), a) << "no way, no side";
    EXPECT_EQ(DirectionToDegrees({0, -1}), 270);
    EXPECT_EQ(GetNormal({2, 0}), Vec2(0, 1));
    EXPECT_EQ(GetNormal({0, 0}), Vec2(0, 0));
    EXPECT_EQ(GetBounds(std::array{Rect{0, 0, 1, 1}, Rect{2, 3, 1, 1}}), (Rect{0, 0, 3, 4}));
}
