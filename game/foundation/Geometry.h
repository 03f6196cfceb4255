#pragma once

// Curves of flying things, and small questions about directions and rectangles.

#include "engine/base/Math.h"
#include "game/foundation/Names.h"

namespace foundation {

namespace Bezier {

// t runs from 0 to 1 and is not held there.
inline Vec3 CalculateBezierPoint(const Vec3& from, const Vec3& to, const Vec3& control, float t) {
    const float u = 1 - t;
    return u * u * from + 2 * u * t * control + t * t * to;
}
inline Vec3 CalculateBezierPoint(const Vec3& from, const Vec3& to, const Vec3& controlA, const Vec3& controlB,
                                 float t) {
    const float u = 1 - t;
    return u * u * u * from + 3 * u * u * t * controlA + 3 * u * t * t * controlB + t * t * t * to;
}
// An arc that bulges sideways by weight; direction 1 or -1 chooses the side.
Vec3 CalculateBezierPoint(const Vec3& from, const Vec3& to, float weight, float direction, float t);
Vec3 GetPerpendicularControlPoint(const Vec3& from, const Vec3& to, float weight, float direction);

}  // namespace Bezier

float DirectionToDegrees(const Vec2& direction);  // from +x towards +y, 0 to 360
Vec2 GetNormal(const Vec2& v);                    // to the left, of length 1; zero for a very short vector
Rect GetBounds(std::span<const Rect> rects);      // holds them all

}  // namespace foundation
