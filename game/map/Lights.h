#pragma once

// What shines on the map, and what changes with the time of day.
//
//     light Lamp 120,90,-340 radius=150               # lights up what lies round it, at night
//     glow  Lamp 120,90,-340 radius=40                # shines itself
//
// Lights lie on a layer of their own, which is drawn into a small picture that lights the map; what glows is drawn on top
// of the map.

#include "engine/render/Renderer.h"
#include "game/map/Lighting.h"

namespace map {

using engine::Component;

class COMPONENT() MapLightQuad : public engine::Renderer {
public:
    FIELD() Handle<engine::Texture> lightTexture;  // none: no light
    FIELD() float radius = 0;
    FIELD() Color color;
    FIELD() bool cameraAlignment = true;  // it faces the viewer

    void Collect(std::vector<engine::Submesh>& submeshes) override;

private:
    engine::Mesh mesh;
    engine::Material material;
    engine::Matrix toWorld{1};
};

// Its object, with all below it, is a light.
class COMPONENT() MapSetLightLayer : public Component {
public:
    FIELD() bool isAdditiveLight = false;  // it glows
    int GetLayer() const;

protected:
    void Started() override;
};

enum class CycleMode { OnByDayOffByNight, OffByDayOnByNight, Custom };

class ASSET("DayCycleSetup") DayCycleSetup : public engine::DataAsset {
public:
    static DayCycleSetup& Get() { return SingletonAsset<DayCycleSetup>::Instance(); }
    FIELD() engine::Gradient onByDayOffByNight, offByDayOnByNight;  // how bright the colour is says how much is seen
};

// Fades all that is drawn of its object, and below it, with the time of day; or moves another value of its shader.
class COMPONENT() DayCycle : public Component {
public:
    FIELD() CycleMode cycleMode = CycleMode::OnByDayOffByNight;
    FIELD() engine::Gradient customCycle;
    FIELD() std::string shaderPropertyName = "_Alpha";  // of a colour, such as "_Color", it is how much is seen

protected:
    virtual float Alpha() const;
    void Enabled() override;
    void Disabled() override { changed = {}; }

private:
    void Refresh();
    On changed;
};

}  // namespace map
