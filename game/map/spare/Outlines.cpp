/*
 * Tests points, lines and whole paths against the outlines of obstacles, and rays against walkable
 * ground. Obstacles that are navigable never block. A path is tested leg by leg, and each leg
 * against the edges of each outline.
 */
#include "game/map/spare/Outlines.h"

#include "game/map/spare/Bearings.h"

namespace map {

bool IsPointInPolygon(Vec2 point, const std::vector<Vec2>& polygon) {
    bool isInside = false;
    for (size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++) {
        const Vec2 a = polygon[i], b = polygon[before];
        // Counts the edges to the right of the point; an odd number means inside. An edge includes
        // only one of its ends in height, so a shared corner is not counted twice, and level edges
        // drop out before the division.
        if ((point.y < a.y) != (point.y < b.y) && point.x - a.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
            isInside = !isInside;
    }
    return isInside;
}

// Only edges count: a line wholly within the outline meets none.
bool IntersectsLine(const MapCollisionData& obstacle, Vec2 start, Vec2 end) {
    const auto& corners = obstacle.outline;
    for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++)
        if (DoSegmentsMeet(start, end, corners[before], corners[i])) return true;
    return false;
}

const MapCollisionData* FindCollision(const MapCollisionsAsset& obstacles, Vec2 point) {
    for (auto& one : obstacles.AllData)
        if (!one.IsNavigable() && IsPointInPolygon(point, one.outline)) return &one;
    return nullptr;
}

bool RayCast(const MapCollisionsAsset& obstacles, Vec2 start, Vec2 end) {
    return std::ranges::any_of(obstacles.AllData,
                               [&](auto& one) { return !one.IsNavigable() && IntersectsLine(one, start, end); });
}

bool IsPathValid(const MapCollisionsAsset& obstacles, const std::vector<Vec2>& path) {
    for (size_t i = 1; i < path.size(); ++i)
        if (RayCast(obstacles, path[i - 1], path[i])) return false;
    return true;
}

std::optional<float> RayCast(const MapNavigationMesh& ground, const Vec3& from, const Vec3& way) {
    constexpr float near = 0.1f;
    // Ground is taken to lie at height 0: from 10 up, with a way that sinks by 2, it is 5 lengths
    // off. Level rays and those that lead away find nothing.
    const float distance = way.y == 0 ? 0 : -from.y / way.y;
    if (distance <= 0) return std::nullopt;
    const Vec3 place = from + way * distance;
    const auto free = ground.FindClosestPosition(place);
    return free && glm::distance(*free, place) < near ? std::optional(distance) : std::nullopt;
}

}  // namespace map
