#pragma once

// An effect that is a figure with bones.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/match3/effects/EffectPool.h"

namespace match3 {

// A figure that plays one animation, in the skin named by the text.
class COMPONENT() PlaySkeletalEffect : public SpawnedEffect {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletal;
    FIELD() std::string animationName;
    FIELD() std::string skinName;  // unless the text names one; that stays
    FIELD() float duration = 0;    // 0: until the animation has ended
    FIELD() float animationTimeScale = 1;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

}  // namespace match3
