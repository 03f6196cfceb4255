#include "game/match3/effects/spare/BlowApart.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/ui/Widget.h"

namespace match3 {

using engine::Clock;
using engine::GlobalRandom;

static void CollectParts(const Object& whole, std::vector<Object*>& parts) {
    for (auto& part : whole.Children()) {
        if (!part->IsActive()) continue;
        parts.push_back(part.get());
        CollectParts(*part, parts);
    }
}

Routine<> BlowTransformsApart::AnimationLogic(EffectParameters) {
    std::vector<Object*> parts;
    CollectParts(GetObject(), parts);
    std::vector<Particle> particles;
    const Vec2 middle(centerOfExplosion ? centerOfExplosion->transform.LocalPosition() : Vec3(0));
    for (Object* part : parts) {
        if (centerOfExplosion == part) continue;
        const Vec3 rest = part->transform.LocalPosition();
        const Vec2 place(GetTransform().PointFromWorld(part->transform.Position()));
        const Vec2 away = place - middle + centerVariance * Vec2{GlobalRandom::Float(), GlobalRandom::Float()};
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

}  // namespace match3
