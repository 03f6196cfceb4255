#include "game/match3/effects/spare/SkeletalEffect.h"

namespace match3 {

Routine<> PlaySkeletalEffect::AnimationLogic(EffectParameters parameters) {
    if (!parameters.text.empty()) skeletal->GetSkeleton().SetSkin(parameters.text);
    const auto entry = skeletal->GetTracks().Set(0, animationName, false);
    if (!entry) co_return;
    entry->timeScale = animationTimeScale;
    co_await Wait{parameters.duration > 0 ? parameters.duration : entry->Duration() / animationTimeScale};
}

}  // namespace match3
