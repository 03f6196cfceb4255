#include "game/map/PetAreas.h"

#include "engine/base/Random.h"
#include "game/map/Areas.h"
#include "game/map/Definitions.h"

namespace map {

// Somewhere in its outer half, so that animals do not all meet in the middle.
Vec3 PetAreaGeometry::GetRandomPosition() const {
    using engine::GlobalRandom;
    if (corners.empty()) return Position;
    return Position + corners[GlobalRandom::Int(0, static_cast<int>(corners.size()))] * GlobalRandom::Float(0.5f, 1);
}

std::string MapPetArea::OwnerArea() const {
    const Object* root = &GetObject();
    while (root->Parent()) root = root->Parent();
    return NameOfArea(*root);
}

PetAreaGeometry MapPetArea::Geometry() const {
    PetAreaGeometry geometry{.Position = GetTransform().Position()};
    const Vec3 size = GetTransform().LocalScale();
    for (auto& corner : outline) geometry.corners.emplace_back(corner.x * size.x, 0, corner.y * size.z);
    return geometry;
}

Rect MapPetArea::SeenAt() const {
    const auto& view = ClientGameSetup::Get();
    const auto ground = Geometry();
    Vec2 low(view.FromWorld(ground.Position)), high = low;
    for (auto& corner : ground.corners) {
        const Vec2 seen(view.FromWorld(ground.Position + corner));
        low = glm::min(low, seen);
        high = glm::max(high, seen);
    }
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

MapPetAreaBlocker* MapPetArea::Blocker() const {
    return GetObject().FindBelow<MapPetAreaBlocker>(engine::Inactive::Include);
}

bool MapPetArea::IsOffered() const {
    auto* blocker = Blocker();
    return GetObject().IsActiveInHierarchy() && !(blocker && blocker->IsAreaLocked());
}

}  // namespace map
