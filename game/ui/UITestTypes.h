#pragma once

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/foundation/Routine.h"
#include "game/ui/Button.h"
#include "game/ui/Instantiator.h"
#include "game/ui/ListPanels.h"
#include "game/ui/UICamera.h"
#include "game/ui/Widget.h"

namespace testtypes {

using namespace ui;

inline std::string heard;  // messages, in order

// Writes down what the camera tells its object.
class COMPONENT() REQUIRES(engine::BoxCollider) Ear : public Component {
public:
    HANDLER void OnPress(bool down) { Add(down ? "press" : "release"); }
    HANDLER void OnReleaseAtPos(Vec2) { Add("at"); }
    HANDLER void OnDrag(Vec2) {
        Add("drag");
        if (auto* touch = UICamera::CurrentTouch()) touch->clickNotification = clickPolicy;
    }
    static inline auto clickPolicy = ClickNotification::Always;
    HANDLER void OnHeld(bool over) { Add(over ? "held" : "off"); }
    HANDLER void OnClick() { Add("click"); }
    HANDLER void OnDoubleClick() { Add("double"); }
    HANDLER void OnDrop(Handle<Object> what) { Add("drop(" + what->name + ")"); }
    HANDLER void OnSelect(bool selected) { Add(selected ? "select" : "deselect"); }

private:
    void Add(const std::string& what) { heard += GetObject().name + ":" + what + " "; }
};

class COMPONENT() Reader : public Component {  // of tooltips and typed text
public:
    HANDLER void OnTooltip(bool shown) { heard += shown ? "tip " : "tip gone "; }
    HANDLER void OnInput(std::string text) { heard += "'" + text + "' "; }
};

class COMPONENT() Receiver : public Component {
public:
    HANDLER void Chosen(UIEvent event) { heard += fmt::format("chosen({},{}) ", event.id, event.payload); }
};

class COMPONENT() Quads : public UIWidget {
public:
    int count = 1, fills = 0;
    Handle<Material> GetMaterial() override { return material; }

protected:
    void OnFill(MeshData& mesh) override {
        ++fills;
        const Vec2 size = Size();
        for (int i = 0; i < count; ++i)
            mesh.AddCorners({{{0, -size.y}, {size.x, -size.y}, {size.x, 0}, {0, 0}}},
                            {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}, color);
    }

private:
    Material material;
};

// What a nested template offers to the outer one.
class COMPONENT() TitledButton : public Component {
public:
    FIELD() float speed = 3;
    FIELD() Color tint;
    LOCALIZED FIELD() std::string title;
    FIELD() Handle<Receiver> friendOfMine;
    FIELD() MethodReference Clicked() const {
        auto& button = *GetObject().Get<UIButton>();
        return {button.receiver, button.methodName};
    }
    void SetClicked(MethodReference method) {
        auto& button = *GetObject().Get<UIButton>();
        button.receiver = method.receiver;
        button.methodName = method.message;
    }
};

// A screen of 400 x 600 pixels and units, seen by one camera.
class Screen : public testing::Test {
protected:
    Screen() {
        engine::Clock::MakeVirtual();
        engine::Input::Reset();
        engine::Device::SetScreenSize({400, 600});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        heard.clear();
        auto& camera = Object::Create("Camera").Add<engine::Camera>();
        camera.orthographicSize = 300;
        camera.GetObject().Add<UICamera>();
    }
    ~Screen() override {
        UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }

    static UIElement& Make(const std::string& name, Rect place, Object* parent = nullptr, float z = 0) {
        Object& object = Object::Create(name, parent);
        object.transform.SetLocalPosition({place.x, place.y, z});
        auto& element = object.Add<UIElement>();
        element.mSize = {place.width, place.height};
        return element;
    }
    static void Frames(int count, float seconds = 0.02f) {
        for (int i = 0; i < count; ++i) engine::Application::Step(seconds);
    }
    // Places count from the middle of the screen.
    static Vec2 Pixel(Vec2 place) { return place + Vec2(200, 300); }
    static void Down(Vec2 place) {
        engine::Input::PointerDown(engine::Input::Mouse, Pixel(place));
        Frames(1);
    }
    static void Move(Vec2 place) {
        engine::Input::PointerMoved(engine::Input::Mouse, Pixel(place));
        Frames(1);
    }
    static void Up(Vec2 place) {
        engine::Input::PointerUp(engine::Input::Mouse, Pixel(place));
        Frames(1);
    }
    static void Tap(Vec2 place) {
        Down(place);
        Up(place);
    }
    static std::string Heard() { return std::exchange(heard, {}); }
};

}  // namespace testtypes
