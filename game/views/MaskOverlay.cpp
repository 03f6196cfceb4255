#include "game/views/MaskOverlay.h"

#include "engine/base/Clock.h"
#include "engine/render/Camera.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Element.h"
#include "game/ui/UIMath.h"

namespace views {

using engine::Camera;

namespace {

constexpr int maskSize = 128;  // enlarged to the screen, which softens the edges further
constexpr float fadeSeconds = 0.5f, closingSeconds = 0.1f;

struct Circle {
    Vec3 center{0, 0, 0};
    float radius = 0;
};
std::optional<Circle> CircleAround(engine::Renderer& shown) {
    std::vector<engine::Submesh> submeshes;
    shown.Collect(submeshes);
    std::vector<Vec3> points;
    for (auto& part : submeshes)
        for (auto& vertex : part.mesh->vertices)
            points.push_back(
                Vec3((part.toWorld ? *part.toWorld : shown.GetTransform().ToWorld()) * Vec4(vertex.position, 1)));
    if (points.empty()) return std::nullopt;
    Circle circle;
    for (auto& point : points) circle.center += point / static_cast<float>(points.size());
    for (auto& point : points) circle.radius = std::max(circle.radius, glm::distance(point, circle.center));
    return circle;
}

}  // namespace

// ---- Holes ----

void MaskOverlayCutout::SetWorldPosition(Vec3 position) {
    worldPosition = position;
    Set(viewportPosition, Vec2(Camera ? Camera->WorldToViewport(position) : position));
}

void MaskOverlayCutout::SetWorldSize(Vec2 size) {
    worldSize = size;
    Set(viewportSize, Camera ? Vec2(Camera->Projection() * Camera->View() * Vec4(size, 0, 0)) : size);
}

void MaskOverlayCutout::SetFromWorldSpace(Handle<engine::Camera> camera, Vec3 position, Vec2 size) {
    lit = nullptr;
    Camera = camera;
    SetWorldPosition(position);
    SetWorldSize(size);
}

void MaskOverlayCutout::Refresh() {
    if (!Camera) return;
    SetWorldPosition(lit ? lit->transform.Position() : worldPosition);
    SetWorldSize(worldSize);
}

void MaskOverlayCutout::SetOvalFromMesh(engine::Renderer& shown) {
    const auto circle = CircleAround(shown);
    if (!circle) return;
    SetFromWorldSpace(MaskOverlay::FindCameraFromSceneObject(shown.GetObject()), circle->center,
                      Vec2(2 * circle->radius));
    SetOval(true);
}

void MaskOverlayCutout::SetFromSceneObject(const Object& object, Vec2 size) {
    SetFromWorldSpace(MaskOverlay::FindCameraFromSceneObject(object), object.transform.Position(), size);
    lit = &object;
}

void MaskOverlayCutout::SetOvalFromSceneObject(const Object& object, Vec2 size) {
    SetFromSceneObject(object, size);
    SetOval(true);
}

void MaskOverlayCutout::SetRectFromSceneObject(const Object& object, Vec2 size) {
    SetFromSceneObject(object, size);
    SetOval(false);
}

Routine<> MaskOverlayCutout::AnimateHighlightUIElement(Handle<UIElement> element, float duration, engine::Curve curve) {
    if (!element) co_return;
    SetOvalFromSceneObject(element->GetObject(), element->Size());
    const Vec2 place = viewportPosition, size = viewportSize, middle{0.5f, 0.5f}, all{4, 4};
    // It may be removed meanwhile, with its element.
    co_await FiberAnimation::Animate(duration, std::move(curve), [=, hole = Handle<MaskOverlayCutout>(this)](float t) {
        if (!hole) return;
        hole->SetViewportPosition(middle + (place - middle) * Clamp01(t));
        hole->SetViewportSize(all + (size - all) * Clamp01(t));
    });
}

float MaskOverlayCutout::Darkness(Vec2 place) const {
    if (viewportSize.x == 0 || viewportSize.y == 0) return 1;
    const Vec2 way = glm::abs((place - viewportPosition) * 4.f / viewportSize);  // 1 at its edges
    return oval ? glm::smoothstep(0.8f, 1.f, glm::length(way)) : glm::smoothstep(0.95f, 1.f, std::max(way.x, way.y));
}

// ---- Overlay ----

MaskOverlay::MaskOverlay() : mask(maskSize, maskSize) {
    material.texture = mask;
    object = Object::Create("OverlayCamera");
    auto& camera = object->Add<Camera>();
    camera.cullingMask = 0;
    camera.orthographicSize = 1;
    camera.clear = engine::Clear::Nothing;
    camera.depth = 100;
    object->SetActive(false);
    drawn = On(camera.Drawn, [this](Camera& drawing) { Draw(drawing); });
    if (auto* views = UIViewManager::Instance()) screenChanged = On(views->OnScreenChanged, [this] { Refresh(); });
}

MaskOverlay::~MaskOverlay() {
    enabledFiber.Terminate();
    if (object) object->Destroy();
}

MaskOverlayCutout& MaskOverlay::AddCutout(std::string layer) {
    auto& cutout = cutouts.emplace_back();
    cutout.Layer = std::move(layer);
    cutout.changed = [this] { isDirty = true; };
    return cutout;
}

void MaskOverlay::RemoveCutout(const MaskOverlayCutout& cutout) {
    cutouts.remove_if([&](auto& one) { return &one == &cutout; });
    isDirty = true;
}

void MaskOverlay::RemoveAllCutoutsFromLayer(const std::string& layer) {
    cutouts.remove_if([&](auto& one) { return one.Layer == layer; });
    isDirty = true;
}

void MaskOverlay::AddUIElements(const std::string& layer, const std::vector<UIElement*>& elements) {
    for (auto* element : elements) AddCutout(layer).SetRectFromSceneObject(element->GetObject(), element->Size());
}

void MaskOverlay::AddCapsuleCutout(const std::string& layer, engine::Renderer& from, Vec3 end, int segments) {
    const auto circle = CircleAround(from);
    if (!circle) return;
    for (int i = 0; i < segments; ++i) {
        const float part = segments > 1 ? static_cast<float>(i) / static_cast<float>(segments - 1) : 0;
        auto& cutout = AddCutout(layer);
        cutout.SetFromWorldSpace(FindCameraFromSceneObject(from.GetObject()),
                                 circle->center + (end - circle->center) * part, Vec2(2 * circle->radius));
        cutout.SetOval(true);
    }
}

void MaskOverlay::Refresh() { wantsRefresh = 2; }

void MaskOverlay::Clear() {
    cutouts.clear();
    enabledIds.clear();
    isDirty = true;
    Fade(0);
}

void MaskOverlay::Enable(const std::string& id) {
    enabledIds.insert(id);
    Fade(1);
}

void MaskOverlay::Disable(const std::string& id) {
    enabledIds.erase(id);
    if (!Enabled()) Fade(0);
}

bool MaskOverlay::IsBelowWindow() const {
    const auto* views = UIViewManager::Instance();
    return views && std::ranges::any_of(views->Layers(), [this](auto& layer) {
               return layer->View && !layer->View->IsClosing() && layer->View->ShowBackfillQuad() &&
                      layer->ViewCamera->depth > Depth();
           });
}

void MaskOverlay::Fade(float to) {
    if (!object) return;
    object->SetActive(true);
    if (to > 0) closed = 0;
    isDirty = true;
    enabledFiber.Start([](this auto, MaskOverlay& overlay, float from, float to) -> Routine<> {
        co_await FiberAnimation::Animate(fadeSeconds, engine::Curve::EaseInOut(), [&](float t) {
            overlay.enabledProgress = from + (to - from) * t;
            if (to > 0) return;
            overlay.isDirty = true;
            // What was lit would shine out behind a window that opens now.
            if (overlay.IsBelowWindow()) overlay.closed += engine::Clock::FrameTime() / closingSeconds;
        });
        if (to == 0 && overlay.object) overlay.object->SetActive(false);
    }(*this, enabledProgress, to));
}

Routine<> MaskOverlay::AnimateAlpha(float source, float dest, float duration, engine::Curve curve) {
    return FiberAnimation::Animate(duration, std::move(curve), [=, overlay = Handle<MaskOverlay>(this)](float t) {
        if (overlay) overlay->alpha = source + (dest - source) * t;
    });
}

float MaskOverlay::Depth() const { return object ? object->Get<Camera>()->depth : 0; }
void MaskOverlay::SetDepth(float depth) {
    if (object) object->Get<Camera>()->depth = depth;
}
void MaskOverlay::SetDepthAboveView(const UIView& view) {
    auto* views = UIViewManager::Instance();
    auto* layer = views ? views->GetViewLayerWithView(view) : nullptr;
    if (!layer || !object) return;
    SetDepth(layer->ViewCamera->depth + 0.05f);
    object->Get<Camera>()->viewport = layer->ViewCamera->viewport;  // what lies below the views stays bright
}

Handle<Camera> MaskOverlay::FindCameraFromSceneObject(const Object& object) {
    for (auto* camera : Camera::All())
        if (camera->cullingMask == 1 << object.layer || camera->cullingMask == -1) return camera;
    return nullptr;
}

float MaskOverlay::Darkness(Vec2 place) const {
    float dark = 1;
    for (auto& cutout : cutouts) {
        const bool hasGone = cutout.lit && !cutout.lit->IsActiveInHierarchy();  // such as a button that was tapped
        if (Enabled() || !hasGone) dark = std::min(dark, cutout.Darkness(place));
    }
    return std::clamp(closed, dark, 1.f);
}

void MaskOverlay::Draw(Camera& camera) {
    const float strength = alpha * enabledProgress;
    if (strength <= 0.001f) return;
    if (wantsRefresh > 0) {
        --wantsRefresh;
        for (auto& cutout : cutouts) cutout.Refresh();
        isDirty = true;
    }
    if (std::exchange(isDirty, false)) Paint();
    const Vec2 size = camera.TargetSize() * Vec2(camera.viewport.width, camera.viewport.height);
    const float width = size.x / std::max(size.y, 1.f);
    engine::Mesh quad;
    quad.AddQuad({-width, -1, 2 * width, 2}, {0, 0, 1, 1}, engine::Premultiplied({Tint.r, Tint.g, Tint.b, strength}));
    camera.DrawMesh(quad, material, engine::Matrix(1));
}

void MaskOverlay::Paint() {
    mask.Change(0, maskSize, [&](std::vector<engine::Pixel>& pixels) {
        for (int row = 0; row < maskSize; ++row)
            for (int column = 0; column < maskSize; ++column) {
                const Vec2 place = Vec2(column + 0.5f, maskSize - row - 0.5f) / static_cast<float>(maskSize);
                pixels[row * maskSize + column] = engine::Premultiplied({1, 1, 1, Darkness(place)});
            }
    });
}

}  // namespace views
