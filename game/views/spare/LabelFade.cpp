#include "game/views/spare/LabelFade.h"

#include "game/foundation/FiberAnimation.h"

namespace views {

Routine<> LabelFadeAnimator::Fade(float from, float to) {
    auto set = [target = label](float alpha) {
        if (target) target->SetAlpha(alpha);
    };
    if (duration > 0)
        co_await FiberAnimation::Animate(duration, [=, shape = alphaCurve](float t) {
            const float part = FiberAnimation::Interpolate(t, shape);
            set(part * to + (1 - part) * from);
        });
    set(to);
}

}  // namespace views
