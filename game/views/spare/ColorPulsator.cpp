#include "game/views/spare/ColorPulsator.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Curve.h"
#include "game/ui/UIMath.h"
#include "game/ui/Widget.h"

namespace views {

using engine::Clock;

constexpr float turn = 2 * std::numbers::pi_v<float>;

void ColorPulsator::Enabled() {
    elapsed = 0;
    if (auto* widget = GetObject().Get<UIWidget>()) own = widget->color;
}

void ColorPulsator::Disabled() {
    if (auto* widget = GetObject().Get<UIWidget>()) widget->SetColor(own);
}

void ColorPulsator::Update() {
    const float part = 0.5f + 0.5f * std::sin((elapsed * speed + phase) * turn);
    elapsed += engine::Clock::FrameTime();
    if (auto* widget = GetObject().Get<UIWidget>())
        widget->SetColor(engine::Mix(own, colorB, Clamp01(std::pow(part, bias))));
}

}  // namespace views
