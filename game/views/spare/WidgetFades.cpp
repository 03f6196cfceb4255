#include "game/views/spare/WidgetFades.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/UIMath.h"
#include "game/ui/Widget.h"

namespace views {

Routine<> FadeAlpha(Handle<UIWidget> widget, float from, float to, float duration, engine::Curve curve) {
    return FiberAnimation::Animate(duration, std::move(curve), [=](float part) {
        if (widget) widget->SetAlpha(from + (to - from) * Clamp01(part));
    });
}

Routine<> AnimateColor(Handle<UIWidget> widget, Color from, Color to, float duration, engine::Curve curve) {
    return FiberAnimation::Animate(duration, std::move(curve), [=](float part) {
        if (widget) widget->SetColor(engine::Mix(from, to, Clamp01(part)));
    });
}

void Repeat(Handle<Object> owner, std::function<void()> method, float interval) {
    constexpr float nextFrame = 0.001f;  // without any wait none would ever come
    FiberCtrl::Pool.Run(
        [](this auto, Handle<Object> owner, std::function<void()> method, float interval) -> Routine<> {
            while (owner) {
                method();
                co_await Wait{interval};
            }
        }(owner, std::move(method), std::max(interval, nextFrame)),
        false);
}

}  // namespace views
