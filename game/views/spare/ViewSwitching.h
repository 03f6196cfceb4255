#pragma once

// One view in place of all others, behind a fade to black.
//
//     switching.FadeAndSwitchView(Create<TitleView>("Title/TitleView"));
//     co_await switching.WaitForFadeAndSwitch();

#include "game/views/ViewManager.h"

namespace views {

class ViewSwitching {
public:
    explicit ViewSwitching(UIViewManager& views) : views(views) {}

    Event<> OnSwitchView;    // before anything changes
    Event<> OnFadedToBlack;  // the others are still there; not raised if there were none

    // A second call ends the first where it is.
    void SwitchView(UIView& view);                                // the others stay
    void FadeAndSwitchView(UIView& view) { Begin(view, false); }  // it is there as the black goes
    void FadeAndSwitchViewWithAnimation(UIView& view) { Begin(view, true); }

    bool IsFading() const { return isFadingToNewView || !fadingUp.IsTerminated(); }
    Routine<> WaitForFadeDown() const;
    Routine<> WaitForFadeUp() const;
    Routine<> WaitForFadeAndSwitch() const;

private:
    // Behind the black: the view is there at once, and has appeared when the black has gone.
    struct Unseen : UIViewLayerAnimation {
        explicit Unseen(ViewSwitching& switching) : switching(switching) {}
        Routine<> AnimateIn(Handle<UIView> view) override;
        Routine<> AnimateOut(Handle<UIView>) override { return {}; }
        ViewSwitching& switching;
    };
    void Begin(UIView& view, bool withAnimation);
    Routine<> Switch(Handle<UIView> view, bool fadesToBlack, bool withAnimation);

    UIViewManager& views;
    bool isFadingToNewView = false;
    Unseen unseen{*this};
    Fiber fiber, fadingUp;
};

}  // namespace views
