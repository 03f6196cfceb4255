#include "game/features/garden/pets/MapPet.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"
#include "game/map/PropAnimators.h"

namespace features::pets {

using engine::Clock;
using engine::GlobalRandom;

namespace {

constexpr int directions = 32;
constexpr float widestSpacing = 90, nearDestination = 50;

Vec3 Towards(const Vec3& way) {
    const float distance = glm::length(way);
    return distance > 1e-5f ? way / distance : Vec3(0);
}

// From 1 beside it to 0 where it does not matter.
float Nearness(float distance) {
    return 1 - std::clamp((distance - MapPet::spacing) / (widestSpacing - MapPet::spacing), 0.f, 1.f);
}

}  // namespace

Vec3 Steer(const Vec3& from, const Vec3& destination, std::span<const Vec3> others) {
    const Vec3 goal = Towards(destination - from);
    const float interest = glm::distance(destination, from) < nearDestination ? 2 : 1;
    Vec3 best(0);
    float bestScore = std::numeric_limits<float>::lowest();
    for (int i = 0; i < directions; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * i / directions;
        const Vec3 way(std::cos(angle), 0, std::sin(angle));
        float danger = 0;
        for (auto& other : others)
            danger = std::max(danger, glm::dot(way, Towards(other - from)) * Nearness(glm::distance(other, from)));
        const float score = interest * std::max(glm::dot(goal, way), 0.f) - danger;
        if (score > bestScore) {
            bestScore = score;
            best = way;
        }
    }
    return best;
}

// ---- What it does ----

void MapPet::Update() {
    if (!OwnerMap->Navigation.IsBuildingMesh()) action.Step();
}

void MapPet::SetPath(std::vector<Vec3> waypoints, float secondsToWait) {
    action.Start(Run(std::move(waypoints), secondsToWait));
}

void MapPet::WarpTo(const Vec3& position) {
    action.Terminate();
    Moveable().SetPosition(position);
}

void MapPet::StepIntoSight() {
    constexpr int tries = 20;
    for (int i = 0; i < tries && (!OthersNearby().empty() || IsHidden()); ++i)
        if (const auto place = OwnerMap->Navigation.FindClosestPosition(AssignedAreaGeometry.GetRandomPosition()))
            WarpTo(*place);
}

bool MapPet::IsHidden() const {
    constexpr std::array heights{15.f, 45.f};  // of its body and its head
    const auto& view = map::ClientGameSetup::Get();
    const Vec2 foot(view.FromWorld(Position()));
    const auto pictures = OwnerMap->AreasService.IterateComponents<map::MapProjectedImage>();
    return std::ranges::any_of(pictures, [&](auto* one) {
        return one->zLayer != map::MapZLayer::Flat && one->GetObject().IsActiveInHierarchy() &&
               glm::dot(view.Forward(), one->GetTransform().Position() - Position()) < 0 &&
               std::ranges::any_of(heights, [&](float height) { return one->IsOpaqueAt(foot + Vec2(0, height)); });
    });
}

Routine<> MapPet::Run(std::vector<Vec3> waypoints, float secondsToWait) {
    co_await Walk(std::move(waypoints));
    co_await PlayRandomIdleAnimation();
    co_await foundation::Wait{secondsToWait};
}

std::vector<Vec3> MapPet::OthersNearby() {
    constexpr double forSoLong = 1;  // seconds: who is on the map changes rarely
    if (Clock::Time() - othersKnownAt > forSoLong) {
        othersKnownAt = Clock::Time();
        others.clear();
        for (auto* one : OwnerMap->AreasService.IterateComponents<map::MapMoveable>())
            if (&one->GetObject() != &GetObject() && !one->GetObject().Get<map::MapCamera>()) others.emplace_back(*one);
    }
    std::vector<Vec3> places;
    for (auto& one : others)
        if (one && one->GetObject().IsActiveInHierarchy() && glm::distance(one->Position(), Position()) < widestSpacing)
            places.push_back(one->Position());
    return places;
}

// A corner of the way counts as reached from some distance. Whoever stands where it is bound for keeps it away; it gives up then.
Routine<> MapPet::Walk(std::vector<Vec3> waypoints) {
    auto& moveable = Moveable();
    if (waypoints.empty() || glm::distance(waypoints.back(), Position()) < 1) co_return;
    float length = glm::distance(waypoints.front(), Position());
    for (size_t i = 1; i < waypoints.size(); ++i) length += glm::distance(waypoints[i - 1], waypoints[i]);
    const double givesUp = Clock::Time() + 3 + 2 * length / moveable.MovementSpeed();

    moveable.MovementStarted.Raise(moveable);
    OnExit stopped{[&] { moveable.MovementStopped.Raise(moveable); }};
    for (auto& waypoint : waypoints)
        while (Clock::Time() < givesUp) {
            const float left = glm::distance(waypoint, Position());
            if (left <= spacing && &waypoint != &waypoints.back()) break;
            const float step = moveable.MovementSpeed() * Clock::FrameTime();
            if (left <= step) {
                moveable.SetPosition(waypoint);
                break;
            }
            const Vec3 way = Steer(Position(), waypoint, OthersNearby());
            moveable.SetDirection(way);
            moveable.SetPosition(Position() + way * step);
            co_await Frame{};
        }
}

Routine<> MapPet::PlayRandomIdleAnimation() {
    if (idleAnimations.empty()) co_return;
    if (pastimes.empty()) {
        pastimes = idleAnimations;
        foundation::Shuffle(pastimes);
    }
    const std::string pastime = pastimes.back();
    pastimes.pop_back();
    co_await foundation::Wait{1};
    auto& model = *GetObject().Get<map::Map3DModel>();
    auto* player = GetObject().FindBelow<engine::ClipPlayer>();
    auto* clip = player ? player->Find(pastime) : nullptr;
    if (player && !clip) co_return foundation::Log::Error("MapPets", "animation: {} not found", pastime);
    constexpr float least = 2;  // seconds; it is never stopped in the middle of a leap
    const float round = clip && clip->Length() > 0 ? clip->Length() : least;
    try {
        co_await model.PlayAnimation(pastime);
    } catch (const std::exception& error) {  // it rests in place of that
        co_return foundation::Log::Error("MapPets", "Exception occured while playing animation: {}", error.what());
    }
    co_await foundation::Wait{std::ceil(least / round) * round};
    model.StopAnimation();
}

void MapPet::OnClicked() {
    if (OwnerMap->IsStoryPlaying) return;
    Wait(1);
    FiberCtrl::Pool.Run(map::ShowEffectAt(GetObject(), answer, 1.5f), true);
}

}  // namespace features::pets
