#pragma once

// The eight directions of the compass as the map shows them, on its pictures: north is up, and the diagonals lie as flat as the
// ground does. And ways that only follow them.
//
//     std::vector<Vec2> way = GetCardinalOnlyPath(bench, pond, 5);       // with one bend at most

#include "engine/base/Math.h"
#include "game/foundation/Names.h"

namespace map {

enum class CardinalDirection { N, NE, E, SE, S, SW, W, NW, NONE };

float CalculateBearing(Vec2 way);  // degrees, clockwise from up; 0 for no way at all
CardinalDirection GetNearestCardinalDirection(Vec2 way);
CardinalDirection GetSecondNearestCardinalDirection(Vec2 way);
Vec2 GetDirectionFromBearing(float bearing);  // of length 1
Vec2 GetISODirection(CardinalDirection direction);
bool IsDirectionCardinal(Vec2 way, float threshold);

// It sets out in the nearest direction, or in the second nearest.
std::vector<Vec2> GetCardinalOnlyPath(Vec2 start, Vec2 end, float threshold, bool useAlternate = false);

float ApproxLength(const Vec3& start, const Vec3& end, const Vec3& controlA, const Vec3& controlB);  // of a curve

bool DoSegmentsMeet(Vec2 from, Vec2 to, Vec2 otherFrom, Vec2 otherTo);  // their ends count

// Of two lines in space; none if they run side by side, or pass each other.
std::optional<Vec3> GetCrossing(const Vec3& point, const Vec3& way, const Vec3& otherPoint, const Vec3& otherWay);

}  // namespace map
