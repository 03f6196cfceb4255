/*
 * Recolours the vertices of a finished mesh by their place within its bounds, replacing the colour
 * they had, alpha included.
 */
#include "game/ui/spare/Gradient.h"

#include "engine/scene/Curve.h"
#include "game/ui/UIMath.h"

namespace ui {

void UIGradient::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const Vec2 size = bounds.Size();
    for (size_t i = 0; i < mesh.verts.size(); ++i) {
        // The lower limit on the size avoids a division by zero for a flat mesh.
        const Vec2 part = (Vec2(mesh.verts[i]) - bounds.min) / glm::max(size, Vec2(1e-6f));
        mesh.colors[i] = direction == GradientDirection::Horizontal ? engine::Mix(color1, color2, Clamp01(part.x))
                                                                    : engine::Mix(color2, color1, Clamp01(part.y));
    }
}

}  // namespace ui
