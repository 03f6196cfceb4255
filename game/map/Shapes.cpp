/*
 * Measures an object in world space, from the box collider beside a BoundsHelperOverride if there
 * is one, else as the union of what its renderers cover.
 */
#include "game/map/Shapes.h"

#include "engine/scene/Colliders.h"

namespace map {

bool TryGetRendererBounds(engine::Object& object, engine::Bounds& bounds, engine::Inactive inactive) {
    using engine::Vec3;
    if (auto* override = object.FindBelow<BoundsHelperOverride>()) {
        if (auto* box = override->GetObject().Get<engine::BoxCollider>()) {
            const auto& transform = override->GetTransform();
            const Vec3 middle = transform.PointToWorld(box->center);
            Vec3 half(0);
            for (int side = 0; side < 3; ++side) {
                // Each half edge is turned into the world by itself and its absolute parts are
                // added, so that the result encloses a turned box too: a square with sides of 2,
                // turned by 45 degrees, gets halves of 0.71 + 0.71 = 1.41.
                Vec3 edge(0);
                edge[side] = box->size[side] / 2;
                half += glm::abs(transform.VectorToWorld(edge));
            }
            bounds = {middle - half, middle + half};
            return true;
        }
    }
    bounds = {};
    bool isSeen = false;
    for (auto* renderer : object.FindAllBelow<engine::Renderer>(inactive)) {
        const engine::Bounds box = renderer->WorldBounds();
        if (box.Size() == Vec3(0)) continue;
        // The first box that has a size replaces the reset bounds, so that these do not count as a
        // part of the object.
        if (!std::exchange(isSeen, true)) bounds = box;
        bounds.Add(box.min);
        bounds.Add(box.max);
    }
    return isSeen;
}

}  // namespace map
