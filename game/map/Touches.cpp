#include "game/map/Touches.h"

#include "engine/figure/FigureRenderer.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "game/map/Lighting.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"
#include "game/ui/UICamera.h"

namespace map {

using engine::Input;

// ---- Which touches are the map's ----

MapInputArea& MapInputArea::Create(engine::Camera& camera, float maxOrthoSize) {
    Object& object = Object::Create("InputArea", &camera.GetObject());
    object.layer = Map::Layer;
    object.transform.SetLocalPosition({0, 0, camera.nearPlane + 1});
    auto& area = object.Add<MapInputArea>();
    const float height = 2 * maxOrthoSize * MapCameraSettings::Get().camGlobalScale;
    object.Get<engine::BoxCollider>()->size = {height * 5, height, 1};  // wider than any screen
    return area;
}

bool MapInputArea::IsOnMap(Vec2 position) const {
    if (ui::UICamera::InputDisabled()) return false;
    const auto hit = ui::UICamera::Raycast(position);
    return hit && hit.object->layer == GetObject().layer;
}

void MapInputArea::Update() {
    const auto before = touches;
    for (auto& touch : touches) touch.isDown = false;
    for (auto& touch : Input::Touches()) {
        const bool isLifted = touch.phase == engine::TouchPhase::Ended || touch.phase == engine::TouchPhase::Cancelled;
        if (touch.finger >= static_cast<int>(touches.size()) || glm::any(glm::isnan(touch.position))) continue;
        touches[touch.finger].position = touch.position;
        touches[touch.finger].isDown = !isLifted;
    }
    for (int i = 0; i < static_cast<int>(touches.size()); ++i)
        if (touches[i].isDown && !before[i].isDown && IsOnMap(touches[i].position)) {
            touches[i].isTold = true;
            TouchDown.Raise({touches[i].position, i});
        }
    for (int i = 0; i < static_cast<int>(touches.size()); ++i)
        if (!touches[i].isDown && std::exchange(touches[i].isTold, touches[i].isTold && touches[i].isDown))
            TouchUp.Raise({touches[i].position, i});
    if (Input::Wheel() != 0 && IsOnMap(Input::MousePosition())) Scrolled.Raise(Input::Wheel(), Input::MousePosition());
}

// ---- Dragging and zooming ----

MapCameraController::MapCameraController(MapInputArea& area, MapCamera& camera) : area(area), camera(camera) {}

void MapCameraController::SetEnabled(bool enabled) {
    down.End();
    up.End();
    scrolled.End();
    if (!enabled) {
        velocities.clear();  // it does not glide on when it hears again
        isDown = {};
        return gesture.Terminate();
    }
    auto change = [this](bool to) {
        return [this, to](const MouseButtonEvent& touch) {
            if (touch.Index >= static_cast<int>(isDown.size())) return;
            isDown[touch.Index] = to;
            TouchesChanged();
        };
    };
    down = On(area.TouchDown, change(true));
    up = On(area.TouchUp, change(false));
    scrolled = On(area.Scrolled, [this](float by, Vec2 pointer) { Wheel(by, pointer); });
}

// A finger stops the map.
void MapCameraController::TouchesChanged() {
    camera.Velocity = Vec3(0);
    if (isDown[0] && isDown[1]) {
        gesture.Start(Pinch());
    } else if (isDown[0] || isDown[1]) {
        gesture.Start(Pan(isDown[0] ? 0 : 1));
    } else {
        gesture.Terminate();
        status = MapCameraStatus::Stationary;
        MapTouched.Raise(status);
        Glide();
    }
}

void MapCameraController::Begin(MapCameraStatus to) {
    status = to;
    MapTouched.Raise(status);
    camera.Velocity = Vec3(0);
}

void MapCameraController::Glide() {
    if (velocities.empty()) return;
    Vec3 sum(0);
    for (auto& velocity : velocities) sum += velocity;
    camera.Velocity = sum / static_cast<float>(velocities.size());
}

void MapCameraController::MoveRig(const Vec3& from, const Vec3& to) {
    constexpr size_t kept = 5;
    if (const float seconds = engine::Clock::FrameTime(); seconds > 0) velocities.push_back((to - from) / seconds);
    if (velocities.size() > kept) velocities.erase(velocities.begin());
    camera.SetPosition(to);
}

Vec3 MapCameraController::OnGround(Vec2 pixels) const {
    const float unit = camera.CachedCamera()->orthographicSize * 2 / engine::Device::ScreenSize().y;
    return -ClientGameSetup::Get().OnGround(pixels * unit);
}

Routine<> MapCameraController::WaitForDrag(std::vector<int> fingers) {
    constexpr float threshold = 10;  // pixels
    std::vector<Vec2> starts;
    for (int finger : fingers) starts.push_back(area.GetTouchPosition(finger));
    while (true) {
        for (size_t i = 0; i < fingers.size(); ++i)
            if (glm::distance(area.GetTouchPosition(fingers[i]), starts[i]) > threshold) co_return;
        co_await Frame{};
    }
}

Routine<> MapCameraController::Pan(int finger) {
    velocities.clear();
    co_await WaitForDrag({finger});
    Begin(MapCameraStatus::Panning);
    // From here, so that it does not jump by what it took to begin. Whoever has dragged it beyond its edge has the same point
    // of it under his finger when he comes back.
    const Vec2 start = area.GetTouchPosition(finger);
    const Vec3 place = camera.Position();
    for (Vec3 last = place; IsPanningEnabled; co_await Frame{}) {
        const Vec3 now = place + OnGround(area.GetTouchPosition(finger) - start);
        MoveRig(std::exchange(last, now), now);
    }
}

// The points of the map under both fingers stay there.
Routine<> MapCameraController::Pinch() {
    velocities.clear();
    co_await WaitForDrag({0, 1});
    Begin(MapCameraStatus::Zooming);
    const float startSize = camera.OrthoSize();
    const float startDistance = glm::distance(area.GetTouchPosition(0), area.GetTouchPosition(1));
    for (Vec2 last = (area.GetTouchPosition(0) + area.GetTouchPosition(1)) / 2.f;; co_await Frame{}) {
        const Vec2 first = area.GetTouchPosition(0), second = area.GetTouchPosition(1), middle = (first + second) / 2.f;
        constexpr float least = 0.01f;  // pixels, where both meet: as far away as may be
        const float distance = std::max(glm::distance(first, second), least);
        if (IsZoomingEnabled && startDistance > 0) ZoomAround(startSize * startDistance / distance, last);
        if (IsPanningEnabled) MoveRig(camera.Position(), camera.Position() + OnGround(middle - last));
        last = middle;
    }
}

void MapCameraController::ZoomAround(float size, Vec2 pixel) {
    const Vec2 fromMiddle = pixel - engine::Device::ScreenSize() / 2.f;
    const Vec3 before = OnGround(fromMiddle);
    camera.SetOrthoSize(size);
    camera.SetPosition(camera.Position() - before + OnGround(fromMiddle));
}

void MapCameraController::Wheel(float by, Vec2 pointer) {
    constexpr float step = 1.1f;
    if (IsZoomingEnabled) ZoomAround(camera.OrthoSize() * std::pow(step, -by), pointer);
}

// ---- Tapping ----

// Light falls far beyond the lamp.
static bool TakesTaps(const engine::Renderer& renderer) {
    const auto& object = renderer.GetObject();
    return renderer.IsVisible() && !object.Get<MapIgnoreClick>() && object.layer != MapLightingSetup::LightingLayer &&
           object.layer != MapLightingSetup::LightingAdditiveLayer;
}

// People are small and walk: all of the room that they take counts. Whoever has made way for something is not there.
static bool IsHit(const engine::FigureRenderer& figure, Vec2 onPicture) {
    const Rect extent = figure.Extent();
    const Vec2 place(ClientGameSetup::Get().FromWorld(figure.GetTransform().Position()));
    return TakesTaps(figure) && figure.tint.a > 0.5f && extent.Contains(onPicture - place);
}

bool MapClickable::IsHit(Vec2 onPicture, float& nearness) const {
    const auto* prop = Prop();
    if (prop && !prop->IsBuilt() && !prop->isFree) return false;  // what stands behind a ruin can be had all the same
    bool isHit = false;
    if (auto* figure = GetObject().FindBelow<engine::FigureRenderer>(); figure && map::IsHit(*figure, onPicture)) {
        isHit = true;
        nearness = static_cast<float>(figure->sortingLayer) * 1e6f -
                   glm::dot(ClientGameSetup::Get().Forward(), figure->GetTransform().Position());
    }
    for (auto* picture : GetObject().FindAllBelow<MapProjectedImage>()) {
        const float distance = -picture->sortingDistance.value_or(0) + static_cast<float>(picture->sortingLayer) * 1e6f;
        if (!TakesTaps(*picture) || (isHit && distance <= nearness) || !picture->IsOpaqueAt(onPicture)) continue;
        isHit = true;
        nearness = distance;
    }
    return isHit;
}

MapClickableManager::MapClickableManager(MapInputArea& area, MapCamera& camera)
    : InputArea(area),
      camera(camera),
      down(area.TouchDown, [this](const MouseButtonEvent& touch) { TouchedDown(touch); }),
      up(area.TouchUp, [this](const MouseButtonEvent& touch) { TouchedUp(touch); }),
      moved(camera.Moved, [this](float distance) { cameraMoved += distance; }) {}

void MapClickableManager::AddArea(Object& area) {
    std::erase_if(clickables, [](auto& one) { return !one; });
    for (auto* id : area.FindAllBelow<MapObjectID>(engine::Inactive::Include)) {
        Object& object = id->GetObject();
        auto* prop = object.Get<MapProp>();
        if (prop ? prop->Variations().empty() : !object.Get<IMapClickableListener>()) continue;
        if (object.Get<MapClickable>()) continue;
        clickables.emplace_back(object.Add<MapClickable>());
    }
}

Vec2 MapClickableManager::OnPicture(Vec2 pixel) const {
    return Vec2(ClientGameSetup::Get().FromWorld(camera.CachedCamera()->ScreenToWorld({pixel, 0})));
}

// Right there, or else as near as a fingertip is wide: thin things are hard to hit.
MapClickable* MapClickableManager::FindTopClickableAtLocation(Vec2 pixel) const {
    auto topAt = [&](Vec2 place) {
        const Vec2 onPicture = OnPicture(place);
        MapClickable* top = nullptr;
        float nearest = 0;
        for (auto& clickable : clickables) {
            float nearness = 0;
            if (clickable && clickable->GetObject().IsActiveInHierarchy() && clickable->IsHit(onPicture, nearness) &&
                (!top || nearness > nearest)) {
                top = clickable.Get();
                nearest = nearness;
            }
        }
        return top;
    };
    if (auto* exact = topAt(pixel)) return exact;
    const float fingertip = engine::Device::ScreenSize().y / 80;
    for (auto side : {Vec2(0, 1), Vec2(0, -1), Vec2(1, 0), Vec2(-1, 0)})
        if (auto* near = topAt(pixel + side * fingertip)) return near;
    return nullptr;
}

IMapClickableListener* MapClickableManager::Listener() const {
    return current && TellsListeners ? current->GetObject().Get<IMapClickableListener>() : nullptr;
}

void MapClickableManager::TouchedDown(const MouseButtonEvent& touch) {
    if (!Enabled || touch.Index != 0) return;
    constexpr float goesOn = 0.15f;  // seconds, at its speed: a finger that only stops the gliding map is no tap
    cameraMoved = goesOn * glm::length(camera.Velocity);
    touchedAt = touch.TouchPosition;
    current = FindTopClickableAtLocation(touch.TouchPosition);
    if (!current) return;
    Down.Raise(ClientGameSetup::Get().OnGround(OnPicture(touch.TouchPosition)), current.Get());
    if (auto* listener = Listener()) listener->OnClickDown();
}

void MapClickableManager::TouchedUp(const MouseButtonEvent& touch) {
    if (!Enabled || touch.Index != 0) return;
    const Vec3 place = ClientGameSetup::Get().OnGround(OnPicture(touch.TouchPosition));
    auto* listener = Listener();
    const Handle<MapClickable> pressed = current;
    // One that was lifted while a story played is told of only now, and one that the phone has taken away was no tap.
    const bool wasLifted = std::ranges::any_of(Input::Touches(), [&](auto& one) {
        return one.finger == touch.Index && one.phase == engine::TouchPhase::Ended;
    });
    // Nor was one that pulled at the map's edge, or with another one at its size.
    const float wobble = engine::Device::ScreenSize().y / 40;
    const bool hasStayed = cameraMoved < mostMoved && glm::distance(touch.TouchPosition, touchedAt) <= wobble;
    if (wasLifted && hasStayed && FindTopClickableAtLocation(touch.TouchPosition) == current.Get()) {
        Clicked.Raise(place, current.Get());
        if (listener && pressed) listener->OnClicked();
    }
    if (!pressed) return;
    Up.Raise(place, pressed.Get());
    if (listener && pressed) listener->OnClickUp();
}

}  // namespace map
