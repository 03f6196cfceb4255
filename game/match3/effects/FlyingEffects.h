#pragma once

// Effects that go somewhere: rockets, missiles, rays that bring a colour, and pieces thrown onto the board. Lengths are
// in hundredths of a cell, as everywhere on the board.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace match3 {

class VisualNormalPiece;

// Bodies that shoot out along their own x axes. The rules hit cells as RayMovementTimings.json says: fly the same way.
class COMPONENT() RocketEffect : public SpawnedEffect {
public:
    FIELD() std::vector<Handle<Object>> rockets;
    FIELD() std::vector<Handle<Object>> pivotsToHideWhenComplete;
    FIELD() Handle<Object> squashTransform;  // shown at the launch, and so long the following are not
    FIELD() std::vector<Handle<Object>> pivotsToHideWhenSquashing;
    FIELD() Vec2 squashAmount{1, 1};
    FIELD() Curve squashCurve;
    FIELD() float distance = 1200;
    FIELD() Curve movementCurve;
    FIELD() float duration = 0.48f;
    FIELD() float waitTimeBeforeTermination = 0.3f;  // for the trails
    FIELD() Handle<Object> rotationPivot;            // turned for vertical rockets
    FIELD() Handle<Object> counterRotationPivot;     // below it, and stays upright
    // Of a figure in place of pictures: over and over on its way.
    FIELD() Handle<engine::SkeletalAnimation> rocketAnimation;
    FIELD() std::string leftRightAnimationName;
    FIELD() std::string upDownAnimationName;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    void Turn(bool isVertical);
    Routine<> AnimateSquashStretch();
};

// Two effects, one after the other.
class COMPONENT() DelayedDualRocketEffect : public SpawnedEffect {
public:
    FIELD() std::string firstEffect;
    FIELD() std::string secondEffect;
    FIELD() float delayBetween = 0;
    FIELD() DirectionType firstDirection = DirectionType::Left;
    FIELD() DirectionType secondDirection = DirectionType::Up;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

// Curves to its target and bursts there. Those with a longer delay set out further to the left.
class COMPONENT() HelperMissileEffect : public SpawnedEffect {
public:
    FIELD() float duration = 0.75f;
    FIELD() float spread = 60;         // degrees for each second of delay
    FIELD() float courseOffset = 150;  // of the first leg
    FIELD() std::string impactEffectName;
    FIELD() Handle<Object> missile;
    FIELD() Curve movementCurve;
    FIELD() float trailTime = 0.3f;  // that its trail needs to die out

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

// Counts down, fires and flies off.
class COMPONENT() SpaceRocketEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> rocket;
    FIELD() Handle<Object> fire;
    FIELD() Handle<ui::UILabel> counter;
    FIELD() float fireDelay = 0;
    FIELD() float trembling = 4;  // until then
    FIELD() float distance = 1200;
    FIELD() Curve movementCurve;
    FIELD() float flyDuration = 0.5f;
    FIELD() float countDownDuration = 1;
    FIELD() float waitTimeBeforeTermination = 0.4f;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    Routine<> AnimateText(int amount);
};

// Grows in, sends a ray to each target, and bursts when they have all arrived. What is below its `scaleTransform` may be
// named after colours (ShowInColor).
class COMPONENT() MagicEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> scaleTransform;
    FIELD() Curve scaleCurve;
    FIELD() float spin = 360;  // degrees a second
    FIELD() Curve failCurve;   // how it shakes its head if there is nothing to reach, in degrees
    FIELD() std::string ray = "MagicRayEffect";
    FIELD() float spawnDuration = 0.3f;      // from the first ray to the last
    FIELD() float trailMoveDuration = 0.2f;  // of a ray on its way
    FIELD() float hitDuration = 0.1f;        // that the last piece shakes
    FIELD() float delayAfterRays = 0.6f;
    FIELD() std::string explodeEffect = "MagicExplodeEffect";
    FIELD() std::string failEffect = "MagicFailEffect";

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;

private:
    Routine<> Spin();
};

// Something coloured that flies on a curve to one piece and bursts there. The piece may shake for a while; one that
// takes a new colour shows the old one until then.
class COMPONENT() MagicRayEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> trailPivot;     // flies, nose along its x axis
    FIELD() Handle<ui::UISprite> picture;  // takes the sprite that the text names
    FIELD() Curve movementCurve;
    FIELD() Vec2 startTangent{0, 0};
    FIELD() Vec2 endTangent{0, 0};
    FIELD() float bowDoublesAt = 0;        // so far to the side the tangents are twice as high; 0: everywhere the same
    FIELD() float duration = 0.3f;         // unless the caller gives a shorter one
    FIELD() float fullDurationBeyond = 0;  // this distance; who flies less far takes less time,
    FIELD() float minDuration = 0.2f;      // but at least this
    FIELD() bool leavesAtOnce = false;     // a delay makes its way longer, in place of its wait
    FIELD() Curve scaleCurve;
    FIELD() Curve stretchCurve;  // how much longer it is, and so much slimmer; none: it keeps its shape
    FIELD() Curve alphaCurve;    // of its pictures; none: they are all there
    FIELD() Vec2 sizes{1, 1};    // it is as much larger, by chance between the two
    FIELD() float tumbling = 0;  // degrees a second, in place of the nose
    FIELD() std::string hitEffect;
    FIELD() float maxShakeAngle = 0;
    FIELD() float shakeSpeed = 9;  // a second
    FIELD() Curve shakeCurve;      // by the shakes that are left, of that angle; none: a wave
    FIELD() float trailTime = 0.2f;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
    void LateUpdate() override { HoldOldColor(); }

private:
    float FlightTime(float distance) const;
    void HoldOldColor();
    Routine<> FadeIntoNewColor(VisualNormalPiece& piece);
    std::optional<EffectParameters::Target> held;
    Fiber fading;
};
using PaintMixerDropsEffect = MagicRayEffect;

// A new piece jumps from here to its cell. The board places it each frame; this has the last word.
class COMPONENT() HittableSpawnerEntityMovementEffect : public SpawnedEffect {
public:
    FIELD() float animationDuration = 0.4f;
    FIELD() float maxAnimationDuration = 0;  // above 0: it takes any time between the two
    FIELD() Curve movementCurve;
    FIELD() Curve scaleCurve;
    FIELD() float jumpHeight = 120;
    FIELD() Handle<Object> image;  // rides along
    FIELD() Curve imageScaleCurve;
    FIELD() Vec2 imageScales{1, 1};  // and is as much larger, by chance between the two

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
    void LateUpdate() override;

private:
    Renderable* look = nullptr;
    float animationProgress = 0, imageScale = 1;
};

// From one place to another in a bow, as the moves that are left become pieces; or in several hops, as a rake does.
class COMPONENT() AftermathMovesTrailEffect : public SpawnedEffect {
public:
    FIELD() Handle<Object> movementPivot;
    FIELD() Curve movementCurve;
    FIELD() Curve alphaCurve;  // on its way; none: it is all there
    FIELD() float downwardsMovement = -80;
    FIELD() int hops = 1;
    FIELD() float speed = 0;  // a second; 0: however far it goes, it takes as long as its curve
    FIELD() float trailTime = 0.4f;

    bool HasInterrupted = false;  // set it to cut the effect short
    float Duration(float distance = 0) const { return speed > 0 ? distance / speed : movementCurve.Length(); }

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;  // to the first target, after the delay
};
using BoosterClearCross = AftermathMovesTrailEffect;

}  // namespace match3
