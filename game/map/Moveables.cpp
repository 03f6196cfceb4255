#include "game/map/Moveables.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/Shapes.h"

namespace map {

namespace {

constexpr float arrived = 1;  // nearer than this it does not set out

// Towards the target, but no further.
Vec3 Towards(const Vec3& from, const Vec3& target, float step) {
    const float distance = glm::distance(from, target);
    return distance <= step ? target : from + (target - from) * (step / distance);
}

}  // namespace

void MapMoveable::SetDirection(const Vec3& to) {
    direction = to;
    DirectionChanged.Raise(*this, to);
}

Vec3 MapMoveable::TargetPosition() const {
    std::vector<const MapMoveable*> row{this};  // each follows the next one
    while (!row.back()->follow.IsTerminated() && row.back()->followed) {
        row.push_back(row.back()->followed.Get());
        if (std::ranges::count(row, row.back()) > 1) return Position();  // in a ring nobody is bound for anywhere
    }
    return row.back()->IsMoving() ? row.back()->moveTarget : row.back()->Position();
}

bool MapMoveable::IsPathFindingReady() const { return OwnerMap && !OwnerMap->Navigation.IsBuildingMesh(); }

void MapMoveable::Update() {
    move.Step();
    follow.Step();
}

// ---- Moving ----

// What moved before is replaced, and does not jump to its target.
void MapMoveable::Begin(Routine<> movement) {
    StopFollow();
    isStartingMovement = true;
    move.Start(std::move(movement));
    isStartingMovement = false;
    move.Step();
}

void MapMoveable::SetOut(const Vec3& target, const Vec3& targetDirection) {
    moveTarget = target;
    Begin(Move(target, targetDirection, false, false));
}

void MapMoveable::Halt() {
    isStartingMovement = true;  // it does not jump to its target
    move.Terminate();
    isStartingMovement = false;
}

Routine<> MapMoveable::WaitForStop() {
    const Handle<MapMoveable> self = this;
    while (self && self->IsMoving()) co_await Frame{};
}

Routine<> MapMoveable::MoveToPos(Vec3 target, Vec3 targetDirection, bool ignoreTargetDirection,
                                 bool disablePathfinding) {
    const Handle<MapMoveable> self = this;
    OnExit stop{[=] {
        if (self) self->StopMoving();
    }};
    moveTarget = target;
    Begin(Move(target, targetDirection, ignoreTargetDirection, disablePathfinding));
    co_await WaitForStop();
}

Routine<> MapMoveable::Move(Vec3 target, Vec3 targetDirection, bool ignoreTargetDirection, bool disablePathfinding) {
    MovementStarted.Raise(*this);
    OnTerminate terminated{[this] { MovementTerminated.Raise(*this); }};
    OnExit stopped{[this] { MovementStopped.Raise(*this); }};
    auto* movement = GetObject().Get<IMapMoveableMovement>();
    if (glm::distance(Position(), target) < arrived) {
        if (!movement && !ignoreTargetDirection) SetDirection(targetDirection);
        co_return;
    }
    OnTerminate arrive{[=, this] {
        if (isStartingMovement) return;
        SetPosition(target);
        if (!movement) SetDirection(targetDirection);
    }};
    if (movement) {
        co_await movement->Move(Position(), target, MovementSpeed());
    } else {
        MapNavigationMesh::Walk walk{
            .start = Position(),
            .destination = target,
            .isStraight = disablePathfinding,
            .speed = [this] { return MovementSpeed(); },
            .moved =
                [this](const Vec3& position, const Vec3& towards) {
                    SetPosition(position);
                    SetDirection(towards);
                },
            .progressed = [this](float length, float walked) { Moved.Raise(*this, length, walked); }};
        if (!ignoreTargetDirection) walk.targetDirection = targetDirection;
        static const MapNavigationMesh nowhere;
        co_await (OwnerMap ? OwnerMap->Navigation : nowhere).PathFind(std::move(walk));
    }
}

Routine<> MapMoveable::FollowPath(std::vector<Vec3> waypoints) {
    if (waypoints.empty()) co_return;
    const Handle<MapMoveable> self = this;
    OnExit stop{[=] {
        if (self) self->StopMoving();
    }};
    moveTarget = waypoints.back();
    Begin(Walk(std::move(waypoints)));
    co_await WaitForStop();
}

Routine<> MapMoveable::Walk(std::vector<Vec3> waypoints) {
    MovementStarted.Raise(*this);
    OnTerminate terminated{[this] { MovementTerminated.Raise(*this); }};
    OnExit stopped{[this] { MovementStopped.Raise(*this); }};
    if (glm::distance(Position(), waypoints.back()) < arrived) co_return;
    for (auto& waypoint : waypoints)
        while (true) {
            const Vec3 way = waypoint - Position();
            if (glm::length(way) > 1e-5f) SetDirection(glm::normalize(way));
            const float step = MovementSpeed() * engine::Clock::FrameTime();
            SetPosition(Towards(Position(), waypoint, step));
            if (glm::length(way) <= step) break;
            co_await Frame{};
        }
}

Routine<> MapMoveable::MoveWithCurve(Vec3 target, Vec3 controlA, Vec3 controlB, float duration) {
    const Handle<MapMoveable> self = this;
    MovementStarted.Raise(*this);
    OnExit stopped{[=] {
        if (self) self->MovementStopped.Raise(*self);
    }};
    if (auto* movement = GetObject().Get<IMapMoveableMovement>())
        co_await movement->MoveCurve(Position(), target, controlA, controlB, duration);
    if (self) self->moveTarget = target;
}

// ---- Following ----

void MapMoveable::Follow(MapMoveable* target, float duration, engine::Curve curve, FollowBehaviour behaviour) {
    followed = target;
    if (!target) return StopFollow();
    engine::Bounds seen;
    const bool isSeen = TryGetRendererBounds(GetObject(), seen);
    followOffset =
        !isSeen && TryGetRendererBounds(target->GetObject(), seen) ? seen.Center() - target->Position() : Vec3(0);
    follow.Start(Lead(behaviour, duration, std::move(curve)));
}

Vec3 MapMoveable::FollowPoint() const { return followed->Position() + followOffset; }

Routine<> MapMoveable::Lead(FollowBehaviour behaviour, float duration, engine::Curve curve) {
    const auto& settings = MapCameraSettings::Get();
    const float gain = settings.camRadiusFollowSpeed, radius = settings.camRadiusFollowRadius,
                fastest = settings.camMaxOrthoSize;
    bool isWalking = false;  // people and animals look where they go, and their legs move
    auto walk = [&](bool begins) {
        if (std::exchange(isWalking, begins) != begins) (begins ? MovementStarted : MovementStopped).Raise(*this);
    };
    OnExit rest{[&] { walk(false); }};
    auto come = [&](float speed) {  // one frame nearer
        constexpr float slowest = 10;
        walk(speed > slowest);
        if (isWalking) SetDirection(glm::normalize(FollowPoint() - Position()));
        SetPosition(Towards(Position(), FollowPoint(), speed * engine::Clock::FrameTime()));
    };
    auto distance = [this] { return glm::distance(Position(), FollowPoint()); };
    bool hasLeft = false;
    switch (behaviour) {
        case FollowBehaviour::LerpThenLock: {
            const Vec3 start = Position();
            co_await FiberAnimation::Animate(duration, std::move(curve), [=, this](float part) {
                if (followed) SetPosition(glm::mix(start, FollowPoint(), std::clamp(part, 0.f, 1.f)));
            });
            for (; followed; co_await Frame{}) SetPosition(FollowPoint());
            break;
        }
        case FollowBehaviour::Radius:
            for (; followed; co_await Frame{}) come(std::clamp((distance() - radius) * gain, 0.f, fastest));
            break;
        case FollowBehaviour::RadiusThenCentre:
            for (; followed; co_await Frame{})
                if ((hasLeft |= distance() > radius)) come(std::min(distance() * gain, fastest));
            break;
        case FollowBehaviour::SmoothAccelerate:
            for (; followed; co_await Frame{}) come(std::min(distance(), 1000.f));
            break;
        case FollowBehaviour::TeleportThenStop:
            do co_await Frame{};
            while (followed && !followed->IsPathFindingReady());
            if (followed) SetPosition(FollowPoint());
            break;
    }
}

}  // namespace map
