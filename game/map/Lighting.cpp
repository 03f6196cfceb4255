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

// One may begin while another is on its way: then that no longer counts.
Routine<> FadeDarkness(float to, float seconds) {
    static int latest = 0;
    const int own = ++latest;
    const float from = MapLighting::Darkness();
    const auto come = [=](float part) {
        if (own == latest) MapLighting::SetDarkness(from + (to - from) * part);
    };
    OnExit done{[=] { come(1); }};
    if (seconds > 0) co_await foundation::FiberAnimation::Animate(seconds, come);
}

void MapLighting::SetDarkness(float to) {
    if (std::exchange(darkness, to) != to) OnDarknessChanged.Raise();
}

}  // namespace map
