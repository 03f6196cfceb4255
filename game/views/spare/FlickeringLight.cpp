#include "game/views/spare/FlickeringLight.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/ui/UIMath.h"

namespace views {

using engine::Clock;
using engine::GlobalRandom;

constexpr float turn = 2 * std::numbers::pi_v<float>;

void FlickeringLight::Update() {
    if (phase >= 1) {
        period = std::max(GlobalRandom::Float(minDuration, maxDuration), 0.001f);
        phase = 0;
    }
    const float part = Clamp01(0.5f + 0.5f * std::sin(turn * phase));
    for (auto& widget : widgets)
        if (widget) widget->SetAlpha(min + part * (max - min));
    phase += Clock::FrameTime() / period;
}

}  // namespace views
