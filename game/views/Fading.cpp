#include "game/views/Fading.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/Widget.h"

namespace views {

Routine<> Fade(Handle<engine::Object> shown, float from, float to, float seconds, engine::Curve curve) {
    std::vector<Handle<ui::UIWidget>> parts;
    for (auto* part : shown->FindAllBelow<ui::UIWidget>()) parts.emplace_back(part);
    co_await foundation::FiberAnimation::Animate(seconds, curve, [&](float part) {
        for (auto& one : parts)
            if (one) one->SetAlpha(from + (to - from) * part);
    });
}

Routine<> PopIn(Handle<engine::Object> joining) {
    static const engine::Curve pop({{0, 0, 0, 3}, {0.1f, 1.04f, 0, 0}, {0.15f, 1, 0, 0}});
    const Vec3 size = joining->transform.LocalScale();
    OnExit whole([=] {
        if (joining) joining->transform.SetLocalScale(size);
    });
    co_await foundation::FiberAnimation::ScaleTransform(joining, Vec3(0), size, pop, 0);
}

}  // namespace views
