#pragma once

// Questions to meshes, and how an outline becomes one.

#include "engine/render/Renderer.h"
#include "game/foundation/Names.h"

namespace map {

bool MeshContainsPoint(const engine::Mesh& mesh, Vec2 point);  // seen from the front

inline bool MeshContainsWorldPoint(const engine::Mesh& mesh, const engine::Transform& transform, Vec3 point) {
    return MeshContainsPoint(mesh, Vec2(transform.PointFromWorld(point)));
}

// Where a ray first meets it; both sides of its triangles count. The mesh lies as its object does.
std::optional<Vec3> DoMeshRayCast(const engine::Transform& transform, const engine::Mesh& mesh, Vec3 from, Vec3 way);

engine::Mesh OffsetMesh(engine::Mesh mesh, Vec3 offset);

float SignedArea(const std::vector<Vec2>& outline);  // below zero if it runs clockwise

// Three corners for each triangle. The outline may have dents; where it crosses itself some are missing.
std::vector<uint16_t> Triangulate(const std::vector<Vec2>& outline);

// Walls along an outline on the ground (x and z), with a lid as high above it as the floor is below.
engine::Mesh GetExtrudedOutlineMesh(const std::vector<Vec2>& outline, float height, Vec2 scale);

}  // namespace map
