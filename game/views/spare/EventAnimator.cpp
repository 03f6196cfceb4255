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
    co_await FiberAnimation::Animate(0, scaleCurve, [target](float size) {
        if (target) target->transform.SetLocalScale(size);
    });
    while (clampForever && target) co_await Frame{};
}

void UIEventAnimator::Start(const Handle<UIEventAnimation>& animation) {
    if (animation) fiber.Start(animation->Animate(target ? target : Handle<Object>(&GetObject())));
}

}  // namespace views
