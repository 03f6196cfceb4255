#pragma once

// Effects that grow out of nothing, as their curve says.

#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberAnimation.h"
#include "game/match3/effects/EffectPool.h"

namespace match3 {

class COMPONENT() ScalePivotEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> scaleTransform;
    FIELD() Curve scaleCurve;

protected:
    Routine<> AnimationLogic(EffectParameters) override {
        return FiberAnimation::ScaleTransform(scaleTransform, Vec3(0), Vec3(1), scaleCurve, 0);
    }
};

// And then it bursts.
class COMPONENT() ScaleAndPlayParticleEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> scalePivot;
    FIELD() Curve scaleCurve;
    FIELD() Handle<engine::ParticleSystem> particles;

protected:
    Routine<> AnimationLogic(EffectParameters) override {
        scalePivot->SetActive(true);
        co_await FiberAnimation::ScaleTransform(scalePivot, Vec3(0), Vec3(1), scaleCurve, 0);
        scalePivot->SetActive(false);
        particles->Play();
        co_await Wait{particles->TotalTime()};
    }
};

// For any object, without the pool: whoever shows it runs Animate.
class COMPONENT() SplashEffect : public engine::Component {
public:
    FIELD() Curve scaleCurve;
    Routine<> Animate() { return FiberAnimation::ScaleTransform(&GetObject(), Vec3(0), Vec3(1), scaleCurve, 0); }
};

}  // namespace match3
