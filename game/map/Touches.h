#pragma once

// Fingers on the map. A touch belongs to the map if it begins where no button or screen lies above it; then the map hears
// of its end too, wherever that is.
//
//     MapInputArea            which touches are the map's
//     MapCameraController     one finger drags it, two zoom; let go, it glides on
//     MapClickableManager     what was tapped

#include "game/map/Props.h"

namespace engine {
class BoxCollider;
class Camera;
}  // namespace engine

namespace map {

class MapCamera;

struct MouseButtonEvent {
    Vec2 TouchPosition;  // pixels of the screen
    int Index = 0;       // of the finger
};

// A box before the map's camera, which taps on screens and buttons never reach.
class COMPONENT() ORDER(-90) REQUIRES(engine::BoxCollider) MapInputArea : public Component {
public:
    Event<MouseButtonEvent> TouchDown, TouchUp;
    Event<float, Vec2> Scrolled;  // the wheel, and where the pointer is

    static MapInputArea& Create(engine::Camera& camera, float maxOrthoSize);
    Vec2 GetTouchPosition(int index) const { return touches[index].position; }  // also after it was lifted

protected:
    void Update() override;

private:
    bool IsOnMap(Vec2 position) const;
    struct Touch {
        bool isDown = false, isTold = false;
        Vec2 position{0, 0};
    };
    std::array<Touch, 3> touches;
};

enum class MapCameraStatus { Panning, Zooming, Stationary };

class MapCameraController {
public:
    MapCameraController(MapInputArea& area, MapCamera& camera);

    Event<MapCameraStatus> MapTouched;
    bool IsPanning() const { return status == MapCameraStatus::Panning; }
    bool IsPanningEnabled = true, IsZoomingEnabled = true;  // by fingers
    void SetEnabled(bool enabled);

private:
    void TouchesChanged();
    void Begin(MapCameraStatus to);
    void Glide();  // with the speed of the last frames
    void MoveRig(const Vec3& from, const Vec3& to);
    Vec3 OnGround(Vec2 pixels) const;  // how far the rig must go so that the ground stays under a finger
    Routine<> Pan(int finger);
    Routine<> Pinch();
    Routine<> WaitForDrag(std::vector<int> fingers);
    void Wheel(float by, Vec2 pointer);
    void ZoomAround(float size, Vec2 pixel);

    MapInputArea& area;
    MapCamera& camera;
    std::array<bool, 2> isDown{};
    MapCameraStatus status = MapCameraStatus::Stationary;
    std::vector<Vec3> velocities;
    Fiber gesture;
    On down, up, scrolled;
};

// Beside a MapObjectID: hears of taps on its pictures.
class IMapClickableListener {
public:
    virtual ~IMapClickableListener() = default;
    virtual void OnClickDown() {}
    virtual void OnClicked() {}
    virtual void OnClickUp() {}
};

// Comes by itself to every prop that has looks, and to whatever listens to taps.
class COMPONENT() MapClickable : public MapComponent {
public:
    MapProp* Prop() const { return GetObject().Get<MapProp>(); }
    bool IsHit(Vec2 onPicture, float& nearness) const;  // some opaque part of it
};

class MapClickableManager {
public:
    MapClickableManager(MapInputArea& area, MapCamera& camera);

    // The place in the world and what is there; Clicked tells of the empty map too.
    using ClickableEvent = Event<const Vec3&, MapClickable*>;
    ClickableEvent Down, Up, Clicked;
    bool Enabled = true;
    bool TellsListeners = true;  // else only the events tell of a tap, and doors stay shut
    MapInputArea& InputArea;

    void AddArea(Object& area);
    MapClickable* FindTopClickableAtLocation(Vec2 pixel) const;

private:
    static constexpr float mostMoved = 10;  // of the camera, in a tap
    void TouchedDown(const MouseButtonEvent& touch);
    void TouchedUp(const MouseButtonEvent& touch);
    Vec2 OnPicture(Vec2 pixel) const;
    IMapClickableListener* Listener() const;  // to taps on the current one

    MapCamera& camera;
    std::vector<Handle<MapClickable>> clickables;
    Handle<MapClickable> current;
    Vec2 touchedAt{0, 0};
    float cameraMoved = 0;
    On down, up, moved;
};

}  // namespace map
