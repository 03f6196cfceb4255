#include "game/match3/effects/spare/GroupEffect.h"

#include "game/foundation/FiberHelper.h"

namespace match3 {

Routine<> GroupEffect::AnimationLogic(EffectParameters parameters) {
    std::vector<Routine<>> waits;
    for (auto& effect : subEffects) {
        effect->StartEffect(false, parameters);
        waits.push_back(effect->WaitUntilFinished());
    }
    co_await FiberHelper::RunParallel(std::move(waits));
}

}  // namespace match3
