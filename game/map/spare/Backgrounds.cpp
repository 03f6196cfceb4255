#include "game/map/spare/Backgrounds.h"

#include <glm/gtc/matrix_transform.hpp>

#include "game/foundation/Geometry.h"
#include "game/map/Definitions.h"
#include "game/map/Pictures.h"
#include "game/map/spare/Meshes.h"

namespace map {

void MapBackground::Collect(std::vector<engine::Submesh>& submeshes) {
    const size_t count = outline.size();
    mesh.Clear();
    if (!texture || count < 3) return;
    const float outwards = SignedArea(outline) > 0 ? -edgeSize : edgeSize;
    const auto add = [&](Vec2 corner, engine::Pixel color) {
        const Vec3 place(corner.x, 0, corner.y), seen = GetTransform().PointToWorld(place);
        mesh.vertices.push_back({place, color, Vec2(seen.x, seen.z) / textureSize});
    };
    for (auto& corner : outline) add(corner, engine::Pixel());
    for (size_t i = 0; i < count; ++i) {
        const Vec2 before = outline[(i + count - 1) % count], corner = outline[i], after = outline[(i + 1) % count];
        const Vec2 side = GetNormal(corner - before) + GetNormal(after - corner);
        add(side == Vec2(0) ? corner : corner + glm::normalize(side) * outwards, {0, 0, 0, 0});
    }
    mesh.indices = Triangulate(outline);
    for (size_t i = 0; i < count; ++i) {
        const size_t next = (i + 1) % count;
        for (const size_t corner : {i, count + i, count + next, i, count + next, next})
            mesh.indices.push_back(static_cast<uint16_t>(corner));
    }
    texture->repeats = true;
    material.texture = texture;
    sortingLayer = GetSortingLayer(MapZLayer::Flat, true);
    submeshes.push_back({&mesh, &material});
}

void MapBackgroundFloor::Collect(std::vector<engine::Submesh>& submeshes) {
    planes.clear();
    if (texturesAcross < 1) return;
    toWorld = glm::translate(engine::Matrix(1), GetTransform().Position()) *
              glm::mat4_cast(ClientGameSetup::Get().Rotation());
    sortingLayer = GetSortingLayer(MapZLayer::Flat, true);
    for (int i = 0; i < static_cast<int>(textures.size()); ++i) {
        if (!textures[i]) continue;
        const Vec2 size(textures[i]->width, textures[i]->height);
        const Vec2 corner = size * Vec2(i % texturesAcross, -1 - i / texturesAcross);
        auto& plane = planes.emplace_back();
        plane.mesh.AddQuad({corner.x, corner.y, size.x, size.y}, {0, 0, 1, 1}, engine::Pixel());
        plane.material.texture = textures[i];
        submeshes.push_back({&plane.mesh, &plane.material, &toWorld});
    }
}

}  // namespace map
