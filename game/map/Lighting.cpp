#include "game/map/Lighting.h"

#include "game/foundation/FiberAnimation.h"

namespace map {

Handle<MapLightingValues> MapLightingSetup::GetTheme(std::string_view id) const {
    for (auto& theme : lightingThemes)
        if (theme && theme->name == id) return theme;
    return nullptr;
}

void MapLightingSetup::SetTheme(std::string_view id) {
    selected = GetTheme(id);
    MapLighting::OnDarknessChanged.Raise();
}

const MapLightingLodLevel& MapLightingSetup::CurrentLod() const {
    return ForTier(tier, lowLodSettings, defaultLodSettings, highLodSettings);
}

Routine<> FadeDarkness(float to, float seconds) {
    const float from = MapLighting::Darkness();
    OnExit done{[to] { MapLighting::SetDarkness(to); }};
    if (seconds > 0)
        co_await foundation::FiberAnimation::Animate(
            seconds, [=](float part) { MapLighting::SetDarkness(from + (to - from) * part); });
}

void MapLighting::SetDarkness(float to) {
    if (std::exchange(darkness, to) != to) OnDarknessChanged.Raise();
}

}  // namespace map
