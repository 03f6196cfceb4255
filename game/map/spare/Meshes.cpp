/*
 * Tests points and rays against the triangles of a mesh, and builds a closed body from an outline.
 * The queries go through the indices in threes and leave out an incomplete rest. For the body,
 * Triangulate cuts the outline into triangles, which serve both as lid and as floor between the
 * walls.
 */
#include "game/map/spare/Meshes.h"

#include "game/map/spare/Outlines.h"

namespace map {

static std::array<Vec3, 3> TriangleAt(const engine::Mesh& mesh, size_t index) {
    const auto corner = [&](size_t i) { return mesh.vertices[mesh.indices[index + i]].position; };
    return {corner(0), corner(1), corner(2)};
}

// Drops z and tests each triangle by x and y alone.
bool MeshContainsPoint(const engine::Mesh& mesh, Vec2 point) {
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const auto [a, b, c] = TriangleAt(mesh, i);
        if (IsPointInPolygon(point, {Vec2(a), Vec2(b), Vec2(c)})) return true;
    }
    return false;
}

// Solves for the place in the triangle (u and v, together at most 1) and the distance in lengths
// of the way. A turn of 0 means that the ray runs along the plane; its sign is not asked, so both
// sides count.
static std::optional<float> DistanceTo(const std::array<Vec3, 3>& triangle, const Vec3& from, const Vec3& way) {
    const Vec3 one = triangle[1] - triangle[0], other = triangle[2] - triangle[0], side = glm::cross(way, other);
    const float turn = glm::dot(one, side);
    if (turn == 0) return std::nullopt;
    const Vec3 start = from - triangle[0], up = glm::cross(start, one);
    const float u = glm::dot(start, side) / turn, v = glm::dot(way, up) / turn, distance = glm::dot(other, up) / turn;
    return u < 0 || v < 0 || u + v > 1 || distance <= 0 ? std::nullopt : std::optional(distance);
}

std::optional<Vec3> DoMeshRayCast(const engine::Transform& transform, const engine::Mesh& mesh, Vec3 from, Vec3 way) {
    // Both ends are moved into the mesh's space, so a distance there is the same share of the way
    // in the world, even if the object is scaled: 0.5 is halfway. Hits beyond the end of the way
    // count too.
    const Vec3 start = transform.PointFromWorld(from), end = transform.PointFromWorld(from + way);
    std::optional<float> nearest;
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        if (const auto distance = DistanceTo(TriangleAt(mesh, i), start, end - start))
            nearest = std::min(*distance, nearest.value_or(*distance));
    return nearest ? std::optional(from + way * *nearest) : std::nullopt;
}

engine::Mesh OffsetMesh(engine::Mesh mesh, Vec3 offset) {
    for (auto& vertex : mesh.vertices) vertex.position += offset;
    return mesh;
}

static float Cross(Vec2 one, Vec2 other) { return one.x * other.y - one.y * other.x; }

// Sums the cross products of neighbouring corners, the last with the first: (0,0), (2,0), (0,2)
// gives 4 / 2 = 2.
float SignedArea(const std::vector<Vec2>& outline) {
    float twice = 0;
    for (size_t i = 0; i < outline.size(); ++i) twice += Cross(outline[i], outline[(i + 1) % outline.size()]);
    return twice / 2;
}

// Cuts off one corner after the other that sticks out and holds no other.
std::vector<uint16_t> Triangulate(const std::vector<Vec2>& outline) {
    std::vector<uint16_t> left(outline.size()), triangles;
    std::iota(left.begin(), left.end(), uint16_t{0});
    // The tests below expect counterclockwise order. Only the list of indices is turned, so the
    // results still refer to the outline as given.
    if (SignedArea(outline) < 0) std::ranges::reverse(left);
    // Counts the corners passed over since the last cut; without this the loop would not end once
    // no corner can be cut. A square with corners 0 to 3 yields 3,0,1 and then 1,2,3.
    for (size_t corner = 0, tried = 0; left.size() > 2 && tried < left.size(); ++corner, ++tried) {
        const size_t count = left.size(), middle = corner % count;
        const uint16_t ear[] = {left[(middle + count - 1) % count], left[middle], left[(middle + 1) % count]};
        const Vec2 a = outline[ear[0]], b = outline[ear[1]], c = outline[ear[2]];
        const auto isInside = [&](uint16_t other) {
            const Vec2 point = outline[other];
            return std::ranges::find(ear, other) == std::end(ear) && Cross(b - a, point - a) >= 0 &&
                   Cross(c - b, point - b) >= 0 && Cross(a - c, point - c) >= 0;
        };
        // A dent or a straight corner is no ear, nor is one with another corner inside or on its
        // edge.
        if (Cross(b - a, c - a) <= 0 || std::ranges::any_of(left, isInside)) continue;
        triangles.insert(triangles.end(), std::begin(ear), std::end(ear));
        left.erase(left.begin() + static_cast<int>(middle));
        tried = 0;
    }
    return triangles;
}

engine::Mesh GetExtrudedOutlineMesh(const std::vector<Vec2>& outline, float height, Vec2 scale) {
    engine::Mesh mesh;
    const size_t count = outline.size();
    // The upper ring comes first, so the corner below i is i + count. Indices have 16 bits, which
    // leaves room for 32768 corners in the outline.
    for (const float y : {height, -height})
        for (const Vec2 corner : outline)
            mesh.vertices.push_back({.position = {scale.x * corner.x, y, scale.y * corner.y}});
    const auto add = [&](size_t a, size_t b, size_t c) {
        for (const size_t corner : {a, b, c}) mesh.indices.push_back(static_cast<uint16_t>(corner));
    };
    for (size_t i = 0; i < count; ++i) {
        const size_t next = (i + 1) % count;
        add(i, i + count, next + count);
        add(i, next + count, next);
    }
    const auto flat = Triangulate(outline);
    for (size_t i = 0; i + 2 < flat.size(); i += 3) {
        // The lid swaps two corners, so that it faces the opposite way to the floor.
        add(flat[i], flat[i + 2], flat[i + 1]);
        add(flat[i] + count, flat[i + 1] + count, flat[i + 2] + count);
    }
    return mesh;
}

}  // namespace map
