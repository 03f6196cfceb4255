/*
 * Builds the area as a triangle fan: a middle vertex, then an outline that runs clockwise from the
 * left end of the upper left corner.
 */
#include "game/ui/spare/RoundedRect.h"

namespace ui {

Handle<Material> UIRoundedRect::GetMaterial() {
    static Material* plain = new Material();
    return material ? material : Handle<Material>(plain);
}

void UIRoundedRect::OnFill(MeshData& mesh) {
    const Vec2 size = Size();
    const float r = cornerSize;
    // A fan around the middle of the outline.
    std::vector<Vec2> outline;
    // The origin is the upper left corner and y points up, so lower corners are negative.
    const Vec2 corners[] = {{0, 0}, {size.x, 0}, {size.x, -size.y}, {0, -size.y}};
    for (int corner = 0; corner < 4; ++corner)
        for (int i = 0; i <= std::max(cornerSegments, 1); ++i) {
            // Corner 0 sweeps from -90 degrees, pointing left, to 0, pointing up.
            const float angle = glm::radians(-90 + 90 * (corner + static_cast<float>(i) / std::max(cornerSegments, 1)));
            outline.push_back(corners[corner] + r * Vec2(std::sin(angle), std::cos(angle)));
        }
    auto add = [&](Vec2 place) {
        mesh.verts.emplace_back(place, 0);
        mesh.colors.push_back(color);
        mesh.uvs.emplace_back(0, 0);
    };
    add({size.x / 2, -size.y / 2});
    for (Vec2 place : outline) add(place);
    auto& indices = mesh.GetIndices(0);
    const int count = static_cast<int>(outline.size());
    // The modulo closes the ring: one segment gives 8 outline points, and the last triangle is 0,
    // 8, 1.
    for (int i = 0; i < count; ++i) indices.insert(indices.end(), {0, 1 + i, 1 + (i + 1) % count});
}

}  // namespace ui
