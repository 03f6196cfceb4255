#pragma once

// Words about a reward that fly in like the reward itself:
//
//     co_await text->Animate(label);

#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace rewards {

class COMPONENT() RewardItemSpecificTextAnimator : public engine::Component {
public:
    FIELD() float delayBeforeStartingAnimation = 0;
    FIELD() float flyingInDuration = 0.4f;
    FIELD() float bounceAnimationDuration = 0.2f;
    FIELD() Vec2 bounceScaleTarget{1, 1};
    FIELD() Handle<Object> bezierPivot, spawnPosition, endPosition;  // the way bends towards the first one
    FIELD() engine::Curve movementAnimationCurve = engine::Curve::Linear();
    FIELD() engine::Curve fadeInAnimationCurve = engine::Curve::Linear();
    FIELD() engine::Curve bounceAnimationCurve = engine::Curve::Linear();

    Routine<> Animate(Handle<ui::UILabel> label);

private:
    Routine<> Fly(Handle<ui::UILabel> label);
};

}  // namespace rewards
