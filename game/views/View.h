#pragma once

// Screens, dialogs and pop-ups. Read this first.
//
// A view is a component on the root of a template. Whoever shows it makes it, fills it, shows it and waits:
//
//     auto& view = Create<OutOfLivesView>("Lives/OutOfLivesView");
//     view.Initialize(price);
//     co_await presentation.ShowViewAndWait(view);                // until it is closed
//
//     bool wantsToQuit = co_await Ask<bool>(presentation, view,
//                                           {{view.OnQuitClicked, true}, {view.OnCloseClicked, false}});
//
// The template's buttons call the view's BUTTON members by name. The view manager (ViewManager.h) gives each view a
// layer of its own, with a camera, and darkens what lies below.

#include <any>

#include "engine/base/Asset.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace views {

using namespace ui;

// A component that animates a part of its view when the view comes and goes.
class UIViewAnimator : public Component {
public:
    virtual Routine<> AnimateIn() = 0;
    virtual Routine<> AnimateOut() = 0;
    virtual bool SupportsMultiplePerView() const { return true; }
};

class UIView;

// How a whole view comes and goes.
class UIViewLayerAnimation : public engine::DataAsset {
public:
    virtual Routine<> AnimateIn(Handle<UIView> view) = 0;
    virtual Routine<> AnimateOut(Handle<UIView> view) = 0;
};

class COMPONENT() REQUIRES(ui::UIElement) UIView : public Component {
public:
    FIELD() bool useFixedWidth = false;   // keeps the design width on wider screens
    FIELD() bool fillToAspect = false;    // fits the screen's shape into its design size
    FIELD() float maxAjustedWidth = 0;    // bound of the width on wide screens; 0: none
    FIELD() int PoolingAmount = 0;        // instances made ahead; with 0 released ones are destroyed
    FIELD() bool BlockOtherViews = true;  // takes all input, and darkens what is below
    FIELD() bool UseDefaultViewAnimator = true;
    FIELD() Handle<UIViewLayerAnimation> OverrideLayerAnimation;
    FIELD() bool UseBottomViewZone = false;
    FIELD() bool IgnoreSafeArea = false;
    FIELD() bool IgnoreVerticalSafeArea = false;
    FIELD() Color BackgroundColor{0, 0, 0, 0};
    FIELD() bool DisableViewAnalytics = false;

    Event<> OnClosed, OnClosedImmediately, OnReleased;
    Vec2 OriginalSize{0, 0};  // the design size
    // What this showing is about, such as a level or an offer: ids, never what a player has written.
    std::vector<std::string> Parameters;

    void Close(std::any result = 0);
    template <class T> void CloseWith(T result) { Close(std::any(result)); }
    void CloseImmediately();
    HANDLER void CloseClicked() {  // for buttons of views that ask nothing
        if (!IsClosing()) Close();
    }
    bool IsClosing() const { return ClosingResult.has_value(); }
    std::any ClosingResult;

    virtual bool ShowBackfillQuad() const { return BlockOtherViews; }
    virtual Vec2 CalculateViewSizeForScreen(Vec2 screenSize) const;
    virtual Routine<> AnimateIn() { return Animate(true); }
    virtual Routine<> AnimateOut() { return Animate(false); }
    Handle<UIViewLayerAnimation> GetViewLayerAnimation() const;

    // Sent to every component of the view that has a handler of the name.
    HANDLER virtual void ViewWillAppear() {}
    HANDLER virtual void ViewDidAppear() {}
    HANDLER virtual void ViewDidDisappear() {}
    HANDLER virtual void ScreenSizeChanged() {}
    virtual void ViewLoad() {}    // taken for a showing
    virtual void ViewUnload() {}  // back in its pool

    void LoadedFromPool();

protected:
    void Created() override;

private:
    Routine<> Animate(bool in);
};

// One showing of a view. Its result stays readable after the view has gone.
class UIViewState {
public:
    Handle<UIView> View;
    std::any ClosingResult;  // empty until the view has been released; 0 if it was closed without a result
    Routine<> WaitForClose();
    Routine<> Close();  // if nobody has, and waits until it has gone
    template <class T> T Result(T otherwise = {}) const {
        auto* result = std::any_cast<T>(&ClosingResult);
        return result ? *result : otherwise;
    }
};

// A view, or a part of one, that several games share: what one of them adds stands beside it as a component of type T.
template <class T> class ExtensibleView : public UIView {
public:
    T* Extension() const { return GetObject().template Get<T>(); }
};
template <class T> class ExtensibleVisual : public Component {
public:
    T* Extension() const { return GetObject().template Get<T>(); }
};

// Pins a view to a layer, out of the others' order.
class COMPONENT() ManualSortingViewComponent : public Component {
public:
    FIELD() bool IsManuallySorted = true;
    FIELD() int ManualSortingLayer = 30;
};

}  // namespace views
