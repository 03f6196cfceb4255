#pragma once

// A collected piece that makes a show of it: on its object in place of the board's own flight (GoalFlights.h).

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/visual/GoalFlights.h"

namespace engine {
class Template;
}

namespace match3 {

class COMPONENT() CollectGoalShowAnimator : public CollectGoalBezierAnimator {
public:
    FIELD() std::string flyingSprite;  // another picture on the way
    FIELD() float delay = 0;           // hidden so long, and then it
    FIELD() float fadeDuration = 0;    // fades in

    // A figure in the picture's place: plays once before it sets out, and then on its way.
    FIELD() Handle<engine::Template> figure;
    FIELD() std::string preMovementAnimation;
    FIELD() float preAnimationSpeed = 1;
    FIELD() float afterPreAnimationWaitDuration = 0;
    FIELD() std::string flyingAnimation;
    FIELD() bool loopAnimation = true;
    FIELD() float delayBetweenSkeletalAndBezier = 0;  // begins to fly so long after that animation

    Routine<> Animate(AnimationData data) override;
};

// No flight: it hops out of its place in the panel, and back.
class COMPONENT() CollectGoalBounceCollectAnimator : public VisualAnimator {
public:
    FIELD() Vec2 BounceVector{0, 60};
    FIELD() Curve BounceCurve;
    Routine<> Animate(AnimationData data) override;
};

// A figure in the picture's place flutters there.
class COMPONENT() CollectGoalFigureAnimator : public CollectGoalWobbleMovementAnimator {
public:
    FIELD() Handle<engine::Template> figure;
    FIELD() std::string flyingAnimation;
    Routine<> Animate(AnimationData data) override;
};

// Its parts go one after the other, each on a way of its own; a figure may play before they do.
class COMPONENT() CollectGoalPartsAnimator : public CollectGoalWobbleMovementAnimator {
public:
    FIELD() Handle<engine::Template> figure;
    FIELD() std::string figureAnimation;
    FIELD() std::vector<std::string> parts;  // their sprites
    FIELD() float delayBetween = 0.1f;
    Routine<> Animate(AnimationData data) override;

private:
    Routine<> PlayFigure(AnimationData data);
    Routine<> AnimatePart(AnimationData data);
};

}  // namespace match3
