/*
 * Animates the quads of a mesh that another modifier bends. Modify changes no vertices itself but
 * hooks Animate into the bend modifier's OnFill, and SetProgress marks the widget as changed so
 * that the new value shows.
 */
#include "game/ui/spare/QuadAnimator.h"

namespace ui {

void UIQuadAnimatorModifier::SetProgress(float value) {
    progress = value;
    MarkAsChanged();
}

void UIQuadAnimatorModifier::Modify(MeshData&) {
    if (!bendModifier || movementCurve.KeyCount() == 0) return;  // without curves nothing would be seen
    // The handle is tested at the call, since the callback may outlive this component.
    bendModifier->OnFill = [self = Handle(this)](MeshData& mesh) {
        if (self) self->Animate(mesh);
    };
}

void UIQuadAnimatorModifier::Animate(MeshData& mesh) const {
    std::vector<Vec3> centers;
    for (size_t i = 0; i + 3 < mesh.verts.size(); i += 4)
        centers.push_back((mesh.verts[i] + mesh.verts[i + 1] + mesh.verts[i + 2] + mesh.verts[i + 3]) / 4.f);
    if (centers.empty()) return;
    const auto [low, high] = std::ranges::minmax(centers, {}, &Vec3::x);
    const float span = high.x > low.x ? high.x - low.x : 1;
    for (size_t q = 0; q < centers.size(); ++q) {
        // With progress 0.5 and a multiplier of -0.5, the leftmost quad is at time 0.5 and the
        // rightmost still at 0.
        const float time = progress + progressXposMultiplier * (centers[q].x - low.x) / span;
        // A movement curve value of 1 means at rest, 0 shifted by the whole deltaMovement.
        const Vec3 place = centers[q] + Vec3(deltaMovement * (1 - movementCurve.Evaluate(time)), 0);
        for (size_t i = q * 4; i < q * 4 + 4; ++i) {
            mesh.verts[i] = place + (mesh.verts[i] - centers[q]) * scaleCurve.Evaluate(time);
            mesh.colors[i].a = alphaCurve.Evaluate(time);
        }
    }
}

}  // namespace ui
