#pragma once

// Figures and other things of the scene within a rectangle of a view: a camera of their own draws them into a picture,
// which the element shows.
//
//     area window 300x200 +UITextureQuad +UIClipAreaTempRenderTarget clipAreaCamera=/window/camera layerToRenderTo=16
//          cameraObjects=["/window/garden"]

#include "engine/base/Collections.h"
#include "engine/render/Camera.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() REQUIRES(ui::UIElement) UIClipAreaTempRenderTarget : public Component {
public:
    FIELD() Handle<engine::Camera> clipAreaCamera;
    FIELD() int layerToRenderTo = 16;  // no view's
    FIELD() std::vector<Handle<Object>> cameraObjects;

protected:
    void LateUpdate() override;

private:
    void MoveToLayer(Object& object) const;
};

// On a thing below, which then stays out of the area, with all below it.
class COMPONENT() UIClipAreaTempRenderTargetIgnorer : public Component {
public:
    FIELD() bool ignoreAreaRender = true;
    FIELD() std::vector<int> layersToIgnore;  // of areas; none: of all
    bool ShouldIgnoreAreaRender(int layer) const {
        return ignoreAreaRender && (layersToIgnore.empty() || Contains(layersToIgnore, layer));
    }
};

}  // namespace views
