#include "game/map/MapCamera.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LocalStorage.h"
#include "game/map/Map.h"
#include "game/ui/UICamera.h"
#include "game/views/Backdrop.h"

namespace map {

namespace {

const ClientGameSetup& View3D() { return ClientGameSetup::Get(); }

Rect OnPictures(const engine::Bounds& box) {
    Vec2 low(1e30f), high(-1e30f);
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 point(corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                         corner & 4 ? box.max.z : box.min.z);
        const Vec2 seen(View3D().FromWorld(point));
        low = glm::min(low, seen);
        high = glm::max(high, seen);
    }
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

// Where the line along the view through a point meets the plane at a height.
float DistanceToHeight(const Vec3& from, const Vec3& direction, float height) {
    return (height - from.y) / direction.y;
}

}  // namespace

// ---- Zoom ----

// An engine's camera for a size of 1.
float MapCamera::Measure() const {
    const Vec2 screen = camera->TargetSize();
    const bool isWidth = fixedWidthAspectHandling && screen.x > 0;
    return MapCameraSettings::Get().camGlobalScale * (isWidth ? screen.y / screen.x : 1);
}

float MapCamera::OrthographicSize() const { return camera ? camera->orthographicSize / Measure() : DefaultOrthoSize; }

void MapCamera::SetOrthographicSize(float size) {
    if (!camera) return;
    float half = size * Measure();
    if (bounds) {  // never more than there is of the map
        const Vec2 screen = camera->TargetSize();
        half = std::min(half, bounds->height / 2);
        if (screen.x > 0) half = std::min(half, bounds->width / 2 * screen.y / screen.x);
    }
    camera->orthographicSize = half;
    PlaceCamera();
}

void MapCamera::SetOrthoSize(float size) {
    SetOrthographicSize(size);
    ClampZoom();
}

void MapCamera::ClampZoom() {
    if (LimitsEnabled) SetOrthographicSize(std::max(std::min(OrthographicSize(), MaxOrthoSize), MinOrthoSize));
}

float MapCamera::NormalizedZoom() const {
    const float range = MinOrthoSize - MaxOrthoSize;
    return range == 0 ? 0 : std::clamp((OrthographicSize() - MaxOrthoSize) / range, 0.f, 1.f);
}
void MapCamera::SetNormalizedZoom(float zoom) {
    SetOrthographicSize(MaxOrthoSize + std::clamp(zoom, 0.f, 1.f) * (MinOrthoSize - MaxOrthoSize));
}

// The lower edge of the view begins at the highest things of the map, the upper edge reaches down to its lowest.
void MapCamera::PlaceCamera() {
    const auto& view = View3D();
    const Vec3 forward = view.Forward(), edge = view.ToWorld({0, camera->orthographicSize, 0});
    const float back = DistanceToHeight(-edge, -forward, view.camTopHeight);
    camera->GetTransform().SetLocalPosition(view.ToWorld({Trembling, 0}) - forward * back);
    camera->nearPlane = 1;
    camera->farPlane = back + DistanceToHeight(edge, forward, view.camBottomHeight);
}

Routine<> MapCamera::Exclusively(Routine<> zoom) {
    if (activeZoom) activeZoom->Terminate();
    const auto fiber = activeZoom = std::make_shared<Fiber>(FiberBucket::Manual);
    OnExit end{[=] { fiber->Terminate(); }};
    fiber->Start(std::move(zoom));
    while (fiber->Step()) co_await Frame{};
}

static float DurationOf(float wanted) { return wanted < 0.0001f ? MapCameraSettings::Get().camZoomDuration : wanted; }

Routine<> MapCamera::AnimateSize(float from, float to, float duration, engine::Curve curve) {
    return FiberAnimation::Animate(duration, std::move(curve), [=, this](float part) {
        SetOrthographicSize(from + std::clamp(part, 0.f, 1.f) * (to - from));
    });
}

Routine<> MapCamera::Zoom(float duration, float targetSize, bool teleport) {
    if (!teleport)
        co_await AnimateSize(OrthographicSize(), targetSize, DurationOf(duration),
                             MapCameraSettings::Get().camZoomCurve);
    SetOrthographicSize(targetSize);
}

Routine<> MapCamera::ZoomIn(float duration, bool teleport) {
    return Exclusively(Zoom(duration, MinOrthoSize, teleport));
}
Routine<> MapCamera::ZoomOut(float duration, bool teleport) {
    return Exclusively(Zoom(duration, DefaultOrthoSize, teleport));
}

Routine<> MapCamera::GoToStart() {
    const Vec2 size(2 * DefaultOrthoSize * MapCameraSettings::Get().camGlobalScale);
    const Vec2 corner = Vec2(View3D().FromWorld(startPosition)) - size / 2.f;
    return ZoomAndPanCustom(0, {corner.x, corner.y, size.x, size.y}, false, true);
}

Routine<> MapCamera::ZoomAndPanCustom(float duration, Rect boundingBox, bool teleport, bool usePosition) {
    return Exclusively(ZoomAndPan(duration, boundingBox, teleport, usePosition));
}

Routine<> MapCamera::ZoomAndPan(float duration, Rect boundingBox, bool teleport, bool usePosition) {
    const float size = boundingBox.height / 2 / MapCameraSettings::Get().camGlobalScale;
    const Vec3 target = View3D().OnGround(boundingBox.Center());
    OnExit arrive{[=, this] {
        SetOrthographicSize(size);
        if (usePosition) SetPosition(target);
    }};
    if (teleport) co_return;
    const auto curve = MapCameraSettings::Get().camZoomCurve;
    std::vector<Routine<>> moves;
    moves.push_back(AnimateSize(OrthographicSize(), size, DurationOf(duration), curve));
    if (usePosition)
        moves.push_back(FiberAnimation::MoveTransform(GetObject(), Position(), target, curve, DurationOf(duration)));
    co_await FiberHelper::RunParallel(std::move(moves));
}

Routine<> MapCamera::AnimateToRect(Rect seen, float duration, engine::Curve zoomCurve, engine::Curve movementCurve) {
    constexpr float filled = 0.8f, raised = 0.2f;  // of half of the screen
    const float scale = MapCameraSettings::Get().camGlobalScale,
                size = std::clamp(seen.height / 2 / filled / scale, MinOrthoSize, MaxOrthoSize);
    return AnimateFromBounds(Position(), View3D().OnGround(seen.Center() - Vec2(0, raised * size * scale)),
                             OrthographicSize(), size, duration, std::move(zoomCurve), std::move(movementCurve));
}

Routine<> MapCamera::AnimateToBounds(engine::Bounds box, float duration, engine::Curve zoomCurve,
                                     engine::Curve movementCurve) {
    return AnimateToRect(OnPictures(box), duration, std::move(zoomCurve), std::move(movementCurve));
}

Routine<> MapCamera::AnimateFromBounds(Vec3 startPosition, Vec3 endPosition, float startZoom, float endZoom,
                                       float duration, engine::Curve zoomCurve, engine::Curve movementCurve) {
    return FiberHelper::RunParallel(
        AnimateSize(startZoom, std::clamp(endZoom, MinOrthoSize, MaxOrthoSize), duration, std::move(zoomCurve)),
        FiberAnimation::MoveTransform(GetObject(), startPosition, endPosition, std::move(movementCurve), duration));
}

// ---- Place ----

Rect MapCamera::View() const {
    if (!camera) return {};
    const Vec2 screen = camera->TargetSize(), middle(View3D().FromWorld(Position()));
    const float height = camera->orthographicSize * 2, width = screen.y > 0 ? height * screen.x / screen.y : height;
    return {middle.x - width / 2, middle.y - height / 2, width, height};
}

// Two boxes are apart if they are so along a side of one, or across a side of each.
bool MapCamera::Intersects(const engine::Bounds& worldBounds) const {
    using Sides = std::array<Vec3, 3>;  // half of each
    const Rect view = View();
    const float depth = camera->farPlane - camera->nearPlane;
    const Sides seen{View3D().ToWorld({view.width / 2, 0, 0}), View3D().ToWorld({0, view.height / 2, 0}),
                     View3D().Forward() * (depth / 2)};
    const Vec3 half = worldBounds.Size() / 2.f;
    const Sides box{Vec3(half.x, 0, 0), Vec3(0, half.y, 0), Vec3(0, 0, half.z)};
    const Vec3 between = worldBounds.Center() - (camera->GetTransform().Position() + seen[2]);
    const auto areApart = [&](const Vec3& along) {
        float reach = 0;
        for (auto* sides : {&seen, &box})
            for (auto& side : *sides) reach += std::abs(glm::dot(side, along));
        return std::abs(glm::dot(between, along)) > reach;
    };
    const Sides axes{Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)};
    return std::ranges::none_of(seen, areApart) && std::ranges::none_of(axes, areApart) &&
           std::ranges::none_of(seen, [&](auto& side) {
               return std::ranges::any_of(axes, [&](auto& axis) { return areApart(glm::cross(side, axis)); });
           });
}

bool MapCamera::Sees(const Rect& box) const {
    const Rect view = View();
    return box.x <= view.Right() && view.x <= box.Right() && box.y <= view.Top() && view.y <= box.Top();
}

void MapCamera::ConstrainToBounds() {
    if (!bounds) return;
    const Rect view = View();
    auto within = [](float middle, float size, float low, float high) {  // what is too large begins at the low end
        return std::max(std::min(middle, high - size / 2), low + size / 2);
    };
    const Vec2 middle = view.Center(), wanted(within(middle.x, view.width, bounds->x, bounds->Right()),
                                              within(middle.y, view.height, bounds->y, bounds->Top()));
    if (wanted != middle) SetPosition(View3D().OnGround(wanted));
}

void MapCamera::StoreChanges() {
    constexpr float least = 0.01f;
    const Vec3 position = GetTransform().LocalPosition();
    const float size = OrthographicSize();
    const Vec2 screen = camera->TargetSize();  // a wider window shows more of the map, too
    const bool isChanged = glm::any(glm::greaterThan(glm::abs(position - lastPosition), Vec3(least))) ||
                           std::abs(size - lastSize) > least || screen != lastScreen;
    const float distance = glm::distance(position, lastPosition);
    lastPosition = position;
    lastSize = size;
    lastScreen = screen;
    if (std::exchange(wasChanged, isChanged) != isChanged) StoreLocation();
    if (isChanged) Moved.Raise(distance);
}

void MapCamera::SwitchMap(const MapBoundsInfo& info, bool disregardZoom) {
    bounds = info.bounds;
    currentMapId = info.MapId();
    startPosition = View3D().OnGround(info.start);
    RestoreLocation(disregardZoom);
    Moved.Raise(0);
}

// ---- Memory ----

namespace {

constexpr auto placeDomain = "MapCamera", zoomDomain = "PersistedNormalizedZoom";

std::string Suffix(const std::string& mapId) { return mapId == MapsSetup::DefaultMapID ? "" : "_" + mapId; }

}  // namespace

float MapCamera::Stored(const std::string& domain, const std::string& key, float otherwise) const {
    const std::string text = storage ? storage->Unsigned(domain, key)->Load() : "";
    if (text.empty()) return otherwise;
    const float value = strtof(text.c_str(), nullptr);
    return std::isfinite(value) ? value : otherwise;
}
void MapCamera::Store(const std::string& domain, const std::string& key, float value) {
    if (storage) storage->Unsigned(domain, key)->Save(fmt::format("{}", value));
}

void MapCamera::StoreLocation() {
    if (!bounds || IsLed) return;
    const Vec3 place = GetTransform().LocalPosition();
    const std::string suffix = Suffix(currentMapId);
    for (int i = 0; i < 3; ++i) Store(placeDomain, suffix + "." + "xyz"[i], place[i]);
    Store(zoomDomain, suffix, NormalizedZoom());
}

void MapCamera::RestoreLocation(bool disregardZoom) {
    const std::string suffix = Suffix(currentMapId);
    Vec3 place = startPosition;
    for (int i = 0; i < 3; ++i) place[i] = Stored(placeDomain, suffix + "." + "xyz"[i], place[i]);
    GetTransform().SetLocalPosition(place);
    if (disregardZoom) return;
    SetOrthographicSize(DefaultOrthoSize);
    SetNormalizedZoom(Stored(zoomDomain, suffix, NormalizedZoom()));
}

void MapCamera::ResetPersistedLocationValuesForMap(const std::string& mapId) {
    if (!storage) return;
    const std::string suffix = Suffix(mapId);
    for (const char c : {'x', 'y', 'z'}) storage->Unsigned(placeDomain, suffix + "." + c)->Delete();
    storage->Unsigned(zoomDomain, suffix)->Delete();
}

void MapCamera::Reset() {
    SetOrthographicSize(DefaultOrthoSize);
    ClampZoom();
    LimitsEnabled = true;
    RestoreLocation(false);
}

// ---- Frames ----

void MapCamera::Created() {
    const auto& settings = MapCameraSettings::Get();
    MinOrthoSize = settings.camMinOrthoSize;
    DefaultOrthoSize = settings.camDefaultOrthoSize;
    MaxOrthoSize = settings.camMaxOrthoSize;

    Object& eye = Object::Create("Camera", &GetObject());
    eye.transform.SetRotation(View3D().Rotation());
    auto& made = eye.Add<engine::Camera>();
    made.cullingMask = 1 << Map::Layer;
    made.background = {0.47f, 0.66f, 0.32f, 1};  // a lawn, where the ground has not come yet
    made.sortingAxis = View3D().Forward();
    camera = made;
    auto& input = eye.Add<ui::UICamera>();  // so that what lies on the map's layer can be hit
    input.eventReceiverMask = made.cullingMask;
    input.useTouch = false;
    SetOrthographicSize(DefaultOrthoSize);
}

void MapCamera::Update() {
    camera->SetEnabled(!views::Backdrop::CoversScreen());
    ClampZoom();
    if (Velocity == Vec3(0)) return;
    constexpr float slowing = 6.3f;  // the speed falls to a third in so many parts of a second
    const float kept = std::exp(-slowing * engine::Clock::FrameTime());
    SetPosition(Position() +
                Vec3(Velocity.x, 0, Velocity.z) * ((1 - kept) / slowing));  // as far in one frame as in many
    Velocity *= kept;
    if (glm::dot(Velocity, Velocity) < 0.01f) Velocity = Vec3(0);
}

void MapCamera::LateUpdate() {
    PlaceCamera();  // something may shake it
    ConstrainToBounds();
    StoreChanges();
}

}  // namespace map
