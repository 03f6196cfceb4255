#include "game/views/spare/EventAnimator.h"

#include "game/foundation/FiberAnimation.h"
#include "game/views/Buttons.h"

namespace views {

Routine<> UIScaleAnimation::Animate(Handle<Object> target) {
    const Handle<AnimatedButton> button = target->Get<AnimatedButton>();
    const bool wobbled = button && button->constantWobble;
    if (wobbled) button->SetConstantWobble(false);
    OnExit restore{[=] {
        if (wobbled && button) button->SetConstantWobble(true);
    }};
    float last = 1;
    co_await FiberAnimation::Animate(0, scaleCurve, [target, &last](float size) {
        last = size;
        if (target) target->transform.SetLocalScale(size);
    });
    while (clampForever && target) {
        target->transform.SetLocalScale(last);
        co_await Frame{};
    }
}

void UIEventAnimator::Start(const Handle<UIEventAnimation>& animation) {
    if (animation) fiber.Start(animation->Animate(target ? target : Handle<Object>(&GetObject())));
}

}  // namespace views
