#pragma once

// While it lives, a camera draws into a picture, which comes to the screen by a material: faded, bent …
//
//     CameraPicture picture(camera, Material("Hidden/Shockwave"));
//     picture.material.floats["_Strength"] = 2;
//     picture.Prepare = [&] { … };                     // right before it is shown, for what changes with each frame
//
// Of several for one camera only the latest is seen.

#include "engine/graphics/Graphics.h"
#include "engine/render/Camera.h"

namespace engine {

class CameraPicture {
public:
    explicit CameraPicture(Camera& camera, const Material& look = Material());
    CameraPicture(const CameraPicture&) = delete;
    ~CameraPicture();

    const Handle<Camera> camera;
    Material material;
    std::function<void()> Prepare;

private:
    static CameraPicture* LatestOf(const Camera& camera);
    void Take();

    Clear clear;  // as the camera had it before the first
    Color background;
    std::unique_ptr<Texture> picture;
    On drawn;
    static inline std::vector<CameraPicture*> all;
};

}  // namespace engine
