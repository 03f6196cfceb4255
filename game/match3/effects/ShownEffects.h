#pragma once

// Effects that stay where they are: words over the board, things that grow, fade or fall apart, figures that play once.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"

namespace match3 {

// Words or a number that pop up, rise and fade. Also for any other widgets: it needs no text.
class COMPONENT() FloatingTextEffect : public SpawnedEffect {
public:
    FIELD() std::vector<Handle<ui::UILabel>> labels;  // show the text, or the number where there is none
    FIELD() Handle<Object> animatedRoot;
    FIELD() Curve scaleCurve;
    FIELD() Curve floatingCurve;
    FIELD() float floatingMultiplier = 60;
    FIELD() Curve alphaCurve;
    FIELD() Curve angleCurve;       // degrees
    FIELD() float duration = 0;     // 0: the length of the longest curve
    FIELD() float maxRotation = 0;  // tilts by chance, degrees to both sides

    float Duration() const;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};
using BoosterClearSingle = FloatingTextEffect;  // a hammer
using BoosterShuffle = FloatingTextEffect;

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
