#pragma once

// Movement over time, as routines.
//
//     co_await FiberAnimation::MoveLocalTransform(coin, from, to, setup.flight, 0.6f);
//     co_await FiberAnimation::Animate(0.3f, [&](float part) { panel.SetAlpha(part); });
//     co_await FiberAnimation::ShakeDecreasingLocalPosition(board, 0.5f, 12, 40, 0);
//
// A curve shapes the way: its values may leave 0 to 1, and the movement overshoots. An empty curve is a straight line.
// A duration of 0 takes the curve's own length, or 0.25 s. An object that goes away meanwhile is no longer moved.

#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace foundation::FiberAnimation {

// The next animation that starts runs to its end within one step.
inline bool FastForwardNextAnimation = false;

// Calls lerpFunc each frame, first with the curve's value at its start and at last with that at its end. With a clamped
// delta time a long frame moves it no further than a thirtieth of a second.
Routine<> Animate(float duration, Curve curve, std::function<void(float)> lerpFunc, bool shouldClampDeltaTime = false);
Routine<> Animate(float duration, std::function<void(float)> lerpFunc);

Routine<> ScaleTransform(Handle<Object> object, Vec3 sourceScale, Vec3 destScale, Curve curve, float duration);
Routine<> MoveTransform(Handle<Object> object, Vec3 sourcePosition, Vec3 destPosition, Curve curve, float duration);
// If others move the object meanwhile, such as a window that gets another size, it arrives as much further. So only one of
// these may move an object at a time.
Routine<> MoveLocalTransform(Handle<Object> object, Vec3 sourcePosition, Vec3 destPosition, Curve curve,
                             float duration);
Routine<> RotateTransform(Handle<Object> object, Vec3 sourceAngles, Vec3 destAngles, Curve curve, float duration);
Routine<> RotateTransform(Handle<Object> object, Quaternion source, Quaternion dest, Curve curve, float duration);

// It grows by so much of its size and shrinks again; a curve says otherwise how much of that it has grown. However it ends,
// it has its usual size, 1, then.
Routine<> Hop(Handle<Object> object, float growth, float duration, Curve curve = {});

// However it ends, the object is back at atPosition then.
Routine<> ShakeLocalPosition(Handle<Object> object, Vec3 atPosition, Curve curve, float duration, float amount,
                             float tremor, float phase);
Routine<> ShakeDecreasingLocalPosition(Handle<Object> object, float duration, float amount, float tremor, float phase);

// How far it is along the curve; without one as far as in time.
inline float Interpolate(float value, const Curve& curve) { return curve.Evaluate(value, value); }
// s + (d - s) * t, also beyond 0 to 1.
inline Vec3 LerpNoClamp(const Vec3& s, const Vec3& d, float t) { return s + (d - s) * t; }
// The curve's value at that part of its length. A template may leave it out: then what the code has in its place.
inline float EvaluateNormalized(const Curve& curve, float t, float otherwise = 0) {
    return curve.Evaluate(curve.Length() * t, otherwise);
}

}  // namespace foundation::FiberAnimation
