#pragma once

// The time of day on the map. Darkness runs from 0, full day, to 1, night; the story fades it:
//
//     MapLighting::SetDarkness(0.8f);
//     MapLightingSetup::Get().SetTheme("Winter");     // the colours of the hours
//
// By day a warm glow lies over the map. Towards the night the map is multiplied with a small picture of the light: it has
// the theme's colour for the hour, and in it shine the lamps, windows and fires (Lights.h). See PostProcess.h.

#include "engine/graphics/Graphics.h"
#include "engine/scene/Curve.h"
#include "game/foundation/Assets.h"
#include "game/foundation/Routine.h"
#include "game/map/Performance.h"

namespace map {

enum class LightingPostProcessMode {
    ColourLerp,   // the map is tinted
    ColourShift,  // its red, green and blue become other colours; needs a shader over the whole screen
    None
};

// A theme.
class ASSET() MapLightingValues : public engine::DataAsset {
public:
    FIELD() engine::Gradient colourLerpGradient{{{0, {}}, {1, {52 / 255.f, 79 / 255.f, 126 / 255.f, 1}}}};
    FIELD() engine::Gradient colourShiftGradientR{{{0, {1, 0, 0, 1}}}};
    FIELD() engine::Gradient colourShiftGradientG{{{0, {0, 1, 0, 1}}}};
    FIELD() engine::Gradient colourShiftGradientB{{{0, {0, 0, 1, 1}}}};
    FIELD() Handle<engine::Texture> vignetteTexture;  // lies over the map by day
};

// What a class of devices can take.
struct MapLightingLodLevel {
    FIELD() int lightPassRenderTextureSize = 128;
    FIELD() LightingPostProcessMode lightingMode = LightingPostProcessMode::ColourLerp;
    FIELD() bool vignetteEnabled = true;
    FIELD() bool additiveLightingEnabled = true;
};

class ASSET("MapLightingSetup") MapLightingSetup : public engine::DataAsset {
public:
    static constexpr int LightingLayer = 8, LightingAdditiveLayer = 9;

    static MapLightingSetup& Get() { return SingletonAsset<MapLightingSetup>::Instance(); }
    FIELD() Handle<MapLightingValues> defaultValues;
    FIELD() std::vector<Handle<MapLightingValues>> lightingThemes;
    FIELD() MapLightingLodLevel defaultLodSettings, lowLodSettings, highLodSettings;

    const MapLightingValues& LightingValues() const { return selected ? *selected : *defaultValues; }
    Handle<MapLightingValues> GetTheme(std::string_view id) const;
    std::string CurrentTheme() const { return selected ? selected->name : ""; }
    void SetTheme(std::string_view id);  // one that does not exist: the usual colours

    Color GetColourLerpValue(float darkness) const { return LightingValues().colourLerpGradient.Evaluate(darkness); }

    const MapLightingLodLevel& CurrentLod() const;
    void SetLod(TierType tier) { this->tier = tier; }

private:
    Handle<MapLightingValues> selected;
    TierType tier = TierType::None;
};

class MapLighting {
public:
    static inline Event<> OnDarknessChanged;  // or the theme
    static inline bool Enabled = true;

    static float Darkness() { return darkness; }
    static void SetDarkness(float to);

private:
    static inline float darkness = 0;
};
Routine<> FadeDarkness(float to, float seconds);  // however it ends, it is as dark then

struct LightingSystem : composition::SystemComposer {
    struct Needs {
        performance::DeviceTier& tier;
    } needs;
    composition::Step level{[this] { MapLightingSetup::Get().SetLod(needs.tier.GetTier().CurrentTier); }};
};

}  // namespace map
