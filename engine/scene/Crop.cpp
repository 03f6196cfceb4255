/*
 * Works out through which rectangle of world x and y an object can be seen: the overlap of all
 * enabled crops above it in the hierarchy, or none if there are none. A crop does not cut its own
 * object.
 */
#include "engine/scene/Crop.h"

namespace engine {

namespace {
std::vector<Crop*> crops;
}

void Crop::Enabled() { crops.push_back(this); }
void Crop::Disabled() { std::erase(crops, this); }

std::optional<Rect> Crop::Around(const Object& object) {
    std::optional<Rect> seen;
    for (auto* crop : crops) {
        if (&crop->GetObject() == &object || !object.IsBelow(crop->GetObject())) continue;
        const Vec2 half = crop->size * glm::abs(Vec2(crop->GetTransform().Scale())) / 2.f;
        Vec2 low = Vec2(crop->GetTransform().Position()) - half, high = low + 2.f * half;
        if (seen) {
            low = glm::max(low, Vec2(seen->x, seen->y));
            // Keeps high from falling below low, so crops that do not overlap leave an empty
            // rectangle, not one of negative size.
            high = glm::max(low, glm::min(high, Vec2(seen->Right(), seen->Top())));
        }
        seen = Rect{low.x, low.y, high.x - low.x, high.y - low.y};
    }
    return seen;
}

}  // namespace engine
