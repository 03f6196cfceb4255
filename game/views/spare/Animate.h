#pragma once

// Small movements that code plays, set in the template:
//
//     co_await arrow.Get<AnimateToPosition>()->Play(target);

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace views {

class AnimateBase : public Component {
public:
    FIELD() float duration = 0.25f;
    FIELD() engine::Curve curve;  // from 0 to 1; without one it moves evenly

protected:
    Routine<> Animate(Vec3 from, Vec3 to, std::function<void(Vec3)> set) const;
};

class COMPONENT() AnimateRotation : public AnimateBase {
public:
    Routine<> Play(float degrees);
};

class COMPONENT() AnimateScale : public AnimateBase {
public:
    Routine<> Play(Vec2 scaleMultiplier);
};

class COMPONENT() AnimateScaleUIElement : public AnimateBase {
public:
    FIELD() Handle<UIElement> uiElement;
    Routine<> Play(Vec2 scaleMultiplier);
};

class COMPONENT() AnimateToPosition : public AnimateBase {
public:
    FIELD() bool useBezierCurve = false;
    FIELD() float bezierWeight = 0;  // how far the way bends to the side
    FIELD() bool changeBezierDirection = false;
    void ChangeDirection() { changeBezierDirection = !changeBezierDirection; }
    Routine<> Play(Vec3 endPosition);  // in the world
};

// To a place in the world, by an arc that leaves sideways or upwards, or through a point of its own.
enum class BezierDeviationDirection { None = 0, Horizontal = 1, Vertical = 2 };
struct Movement {
    Handle<Object> transformToMove;
    Vec3 endPosition{0, 0, 0};
    float duration = 0.25f;
    engine::Curve animationCurve = engine::Curve::Linear();
    BezierDeviationDirection deviationDirection = BezierDeviationDirection::None;
    std::optional<Vec3> bezierPivot;
};

Routine<> AnimateMovement(Movement movement);
// To these local angles, the shorter way round.
Routine<> AnimateRotationTo(Handle<Object> object, Vec3 endRotation, engine::Curve curve, float duration);
Routine<> AnimateScaling(Handle<UIElement> element, Vec2 endSize, engine::Curve curve, float duration,
                         std::optional<Vec2> startSize = {});

}  // namespace views
