#pragma once

// Effects that work, and that no piece has yet.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"

namespace match3 {

// Several effects of one template at once.
class COMPONENT() GroupEffect : public SpawnedEffect {
public:
    FIELD() std::vector<Handle<SpawnedEffect>> subEffects;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

// On a part that flies farther than the others, or falls faster.
class COMPONENT() BlowTransformsApartElement : public engine::Component {
public:
    FIELD() float velocityModifier = 1;
    FIELD() float gravityModifier = 1;
};

// Everything below it flies apart, turns, falls and fades.
class COMPONENT() BlowTransformsApart : public SpawnedEffect {
public:
    FIELD() float explosionForce = 500;
    FIELD() float explosionForceVariance = 150;
    FIELD() float centerVariance = 20;
    FIELD() float duration = 0.6f;
    FIELD() float gravity = -1800;
    FIELD() float fadeTime = 0.2f;
    FIELD() Vec2 rotationSpeedMinMax{-360, 360};

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    struct Particle {
        Object& part;
        Vec3 rest;
        Vec2 velocity;
        float gravity;
        float rotationSpeed;
    };
};

// A figure that plays one animation, in the skin named by the text.
class COMPONENT() PlaySkeletalEffect : public SpawnedEffect {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;
    FIELD() std::string animationName;
    FIELD() float animationTimeScale = 1;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

}  // namespace match3
