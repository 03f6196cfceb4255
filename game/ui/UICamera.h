#pragma once

// Taps, drags and keys on their way to what lies under them. Stands beside the camera of every screen. Each frame the
// topmost of them casts rays through all, highest first, and sends messages to the object that was hit; objects are hit
// by their BoxCollider, which their element keeps at its size.
//
//     OnPress(bool)  OnReleaseAtPos(Vec2)  OnDrag(Vec2)  OnHeld(bool)  OnClick()  OnDoubleClick()
//     OnDrop(Handle<Object>) OnHover(bool)  OnSelect(bool)  OnInput(std::string)  OnScroll(float)  OnKey(Key)
//     OnTooltip(bool)
//
// InputLock keeps all input away while it lives: for transitions, flights and tutorials.

#include "engine/render/Camera.h"
#include "engine/scene/Colliders.h"
#include "game/ui/UIMath.h"

namespace engine {
enum class Key;
}

namespace ui {

using engine::Key;

enum class ClickNotification { None = 0, Always = 1, BasedOnDelta = 2 };

struct MouseOrTouch {  // one pointer
    Vec2 pos{0, 0}, delta{0, 0}, totalDelta{0, 0};
    Handle<engine::Camera> pressedCam;
    Handle<Object> current, pressed, clicked;
    double clickTime = -1;
    ClickNotification clickNotification = ClickNotification::Always;
};

class COMPONENT() ORDER(-100) REQUIRES(engine::Camera) UICamera : public Component {
public:
    FIELD() bool useMouse = true;
    FIELD() bool useTouch = false;
    FIELD() int eventReceiverMask = -1;  // layers; all: those that the camera sees
    FIELD() float tooltipDelay = 1;
    FIELD() float mouseClickThreshold = 10;
    FIELD() float touchClickThreshold = 40;
    FIELD() float rangeDistance = -1;
    FIELD() bool BlockOtherCameras = false;  // nothing below it gets input

    bool IsDeaf = false;  // what it shows is on its way out, and takes no more input

    static void DisableInput();
    static void EnableInput();
    static bool InputDisabled();

    static const std::vector<UICamera*>& AllCameras();  // by the depth of their cameras, highest first
    static void SortCamerasByDepth();
    static UICamera* TopCamera();
    static UICamera* FindCameraForLayer(int layer);
    // The same place on the screen, in the world of another view.
    static Vec3 MovePosition(const Vec3& position, const Object& from, const Object& to);
    static engine::RayHit Raycast(Vec2 screenPosition);
    engine::RayHit RaycastPastObject(const engine::Camera::Ray& ray, const Object& pastObject) const;
    engine::Camera& GetCamera() const { return *GetObject().Get<engine::Camera>(); }
    bool HandlesEvents() const { return TopCamera() == this; }

    static void SetSelectedObject(Handle<Object> object);
    static Handle<Object> SelectedObject();
    static Handle<Object> HoveredObject();
    static void Highlight(Handle<Object> object, bool highlighted);  // counted
    static bool IsHighlighted(const Handle<Object>& object);
    static MouseOrTouch* CurrentTouch();           // while a message about it is being sent
    static bool IsCovered(const Object& pressed);  // the finger is lifted, and another view has opened below it
    static Handle<engine::Camera> CurrentCamera();
    static Vec2 LastTouchPosition();
    static bool AnyPointerHeld();
    static double UncoveredAt();  // when what lay over all else went away last
    static void ResetState();

protected:
    void Created() override;
    void Disabled() override;
    void Destroyed() override;
    void Update() override;

private:
    void ProcessMouse();
    void ProcessTouches();
    void ProcessKeys();
    void ProcessPointer(bool down, bool up, float threshold);
    float Range() const;
    void ShowTooltip(bool show);

    Handle<Object> tooltip;
    double tooltipTime = 0;
};

class [[nodiscard]] InputLock {
public:
    InputLock() { UICamera::DisableInput(); }
    InputLock(InputLock&& other) noexcept : holds(std::exchange(other.holds, false)) {}
    InputLock& operator=(InputLock&& other) noexcept {
        std::swap(holds, other.holds);
        return *this;
    }
    ~InputLock() { Release(); }
    void Release() {
        if (std::exchange(holds, false)) UICamera::EnableInput();
    }

private:
    bool holds = true;
};

}  // namespace ui
