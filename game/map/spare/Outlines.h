#pragma once

// Questions to the outlines of what stands in the way on a map (MapCollisionsAsset), whose points are x and z on the ground;
// and where a ray meets the ground itself.

#include "game/map/Navigation.h"

namespace map {

bool IsPointInPolygon(Vec2 point, const std::vector<Vec2>& polygon);
bool IntersectsLine(const MapCollisionData& obstacle, Vec2 start, Vec2 end);

const MapCollisionData* FindCollision(const MapCollisionsAsset& obstacles, Vec2 point);  // in which this lies
bool RayCast(const MapCollisionsAsset& obstacles, Vec2 start, Vec2 end);                 // something is in the way
bool IsPathValid(const MapCollisionsAsset& obstacles, const std::vector<Vec2>& path);

// After how many lengths of `way` a ray meets ground on which one can walk.
std::optional<float> RayCast(const MapNavigationMesh& ground, const Vec3& from, const Vec3& way);

}  // namespace map
