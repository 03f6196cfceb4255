#pragma once

// Another camera draws where a widget lies on the screen:
//
//     object picture +UITextureQuad +UICameraWidgetFollower TargetCamera=/figure/camera

#include "engine/render/Camera.h"
#include "game/ui/Modifiers.h"
#include "game/views/View.h"

namespace views {

// Another camera draws where the widget lies on the screen.
class COMPONENT() UICameraWidgetFollower : public UIWidgetModifier {
public:
    FIELD() Handle<engine::Camera> TargetCamera;
    void Modify(MeshData& mesh) override;
};

}  // namespace views
