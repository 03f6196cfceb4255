#pragma once

// Who and what moves on the map: people, pets, the camera.
//
//     co_await pemmet.MoveToPos(bench, towardsOdrin);          // walks round what is in the way
//     pemmet.Follow(&cat, 0, {}, MapMoveable::FollowBehaviour::Radius);
//
// A moveable walks or is moved, and it may follow another; each new order ends the one before. A walk that is cut short
// leaves it where it wanted to go, so that a skipped story looks like one that was watched.

#include "game/foundation/Routine.h"
#include "game/map/Components.h"

namespace engine {
class Curve;
}

namespace map {

// What animations of walking listen to.
class IMapMoveable3D {
public:
    virtual ~IMapMoveable3D() = default;
    Event<IMapMoveable3D&> MovementStarted, MovementStopped;  // stopped: also when cut short
    Event<IMapMoveable3D&> MovementTerminated;                // cut short
    Event<IMapMoveable3D&, float, float> Moved;               // length of the way, and of what lies behind
    virtual Vec3 Direction() const = 0;
    virtual float MovementSpeed() const = 0;  // units a second
    virtual void SetMovementSpeed(float speed) = 0;
};

// Beside a moveable: takes its moves in place of walking.
class IMapMoveableMovement {
public:
    virtual ~IMapMoveableMovement() = default;
    virtual Routine<> Move(Vec3 start, Vec3 target, float speed) = 0;
    virtual Routine<> FixedTimeMove(Vec3 start, Vec3 target, float time) = 0;
    virtual Routine<> MoveCurve(Vec3 start, Vec3 end, Vec3 controlA, Vec3 controlB, float duration) = 0;
    virtual bool SupportsCurves() const { return false; }
};

class COMPONENT() MapMoveable : public MapComponent, public IMapMoveable3D {
public:
    enum class FollowBehaviour { LerpThenLock, Radius, RadiusThenCentre, SmoothAccelerate, TeleportThenStop };

    FIELD() float movementSpeed = 80;
    float MovementSpeedMultiplier = 1;
    Event<MapMoveable&, Vec3> DirectionChanged;

    Vec3 Direction() const override { return direction; }
    void SetDirection(const Vec3& to);
    float MovementSpeed() const override { return movementSpeed * MovementSpeedMultiplier; }
    void SetMovementSpeed(float speed) override { movementSpeed = speed; }

    Vec3 Position() const { return GetTransform().Position(); }
    void SetPosition(const Vec3& to) { GetTransform().SetPosition(to); }
    bool IsMoving() const { return !move.IsTerminated(); }
    Vec3 TargetPosition() const;  // where it is bound for; its own place if it stands still

    Routine<> MoveToPos(Vec3 target, Vec3 targetDirection, bool ignoreTargetDirection = false,
                        bool disablePathfinding = false);
    Routine<> FollowPath(std::vector<Vec3> waypoints);
    Routine<> MoveWithCurve(Vec3 target, Vec3 controlA, Vec3 controlB, float duration);
    Routine<> WaitForStop();
    void StopMoving() { move.Terminate(); }
    void SetOut(const Vec3& target, const Vec3& targetDirection);  // nobody waits for it
    void Halt();                                                   // where it is

    void Follow(MapMoveable* target, float duration, engine::Curve curve, FollowBehaviour behaviour);
    void StopFollow() { follow.Terminate(); }

    bool IsPathFindingReady() const;

protected:
    void Update() override;

private:
    Routine<> Move(Vec3 target, Vec3 targetDirection, bool ignoreTargetDirection, bool disablePathfinding);
    Routine<> Walk(std::vector<Vec3> waypoints);
    Routine<> Lead(FollowBehaviour behaviour, float duration, engine::Curve curve);
    void Begin(Routine<> movement);

    Vec3 direction{0, 0, 1}, moveTarget{0, 0, 0};
    Vec3 FollowPoint() const;
    Handle<MapMoveable> followed;
    Vec3 followOffset{0, 0, 0};  // the camera looks at the middle of whom it follows
    bool isStartingMovement = false;
    Fiber move{FiberBucket::Manual}, follow{FiberBucket::Manual};
};

}  // namespace map
