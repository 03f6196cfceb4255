/*
 * Finds the boxes a ray meets. Enabled boxes stand in one shared list; All tests those on the
 * wanted layers, drops hits that a crop hides, and sorts the rest, and Nearest takes the first of
 * them. Distances count in lengths of the direction given, which is not normalised here.
 */
#include "engine/scene/Colliders.h"

#include "engine/scene/Crop.h"
#include "engine/scene/Scene.h"

namespace engine {

namespace {
// Bare pointers: a box enters when enabled and has to leave before it is destroyed.
std::vector<BoxCollider*> colliders;

// Takes the ray into the box's own space, where the sides lie along the axes, and narrows the
// stretch that is between all three pairs of sides. A box of size 1 at the origin, seen from z =
// -5 along +z, gives 4.5 to 5.5, so 4.5 is returned. A ray that starts inside gives 0.
std::optional<float> Hit(const BoxCollider& box, const Vec3& origin, const Vec3& direction, float length) {
    const Matrix& world = box.GetTransform().ToWorld();
    if (glm::determinant(world) == 0) return std::nullopt;  // it has shrunk to nothing
    const Matrix toBox = glm::inverse(world);
    // The 1 lets the origin take part in the box's translation; the 0 keeps the direction out of
    // it.
    const Vec3 from = Vec3(toBox * Vec4(origin, 1)) - box.center, along = Vec3(toBox * Vec4(direction, 0)),
               half = glm::abs(box.size) * 0.5f;
    float enter = 0, leave = length;
    for (int axis = 0; axis < 3; ++axis) {
        // Parallel to these sides the division below would fail; the ray is between them all the
        // way or not at all.
        if (std::abs(along[axis]) < 1e-12f) {
            if (std::abs(from[axis]) > half[axis]) return std::nullopt;
            continue;
        }
        float a = (-half[axis] - from[axis]) / along[axis], b = (half[axis] - from[axis]) / along[axis];
        if (a > b) std::swap(a, b);
        enter = std::max(enter, a);
        leave = std::min(leave, b);
        if (!(enter <= leave)) return std::nullopt;
    }
    return enter;
}
}  // namespace

void BoxCollider::Enabled() { colliders.push_back(this); }
void BoxCollider::Disabled() { std::erase(colliders, this); }

std::vector<RayHit> Rays::All(const Vec3& origin, const Vec3& direction, float length, int layerMask) {
    std::vector<std::pair<std::pair<float, int>, RayHit>> hits;
    for (auto* box : colliders) {
        Object& object = box->GetObject();
        // The default mask of -1 has every bit set and so takes in all layers.
        if (!(layerMask >> object.layer & 1)) continue;
        const auto distance = Hit(*box, origin, direction, length);
        if (!distance) continue;
        const Vec3 place = origin + direction * *distance;
        const auto seen = Crop::Around(object);
        if (seen && !seen->Contains(Vec2(place))) continue;
        // The place is negated so that at equal distance the later object sorts first: -7 comes
        // before -3.
        hits.push_back({{*distance, -Scene::PlaceInHierarchy(object)}, {&object, *distance, place}});
    }
    std::ranges::sort(hits, {}, [](auto& hit) { return hit.first; });
    std::vector<RayHit> sorted;
    for (auto& hit : hits) sorted.push_back(hit.second);
    return sorted;
}

RayHit Rays::Nearest(const Vec3& origin, const Vec3& direction, float length, int layerMask) {
    auto all = All(origin, direction, length, layerMask);
    return all.empty() ? RayHit() : all.front();
}

}  // namespace engine
