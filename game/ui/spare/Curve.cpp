#include "game/ui/spare/Curve.h"

#include "game/ui/UIMath.h"

namespace ui {

void UICurveModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const float span = width > 1e-5f ? width : bounds.Size().x, start = bounds.Center().x - span / 2;
    if (span == 0) return;
    for (auto& vertex : mesh.verts)
        vertex = {vertex.x, vertex.y + std::sin((vertex.x - start) / span * 3.14159265f) * height, 0};
}

}  // namespace ui
