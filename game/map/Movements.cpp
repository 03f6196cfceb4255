#include "game/map/Movements.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Geometry.h"

namespace map {

static Routine<> Glide(const Component& component, Vec3 from, Vec3 to, const engine::Curve& curve, float duration) {
    return FiberAnimation::MoveTransform(component.GetObject(), from, to, curve, duration);
}
static float Positive(float speed) { return speed > 0 ? speed : 1; }

Routine<> MapCameraMovement::Move(Vec3, Vec3 target, float speed) {
    return Glide(*this, GetTransform().Position(), target, curve, duration / Positive(speed));
}
Routine<> MapCameraMovement::FixedTimeMove(Vec3, Vec3 target, float time) {
    return Glide(*this, GetTransform().Position(), target, curve, time);
}
Routine<> MapCameraMovement::MoveCurve(Vec3 start, Vec3 end, Vec3 controlA, Vec3 controlB, float duration) {
    const Handle<Object> moved = GetObject();
    return FiberAnimation::Animate(duration, [=](float part) {
        if (moved) moved->transform.SetPosition(Bezier::CalculateBezierPoint(start, end, controlA, controlB, part));
    });
}

Routine<> MapAcceleratingMovement::Move(Vec3 start, Vec3 target, float speed) {
    return Glide(*this, start, target, movementCurve, glm::distance(start, target) / Positive(speed));
}
Routine<> MapAcceleratingMovement::FixedTimeMove(Vec3 start, Vec3 target, float time) {
    return Glide(*this, start, target, movementCurve, time);
}
Routine<> MapAcceleratingMovement::MoveCurve(Vec3 start, Vec3 end, Vec3, Vec3, float duration) {
    return Glide(*this, start, end, movementCurve, duration);
}

Routine<> FixedDurationCameraMovement::Move(Vec3, Vec3 target, float) {
    return Glide(*this, GetTransform().Position(), target, curve, duration);
}
Routine<> FixedDurationCameraMovement::FixedTimeMove(Vec3 start, Vec3 target, float) { return Move(start, target, 1); }
Routine<> FixedDurationCameraMovement::MoveCurve(Vec3, Vec3 end, Vec3, Vec3, float duration) {
    return Glide(*this, GetTransform().Position(), end, curve, duration);
}

}  // namespace map
