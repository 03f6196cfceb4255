/*
 * Builds a mesh out of rings of four corners and the triangles between them. A method first notes
 * how many vertices there are, then appends its own, and numbers its triangles from that count on.
 * All indices go through AddIndex, which guards the 16-bit limit.
 */
#include "engine/graphics/MeshBuilder.h"

namespace engine {

namespace {
Vec3 Transformed(const Matrix& world, const Vec3& point) {
    const Vec4 moved = world * Vec4(point, 1);
    // An affine matrix leaves w at 1; the division matters for those with perspective.
    return Vec3(moved) / moved.w;
}
}  // namespace

void MeshBuilder::AddRing(const Matrix& world, const Vec2& size, const Rect& area, const Color& color) {
    const Pixel pixel = Premultiplied(color);
    const auto add = [&](float x, float y, float u, float v) {
        // The area counts from below but a mesh's uv from the top, so v = 0 becomes 1, the
        // picture's lower edge.
        mesh.vertices.push_back({Transformed(world, {size.x * x, size.y * y, 0}), pixel, {u, 1 - v}});
    };
    add(-1, -1, area.x, area.y);
    add(1, -1, area.Right(), area.y);
    add(1, 1, area.Right(), area.Top());
    add(-1, 1, area.x, area.Top());
}

void MeshBuilder::AddIndex(size_t vertex) {
    // Checked before the cast, which would turn 65,536 into 0 and join the triangle to the wrong
    // corner.
    if (vertex > std::numeric_limits<uint16_t>::max()) throw std::length_error("A mesh has too many vertices");
    mesh.indices.push_back(static_cast<uint16_t>(vertex));
}

// Flipping swaps the last two corners: 0 2 1 becomes 0 1 2, which turns the winding round.
void MeshBuilder::AddTriangles(size_t first, std::initializer_list<std::array<int, 3>> triangles, bool flip) {
    for (auto [a, b, c] : triangles)
        for (int index : {a, flip ? c : b, flip ? b : c}) AddIndex(first + static_cast<size_t>(index));
}

void MeshBuilder::AddQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color,
                          bool flip) {
    const size_t first = mesh.vertices.size();
    AddRing(world, size, textureCoords, color);
    AddTriangles(first, {{0, 2, 1}, {0, 3, 2}}, flip);
}

void MeshBuilder::AddInsetQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color,
                               const Color& edgeColor, float edgeWidth, bool flip) {
    const size_t first = mesh.vertices.size();
    AddRing(world, size, textureCoords, edgeColor);
    AddRing(world, size * edgeWidth, textureCoords, color);
    // Corners 0 to 3 are the rim, 4 to 7 the inner quad. Each side of the band takes two
    // triangles; the remainder closes it, so side 3 gives 3 7 4 and 3 4 0.
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        AddTriangles(first, {{i, 4 + i, 4 + next}, {i, 4 + next, next}}, flip);
    }
    AddTriangles(first, {{4, 7, 6}, {4, 6, 5}}, flip);
}

void MeshBuilder::TransformVertices(const Matrix& world) {
    for (auto& vertex : mesh.vertices) vertex.position = Transformed(world, vertex.position);
}

void MeshBuilder::Combine(const MeshBuilder& source) {
    const size_t first = mesh.vertices.size(), count = source.mesh.indices.size();
    mesh.vertices.insert(mesh.vertices.end(), source.mesh.vertices.begin(), source.mesh.vertices.end());
    // Source indices count from the source's own first vertex: after 4 vertices, its index 2
    // becomes 6.
    for (size_t i = 0; i < count; ++i) AddIndex(first + source.mesh.indices[i]);
}

}  // namespace engine
