/*
 * Turns ways on the map into bearings in degrees, finds the nearest of eight fixed ones, and bends
 * a path so that its legs follow them. The table of bearings keeps the order of CardinalDirection,
 * so a direction serves as its index; NONE lies past the end and must not be used as one.
 * GetCardinalOnlyPath rests on the others: DoSegmentsMeet tells whether two legs meet, GetCrossing
 * where.
 */
#include "game/map/spare/Bearings.h"

#include "game/foundation/Geometry.h"

namespace map {

static constexpr std::array bearings{0.f, 63.f, 90.f, 117.f, 180.f, 243.f, 270.f, 297.f};

// With x given first, atan2 counts from up and clockwise. It yields -180 to 180, so the left half
// is raised by 360: (-1, 0) gives -90 and becomes 270.
float CalculateBearing(Vec2 way) {
    if (glm::length(way) <= 1e-5f) return 0;
    const float bearing = glm::degrees(std::atan2(way.x, way.y));
    return bearing < 0 ? bearing + 360 : bearing;
}

// Takes the shorter way round: 350 and 10 differ by 340, so they are 20 apart. Both must lie
// within 0 to 360.
static float Between(float one, float other) {
    const float between = std::abs(one - other);
    return std::min(between, 360 - between);
}

// NONE as the exception equals no index, so nothing is left out. At a tie the earlier direction
// stays.
static CardinalDirection Nearest(float bearing, CardinalDirection except) {
    int nearest = -1;
    for (int i = 0; i < static_cast<int>(bearings.size()); ++i)
        if (i != static_cast<int>(except) &&
            (nearest < 0 || Between(bearing, bearings[i]) < Between(bearing, bearings[nearest])))
            nearest = i;
    return static_cast<CardinalDirection>(nearest);
}

CardinalDirection GetNearestCardinalDirection(Vec2 way) {
    return Nearest(CalculateBearing(way), CardinalDirection::NONE);
}
CardinalDirection GetSecondNearestCardinalDirection(Vec2 way) {
    return Nearest(CalculateBearing(way), GetNearestCardinalDirection(way));
}

static float BearingOf(CardinalDirection direction) {
    return direction == CardinalDirection::NONE ? 0 : bearings[static_cast<int>(direction)];
}
Vec2 GetDirectionFromBearing(float bearing) {
    return {std::sin(glm::radians(bearing)), std::cos(glm::radians(bearing))};
}
Vec2 GetISODirection(CardinalDirection direction) { return GetDirectionFromBearing(BearingOf(direction)); }

bool IsDirectionCardinal(Vec2 way, float threshold) {
    return Between(CalculateBearing(way), BearingOf(GetNearestCardinalDirection(way))) <= threshold;
}

std::vector<Vec2> GetCardinalOnlyPath(Vec2 start, Vec2 end, float threshold, bool useAlternate) {
    const Vec2 way = end - start;
    if (IsDirectionCardinal(way, threshold)) return {start, end};
    const auto first = useAlternate ? GetSecondNearestCardinalDirection(way) : GetNearestCardinalDirection(way);
    const Vec2 leg = glm::length(way) * GetISODirection(first);
    // Lays the last leg backwards from the end, in one direction after the other, until it meets
    // the first leg. From (0, 0) to (100, 100) the way sets out NE and arrives N, with the bend at
    // about (100, 51).
    for (int i = 0; i < static_cast<int>(bearings.size()); ++i) {
        const Vec2 last = glm::length(way) * GetISODirection(static_cast<CardinalDirection>(i));
        // GetCrossing takes its lines as endless, so the legs themselves must be seen to meet
        // first.
        if (i == static_cast<int>(first) || !DoSegmentsMeet(start, start + leg, end, end - last)) continue;
        if (const auto bend = GetCrossing({start, 0}, {leg, 0}, {end, 0}, {last, 0})) return {start, Vec2(*bend), end};
    }
    return {start, end};
}

// Adds up 50 straight pieces, which makes a bent curve come out slightly short.
float ApproxLength(const Vec3& start, const Vec3& end, const Vec3& controlA, const Vec3& controlB) {
    constexpr int parts = 50;
    float length = 0;
    Vec3 before = start;
    for (int i = 1; i <= parts; ++i) {
        const Vec3 point =
            foundation::Bezier::CalculateBezierPoint(start, end, controlA, controlB, static_cast<float>(i) / parts);
        length += glm::distance(point, std::exchange(before, point));
    }
    return length;
}

static float Cross(Vec2 one, Vec2 other) { return one.x * other.y - one.y * other.x; }

bool DoSegmentsMeet(Vec2 from, Vec2 to, Vec2 otherFrom, Vec2 otherTo) {
    const Vec2 way = to - from, other = otherTo - otherFrom;
    const float turn = Cross(way, other);
    // Parallel segments count as apart, even if they overlap, and so does one without length.
    if (turn == 0) return false;
    const float part = Cross(otherFrom - from, other) / turn, otherPart = Cross(otherFrom - from, way) / turn;
    return part >= 0 && part <= 1 && otherPart >= 0 && otherPart <= 1;
}

std::optional<Vec3> GetCrossing(const Vec3& point, const Vec3& way, const Vec3& otherPoint, const Vec3& otherWay) {
    constexpr float least = 1e-4f;
    const Vec3 turn = glm::cross(way, otherWay), between = otherPoint - point;
    const float size = glm::dot(turn, turn);
    // First drops parallel lines, then those that pass each other at a distance.
    if (size <= least || std::abs(glm::dot(between, turn)) >= least) return std::nullopt;
    return point + way * (glm::dot(glm::cross(between, otherWay), turn) / size);
}

}  // namespace map
