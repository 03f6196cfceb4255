#include "game/foundation/Geometry.h"

namespace foundation {

namespace {
constexpr float shortest = 0.00001f;
Vec3 Normalized(const Vec3& v) {
    const float length = glm::length(v);
    return length > shortest ? v / length : Vec3(0, 0, 0);
}
}  // namespace

Vec3 Bezier::GetPerpendicularControlPoint(const Vec3& from, const Vec3& to, float weight, float direction) {
    return Normalized(glm::cross(Normalized(to - from), Vec3(0, 0, 1))) * weight * direction;
}

Vec3 Bezier::CalculateBezierPoint(const Vec3& from, const Vec3& to, float weight, float direction, float t) {
    const Vec3 aside = GetPerpendicularControlPoint(from, to, weight, direction);
    return CalculateBezierPoint(from, to, from + aside, to + aside, t);
}

float DirectionToDegrees(const Vec2& direction) {
    const float degrees = std::atan2(direction.y, direction.x) * 57.29578f;
    return degrees < 0 ? degrees + 360 : degrees;
}

Vec2 GetNormal(const Vec2& v) {
    const float length = glm::length(v);
    return length > shortest ? Vec2(-v.y, v.x) / length : Vec2(0, 0);
}

Rect GetBounds(std::span<const Rect> rects) {
    if (rects.empty()) return {};
    float left = rects[0].x, bottom = rects[0].y, right = rects[0].Right(), top = rects[0].Top();
    for (const Rect& rect : rects) {
        left = std::min(left, rect.x);
        bottom = std::min(bottom, rect.y);
        right = std::max(right, rect.Right());
        top = std::max(top, rect.Top());
    }
    return {left, bottom, right - left, top - bottom};
}

}  // namespace foundation
