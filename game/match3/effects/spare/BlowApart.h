#pragma once

// Everything below an object flies apart.

#include "game/match3/effects/EffectPool.h"

namespace match3 {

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
    FIELD() Handle<Object> centerOfExplosion;  // none: its own place
    FIELD() float centerVariance = 20;
    FIELD() float duration = 0.6f;
    FIELD() float gravity = -1800;
    FIELD() float fadeTime = 0.2f;
    FIELD() Vec2 rotationSpeedMinMax{-60, 60};  // degrees a second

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

}  // namespace match3
