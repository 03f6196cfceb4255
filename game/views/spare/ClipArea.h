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
    virtual float HalfHeight(Vec2 size) const;  // of what the camera sees

private:
    void MoveToLayer(Object& object) const;
};

// The same, where a tall area shows more of them, and not larger.
class COMPONENT() UIClipArea : public UIClipAreaTempRenderTarget {
protected:
    float HalfHeight(Vec2 size) const override { return size.y / 2; }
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
