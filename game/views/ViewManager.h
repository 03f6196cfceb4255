#pragma once

// All views that are on screen. Each has a layer: an object layer from 20 upwards, drawn by a camera of its own, with a
// dark fill below it if it blocks others. A higher number lies on top; the front fill, a full-screen colour for
// transitions, lies on top of all.

#include "game/views/View.h"

namespace engine {
class Camera;
class CameraPicture;
class Material;
class Template;
}  // namespace engine
namespace ui {
class UICamera;
}

namespace views {

class UIViewManager;
class BackFill;

class UIViewLayer {
public:
    enum class AnimationState { None, AnimatingIn, AnimatingOut };

    UIViewLayer(UIViewManager& manager, UIView& view, int layer);
    ~UIViewLayer();

    Handle<UIView> View;
    Handle<engine::Camera> ViewCamera;
    int CameraLayer;
    AnimationState animationState = AnimationState::None;
    std::shared_ptr<UIViewState> state = std::make_shared<UIViewState>();

    void ShowView();
    void CloseInstantly();
    void ChangeLayer(int layer);
    void AdjustViewAndCamSize();
    void ToggleBackFill(bool show);
    Routine<> FadeBackfill(float alphaTarget);
    // All that the view shows, as one picture: 0 not at all, 1 in full.
    void SetOpacity(float value);
    void FadeTo(float value);  // from how it is seen now
    bool IsFading() const { return !fading.IsTerminated(); }

private:
    friend class UIViewManager;
    void Show(float part);
    Routine<> Appear();
    Routine<> Disappear();
    void HandleCloseView();
    void Release();

    UIViewManager& manager;
    Handle<Object> object;
    std::unique_ptr<BackFill> backfill;
    float opacity = 1;
    std::unique_ptr<engine::CameraPicture> picture;  // unless the view is seen in full
    On closed, closedImmediately, screenChanged;
    Fiber fiber, fading;
    bool isReleased = false;
};

class UIViewManager {
public:
    explicit UIViewManager(float backQuadAlpha = 0.6f);
    ~UIViewManager();
    static UIViewManager* Instance();

    Event<> OnScreenChanged;
    Event<UIView&> OnViewWillAppear;  // a view is taken for a showing
    Event<UIView&> ViewWillAppear;    // it begins to come
    Event<UIView&> ViewWillDisappear, ViewDidDisappear;
    Event<UIView&> OnViewWillRelease;  // the closing result is final
    Event<UIView&> OnViewStackPush, OnViewStackPop;

    // The given instance, which goes when it is closed.
    std::shared_ptr<UIViewState> ShowViewInstance(UIView& view);
    std::shared_ptr<UIViewState> ShowViewFromTemplate(const engine::Template& viewTemplate);
    // By its class: the settings name the template, and instances are reused.
    template <class T> std::shared_ptr<UIViewState> ShowView() { return ShowView(TypeOf<T>); }
    std::shared_ptr<UIViewState> ShowView(const engine::Type& type);
    // Frees the instances of a class, once none of them is shown. The next showing makes new ones.
    void RemoveViewFromPooling(const engine::Type& type);

    bool AnyViewsAnimating() const;
    UIViewLayer* TopLayer() const;  // the last one that may be the top: not pinned, not in the bottom zone
    UIView* GetTopLayerView() const;
    UIViewLayer* GetViewLayerWithView(const UIView& view) const;
    const std::vector<std::unique_ptr<UIViewLayer>>& Layers() const { return layerStack; }
    template <class T> T* FindView() const {
        for (auto layer = layerStack.rbegin(); layer != layerStack.rend(); ++layer)
            if (auto* found = (*layer)->View ? (*layer)->View->GetObject().template Get<T>() : nullptr) return found;
        return nullptr;
    }
    UICamera* FindCameraFromObjectLayer(int layer) const;
    UICamera* FindTopMostCameraWithViews() const;
    bool IsEscapeKeyDownAndAvailable(int layer) const;

    void MoveViewToTop(UIView& view);
    void MoveViewBelowOtherView(UIView& view, UIView& other);
    void CloseAll(const std::vector<UIView*>& exceptions = {});

    // The full-screen fill: 0 clear, 1 covered.
    float FrontFill() const { return frontFill; }
    void SetFrontFill(float alpha);
    void SetFrontFillColor(const Color& color);
    Routine<> FadeCameraFrontFill(float target, float duration = 0, int pauseFrames = 0);  // input is locked meanwhile

    float BottomViewZoneHeight() const { return bottomViewZoneHeight; }  // pixels
    void SetBottomViewZoneHeight(float height) { bottomViewZoneHeight = height; }
    float BackQuadAlpha;
    std::vector<std::string> GetViewNameStack() const;

private:
    friend class UIViewLayer;
    friend class ViewOverlays;
    struct Pool;
    UIView& TakeFromPool(const engine::Type& type);
    UIViewLayer& ObtainLayer(UIView& view);
    std::shared_ptr<UIViewState> Show(UIView& view);
    void ReleaseView(UIView& view);
    void ReleaseLayer(UIViewLayer& layer);
    void SortAndUpdateCurrentLayers();
    void ShiftFadeCameraLayer(int layer);
    float TakeFadingBackFills(int layer);
    void Update();

    std::vector<std::unique_ptr<UIViewLayer>> layerStack;
    std::vector<std::unique_ptr<UIViewLayer>> gone;          // freed in the next frame: one of them may be running
    std::vector<std::unique_ptr<BackFill>> fadingBackFills;  // of views that have gone
    std::map<const engine::Type*, std::unique_ptr<Pool>> pools;
    Handle<Object> root, poolRoot, fadeObject, fadeQuad;
    std::unique_ptr<Material> fadeMaterial;
    Color fadeColor{0, 0, 0, 1};
    float frontFill = 0, bottomViewZoneHeight = 0;
    struct Screen {
        Vec2 size{0, 0};
        Rect safeArea;
        float bottomZone = 0;
        friend bool operator==(const Screen&, const Screen&) = default;
    };
    Screen PresentScreen() const;
    Screen screen;  // for which the views were laid out
    On frame;
};

}  // namespace views
