#pragma once

#include "engine/graphics/Graphics.h"

namespace engine {

// Gathers textured quads: edges of boards, masks, planes of the map. Sizes are half sizes; a texture's area counts from
// its lower left corner.
class MeshBuilder {
public:
    Mesh mesh;

    void Clear() { mesh.Clear(); }
    void AddQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color);
    // The colour runs from edgeColor at the rim to color at the inner quad, which has edgeWidth of the whole size.
    void AddInsetQuad(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color,
                      const Color& edgeColor, float edgeWidth);
    void TransformVertices(const Matrix& world);  // all of them
    void Combine(const MeshBuilder& source);

private:
    void AddRing(const Matrix& world, const Vec2& size, const Rect& textureCoords, const Color& color);
    void AddIndices(size_t first, std::initializer_list<int> indices);
};

}  // namespace engine
