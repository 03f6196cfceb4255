/*
 * Moves, turns and resizes objects over time, in coroutines that end when the motion does. The
 * Play methods take the present state as their start and give the shared Animate a setter to call
 * with each eased value. The free functions need no component and take their object, curve and
 * duration from the caller. The setters test their handle again at each step, since the target may
 * go away midway.
 */
#include "game/views/spare/Animate.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Geometry.h"
#include "game/ui/Element.h"
#include "game/ui/UIMath.h"

namespace views {

Routine<> AnimateBase::Animate(Vec3 from, Vec3 to, std::function<void(Vec3)> set) const {
    // Without a clamp, a curve that rises above 1 carries the value past its end before it
    // settles.
    return FiberAnimation::Animate(duration, [from, to, set = std::move(set), shape = curve](float t) {
        set(FiberAnimation::LerpNoClamp(from, to, FiberAnimation::Interpolate(t, shape)));
    });
}

Routine<> AnimateRotation::Play(float degrees) {
    const Vec3 from = GetTransform().LocalAngles();
    co_await Animate(from, from + Vec3(0, 0, degrees), [object = Handle<Object>(&GetObject())](Vec3 angles) {
        if (object) object->transform.SetLocalAngles(angles);
    });
}

Routine<> AnimateScale::Play(Vec2 multiplier) {
    const Vec3 from = GetTransform().LocalScale();
    // The end is relative to the present scale, so playing {2, 2} twice from 1 ends at 4.
    co_await Animate(from, {from.x * multiplier.x, from.y * multiplier.y, 1},
                     [object = Handle<Object>(&GetObject())](Vec3 scale) {
                         if (object) object->transform.SetLocalScale(scale);
                     });
}

Routine<> AnimateScaleUIElement::Play(Vec2 multiplier) {
    // Without an element the setter does nothing, yet the caller still waits out the duration.
    const Vec2 from = uiElement ? uiElement->Size() : Vec2(0);
    co_await Animate({from, 0}, {from * multiplier, 1}, [element = uiElement](Vec3 size) {
        if (element) element->SetSize(Vec2(size));
    });
}

Routine<> AnimateToPosition::Play(Vec3 to) {
    const Vec3 from = GetTransform().Position();
    const Vec2 way(to - from);
    Vec3 bend(0);
    // The bend stands at right angles to the way in x and y: a way of (3, 4) with weight 10 gives
    // (8, -6). The length test avoids dividing by zero when the object is already there.
    if (const float length = glm::length(way); useBezierCurve && length > 0.00001f)
        bend = Vec3(way.y, -way.x, 0) / length * (changeBezierDirection ? -bezierWeight : bezierWeight);
    co_await Animate({0, 0, 0}, {1, 1, 1},
                     [=, useBezier = useBezierCurve, object = Handle<Object>(&GetObject())](Vec3 part) {
                         if (!object) return;
                         const float s = part.x, u = 1 - s;
                         if (!useBezier) return object->transform.SetPosition(from + (to - from) * s);
                         // A cubic curve whose inner points are the two ends pushed by the bend,
                         // so halfway it is three quarters of the bend off the straight line.
                         object->transform.SetPosition(u * u * u * from + 3 * u * u * s * (from + bend) +
                                                       3 * u * s * s * (to + bend) + s * s * s * to);
                     });
}

Routine<> AnimateMovement(Movement movement) {
    const Handle<Object> object = movement.transformToMove;
    if (!object) co_return;
    const Vec3 from = object->transform.Position(), to = movement.endPosition;
    using enum BezierDeviationDirection;
    const float z = (from.z + to.z) / 2;
    const Vec3 pivot = movement.bezierPivot                        ? *movement.bezierPivot
                       : movement.deviationDirection == Horizontal ? Vec3(to.x, from.y, z)
                       : movement.deviationDirection == Vertical   ? Vec3(from.x, to.y, z)
                                                                   : (from + to) / 2.f;
    co_await FiberAnimation::Animate(movement.duration, movement.animationCurve, [=](float t) {
        if (object) object->transform.SetPosition(Bezier::CalculateBezierPoint(from, to, pivot, t));
    });
}

Routine<> AnimateRotationTo(Handle<Object> object, Vec3 to, engine::Curve curve, float duration) {
    if (!object) co_return;
    Vec3 from = object->transform.LocalAngles();
    // Adds a full turn to the smaller angle: 350 to 10 becomes 350 to 370, a turn of 20 instead of
    // 340 back.
    if (std::abs(to.z - from.z) > 180) (to.z > from.z ? from : to).z += 360;
    co_await FiberAnimation::RotateTransform(object, from, to, std::move(curve), duration);
}

Routine<> AnimateScaling(Handle<UIElement> element, Vec2 to, engine::Curve curve, float duration,
                         std::optional<Vec2> startSize) {
    if (!element) co_return;
    const Vec2 from = startSize.value_or(element->Size());
    co_await FiberAnimation::Animate(duration, std::move(curve), [=](float t) {
        // Clamped, so a curve that overshoots can't take the size past either end.
        if (element) element->SetSize(from + (to - from) * Clamp01(t));
    });
}

}  // namespace views
