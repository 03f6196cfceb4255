#include "game/map/Profiles.h"

namespace map {

namespace {

Vec4 AsVector(const Color& color) { return {color.r, color.g, color.b, color.a}; }

void Switch(engine::ShaderValues& material, const std::string& keyword, bool isOn) {
    if (isOn)
        material.keywords.insert(keyword);
    else
        material.keywords.erase(keyword);
}

}  // namespace

void MapPostProcessingProfile::ApplyTo(engine::ShaderValues& material) const {
    const auto& saturation = saturationSettings;
    Switch(material, "POST_SATURATION_ENABLED", saturation.enabled);
    material.floats["_Saturation"] = saturation.saturation;
    material.vectors["_SaturationColorKey"] = AsVector(saturation.colorKey);

    const auto& vignette = vignetteSettings;
    Switch(material, "POST_VIGNETTE_ENABLED", vignette.enabled);
    Switch(material, "VIGNETTE_BLENDMODE_ADD", vignette.blendMode == VignetteBlendMode::Add);
    Switch(material, "VIGNETTE_BLENDMODE_MULTIPLY", vignette.blendMode == VignetteBlendMode::Multiply);
    Switch(material, "VIGNETTE_NOISE", vignette.vignetteNoiseEnabled);
    material.vectors["_VignetteColorStart"] = AsVector(vignette.colorStart);
    material.vectors["_VignetteColorEnd"] = AsVector(vignette.colorEnd);
    material.floats["_VignetteRadius"] = vignette.radius;
    material.floats["_VignetteSmoothness"] = vignette.smoothness;
    material.floats["_VignetteNoise"] = vignette.vignetteNoise;
    if (vignette.vignetteNoiseTexture) vignette.vignetteNoiseTexture->repeats = true;  // its tiles fill the screen
    material.textures["_VignetteNoiseTexture"] = vignette.vignetteNoiseTexture;
    material.vectors["_VignetteNoiseTexture_ST"] = {vignette.vignetteNoiseTextureTiling,
                                                    vignette.vignetteNoiseTextureOffset};

    const auto& edges = colorOperationVignetteSettings;
    Switch(material, "POST_COLOR_OPERATION_VIGNETTE_ENABLED", edges.enabled);
    material.floats["_ColorOperationVignetteSaturation"] = edges.saturation;
    material.floats["_ColorOperationVignetteContrast"] = edges.contrast;
    material.floats["_ColorOperationVignetteRadius"] = edges.radius;
    material.floats["_ColorOperationVignetteSmoothness"] = edges.smoothness;
}

void PostProcessingProfileStack::Push(Handle<MapPostProcessingProfile> profile) {
    profiles.push_back(profile);
    OnProfileUpdated.Raise();
}
void PostProcessingProfileStack::Pop() {
    if (!profiles.empty()) profiles.pop_back();
    OnProfileUpdated.Raise();
}
void PostProcessingProfileStack::Clear() {
    profiles.clear();
    OnProfileUpdated.Raise();
}

Handle<MapPostProcessingProfile> MapPostProcessingSetup::GetProfile(const std::string& mapId) const {
    const auto found = mapPostProcessingProfiles.find(mapId);
    return found == mapPostProcessingProfiles.end() ? nullptr : found->second;
}

}  // namespace map
