#include "game/map/Lighting.h"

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

void MapLighting::SetDarkness(float to) {
    if (std::exchange(darkness, to) != to) OnDarknessChanged.Raise();
}

}  // namespace map
