#include "game/match3/effects/spare/HeldFigures.h"

#include "engine/graphics/Device.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"

namespace match3 {

Routine<> LeavesEffect::AnimationLogic(EffectParameters) {
    isHeld = true;
    const auto fill = [this] {
        const Vec2 screen = engine::Device::ScreenSize();
        scaler->transform.SetLocalScale(screen.x > screen.y ? 2 : 1);
    };
    const auto entry = skeletal->GetTracks().Set(0, animation, false);
    if (!entry) co_return;
    const auto play = [&](Vec2 part) {
        return FiberAnimation::Animate(part.y - part.x, [entry, part, fill](float done) {
            fill();  // the phone may be turned meanwhile
            entry->SetTime(glm::mix(part.x, part.y, done));
        });
    };
    entry->timeScale = 0;
    co_await play(closing);
    for (; isHeld; co_await Frame{}) fill();
    co_await play(opening);
}

Routine<> CompanionBeeFlyOut::AnimationLogic(EffectParameters) {
    skeletal->GetTracks().Set(0, "animation", false);
    const Vec3 from = startPosition->transform.LocalPosition(), to = endPosition->transform.LocalPosition();
    co_await FiberHelper::RunParallel(
        FiberAnimation::MoveLocalTransform(victoryBee, from, to, travelCurve, duration),
        FiberAnimation::ScaleTransform(victoryBee, Vec3(0), Vec3(beeScale), scaleCurve, duration));
}

}  // namespace match3
