#pragma once

// Darkness over the whole screen, with soft holes for what the player shall look at. It fades in and out, lies above
// one view and below the next, and goes with its owner.
//
//     MaskOverlay dark;
//     dark.SetDepthAboveView(shop);
//     dark.AddUIElements("prices", {&firstOffer, &secondOffer});
//     dark.AddCutout().SetOvalFromSceneObject(chest, {200, 200});
//     dark.Enable();
//     …
//     dark.Disable();                                  // or let it go
//
// Holes are placed through the camera that shows the thing. They stay where they are when it moves: Refresh, or set
// them again. When the window changes, those of scene objects follow by themselves.

#include "engine/render/Renderer.h"
#include "engine/scene/Curve.h"
#include "game/views/ViewManager.h"

namespace views {

class MaskOverlay;

class MaskOverlayCutout : public engine::Tracked {
public:
    // In the view of its camera: the centre from 0 to 1, the size with 2 for the whole view.
    Vec2 ViewportPosition() const { return viewportPosition; }
    Vec2 ViewportSize() const { return viewportSize; }
    bool Oval() const { return oval; }
    void SetViewportPosition(Vec2 position) { Set(viewportPosition, position); }
    void SetViewportSize(Vec2 size) { Set(viewportSize, size); }
    void SetOval(bool isOval) { Set(oval, isOval); }

    std::string Layer;              // the group that it belongs to
    Handle<engine::Camera> Camera;  // none: world values are those of the view
    void SetWorldPosition(Vec3 position);
    void SetWorldSize(Vec2 size);
    void SetFromWorldSpace(Handle<engine::Camera> camera, Vec3 position, Vec2 size);
    void Refresh();  // the camera or the scene object may have moved

    void SetOvalFromMesh(engine::Renderer& shown);  // around all that it draws
    void SetOvalFromSceneObject(const Object& object, Vec2 worldSize);
    void SetRectFromSceneObject(const Object& object, Vec2 worldSize);
    // Closes in on an element, from all of the screen.
    Routine<> AnimateHighlightUIElement(Handle<UIElement> element, float duration, engine::Curve curve = {});

private:
    friend class MaskOverlay;
    void SetFromSceneObject(const Object& object, Vec2 worldSize);
    template <class T> void Set(T& member, T value) {
        member = value;
        if (changed) changed();
    }
    float Darkness(Vec2 place) const;

    Vec2 viewportPosition{0, 0}, viewportSize{0, 0};
    bool oval = false;
    Handle<const Object> lit;  // none: a place
    Vec3 worldPosition{0, 0, 0};
    Vec2 worldSize{0, 0};
    std::function<void()> changed;
};

class MaskOverlay : public engine::Tracked {
public:
    MaskOverlay();
    ~MaskOverlay();
    MaskOverlay(const MaskOverlay&) = delete;

    // A hole's reference holds until it is removed.
    MaskOverlayCutout& AddCutout(std::string layer = {});
    void RemoveCutout(const MaskOverlayCutout& cutout);
    void RemoveAllCutoutsFromLayer(const std::string& layer);
    bool HasAnyCutouts() const { return !cutouts.empty(); }
    void AddUIElements(const std::string& layer, const std::vector<UIElement*>& elements);
    void AddCapsuleCutout(const std::string& layer, engine::Renderer& from, Vec3 endPosition, int segments);
    void Refresh();  // all holes, after cameras have moved
    void Clear();    // no holes, and dark for nobody any more

    // Several may want it: it stays until the last of them has had enough.
    void Enable(const std::string& id = {});
    void Disable(const std::string& id = {});
    bool Enabled() const { return !enabledIds.empty(); }

    float Alpha() const { return alpha; }  // how dark
    void SetAlpha(float value) { alpha = value; }
    float Darkness(Vec2 place) const;  // of that in the view, from 0 to 1 each way: 0 in a hole
    Routine<> AnimateAlpha(float source, float dest, float duration, engine::Curve curve = {});
    Color Tint{0, 0, 0, 1};

    float Depth() const;  // among the cameras
    void SetDepth(float depth);
    void SetDepthAboveView(const UIView& view);

    static Handle<engine::Camera> FindCameraFromSceneObject(const Object& object);

private:
    void Fade(float to);
    bool IsBelowWindow() const;
    void Draw(engine::Camera& camera);
    void Paint();

    std::list<MaskOverlayCutout> cutouts;
    std::set<std::string> enabledIds;
    float alpha = 0.5f, enabledProgress = 0;
    float closed = 0;  // of all holes: 1 none is left
    bool isDirty = true;
    int wantsRefresh = 0;  // frames: cameras settle in the second one
    engine::Texture mask;  // white, and clear where the holes are
    engine::Material material;
    Handle<Object> object;
    On drawn, screenChanged;
    Fiber enabledFiber;
};

}  // namespace views
