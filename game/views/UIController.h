#pragma once

// What the game's own screens ask of the view manager; features need no more than Presentation.h.

#include "engine/scene/Template.h"
#include "game/foundation/FullScreenManager.h"
#include "game/views/Presentation.h"
#include "game/views/ViewManager.h"

namespace views {

class ViewPresentation final : public IViewPresentation {
public:
    explicit ViewPresentation(UIViewManager& manager) : manager(manager) {}
    bool IsAnimatingViews() const override { return manager.AnyViewsAnimating(); }
    std::shared_ptr<UIViewState> ShowView(UIView& view) override { return manager.ShowViewInstance(view); }
    Routine<std::any> ShowViewAndWait(UIView& view) override;
    void CloseAndDestroyView(UIView& view) override;
    Routine<> Hide(Handle<UIView> view) override;
    UIView* TopView() const { return manager.GetTopLayerView(); }

private:
    UIViewManager& manager;
};

// The same for the game's own screens, and what else they ask of the view manager. Every change of the full screen
// closes all views.
class UIController {
public:
    UIController(UIViewManager& manager, FullScreenManager& screens);

    Event<UIView&> ViewCreated, ViewDestroyed, ViewWillDisappear;

    template <class T = UIView> T& ShowView(const engine::Template& viewTemplate) {
        T& view = viewTemplate.Create<T>();
        manager.ShowViewInstance(view);
        return view;
    }
    void ShowViewInstance(UIView& view) { manager.ShowViewInstance(view); }
    Routine<std::any> ShowAndWaitForView(Handle<engine::Template> viewTemplate,
                                         std::function<void(UIView&)> viewShown = {});
    Routine<> FadeCameraFrontFill(float target, float duration) {
        return manager.FadeCameraFrontFill(target, duration);
    }
    float FrontFill() const { return manager.FrontFill(); }
    void SetFrontFill(float alpha) { manager.SetFrontFill(alpha); }
    UICamera* GetCameraFromView(UIView& view) const {
        return manager.FindCameraFromObjectLayer(view.GetObject().layer);
    }
    UIView* TopView() const { return manager.GetTopLayerView(); }
    bool AnyViewsAnimating() const { return manager.AnyViewsAnimating(); }

private:
    Routine<> CloseAllViews();

    UIViewManager& manager;
    On created, destroyed, disappearing, closeAll;
};

// Through black; every view closes unseen.
class DipToBlackFullScreenTransition : public IFullScreenTransition {
public:
    explicit DipToBlackFullScreenTransition(UIViewManager& views) : views(views) {}
    Routine<> TransitionOut() override {
        views.SetFrontFill(0);
        return views.FadeCameraFrontFill(1);
    }
    Routine<> TransitionIn() override { return views.FadeCameraFrontFill(0); }
    void FullyOut() override { views.CloseAll(); }

private:
    UIViewManager& views;
};

// The device's back button, Escape on a desktop. Every press is told; who listens asks whether it is meant for him.
class ViewBackButtonListener {
public:
    explicit ViewBackButtonListener(UIController& views);
    Event<> OnBackButtonDown;
    bool IsViewOnTop(const UIView& view) const { return views.TopView() == &view; }

private:
    UIController& views;
    On frame;
};

}  // namespace views
