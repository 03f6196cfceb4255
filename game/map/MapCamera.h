#pragma once

// Looks at the map. The camera's rig glides over the ground; the engine's camera hangs behind it, along the one
// direction from which the map is seen.
//
//     camera.OrthographicSize()          half the height of what is seen; smaller is nearer
//     co_await camera.ZoomIn(1, false);  a newer zoom ends it
//     On moved{camera.Moved, [this](float distance) { … }};
//
// Where the player has left a map he finds it again: place and zoom of each map are kept on the device.

#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Curve.h"
#include "game/map/Definitions.h"
#include "game/map/Moveables.h"

namespace foundation {
class ILocalStorage;
}
namespace map {

struct MapBoundsInfo;

class ASSET("MapCameraSettings") MapCameraSettings : public engine::DataAsset {
public:
    static MapCameraSettings& Get() { return SingletonAsset<MapCameraSettings>::Instance(); }
    FIELD() float camDefaultOrthoSize = 250;
    FIELD() float camMaxOrthoSize = 350;
    FIELD() float camMinOrthoSize = 150;
    FIELD() engine::Curve camZoomCurve;
    FIELD() float camZoomDuration = 1;
    FIELD() float camGlobalScale = 1;           // of sizes, to the engine camera's
    FIELD() float camRadiusFollowSpeed = 2;     // of those who follow at a distance
    FIELD() float camRadiusFollowRadius = 150;  // the distance
};

class COMPONENT() ORDER(-80, engine::Late::Cameras) MapCamera : public MapComponent {
public:
    FIELD() bool fixedWidthAspectHandling = false;  // its sizes are half of the width that is seen, not of the height

    Event<float> Moved;  // by so much; 0 on another map

    bool LimitsEnabled = true;  // of the zoom
    bool IsLed = false;         // the game shows something: the player will find the map as he has left it
    Vec3 Velocity{0, 0, 0};     // the rig glides on after a fling
    Vec2 Trembling{0, 0};       // so far is the picture from its place while something shakes it
    float MinOrthoSize = 50, DefaultOrthoSize = 100, MaxOrthoSize = 150;

    engine::Camera* CachedCamera() const { return camera.Get(); }
    Vec3 Position() const { return GetTransform().Position(); }
    void SetPosition(const Vec3& position) { GetTransform().SetPosition(position); }

    float OrthoSize() const { return OrthographicSize(); }
    void SetOrthoSize(float size);  // within the limits
    float OrthographicSize() const;
    void SetOrthographicSize(float size);  // only never taller than the map
    float NormalizedZoom() const;          // 0: from afar, 1: from near
    void SetNormalizedZoom(float zoom);

    Routine<> ZoomIn(float duration, bool teleport);
    Routine<> ZoomOut(float duration, bool teleport);  // to the default size
    Routine<> GoToStart();                             // where the map is seen from at first
    // A rectangle of the map's pictures. However it ends, the camera is there then.
    Routine<> ZoomAndPanCustom(float duration, Rect boundingBox, bool teleport, bool usePosition);
    // What is seen of it fills most of the upper part of the screen.
    Routine<> AnimateToRect(Rect seenAt, float duration, engine::Curve zoomCurve, engine::Curve movementCurve);
    Routine<> AnimateToBounds(engine::Bounds bounds, float duration, engine::Curve zoomCurve,
                              engine::Curve movementCurve);
    Routine<> AnimateFromBounds(Vec3 startPosition, Vec3 endPosition, float startZoom, float endZoom, float duration,
                                engine::Curve zoomCurve, engine::Curve movementCurve);

    void SwitchMap(const MapBoundsInfo& bounds, bool disregardZoom = false);
    void RestoreLocation(bool disregardZoom);
    void StoreLocation();
    void Reset();
    void ResetPersistedLocationValuesForMap(const std::string& mapId);
    void SetStorage(ILocalStorage& storage) { this->storage = &storage; }  // where it remembers all this

    Rect View() const;  // what is seen, on the map's pictures
    bool Sees(const Rect& onPictures) const;
    bool Intersects(const engine::Bounds& worldBounds) const;  // it may be seen

protected:
    void Created() override;
    void Update() override;
    void LateUpdate() override;
    void Destroyed() override { StoreLocation(); }

private:
    float Measure() const;
    void ClampZoom();
    void PlaceCamera();
    void ConstrainToBounds();
    void StoreChanges();
    Routine<> Exclusively(Routine<> zoom);
    Routine<> Zoom(float duration, float targetSize, bool teleport);
    Routine<> ZoomAndPan(float duration, Rect boundingBox, bool teleport, bool usePosition);
    Routine<> AnimateSize(float from, float to, float duration, engine::Curve curve);

    Handle<engine::Camera> camera;
    std::optional<Rect> bounds;  // of the map, on its pictures
    float Stored(const std::string& domain, const std::string& key, float otherwise = 0) const;
    void Store(const std::string& domain, const std::string& key, float value);

    ILocalStorage* storage = nullptr;
    std::string currentMapId = MapsSetup::DefaultMapID;
    Vec3 startPosition{0, 0, 0};
    std::shared_ptr<Fiber> activeZoom;
    Vec3 lastPosition{0, 0, 0};
    float lastSize = 0;
    Vec2 lastScreen{0, 0};
    bool wasChanged = false;
};

}  // namespace map
