#include "game/match3/effects/spare/SkeletalEffect.h"

namespace match3 {

Routine<> PlaySkeletalEffect::AnimationLogic(EffectParameters parameters) {
    if (!parameters.text.empty()) skinName = parameters.text;
    if (!skinName.empty()) skeletal->GetSkeleton().SetSkin(skinName);
    const auto entry = skeletal->GetTracks().Set(0, animationName, false);
    if (!entry) co_return;
    entry->timeScale = animationTimeScale;
    const float wanted = parameters.duration > 0 ? parameters.duration : duration;
    co_await Wait{wanted > 0 ? wanted : entry->Duration() / animationTimeScale};
}

}  // namespace match3
