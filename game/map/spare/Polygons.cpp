/*
 * Keeps an outline relative to its object, so that it moves along with it; questions in world
 * space go through the transform.
 */
#include "game/map/spare/Polygons.h"

#include "game/map/spare/Outlines.h"

namespace map {

void MapPolygon::SetBounds(const engine::Bounds& box) {
    const Vec3 size = box.Size();
    // Corners count from the box's lowest one, which becomes the object's position.
    vertices = {{0, size.z}, {size.x, size.z}, {size.x, 0}, {0, 0}};
    GetTransform().SetPosition(box.min);
}

engine::Bounds MapPolygon::GetBoundingBox() const {
    if (vertices.empty()) return {};
    const auto place = [&](Vec2 corner) { return GetTransform().PointToWorld({corner.x, 0, corner.y}); };
    engine::Bounds box{place(vertices[0]), place(vertices[0])};
    // Placing each corner first makes the box fit a turned object too.
    for (auto& corner : vertices) box.Add(place(corner));
    return box;
}

bool MapPolygon::Contains(const Vec3& place) const {
    const Vec3 own = GetTransform().PointFromWorld(place);
    return IsPointInPolygon({own.x, own.z}, vertices);
}

}  // namespace map
