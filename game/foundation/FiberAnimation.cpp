#include "game/foundation/FiberAnimation.h"

#include "engine/base/Clock.h"

namespace foundation::FiberAnimation {

Routine<> Animate(float duration, Curve curve, std::function<void(float)> lerpFunc, bool shouldClampDeltaTime) {
    const bool fastForward = std::exchange(FastForwardNextAnimation, false);
    const bool isShaped = curve.KeyCount() > 0;
    const float length = isShaped ? curve.Length() : 1;
    if (duration <= 0) duration = isShaped ? length : 0.25f;
    for (float timer = 0;;) {
        const float t = duration > 0 ? std::clamp(timer / duration, 0.f, 1.f) : 1;
        lerpFunc(Interpolate(length * t, curve));
        if (timer > duration) co_return;
        const float passed = Clock::FrameTime();
        timer += shouldClampDeltaTime ? std::clamp(passed, 0.f, 0.0333f) : passed;
        if (!fastForward) {
            co_await Frame{};
        } else if (passed <= 0) {
            timer = duration + 1;  // time stands still, and it would never end
        }
    }
}

Routine<> Animate(float duration, std::function<void(float)> lerpFunc) {
    return Animate(duration, Curve(), std::move(lerpFunc));
}

Routine<> ScaleTransform(Handle<Object> object, Vec3 sourceScale, Vec3 destScale, Curve curve, float duration) {
    return Animate(duration, std::move(curve), [=](float f) {
        if (object) object->transform.SetLocalScale(LerpNoClamp(sourceScale, destScale, f));
    });
}

Routine<> Hop(Handle<Object> object, float growth, float duration, Curve curve) {
    const OnExit rests{[object] {
        if (object) object->transform.SetLocalScale(1);
    }};
    co_await Animate(duration, [object, growth, curve](float part) {
        const float grown = EvaluateNormalized(curve, part, std::sin(part * std::numbers::pi_v<float>));
        if (object) object->transform.SetLocalScale(1 + growth * grown);
    });
}

Routine<> MoveTransform(Handle<Object> object, Vec3 sourcePosition, Vec3 destPosition, Curve curve, float duration) {
    return Animate(duration, std::move(curve), [=](float f) {
        if (object) object->transform.SetPosition(LerpNoClamp(sourcePosition, destPosition, f));
    });
}

Routine<> MoveLocalTransform(Handle<Object> object, Vec3 sourcePosition, Vec3 destPosition, Curve curve,
                             float duration) {
    struct {
        std::optional<Vec3> place;
        Vec3 moved{0, 0, 0};  // by others since the start, such as a window that has got another size
    } last;
    return Animate(duration, std::move(curve), [=](float f) mutable {
        if (!object) return;
        auto& transform = object->transform;
        if (last.place) last.moved += transform.LocalPosition() - *last.place;
        last.place = LerpNoClamp(sourcePosition, destPosition, f) + last.moved;
        transform.SetLocalPosition(*last.place);
    });
}

Routine<> RotateTransform(Handle<Object> object, Vec3 sourceAngles, Vec3 destAngles, Curve curve, float duration) {
    return Animate(duration, std::move(curve), [=](float f) {
        if (object) object->transform.SetLocalAngles(LerpNoClamp(sourceAngles, destAngles, f));
    });
}

Routine<> RotateTransform(Handle<Object> object, Quaternion source, Quaternion dest, Curve curve, float duration) {
    return Animate(duration, std::move(curve), [=](float f) {
        if (object) object->transform.SetLocalRotation(glm::slerp(source, dest, f));
    });
}

Routine<> ShakeLocalPosition(Handle<Object> object, Vec3 atPosition, Curve curve, float duration, float amount,
                             float tremor, float phase) {
    const auto moveBy = [=](Vec3 offset) {
        if (object) object->transform.SetLocalPosition(atPosition + offset);
    };
    OnExit back{[&] { moveBy({0, 0, 0}); }};
    co_await Animate(duration, std::move(curve), [=](float f) {
        moveBy({amount * std::sin(tremor * f + phase) * f, amount * std::cos(phase + tremor * f * 0.6f) * f, 0});
    });
}

Routine<> ShakeDecreasingLocalPosition(Handle<Object> object, float duration, float amount, float tremor, float phase) {
    const Vec3 place = object ? object->transform.LocalPosition() : Vec3(0, 0, 0);
    return ShakeLocalPosition(object, place, Curve::Linear(0, 1, 1, 0), duration, amount, tremor, phase);
}

}  // namespace foundation::FiberAnimation
