/*
 * Narrows a mesh towards its bottom edge by moving vertices to the vertical centre line, in
 * proportion to their distance from the top.
 */
#include "game/ui/spare/Taper.h"

#include "game/ui/UIMath.h"

namespace ui {

void UITaperedSprite::SetTaperAmount(float amount) {
    if (std::exchange(taperAmount, amount) != amount) MarkAsChanged();
}

void UITaperedSprite::OnFill(MeshData& mesh) {
    UISprite::OnFill(mesh);
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
    const Vec2 size = bounds.Size();
    if (mesh.IsEmpty() || size.y == 0) return;
    for (auto& vertex : mesh.verts) {
        // At width 100 and amount 0.4, a bottom vertex moves by 20, one at half height by 10, a
        // top one not at all.
        const float shift = size.x * taperAmount * 0.5f * (bounds.max.y - vertex.y) / size.y,
                    center = bounds.Center().x;
        // Stopping at the centre keeps the sides from crossing at amounts above 1.
        vertex.x = vertex.x > center ? std::max(vertex.x - shift, center) : std::min(vertex.x + shift, center);
    }
}

// Same rule as the sprite's, with height in the role of taperAmount.
void UITaperModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const Vec2 size = bounds.Size();
    if (size.y == 0) return;
    for (auto& vertex : mesh.verts) {
        const float shift = size.x * height / 2 / size.y * (bounds.max.y - vertex.y), center = bounds.Center().x;
        vertex.x = vertex.x > center ? std::max(vertex.x - shift, center) : std::min(vertex.x + shift, center);
    }
}

}  // namespace ui
