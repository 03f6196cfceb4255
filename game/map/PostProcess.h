#pragma once

// What happens to the picture of the map before the player sees it: the light of the hour, and seldom more. Only for more
// than light the map is drawn into a texture first, which costs time: while it is blurred, while it stands still, while it
// has a look of its own (Profiles.h), and where a device draws it coarser than its screen.

#include "engine/base/Event.h"
#include "engine/graphics/Graphics.h"
#include "game/foundation/Names.h"

namespace engine {
class Camera;
}

namespace map {

class MapPostProcessingProfile;

class MapCameraPostProcess {
public:
    explicit MapCameraPostProcess(engine::Camera& mapCamera);
    MapCameraPostProcess(const MapCameraPostProcess&) = delete;

    // Off: the map comes to the screen as it is drawn, for whoever looks for what changes or slows it.
    static inline bool DebugToggle = true;
    float MapResolutionDownScale = 0;  // between 0 and 1: coarser than the screen
    bool Blur = false;                 // comes and goes softly
    void SetPostProcessingProfile(Handle<MapPostProcessingProfile> to) { profile = to; }

    // The map stands still, as it was last seen.
    void PauseCamera(bool pause);

private:
    bool NeedsTexture() const;
    void BeforeDrawing();
    void AfterDrawing();
    void AddLight(const Handle<engine::Texture>& target);
    void DrawLights(int layer, Handle<engine::Texture> target, std::optional<Color> clear);
    Handle<engine::Texture> DrawLightTexture(const Color& unlit);
    Handle<engine::Texture> ShiftColours(const Handle<engine::Texture>& picture);
    Handle<engine::Texture> Blurred(const Handle<engine::Texture>& picture);

    Handle<engine::Camera> mapCamera, lightCamera;
    std::unique_ptr<engine::Texture> lightTexture, frozen;
    Handle<MapPostProcessingProfile> profile;
    engine::Material lit, vignette, plain, shifted, looks, blur, blend;
    float blurPower = 0;
    bool isPaused = false;
    int seenWhileMoving = -1;
    On drawing, drawn;
};

}  // namespace map
