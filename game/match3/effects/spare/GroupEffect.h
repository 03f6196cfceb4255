#pragma once

// Several effects of one template at once.

#include "game/match3/effects/EffectPool.h"

namespace match3 {

class COMPONENT() GroupEffect : public SpawnedEffect {
public:
    FIELD() std::vector<Handle<SpawnedEffect>> subEffects;

protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};

}  // namespace match3
