#pragma once

// Ways of moving that are no walking: each takes the moves of the MapMoveable beside it.

#include "engine/scene/Curve.h"
#include "game/map/Moveables.h"

namespace map {

// Bends along a curve, as a camera may. At speed 2 it needs half its duration, however far it goes.
class COMPONENT() MapCameraMovement : public Component, public IMapMoveableMovement {
public:
    FIELD() engine::Curve curve;
    FIELD() float duration = 1;
    Routine<> Move(Vec3 start, Vec3 target, float speed) override;
    Routine<> FixedTimeMove(Vec3 start, Vec3 target, float time) override;
    Routine<> MoveCurve(Vec3 start, Vec3 end, Vec3 controlA, Vec3 controlB, float duration) override;
    bool SupportsCurves() const override { return true; }
};

// Straight; the speed is that of the whole way.
class COMPONENT() MapAcceleratingMovement : public Component, public IMapMoveableMovement {
public:
    FIELD() engine::Curve movementCurve;
    Routine<> Move(Vec3 start, Vec3 target, float speed) override;
    Routine<> FixedTimeMove(Vec3 start, Vec3 target, float time) override;
    Routine<> MoveCurve(Vec3 start, Vec3 end, Vec3 controlA, Vec3 controlB, float duration) override;
};

// Straight, and always as long.
class COMPONENT() FixedDurationCameraMovement : public Component, public IMapMoveableMovement {
public:
    FIELD() engine::Curve curve;
    FIELD() float duration = 1;
    Routine<> Move(Vec3 start, Vec3 target, float speed) override;
    Routine<> FixedTimeMove(Vec3 start, Vec3 target, float time) override;
    Routine<> MoveCurve(Vec3 start, Vec3 end, Vec3 controlA, Vec3 controlB, float duration) override;
};

}  // namespace map
