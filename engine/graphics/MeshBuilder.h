#pragma once

#include "engine/graphics/Graphics.h"

namespace engine {

// Gathers textured quads: edges of boards, masks, planes of the map. Sizes are half sizes; a texture's area counts from
// its lower left corner. A flipped quad has its triangles the other way round, for who looks at it from behind. One mesh
// can't have more than 65,536 vertices: what would be too much throws a std::length_error.
class MeshBuilder {
public:
    Mesh mesh;

    void Clear() { mesh.Clear(); }
    void AddQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color,
                 bool flip = false);
    // The colour runs from edgeColor at the rim to color at the inner quad, which has edgeWidth of the whole size.
    void AddInsetQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color,
                      const Color& edgeColor, float edgeWidth, bool flip = false);
    void TransformVertices(const Matrix& world);  // all of them
    void Combine(const MeshBuilder& source);

private:
    void AddRing(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color);
    void AddIndex(size_t vertex);
    void AddTriangles(size_t first, std::initializer_list<std::array<int, 3>> triangles, bool flip);
};

}  // namespace engine
