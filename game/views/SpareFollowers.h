#pragma once

// Components that tie a thing to another one on screen, and effects for moments that shake.
//
//     object picture +UITextureQuad +UICameraWidgetFollower TargetCamera=/figure/camera
//
//     fiber.Start(CameraShaker::ShakeDecreasing(0.5f, 12, 60));     // all screens tremble, and come to rest

#include "engine/render/Camera.h"
#include "game/ui/Modifiers.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

// Another camera draws where the widget lies on the screen.
class COMPONENT() UICameraWidgetFollower : public UIWidgetModifier {
public:
    FIELD() Handle<engine::Camera> TargetCamera;
    void Modify(MeshData& mesh) override;
};

// Something elsewhere in the scene stands where the element does, and keeps its depth.
class COMPONENT() UIElementTransformFollower : public Component {
public:
    FIELD() Handle<Object> Target;

protected:
    void LateUpdate() override;
};

// An element as large as what the widget draws, and a little more: for frames around texts.
class COMPONENT() UISizeModifier : public UIWidgetModifier {
public:
    FIELD() Handle<UIElement> TargetToScale;
    FIELD() Vec2 SizeModifier{0, 0};
    void Modify(MeshData& mesh) override;
};

class COMPONENT() REQUIRES(ui::UIElement) ColorPulsator : public Component {
public:
    FIELD() float speed = 1;  // a second
    FIELD() float bias = 1;   // above 1 it stays longer with its own colour
    FIELD() float phase = 0;
    FIELD() Color colorB{1, 1, 1, 0};

protected:
    void Enabled() override;
    void Disabled() override;
    void Update() override;

private:
    Color own;
    float elapsed = 0;
};

// Stars circle around the element.
class COMPONENT() REQUIRES(ui::UIElement) DizzyStars : public Component {
public:
    FIELD() float speed = 1;
    FIELD() std::string spriteName;
    FIELD() Handle<UIAtlas> atlas;
    FIELD() int numStars = 5;
    FIELD() float spriteSize = 50;
    void Initialize();

protected:
    void Update() override;

private:
    std::vector<Handle<Object>> sprites;
};

struct CameraShaker {
    // In whole pixels of the views. However it ends, every camera is back in its place.
    static Routine<> ShakeDecreasing(float duration, float amount, float tremor, float phase = 0, bool reverse = false);
};

}  // namespace views
