#include "game/match3/effects/ShownEffects.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberAnimation.h"

namespace match3 {

using engine::Clock;
using engine::GlobalRandom;

float FloatingTextEffect::Duration() const {
    if (duration > 0) return duration;
    return std::max({scaleCurve.Length(), floatingCurve.Length(), alphaCurve.Length(), angleCurve.Length()});
}

Routine<> FloatingTextEffect::AnimationLogic(EffectParameters parameters) {
    const std::string text = parameters.text.empty() ? std::to_string(parameters.number) : parameters.text;
    for (auto& label : labels) label->SetText(text);
    for (auto* particles : GetObject().FindAllBelow<engine::ParticleSystem>()) particles->Play();

    Object& root = *animatedRoot;
    const float tilt = GlobalRandom::Float(-maxRotation, maxRotation);
    const float time = parameters.duration > 0 ? parameters.duration : Duration();
    const auto widgets = root.FindAllBelow<ui::UIWidget>();
    co_await FiberAnimation::Animate(time, [&](float part) {
        root.transform.SetLocalPosition(
            {0, FiberAnimation::EvaluateNormalized(floatingCurve, part) * floatingMultiplier, 0});
        root.transform.SetLocalAngles({0, 0, tilt + FiberAnimation::EvaluateNormalized(angleCurve, part)});
        if (scaleCurve.KeyCount()) root.transform.SetLocalScale(FiberAnimation::EvaluateNormalized(scaleCurve, part));
        if (alphaCurve.KeyCount())
            for (auto* widget : widgets) widget->SetAlpha(FiberAnimation::EvaluateNormalized(alphaCurve, part));
    });
}

Routine<> BlowTransformsApart::AnimationLogic(EffectParameters) {
    std::vector<Particle> particles;
    for (auto& part : GetObject().Children()) {
        const Vec3 rest = part->transform.LocalPosition();
        const Vec2 away = Vec2(rest) + centerVariance * Vec2(GlobalRandom::Float(-1, 1), GlobalRandom::Float(-1, 1));
        const float force = explosionForce + GlobalRandom::Float(-explosionForceVariance, explosionForceVariance);
        const Vec2 velocity = glm::length(away) > 0 ? away / glm::length(away) * force : Vec2(0, force);
        const auto* own = part->Get<BlowTransformsApartElement>();
        particles.push_back({*part, rest, velocity * (own ? own->velocityModifier : 1),
                             gravity * (own ? own->gravityModifier : 1),
                             GlobalRandom::Float(rotationSpeedMinMax.x, rotationSpeedMinMax.y)});
    }
    const auto show = [&](float time) {
        const float alpha = fadeTime > 0 ? std::clamp((duration - time) / fadeTime, 0.0f, 1.0f) : 1;
        for (auto& [part, rest, velocity, falling, turning] : particles) {
            part.transform.SetLocalPosition(rest + Vec3(velocity * time + Vec2(0, falling * time * time / 2), 0));
            part.transform.SetLocalAngles({0, 0, turning * time});
            if (auto* widget = part.Get<ui::UIWidget>()) widget->SetAlpha(alpha);
        }
    };
    OnExit restore([&] { show(0); });
    for (float time = 0; time < duration; time += Clock::FrameTime()) {
        show(time);
        co_await Frame{};
    }
}

Routine<> PlaySkeletalEffect::AnimationLogic(EffectParameters parameters) {
    if (!parameters.text.empty()) skeletal->GetSkeleton().SetSkin(parameters.text);
    const auto entry = skeletal->GetTracks().Set(0, animationName, false);
    if (!entry) co_return;
    entry->timeScale = animationTimeScale;
    co_await Wait{parameters.duration > 0 ? parameters.duration : entry->Duration() / animationTimeScale};
}

}  // namespace match3
