#pragma once

// Falling. In the rules a piece drops from cell to cell in no time; here it follows through the same cells with weight,
// squashes as it lands, and pieces beside an explosion are pushed and swing back.

#include "engine/scene/Curve.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class VisualShufflerAnimator;

// On the twin of a piece that falls.
class BOARDCOMPONENT(80) GravityLandable : public Component<GravityLandable> {
public:
    void Clone(const GravityLandable&) {}
    Event<> FallBegan;
    Event<> Landed;
};

class BOARDCOMPONENT(76) Movable : public Component<Movable> {
public:
    float Mass = 1;
    Vec2 Velocity{0, 0};
};

class COMPONENT() BlastVisualGravitySystem : public VisualSystem {
public:
    // Per second, in a hundredth of a cell.
    FIELD() float gravity = 2500;
    FIELD() float maxSpeed = 1000;
    FIELD() float restitution = 0;  // part of the speed that a landing turns upwards
    FIELD() Vec2 squashScale{0.8f, 1.2f};
    FIELD() Curve squashCurve;
    FIELD() float squashMovement = 100;
    FIELD() float streamSpeed = 900;
    // Pieces that change columns otherwise vanish in one cell and show again in the other.
    FIELD() float teleportDurationScale = 200;
    FIELD() float teleportMaxDuration = 0.1f;
    FIELD() Vec2 teleportEntryExitMovementAmount{0, 0};  // how far they sink into the one, and from above the other

    std::function<bool()> LastPieceCreatedBySpawner;

    BlastVisualGravitySystem();
    ~BlastVisualGravitySystem() override;
    void Initialize(VisualShufflerAnimator& shuffler);
    bool IsEntityStillFalling(const Entity& visualEntity) const;
    bool AnyFalling() const;

    Event<Point> PieceTeleportingInAt;   // the portal where it vanishes
    Event<Point> PieceTeleportingOutAt;  // where it shows again

protected:
    void LogicInitialize() override;
    void LogicEntityAdded(Entity& piece) override;
    void LogicWorldCleared() override;
    void VisualEntityRemoved(Entity& entity) override;
    void VisualStep(float dt) override;

private:
    bool IsPortal(Point place) const;
    class FallingPiece;
    std::unordered_map<const Entity*, std::unique_ptr<FallingPiece>> fallingPieces;
    std::unordered_map<Point, int> amountSpawnedAtPosition;  // since logic time last moved
    AverageDeltaTime averageDeltaTime;
    VisualShufflerAnimator* shuffler = nullptr;
    On logicTimeChanged, shuffled;
};

class COMPONENT() ForceSystem : public VisualSystem {
public:
    FIELD() float Damping = 0.9f;
    FIELD() float RestForce = 10.9f;
    FIELD() float StrengthPower = 1;

    ForceSystem() : VisualSystem({}, MaskOf<Transform2d, Movable, EntityReference>()) {}
    void AddRadialForce(Vec2 centre, float strength, float maxDistance);

protected:
    void VisualStep(float dt) override;

private:
    AverageDeltaTime averageDeltaTime;
};

}  // namespace match3
