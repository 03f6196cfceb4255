#include "game/map/Stage.h"

#include "game/map/Definitions.h"
#include "game/map/Moveables.h"

namespace map {

namespace {

// Of a person, on the map's pictures: from his feet.
constexpr Vec2 body{60, 115};
Rect FaceOf(float neck) {
    constexpr float size = 45;
    return {-size / 2, 0.66f * neck, size, size};  // we look down on him
}
constexpr int samples = 5;  // of what may be hidden, each way

Rect BodyAt(Vec2 feet) { return {feet.x - body.x / 2, feet.y, body.x, body.y}; }

float Overlap(const Rect& a, const Rect& b) {
    const float width = std::min(a.Right(), b.Right()) - std::max(a.x, b.x),
                height = std::min(a.Top(), b.Top()) - std::max(a.y, b.y);
    return std::max(width, 0.f) * std::max(height, 0.f);
}

// What is against a person there, so far from where he should be: as many units as he would rather go farther.
float Against(Vec2 feet, float distance, const Stage::Scene& scene) {
    constexpr float hiding = 400;  // for the thing, if he stands before it with his whole body
    constexpr float cut = 5;       // for each unit of him that is beyond the picture's sides
    constexpr float unheard = 5;   // for each by which his face is too low, or what he says too high
    constexpr float bubble = 60;   // so high is what he says
    constexpr float tower = 250;   // for standing on somebody else's head, as it looks from here
    const Rect his = BodyAt(feet);
    const bool isBefore = feet.y < scene.thing.y + body.y / 4;
    const float hidden = isBefore ? Overlap(his, scene.thing) / (body.x * body.y) : 0;
    const float beside = std::max({0.f, scene.frame.x - his.x, his.Right() - scene.frame.Right()});
    const float beyond =
        std::max({0.f, scene.frame.y - (feet.y + FaceOf(scene.neck).y), his.Top() + bubble - scene.frame.Top()});
    float above = 0;
    for (auto& other : scene.others) {
        const Vec2 apart = glm::abs(Vec2(ClientGameSetup::Get().FromWorld(other)) - feet) / body;
        if (apart.y < 1.8f) above += std::max(1 - apart.x, 0.f);
    }
    return distance + hiding * hidden + cut * beside + unheard * beyond + tower * above;
}

}  // namespace

// What stands there only until a place is open is in nobody's way: nobody goes there before.
void Stage::AddArea(std::shared_ptr<engine::Bundle> bundle, const Object& area) {
    bundles.push_back(std::move(bundle));
    // The area itself lies in the bundle, and so must not keep it.
    if (auto* place = area.Get<MapArea>(); place && !place->bundle)
        place->bundle = {std::shared_ptr<void>(), bundles.back().get()};
    auto* locked = area.FindChild("Locked");
    auto add = [&](MapCollisionData obstacle) {
        if (!obstacle.outline.empty()) obstacles.push_back(std::move(obstacle));
    };
    for (auto* picture : area.FindAllBelow<MapProjectedImage>(engine::Inactive::Include)) {
        if (locked && picture->GetObject().IsBelow(*locked)) continue;
        if (picture->GetObject().FindAbove<MapMoveable>()) continue;  // it will stand elsewhere
        add({picture->Foot()});
        if (picture->zLayer == MapZLayer::Upright && !picture->isBackground) scenery.emplace_back(picture);
    }
    for (auto* one : area.FindAllBelow<MapObstacle>(engine::Inactive::Include))
        add({one->Outline(), one->layerIndex, one->traversalCost});
}

std::unique_ptr<MapCollisionsAsset> Stage::Collisions() const {
    auto collisions = std::make_unique<MapCollisionsAsset>();
    collisions->ground = ground;
    collisions->AllData = obstacles;
    return collisions;
}

const MapNavigationMesh& Stage::Ways() const {
    if (ways) return *ways;
    ways = std::make_unique<MapNavigationMesh>();
    ways->Load(*Collisions());
    while (ways->IsBuildingMesh()) std::this_thread::yield();
    return *ways;
}

bool Stage::IsHidden(Vec2 onPicture, float distance) const {
    return std::ranges::any_of(scenery, [&](auto& picture) {
        const float its = glm::dot(ClientGameSetup::Get().Forward(), picture->GetTransform().Position());
        return its - picture->order < distance && picture->SeenAt().Contains(onPicture) &&
               picture->IsOpaqueAt(onPicture);
    });
}

float Stage::HiddenPart(const Rect& onPicture, float distance) const {
    int hidden = 0;
    for (int i = 0; i < samples * samples; ++i) {
        const Vec2 part = Vec2(i % samples, i / samples) / (samples - 1.f);
        hidden += IsHidden(Vec2(onPicture.x, onPicture.y) + part * Vec2(onPicture.width, onPicture.height), distance);
    }
    return static_cast<float>(hidden) / (samples * samples);
}

bool Stage::IsSeen(const Vec3& place, float neck) const {
    constexpr float mostHidden = 0.125f;
    auto& view = ClientGameSetup::Get();
    const Vec2 feet(view.FromWorld(place));
    Rect face = FaceOf(neck);
    face.x += feet.x;
    face.y += feet.y;
    return HiddenPart(face, glm::dot(view.Forward(), place)) <= mostHidden;
}

std::optional<Vec3> Stage::FindPlace(const Scene& scene) const {
    constexpr float farthest = 200, step = 20;
    auto& view = ClientGameSetup::Get();
    const Vec2 wish(view.FromWorld(scene.wish));

    std::vector<std::pair<float, Vec2>> places;  // with how much is against them
    for (float x = -farthest; x <= farthest; x += step)
        for (float y = -farthest; y <= farthest; y += step) {
            const Vec2 feet = wish + Vec2(x, y);
            places.emplace_back(Against(feet, glm::length(Vec2(x, y)), scene), feet);
        }
    std::ranges::stable_sort(places, {}, &std::pair<float, Vec2>::first);

    auto isTaken = [&](Vec2 feet) {
        constexpr float beside = 64;
        return std::ranges::any_of(scene.others, [&](auto& other) {
            const Vec2 apart = glm::abs(Vec2(view.FromWorld(other)) - feet);
            return apart.x < beside && apart.y < body.y;
        });
    };
    auto isReached = [&](const Vec3& place) {
        constexpr float atOnce = 12;              // this near, the ground is free
        constexpr float detour = 1.6f, way = 60;  // so much longer the way may be than the straight line
        const auto free = Ways().FindClosestPosition(place);
        if (!free || glm::distance(*free, place) > atOnce) return false;
        const auto path = Ways().GetPath(scene.front, place);
        float length = 0;
        for (size_t i = 1; path && i < path->size(); ++i) length += glm::distance((*path)[i - 1], (*path)[i]);
        return path && length < detour * glm::distance(scene.front, place) + way;
    };
    constexpr float covered = 150;  // is against him if nothing but his face is seen
    std::optional<Vec3> best;
    float least = std::numeric_limits<float>::max();
    for (auto& [against, feet] : places) {
        if (against >= least) break;
        const Vec3 place = view.OnGround(feet);
        if (isTaken(feet) || !IsSeen(place, scene.neck) || !isReached(place)) continue;
        const float all = against + covered * HiddenPart(BodyAt(feet), glm::dot(view.Forward(), place));
        if (all >= least) continue;
        least = all;
        best = place;
    }
    return best;
}

}  // namespace map
