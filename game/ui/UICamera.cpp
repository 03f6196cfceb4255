#include "game/ui/UICamera.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "game/ui/FallThrough.h"
#include "game/ui/InputOpening.h"

namespace ui {

using engine::Clock;
using engine::Input;

namespace {

struct Highlighted {
    Handle<Object> object;
    int count;
};

struct State {
    int inputDisabled = 0;
    double uncoveredAt = -std::numeric_limits<double>::infinity();
    int openings = 0, suspendedLocks = 0;  // InputOpenings that live, and the locks that don't count meanwhile
    Vec2 lastTouchPosition{0, 0};
    Handle<engine::Camera> currentCamera;
    MouseOrTouch* currentTouch = nullptr;
    std::vector<Highlighted> highlighted;
    Handle<Object> selected, hovered, fallThrough;
    std::array<MouseOrTouch, 3> mouse;
    std::map<int, MouseOrTouch> touches;  // by finger; a press may begin under one camera and end under another
} state;

std::vector<UICamera*> cameras;

template <class... A> void Notify(const Handle<Object>& object, const char* message, A... argument) {
    if (object) object->Send(message, argument...);
}

Handle<Object> ObjectAt(Vec2 position) {
    const auto hit = UICamera::Raycast(position);
    return hit ? hit.object : FallThrough();
}

// A press that nobody will see ending: what lies under it lets go, and is not clicked.
void LetGo(MouseOrTouch& touch) {
    if (auto pressed = std::exchange(touch.pressed, nullptr)) Notify(pressed, "OnPress", false);
}

}  // namespace

Handle<Object>& FallThrough() { return state.fallThrough; }

void UICamera::DisableInput() {
    ++state.inputDisabled;
    SetSelectedObject(nullptr);
}
void UICamera::EnableInput() {
    if (state.inputDisabled > 0) {
        --state.inputDisabled;
    } else if (state.suspendedLocks > 0) {
        --state.suspendedLocks;
    } else {
        engine::LogWarning("EnableInput() called more times than DisableInput().");
    }
}
bool UICamera::InputDisabled() { return state.inputDisabled > 0; }

InputOpening::InputOpening() {
    ++state.openings;
    state.suspendedLocks += std::exchange(state.inputDisabled, 0);
}
InputOpening::~InputOpening() {
    if (--state.openings == 0) state.inputDisabled += std::exchange(state.suspendedLocks, 0);
}

const std::vector<UICamera*>& UICamera::AllCameras() { return cameras; }
void UICamera::SortCamerasByDepth() {
    std::ranges::stable_sort(cameras, std::greater(), [](auto* camera) { return camera->GetCamera().depth; });
}
UICamera* UICamera::TopCamera() {
    for (auto* camera : cameras)
        if (camera->IsActiveAndEnabled()) return camera;
    return nullptr;
}
UICamera* UICamera::FindCameraForLayer(int layer) {
    for (auto* camera : cameras)
        if (camera->eventReceiverMask >> layer & 1) return camera;
    return nullptr;
}

Vec3 UICamera::MovePosition(const Vec3& position, const Object& from, const Object& to) {
    auto *source = FindCameraForLayer(from.layer), *target = FindCameraForLayer(to.layer);
    if (!source || !target || source == target) return position;
    return target->GetCamera().ViewportToWorld(source->GetCamera().WorldToViewport(position));
}

void UICamera::Created() {
    if (eventReceiverMask == -1) eventReceiverMask = GetCamera().cullingMask;
    cameras.push_back(this);
    SortCamerasByDepth();
}
void UICamera::Disabled() {
    if (BlockOtherCameras) state.uncoveredAt = Clock::RealTime();
}
void UICamera::Destroyed() { std::erase(cameras, this); }

float UICamera::Range() const {
    return rangeDistance > 0 ? rangeDistance : GetCamera().farPlane - GetCamera().nearPlane;
}

engine::RayHit UICamera::Raycast(Vec2 position) {
    for (auto* camera : cameras) {
        if (!camera->IsActiveAndEnabled() || !camera->GetCamera().IsActiveAndEnabled()) continue;
        auto& seen = camera->GetCamera();
        state.currentCamera = seen;
        const Vec2 size = seen.TargetSize(), place = position / size;
        if (camera->IsDeaf || !(place.x >= 0 && place.x <= 1 && place.y >= 0 && place.y <= 1)) {
            if (camera->BlockOtherCameras) return {};
            continue;
        }
        const auto ray = seen.ScreenRay(position);
        auto hit = engine::Rays::Nearest(ray.origin, ray.direction, camera->Range(), camera->eventReceiverMask);
        if (hit || camera->BlockOtherCameras) return hit;
    }
    return {};
}

engine::RayHit UICamera::RaycastPastObject(const engine::Camera::Ray& ray, const Object& pastObject) const {
    const auto hits = engine::Rays::All(ray.origin, ray.direction, Range(), eventReceiverMask);
    for (size_t i = 0; i + 1 < hits.size(); ++i)
        if (hits[i].object == &pastObject) return hits[i + 1];
    return {};
}

void UICamera::SetSelectedObject(Handle<Object> object) {
    if (object == state.selected) return;
    auto old = std::exchange(state.selected, object);
    Notify(old, "OnSelect", false);
    Notify(object, "OnSelect", true);
}
Handle<Object> UICamera::SelectedObject() { return state.selected; }
Handle<Object> UICamera::HoveredObject() { return state.hovered; }

void UICamera::Highlight(Handle<Object> object, bool highlighted) {
    if (!object) return;
    std::erase_if(state.highlighted, [](auto& entry) { return !entry.object; });
    auto found = std::ranges::find(state.highlighted, object, &Highlighted::object);
    if (found == state.highlighted.end()) {
        if (!highlighted) return;
        state.highlighted.push_back({object, 1});
        Notify(object, "OnHover", true);
    } else if (highlighted) {
        ++found->count;
    } else if (--found->count == 0) {
        state.highlighted.erase(found);
        Notify(object, "OnHover", false);
    }
}
bool UICamera::IsHighlighted(const Handle<Object>& object) {
    return object && Contains(state.highlighted, object, &Highlighted::object);
}

MouseOrTouch* UICamera::CurrentTouch() { return state.currentTouch; }
bool UICamera::IsCovered(const Object& pressed) {
    return state.currentTouch && state.currentTouch->current != &pressed;
}
Handle<engine::Camera> UICamera::CurrentCamera() { return state.currentCamera; }
Vec2 UICamera::LastTouchPosition() { return state.lastTouchPosition; }
bool UICamera::AnyPointerHeld() {
    return Input::MouseHeld(0) || Input::MouseHeld(1) || Input::MouseHeld(2) || !Input::Touches().empty();
}
double UICamera::UncoveredAt() { return state.uncoveredAt; }
void UICamera::ResetState() { state = State{.openings = state.openings}; }  // whoever holds one still ends it

void UICamera::Update() {
    if (!HandlesEvents()) return;
    if (state.inputDisabled > 0) {
        for (auto& touch : state.mouse) LetGo(touch);
        for (auto& [_, touch] : std::exchange(state.touches, {})) LetGo(touch);
        return;
    }
    if (useMouse) ProcessMouse();
    if (useTouch) ProcessTouches();
    if (state.selected) ProcessKeys();
    if (useMouse && state.hovered) {
        if (Input::Wheel() != 0) Notify(state.hovered, "OnScroll", Input::Wheel());
        if (tooltipTime != 0 && tooltipTime < Clock::RealTime()) {
            tooltip = state.hovered;
            ShowTooltip(true);
        }
    }
}

void UICamera::ProcessMouse() {
    auto& first = state.mouse[0];
    first.pos = Input::MousePosition();
    first.delta = first.pos - state.lastTouchPosition;
    state.lastTouchPosition = first.pos;
    const bool isHeld = Input::MouseHeld(0) || Input::MouseHeld(1) || Input::MouseHeld(2);
    first.current = ObjectAt(first.pos);
    for (int i : {1, 2}) {
        state.mouse[i].pos = first.pos;
        state.mouse[i].delta = first.delta;
        state.mouse[i].current = first.current;
    }
    if (isHeld) {
        tooltipTime = 0;
    } else {
        if (!NearlyZero(first.delta)) {
            if (tooltipTime != 0) {
                tooltipTime = Clock::RealTime() + tooltipDelay;
            } else if (tooltip) {
                ShowTooltip(false);
            }
        }
        if (state.hovered != first.current) {
            if (tooltip) ShowTooltip(false);
            Highlight(std::exchange(state.hovered, nullptr), false);
        }
    }
    for (int button = 0; button < 3; ++button) {
        state.currentTouch = &state.mouse[button];
        const bool down = Input::MouseWentDown(button), up = Input::MouseWentUp(button);
        if (Input::MouseWasCancelled(button) || (!down && !up && !Input::MouseHeld(button))) LetGo(*state.currentTouch);
        if (down) {
            state.currentTouch->pressedCam = state.currentCamera;
        } else if (state.currentTouch->pressed) {
            state.currentCamera = state.currentTouch->pressedCam;
        }
        ProcessPointer(down, up, mouseClickThreshold);
    }
    state.currentTouch = nullptr;
    if (!isHeld && state.hovered != first.current) {
        tooltipTime = Clock::RealTime() + tooltipDelay;
        state.hovered = first.current;
        Highlight(state.hovered, true);
    }
}

void UICamera::ProcessTouches() {
    const auto all = Input::Touches();
    for (auto& touch : all) {
        auto& record = state.touches[touch.finger];
        const bool down = touch.phase == engine::TouchPhase::Began;
        const bool isCancelled = touch.phase == engine::TouchPhase::Cancelled;
        const bool up = touch.phase == engine::TouchPhase::Ended || isCancelled;
        record.delta = down ? Vec2(0) : touch.position - record.pos;
        record.pos = state.lastTouchPosition = touch.position;
        record.current = ObjectAt(touch.position);
        if (down) {
            record.pressedCam = state.currentCamera;
        } else if (record.pressed) {
            state.currentCamera = record.pressedCam;
        }
        state.currentTouch = &record;
        if (isCancelled) LetGo(record);
        ProcessPointer(down, up, std::max(touchClickThreshold, 0.1f * engine::Device::ScreenSize().y));
        state.currentTouch = nullptr;
        if (up) state.touches.erase(touch.finger);
    }
}

void UICamera::ProcessPointer(bool down, bool up, float threshold) {
    MouseOrTouch& touch = *state.currentTouch;
    if (down) {
        if (tooltip) ShowTooltip(false);
        touch.clickNotification = ClickNotification::Always;
        touch.pressed = touch.current;
        touch.totalDelta = {0, 0};
        Notify(touch.pressed, "OnPress", true);
        if (touch.pressed != state.selected) SetSelectedObject(nullptr);
    } else if (touch.pressed && touch.delta != Vec2(0)) {
        if (tooltip) ShowTooltip(false);
        touch.totalDelta += touch.delta;
        const auto before = touch.clickNotification;
        Notify(touch.pressed, "OnDrag", touch.delta);
        Notify(touch.pressed, "OnHeld", touch.current == touch.pressed);
        if (before == ClickNotification::None ||
            (touch.clickNotification == ClickNotification::BasedOnDelta && glm::length(touch.totalDelta) > threshold))
            touch.clickNotification = ClickNotification::None;
    }
    if (!up) return;
    if (tooltip) ShowTooltip(false);
    auto pressed = std::exchange(touch.pressed, nullptr);
    if (!pressed) return;
    const auto current = touch.current;
    Notify(pressed, "OnPress", false);
    Notify(pressed, "OnReleaseAtPos", touch.pos);
    if (pressed == state.hovered) Notify(pressed, "OnHover", true);
    if (current == pressed) {
        if (pressed != state.selected) {
            state.selected = pressed;
            Notify(pressed, "OnSelect", true);
        }
        if (touch.clickNotification == ClickNotification::None) return;
        Notify(pressed, "OnClick");
        const bool isSecond = std::exchange(touch.clicked, pressed) == pressed;
        if (isSecond && touch.clickTime + 0.25 > Clock::RealTime()) Notify(pressed, "OnDoubleClick");
        touch.clickTime = Clock::RealTime();
    } else if (current) {
        Notify(current, "OnDrop", pressed);
    }
}

void UICamera::ProcessKeys() {
    std::string typed = Input::TypedText();
    if (Input::KeyWentDown(Key::Delete)) typed += '\b';
    if (!typed.empty()) {
        if (tooltip) ShowTooltip(false);
        Notify(state.selected, "OnInput", typed);
    }
    for (Key key : {Key::Up, Key::Down, Key::Left, Key::Right, Key::Tab})
        if (Input::KeyWentDown(key)) Notify(state.selected, "OnKey", key);
}

void UICamera::ShowTooltip(bool show) {
    tooltipTime = 0;
    Notify(tooltip, "OnTooltip", show);
    if (!show) tooltip = nullptr;
}

}  // namespace ui
