#pragma once

// How a collected piece flies to its goal. The board has one way for all; a piece whose template carries another of these
// components goes its own: it waits, flutters or comes apart.

#include "engine/scene/Curve.h"
#include "game/foundation/Routine.h"
#include "game/ui/Sprite.h"

namespace match3 {

struct AnimationData {
    Handle<Object> piece;
    Vec3 startPosition{0, 0, 0}, endPosition{0, 0, 0};  // in the world
    float startScale = 1, endScale = 1;
    float delay = 0;  // of the pieces that were collected in the same moment, each leaves a little later
};

class VisualAnimator : public engine::Component {
public:
    virtual Routine<> Animate(AnimationData data) = 0;  // the goal counts the piece when it has ended
};

// In a bow, with a shadow that runs along the ground. A delay makes the flight longer.
class COMPONENT() CollectGoalBezierAnimator : public VisualAnimator {
public:
    FIELD() Vec2 startTangent{0, 0};  // the control points, from both ends
    FIELD() Vec2 endTangent{0, 0};
    FIELD() Curve movementCurve;
    FIELD() Curve scaleCurve;
    FIELD() std::string shadow;  // a sprite of the piece's atlas

    Routine<> Animate(AnimationData data) override { return AnimateBezier(std::move(data), 0); }

protected:
    Routine<> AnimateBezier(AnimationData data, float tangentOffset) const;
};

// Waits for its turn, and then goes straight; a curve may take it beyond the goal and back.
class COMPONENT() CollectGoalAnimatePivot : public VisualAnimator {
public:
    FIELD() Curve movementCurve;
    FIELD() std::string flyingSprite;  // another picture on the way
    Routine<> Animate(AnimationData data) override;
};

// Flutters, nose ahead.
class COMPONENT() CollectGoalWobbleMovementAnimator : public VisualAnimator {
public:
    FIELD() float distancePerNode = 120;
    FIELD() Vec2 minMaxWobbleOffset{20, 60};  // from the straight way, to either side
    FIELD() Vec2 endOffset{0, 0};             // by which it flies past the goal, and comes back
    FIELD() Curve movementCurve;
    FIELD() Curve scaleCurve;                // how near it is to its size at the goal; none: as near as to the goal
    FIELD() float forwardAngleOffset = -90;  // degrees
    FIELD() float flapping = 0;              // beats of its wings a second
    Routine<> Animate(AnimationData data) override;
};

// Comes apart: each part flies on its own, a tenth of a second after the one before.
class COMPONENT() CollectGoalMultiplePivotsAnimator : public CollectGoalBezierAnimator {
public:
    FIELD() float tangentVariation = 120;
    FIELD() std::vector<std::string> collectPivots;  // their sprites
    Routine<> Animate(AnimationData data) override;

private:
    Routine<> AnimatePart(AnimationData data, float tangentOffset) const;
};

}  // namespace match3
