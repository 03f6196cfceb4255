#include "game/map/PostProcess.h"

#include "engine/base/Clock.h"
#include "engine/render/Camera.h"
#include "game/map/Lighting.h"
#include "game/map/Profiles.h"

namespace map {

using engine::Blend;
using engine::Texture;

namespace {

// What has gone through a material, as a new picture.
Handle<Texture> Through(engine::Material& material, const Handle<Texture>& picture, int part = 1) {
    material.texture = picture;
    const auto target = engine::FrameTarget(picture->width / part, picture->height / part);
    engine::DrawPicture(target, material);
    return target;
}

engine::Material Opaque(std::string shader) {
    engine::Material made(std::move(shader));
    made.blend = Blend::None;
    return made;
}

}  // namespace

MapCameraPostProcess::MapCameraPostProcess(engine::Camera& camera)
    : mapCamera(camera),
      plain(Opaque("")),
      shifted(Opaque("Hidden/MapLightingPostProcess")),
      looks(Opaque("Hidden/MapPostProcessing")),
      blur(Opaque("Hidden/BlurPassPostProcess")),
      blend(Opaque("Hidden/TextureLerp")),
      drawing(camera.Drawing, [this] { BeforeDrawing(); }),
      drawn(camera.Drawn, [this] { AfterDrawing(); }) {
    lit.blend = Blend::Multiply;
    auto& lights = engine::Object::Create("LightCamera", &camera.GetObject()).Add<engine::Camera>();
    lights.SetEnabled(false);  // it draws when it is told to
    lightCamera = lights;
}

void MapCameraPostProcess::PauseCamera(bool pause) {
    if (std::exchange(isPaused, pause) == pause) return;
    if (!std::exchange(frozen, nullptr)) return;
    mapCamera->cullingMask = seenWhileMoving;
    mapCamera->clear = engine::Clear::Color;
}

static bool IsShifted() {
    return MapLighting::Enabled && MapLighting::Darkness() > 0 &&
           MapLightingSetup::Get().CurrentLod().lightingMode == LightingPostProcessMode::ColourShift;
}

bool MapCameraPostProcess::NeedsTexture() const {
    return DebugToggle && (isPaused || blurPower > 0 || IsShifted() || (profile && profile->HasActiveEffects()) ||
                           (MapResolutionDownScale > 0 && MapResolutionDownScale < 1));
}

void MapCameraPostProcess::BeforeDrawing() {
    constexpr float comes = 1, goes = 4;  // parts a second
    blurPower = std::clamp(blurPower + engine::Clock::FrameTime() * (Blur ? comes : -goes), 0.f, 1.f);
    if (frozen || !NeedsTexture()) return;
    Vec2 size = mapCamera->TargetSize();
    if (MapResolutionDownScale > 0 && MapResolutionDownScale < 1) size = glm::floor(size * MapResolutionDownScale);
    const int width = std::max(static_cast<int>(size.x), 1), height = std::max(static_cast<int>(size.y), 1);
    if (isPaused) frozen = std::make_unique<Texture>(width, height, true);
    mapCamera->target = frozen ? Handle<Texture>(*frozen) : engine::FrameTarget(width, height);
}

void MapCameraPostProcess::AfterDrawing() {
    Handle<Texture> picture = std::exchange(mapCamera->target, nullptr);
    if (picture || !frozen) AddLight(picture);
    if (frozen) {
        if (picture) {
            seenWhileMoving = std::exchange(mapCamera->cullingMask, 0);
            mapCamera->clear = engine::Clear::Nothing;
        }
        picture = *frozen;
    }
    if (!picture) return;
    if (IsShifted()) picture = ShiftColours(picture);
    if (profile && profile->HasActiveEffects()) {
        profile->ApplyTo(looks);
        picture = Through(looks, picture);
    }
    if (blurPower > 0) picture = Blurred(picture);
    plain.texture = picture;
    engine::DrawPicture(nullptr, plain);
}

// ---- Light ----

void MapCameraPostProcess::DrawLights(int layer, Handle<Texture> target, std::optional<Color> clear) {
    lightCamera->cullingMask = 1 << layer;
    lightCamera->target = target;
    lightCamera->clear = clear ? engine::Clear::Color : engine::Clear::Nothing;
    if (clear) lightCamera->background = *clear;
    lightCamera->projection = mapCamera->Projection();
    lightCamera->Draw();
}

Handle<Texture> MapCameraPostProcess::DrawLightTexture(const Color& unlit) {
    const int size = MapLightingSetup::Get().CurrentLod().lightPassRenderTextureSize;
    if (!lightTexture || lightTexture->width != size) lightTexture = std::make_unique<Texture>(size, size, true);
    DrawLights(MapLightingSetup::LightingLayer, *lightTexture, unlit);
    return *lightTexture;
}

void MapCameraPostProcess::AddLight(const Handle<Texture>& target) {
    if (!MapLighting::Enabled || !DebugToggle) return;
    const auto& setup = MapLightingSetup::Get();
    const auto& level = setup.CurrentLod();
    const float darkness = MapLighting::Darkness();
    if (darkness > 0 && level.lightingMode == LightingPostProcessMode::ColourLerp) {
        lit.texture = DrawLightTexture(setup.GetColourLerpValue(darkness));
        engine::DrawPicture(target, lit);
    }
    if (level.additiveLightingEnabled) DrawLights(MapLightingSetup::LightingAdditiveLayer, target, std::nullopt);
    const auto& daylight = setup.LightingValues().vignetteTexture;
    if (level.vignetteEnabled && daylight && darkness < 1) {
        vignette.texture = daylight;
        vignette.floats["_Alpha"] = 1 - darkness;
        engine::DrawPicture(target, vignette);
    }
}

Handle<Texture> MapCameraPostProcess::ShiftColours(const Handle<Texture>& picture) {
    const auto& values = MapLightingSetup::Get().LightingValues();
    const float darkness = MapLighting::Darkness();
    auto set = [&](const char* name, const engine::Gradient& gradient) {
        const Color color = gradient.Evaluate(darkness);
        shifted.vectors[name] = {color.r, color.g, color.b, color.a};
    };
    set("_NightColorR", values.colourShiftGradientR);
    set("_NightColorG", values.colourShiftGradientG);
    set("_NightColorB", values.colourShiftGradientB);
    shifted.textures["_LightTexture"] = DrawLightTexture({0, 0, 0, 1});
    return Through(shifted, picture);
}

// ---- Blur ----

Handle<Texture> MapCameraPostProcess::Blurred(const Handle<Texture>& picture) {
    Handle<Texture> soft = picture;
    for (const float offset : {5.f, 3.f, 2.f, 1.f}) {
        blur.floats["_BlurOffset"] = offset;
        soft = Through(blur, soft, soft == picture ? 4 : 1);
    }
    blend.textures["_Texture2"] = soft;
    blend.floats["Blend"] = blurPower;
    return Through(blend, picture);
}

}  // namespace map
