#pragma once

// Looks of the whole map, for a map of its own kind or a moment of the story: a profile.
//
//     profiles.Push(Resources::Load<MapPostProcessingProfile>("VistelMap/Profiles/Memory"));
//     profiles.Pop();
//
// Profiles lie on a stack, of which the top one is shown. Each map begins with its own, or with none.

#include "game/foundation/Assets.h"
#include "game/map/Map.h"

namespace map {

struct ColorOperationVignetteSettings {  // towards the edges
    FIELD() bool enabled = false;
    FIELD() float saturation = 1;
    FIELD() float contrast = 1;
    FIELD() float radius = 1;
    FIELD() float smoothness = 0.5f;
};

struct SaturationSettings {
    FIELD() bool enabled = false;
    FIELD() float saturation = 1;
    FIELD() Color colorKey;  // tints what has lost its colour
};

enum class VignetteBlendMode { AlphaBlend, Add, Multiply };

struct VignetteSettings {
    FIELD() bool enabled = false;
    FIELD() Color colorStart{0, 0, 0, 0}, colorEnd{0, 0, 0, 1};
    FIELD() VignetteBlendMode blendMode = VignetteBlendMode::AlphaBlend;
    FIELD() float radius = 1;
    FIELD() float smoothness = 0.5f;
    FIELD() bool vignetteNoiseEnabled = false;
    FIELD() Handle<engine::Texture> vignetteNoiseTexture;
    FIELD() Vec2 vignetteNoiseTextureTiling{1, 1};
    FIELD() Vec2 vignetteNoiseTextureOffset{0, 0};
    FIELD() float vignetteNoise = 0;
};

class ASSET() MapPostProcessingProfile : public engine::DataAsset {
public:
    FIELD() ColorOperationVignetteSettings colorOperationVignetteSettings;
    FIELD() VignetteSettings vignetteSettings;
    FIELD() SaturationSettings saturationSettings;

    bool HasActiveEffects() const {
        return colorOperationVignetteSettings.enabled || vignetteSettings.enabled || saturationSettings.enabled;
    }
    void ApplyTo(engine::ShaderValues& material) const;
};

class PostProcessingProfileStack {
public:
    Event<> OnProfileUpdated;
    Handle<MapPostProcessingProfile> PostProcessingProfile() const {
        return profiles.empty() ? nullptr : profiles.back();
    }
    void Push(Handle<MapPostProcessingProfile> profile);
    void Pop();
    void Clear();

private:
    std::vector<Handle<MapPostProcessingProfile>> profiles;
};
using IPostProcessingProfileStack = PostProcessingProfileStack;

struct PostProcessingSystemComposer : composition::SystemComposer {
    PROVIDES PostProcessingProfileStack postProcessingProfileStack;
};

class ASSET("MapPostProcessingSetup") MapPostProcessingSetup : public engine::DataAsset {
public:
    FIELD() std::map<std::string, Handle<MapPostProcessingProfile>> mapPostProcessingProfiles;  // by the map's id
    FIELD() Handle<MapPostProcessingProfile> defaultPostProcessingProfile;  // while there is no other
    Handle<MapPostProcessingProfile> GetProfile(const std::string& mapId) const;
};

struct MapPostProcessingSystemComposer : composition::SystemComposer {
    struct Needs {
        IPostProcessingProfileStack& profiles;
        IMapLoader& mapLoader;
        Map& map;
    } needs;
    On shown{needs.profiles.OnProfileUpdated, [this] {
                 const auto latest = needs.profiles.PostProcessingProfile();
                 needs.map.PostProcess.SetPostProcessingProfile(
                     latest ? latest : SingletonAsset<MapPostProcessingSetup>::Instance().defaultPostProcessingProfile);
             }};
    On loaded{needs.mapLoader.MapLoaded, [this](const std::string& mapId) {
                  needs.profiles.Clear();
                  if (auto own = SingletonAsset<MapPostProcessingSetup>::Instance().GetProfile(mapId))
                      needs.profiles.Push(own);
              }};
};

}  // namespace map
