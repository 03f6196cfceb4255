#pragma once

// How the game shows its views: by ViewPresentation, which everybody has as the IViewPresentation of Presentation.h. Here are
// also those who hear of all views.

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

// Tells of all views that come and go. Every change of the full screen closes them.
class UIController {
public:
    UIController(UIViewManager& manager, FullScreenManager& screens);

    Event<UIView&> ViewCreated, ViewDestroyed, ViewWillDisappear;
    UIView* TopView() const { return manager.GetTopLayerView(); }

protected:
    UIViewManager& manager;

private:
    Routine<> CloseAllViews();
    On created, destroyed, disappearing, closeAll;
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
