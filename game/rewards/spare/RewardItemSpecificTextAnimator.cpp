#include "game/rewards/spare/RewardItemSpecificTextAnimator.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Geometry.h"
#include "game/ui/Label.h"

namespace rewards {

Routine<> RewardItemSpecificTextAnimator::Animate(Handle<ui::UILabel> label) {
    label->GetObject().SetActive(false);
    co_await Wait{delayBeforeStartingAnimation};
    if (!label) co_return;
    label->SetAlpha(0);
    label->GetTransform().SetPosition(spawnPosition->transform.Position());
    label->GetObject().SetActive(true);
    std::vector<Routine<>> together;
    together.push_back(Fly(label));
    together.push_back(FiberAnimation::Animate(flyingInDuration, fadeInAnimationCurve, [label](float part) {
        if (label) label->SetAlpha(part);
    }));
    co_await FiberHelper::RunParallel(std::move(together));
}

Routine<> RewardItemSpecificTextAnimator::Fly(Handle<ui::UILabel> label) {
    const Vec3 from = label->GetTransform().Position();
    co_await FiberAnimation::Animate(flyingInDuration, movementAnimationCurve, [this, label, from](float part) {
        if (label)
            label->GetTransform().SetPosition(foundation::Bezier::CalculateBezierPoint(
                from, endPosition->transform.Position(), bezierPivot->transform.Position(), part));
    });
    if (!label) co_return;
    const Vec3 scale = label->GetTransform().LocalScale(), place = label->GetTransform().Position();
    const Vec3 target{scale.x * bounceScaleTarget.x, scale.y * bounceScaleTarget.y, scale.z};
    const Vec3 down{0, -label->Size().y * target.y, 0};
    co_await FiberAnimation::Animate(bounceAnimationDuration, bounceAnimationCurve, [=](float part) {
        if (!label) return;
        label->GetTransform().SetLocalScale(scale + (target - scale) * part);
        label->GetTransform().SetPosition(place + down * part);
    });
}

}  // namespace rewards
