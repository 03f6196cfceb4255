#include "game/views/Fading.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/Widget.h"

namespace views {

Routine<> Fade(Handle<engine::Object> shown, float from, float to, float seconds) {
    std::vector<Handle<ui::UIWidget>> parts;
    for (auto* part : shown->FindAllBelow<ui::UIWidget>()) parts.emplace_back(part);
    co_await foundation::FiberAnimation::Animate(seconds, [&](float part) {
        for (auto& one : parts)
            if (one) one->SetAlpha(from + (to - from) * part);
    });
}

}  // namespace views
