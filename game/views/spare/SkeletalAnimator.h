#pragma once

// How a figure with bones plays by itself, set in its template:
//
//     {"class": "SkeletalAnimator", "idleAnimation": "Idle", "breakIdleAnimation": "Wave", "timeBetweenBreaks": 6}

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace views {

// On track 0: what is to play once, then an idle animation, now and then interrupted by another one.
class COMPONENT() SkeletalAnimator : public Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;  // none: the one beside it
    FIELD() std::vector<std::string> animationsToQueue;  // at first; the last one goes on if there is no idle one
    FIELD() std::string idleAnimation;
    FIELD() std::string animationToPlay;  // by StartAnimation
    FIELD() std::string breakIdleAnimation;
    FIELD() float timeBetweenBreaks = 5;
    FIELD() float startTime = 0;  // part of what plays when it is enabled, so that equal figures don't move alike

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
    void JumpToStartTime();
    Routine<> BreakIdle();
    void KeepWithinFrames(engine::SkeletalAnimation& figure) const;
    bool hasStarted = false;
    On posed;
    Fiber fiber;
};

}  // namespace views
