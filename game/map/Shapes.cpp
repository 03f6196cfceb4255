#include "game/map/Shapes.h"

#include "engine/scene/Colliders.h"

namespace map {

bool TryGetRendererBounds(engine::Object& object, engine::Bounds& bounds, engine::Inactive inactive) {
    using engine::Vec3;
    if (auto* override = object.FindBelow<BoundsHelperOverride>()) {
        if (auto* box = override->GetObject().Get<engine::BoxCollider>()) {
            const Vec3 middle = override->GetTransform().PointToWorld(box->center),
                       half = glm::abs(override->GetTransform().VectorToWorld(box->size)) / 2.f;
            bounds = {middle - half, middle + half};
            return true;
        }
    }
    bool isSeen = false;
    for (auto* renderer : object.FindAllBelow<engine::Renderer>(inactive)) {
        const engine::Bounds box = renderer->WorldBounds();
        if (box.Size() == Vec3(0)) continue;
        if (!std::exchange(isSeen, true)) bounds = box;
        bounds.Add(box.min);
        bounds.Add(box.max);
    }
    return isSeen;
}

}  // namespace map
