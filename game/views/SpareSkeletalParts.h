#pragma once

// What templates put beside a figure with bones: how it plays, and what follows its parts.
//
//     {"class": "SkeletalAnimator", "idleAnimation": "Idle", "breakAnimations": ["Wave"], "timeBetweenBreaks": 6}
//     {"class": "BoneFollower", "skeletonRenderer": "/figure", "boneName": "Lamp", "widget": "/glow"}

#include "engine/particles/ParticleSystem.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace views {

// Jumps to the ends of what plays; false if nothing does. So a first tap ends a view's entrance, the next one the view.
bool FinishAnimations(engine::SkeletalAnimation& figure);

// On track 0: what is to play once, then an idle animation, now and then interrupted by another one.
class COMPONENT() SkeletalAnimator : public Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;  // none: the one beside it
    FIELD() std::vector<std::string> animationsToQueue;  // at first; the last one goes on if there is no idle one
    FIELD() std::string idleAnimation;
    FIELD() std::string animationToPlay;  // by StartAnimation
    FIELD() std::string breakIdleAnimation;
    FIELD() float timeBetweenBreaks = 5;
    FIELD() float startTime = 0;  // part of the first animation, so that equal figures don't move alike

    // Only these frames of one animation, over and over; 30 are a second.
    FIELD() std::string loopedAnimation;
    FIELD() float startFrame = 0;
    FIELD() float endFrame = 0;

    HANDLER void StartAnimation();  // once, and back to idle

protected:
    void Started() override;
    void Disabled() override { fiber.Terminate(); }
    void Enabled() override;

private:
    engine::SkeletalAnimation* Figure() const;
    Routine<> BreakIdle();
    void KeepWithinFrames(engine::SkeletalAnimation& figure) const;
    bool hasStarted = false;
    On posed;
    Fiber fiber;
};

// Fades the figure's pictures to another colour and back, for as long as it is enabled.
class COMPONENT() REQUIRES(engine::SkeletalAnimation) SkeletalColorPulsator : public Component {
public:
    FIELD() float speed = 1;  // times a second
    FIELD() float bias = 1;   // above 1 it stays longer at the figure's own colour
    FIELD() float phase = 0;  // of a time
    FIELD() Color colorB{1, 1, 1, 0};
    std::function<bool(const engine::Slot&)> slotFilter;  // none: all of them

protected:
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void SetSlotsColor(const Color& color);
    Color startColor;
    float elapsed = 0;
};

// Things that fade with a slot of the figure, are there while it shows a picture, or grow with its bone.
class COMPONENT() BoneFollower : public Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletonRenderer;
    FIELD() std::string boneName;               // of the slot, for the size of the bone
    FIELD() Handle<UIWidget> widget;            // fades
    FIELD() Handle<Object> particleSystemRoot;  // all particles below it fade
    FIELD() Handle<Object> objectToDisable;     // while the slot shows nothing
    FIELD() bool followsScale = false;          // this object

protected:
    void LateUpdate() override;
};

}  // namespace views
