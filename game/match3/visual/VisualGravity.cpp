#include "game/match3/visual/VisualGravity.h"

#include "game/foundation/FiberAnimation.h"
#include "game/match3/Gravity.h"
#include "game/match3/visual/PieceMotion.h"

namespace match3 {

class BlastVisualGravitySystem::FallingPiece {
public:
    FallingPiece(BlastVisualGravitySystem& system, BoardPosition& boardPosition, Entity& twin, int offset)
        : system(system),
          boardPosition(boardPosition),
          transform(*twin.GetComponent<Transform2d>()),
          renderable(*twin.GetComponent<Renderable>()),
          landable(*twin.GetComponent<GravityLandable>()),
          groundPosition(boardPosition.Position() + Point(0, offset)),
          entry(offset > 0 ? LogicToVisual(boardPosition.Position()).y + 0.6f * cellSize : INFINITY) {
        transform.Position = LogicToVisual(groundPosition);
        fiber.Start(FallingLogic());
        moved = On(boardPosition.PositionChanged, [this] {
            if (!this->system.shuffler || !this->system.shuffler->IsShuffleAnimation()) Follow();
        });
        Follow();
    }

    bool IsFalling() const { return isFalling || !travelPoints.empty(); }

    void Step(float time) {
        dt = time;
        fiber.Step();
        squashFiber.Step();
        // What comes from above shows when it enters the board, and stays visible wherever it goes from there.
        if (transform.Position.y <= entry) entry = INFINITY;
        renderable.Visible = hasBegun && entry == INFINITY;
    }

    void Reset() {
        travelPoints.clear();
        groundPosition = boardPosition.Position();
        transform.Position = LogicToVisual(groundPosition);
        offset = {0, 0};
        speed = 0;
        hasBegun = true;
        entry = INFINITY;
        fiber.Start(FallingLogic());
    }

private:
    void Follow() {
        system.Runner().Run([this, alive = std::weak_ptr(life), point = boardPosition.Position()] {
            if (alive.expired()) return;
            groundPosition = point;
            travelPoints.push_back(point);
            hasBegun = true;
        });
    }

    Routine<> FallingLogic() {
        Point previous = groundPosition;
        bool hasHit = true;
        while (true) {
            while (!travelPoints.empty()) {
                if (!isFalling) landable.FallBegan.Raise();
                squashFiber.Terminate();
                isFalling = true;
                hasHit = false;
                renderable.InFront = true;
                const Point target = travelPoints.front();
                travelPoints.pop_front();
                if (target == previous) continue;
                if (target.x == previous.x) {
                    co_await Move(LogicToVisual(target));
                } else if (target.y == previous.y && std::abs(target.x - previous.x) == 1 &&
                           !system.IsPortal(previous)) {
                    co_await Glide(LogicToVisual(target));
                } else {
                    co_await Teleport(previous, target);
                }
                previous = target;
            }
            if (isFalling) entry = INFINITY;  // a portal may have taken it up before it was seen
            renderable.InFront = isFalling = false;
            Accelerate();
            const float ground = LogicToVisual(previous).y;
            transform.Position.y += dt * speed;
            if (ground > transform.Position.y) {
                speed = std::abs(speed) * system.restitution;
                transform.Position.y = ground;
                if (!std::exchange(hasHit, true)) {
                    landable.Landed.Raise();
                    squashFiber.Start(PlaySquashAnim());
                }
            }
            transform.Position += offset;
            co_await Frame{};
        }
    }

    void Accelerate() { speed = std::max(speed - system.gravity * dt, -system.maxSpeed); }

    Routine<> Move(Vec2 target) {
        while (true) {
            Accelerate();
            transform.Position = {target.x, transform.Position.y + dt * speed};
            if (transform.Position.y < target.y) co_return;
            co_await Frame{};
        }
    }

    // A stream carries it to the next column.
    Routine<> Glide(Vec2 target) {
        speed = 0;
        for (transform.Position.y = target.y; transform.Position.x != target.x; co_await Frame{}) {
            const float step = dt * system.streamSpeed;
            transform.Position.x += std::clamp(target.x - transform.Position.x, -step, step);
        }
    }

    Routine<> Teleport(Point from, Point to) {
        const Vec2 start = LogicToVisual(from), end = LogicToVisual(to);
        const Vec2 sunk = start - Vec2(0, cellSize * system.teleportEntryExitMovementAmount.x);
        const Vec2 raised = end + Vec2(0, cellSize * system.teleportEntryExitMovementAmount.y);
        const bool isPortal = system.IsPortal(from);  // else a stream carries it over a gap
        if (isPortal) system.PieceTeleportingInAt.Raise(from);
        const float duration =
            std::min(system.teleportDurationScale / std::max(-speed, 1.0f), system.teleportMaxDuration);
        co_await FiberAnimation::Animate(duration, [=, this](float t) {
            transform.Position = glm::mix(start, sunk, std::clamp(t, 0.0f, 1.0f));
            transform.Scale = {1, 1 - t};
        });
        if (isPortal) system.PieceTeleportingOutAt.Raise(to);
        co_await FiberAnimation::Animate(0.1f, [=, this](float t) {
            transform.Position = glm::mix(raised, end, std::clamp(t, 0.0f, 1.0f));
            transform.Scale = {1, t};
        });
    }

    Routine<> PlaySquashAnim() {
        return FiberAnimation::Animate(0, system.squashCurve, [this](float f) {
            offset = {0, system.squashMovement * f};
            transform.Scale = Vec2(1) + (system.squashScale - Vec2(1)) * f;
        });
    }

    BlastVisualGravitySystem& system;
    BoardPosition& boardPosition;
    Transform2d& transform;
    Renderable& renderable;
    GravityLandable& landable;
    std::deque<Point> travelPoints;  // the cells that it still has to reach
    Point groundPosition;            // the last one received
    Vec2 offset{0, 0};
    float dt = 0, speed = 0;
    float entry;  // the height below which it shows for the first time
    bool isFalling = false, hasBegun = false;
    const std::shared_ptr<char> life = std::make_shared<char>();
    On moved;
    Fiber squashFiber{FiberBucket::Manual};
    Fiber fiber{FiberBucket::Manual};
};

BlastVisualGravitySystem::BlastVisualGravitySystem()
    : VisualSystem(MaskOf<BoardPosition, Gravity, EntityReference>(), MaskOf<Transform2d, Renderable, Gravity>()) {}
BlastVisualGravitySystem::~BlastVisualGravitySystem() = default;
void BlastVisualGravitySystem::LogicWorldCleared() { fallingPieces.clear(); }
void BlastVisualGravitySystem::VisualEntityRemoved(Entity& entity) { fallingPieces.erase(&entity); }

void BlastVisualGravitySystem::Initialize(VisualShufflerAnimator& animator) {
    shuffler = &animator;
    shuffled = On(animator.ShuffleAnimationComplete, [this] {
        for (auto& [entity, piece] : fallingPieces) piece->Reset();
    });
}

void BlastVisualGravitySystem::LogicInitialize() {
    logicTimeChanged = On(Runner().LogicTimeChanged, [this] { amountSpawnedAtPosition.clear(); });
}

void BlastVisualGravitySystem::LogicEntityAdded(Entity& piece) {
    auto& position = *piece.GetComponent<BoardPosition>();
    // Those that come from above in one moment queue up above their spawner.
    const int offset =
        LastPieceCreatedBySpawner && LastPieceCreatedBySpawner() ? ++amountSpawnedAtPosition[position.Position()] : 0;
    Entity* twin = EntityReference::Of(piece);
    if (!twin || twin->IsRemoved() || fallingPieces.contains(twin)) return;
    if (!twin->HasComponent<GravityLandable>()) {  // only in this level does such a piece fall
        twin->AddComponent<Gravity>();
        twin->AddComponent<GravityLandable>();
    }
    fallingPieces.emplace(twin, std::make_unique<FallingPiece>(*this, position, *twin, offset));
}

bool BlastVisualGravitySystem::IsEntityStillFalling(const Entity& visualEntity) const {
    auto found = fallingPieces.find(&visualEntity);
    return found != fallingPieces.end() && found->second->IsFalling();
}

bool BlastVisualGravitySystem::IsPortal(Point place) const {
    const auto* cell = LogicWorld().Find<CellLookupSystem>().TryGetCellAtPosition(place);
    return cell && cell->FindComponentInCell<Teleport>();
}

bool BlastVisualGravitySystem::AnyFalling() const {
    return std::ranges::any_of(fallingPieces, [](auto& one) { return one.second->IsFalling(); });
}

void BlastVisualGravitySystem::VisualStep(float dt) {
    if (shuffler && shuffler->IsAnimating()) return;
    dt = averageDeltaTime.CalculateAverage(dt);
    for (auto& [entity, piece] : fallingPieces) piece->Step(dt);
    amountSpawnedAtPosition.clear();
}

void ForceSystem::AddRadialForce(Vec2 centre, float strength, float maxDistance) {
    for (Entity* entity : VisualEntities()) {
        const Vec2 away = entity->GetComponent<Transform2d>()->Position - centre;
        const float distance = glm::length(away);
        if (distance < 40 || distance > maxDistance) continue;
        auto& movable = *entity->GetComponent<Movable>();
        movable.Velocity += away * std::pow(1 / distance, StrengthPower) * strength / movable.Mass;
    }
}

void ForceSystem::VisualStep(float dt) {
    dt = averageDeltaTime.CalculateAverage(dt);
    const float kept = std::pow(std::pow(1 - Damping / 60, 60.0f), dt);
    for (Entity* entity : VisualEntities()) {
        auto& movable = *entity->GetComponent<Movable>();
        Vec2& offset = entity->GetComponent<Transform2d>()->Offset;
        offset += movable.Velocity * dt;
        movable.Velocity = (movable.Velocity - offset * RestForce * dt) * kept;
    }
}

}  // namespace match3
