#include "game/views/spare/SkeletalColorPulsator.h"

#include "engine/base/Clock.h"
#include "engine/scene/Curve.h"

namespace views {

using engine::Clock;

void SkeletalColorPulsator::Enabled() {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    startColor = colorA = figure.data ? figure.GetSkeleton().color : Color();
    elapsed = 0;
}

void SkeletalColorPulsator::Update() {
    const float wave = std::sin(glm::two_pi<float>() * (elapsed * speed + phase)) * 0.5f + 0.5f;
    elapsed += engine::Clock::FrameTime();
    SetSlotsColor(engine::Mix(colorA, colorB, std::clamp(std::pow(wave, bias), 0.f, 1.f)));
}

void SkeletalColorPulsator::Disabled() {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (!figure.IsValid()) return;
    for (auto& slot : figure.GetSkeleton().slots) slot.color = slot.data->color;
    figure.GetSkeleton().color = startColor;
}

// The slots take the place of the whole figure's colour meanwhile.
void SkeletalColorPulsator::SetSlotsColor(const Color& color) {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (!figure.IsValid()) return;
    figure.GetSkeleton().color = Color();
    for (auto& slot : figure.GetSkeleton().slots) slot.color = !slotFilter || slotFilter(slot) ? color : startColor;
}

}  // namespace views
