/*
 * Appends shifted, recoloured copies of the mesh, eight for the stroke and one for the shadow.
 * Their vertices go to the end, but their triangles go to the front of the index lists, so they
 * are drawn before the widget.
 */
#include "game/ui/spare/Shadow.h"

namespace ui {

void UIShadowModifier::Modify(MeshData& mesh) {
    const Vec3 scale = GetTransform().LocalScale();
    if (scale.x == 0 || scale.y == 0) return;  // nothing of it is seen
    mesh.AddTrisAutomatically();
    // Count and index lists are saved before the first copy, so that a copy never duplicates
    // earlier copies.
    const size_t count = mesh.verts.size();
    std::vector<std::vector<int>> original(mesh.numSubmeshes);
    for (int i = 0; i < mesh.numSubmeshes; ++i) original[i] = mesh.GetIndices(i);
    auto addCopy = [&](const Color& copyColor, Vec2 offset) {  // below all that is there
        const int first = static_cast<int>(mesh.verts.size());
        for (size_t i = 0; i < count; ++i) {
            mesh.verts.push_back(mesh.verts[i] + Vec3(offset, 0));
            // The copy's alpha is squared: 0.5 gives 0.25 over an opaque vertex.
            mesh.colors.push_back(
                {copyColor.r, copyColor.g, copyColor.b, copyColor.a * copyColor.a * mesh.colors[i].a});
            mesh.uvs.push_back(mesh.uvs[i]);
        }
        for (int submesh = 0; submesh < mesh.numSubmeshes; ++submesh) {
            auto copy = original[submesh];
            for (int& index : copy) index += first;
            auto& indices = mesh.GetIndices(submesh);
            indices.insert(indices.begin(), copy.begin(), copy.end());
        }
    };
    const float s = stroke;
    if (s != 0)
        for (Vec2 offset :
             {Vec2(s, -s), Vec2(-s, -s), Vec2(s, s), Vec2(-s, s), Vec2(-s, 0), Vec2(s, 0), Vec2(0, -s), Vec2(0, s)})
            addCopy(strokeColor, offset);
    // Added last and so inserted in front of the stroke, the shadow lies lowest.
    if (!NearlyZero(shadow)) addCopy(shadowColor, {shadow.x, -shadow.y});
}

}  // namespace ui
