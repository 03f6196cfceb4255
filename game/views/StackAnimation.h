#pragma once

// Views that make room: when a view with a ViewStackAnimationTrigger comes up, those below it leave by their own
// animators (ViewAnimators.h), and come back once it has gone.
//
//     view ShopView +ShopView +ViewStackAnimationTrigger disableOtherBackfillQuads=true

#include "game/composition/SystemComposer.h"
#include "game/views/ViewManager.h"

namespace views {

class COMPONENT() ViewStackAnimationTrigger : public Component {
public:
    FIELD() bool ignoreOtherTriggers = false;        // stays, whatever comes above it, and so do those below
    FIELD() bool disableOtherBackfillQuads = false;  // nor does what lies below stay dark
};

// On a view after which the others wait a moment before they come back.
class COMPONENT() ViewStackDelayNextAnimateIn : public Component {
public:
    FIELD() float delayDuration = 0;
};

class ViewAnimationAtStackChange {
public:
    explicit ViewAnimationAtStackChange(UIViewManager& views);

private:
    enum class State { Visible, Hidden, AnimatingOut, AnimatingIn };
    struct Moved {
        State state = State::Visible;
        Fiber fiber;
    };
    void Pushed(UIView& view);
    void Leaving(UIView& view);
    void Popped(UIView& view);
    // From the one at this place of the stack downwards, until one that triggers itself.
    std::vector<Handle<UIView>> ThoseFrom(int topmost) const;
    void MoveThose(int topmost, bool comeBack, bool backfill);
    Routine<> AnimateOut(Handle<UIView> view);
    Routine<> AnimateIn(Handle<UIView> view);
    void ToggleBackfill(UIView& view, bool show);
    void FadePanel(UIView& view, float opacity);

    UIViewManager& views;
    std::map<int, Moved> moved;  // by the view's object
    float delay = 0;             // before the next ones come back,
    double delaySince = 0;       // if they do so within it
    On pushed, leaving, popped;
};

struct ViewStackAnimationSystem : composition::SystemComposer {
    struct Needs {
        UIViewManager& views;
    } needs;
    ViewAnimationAtStackChange animation{needs.views};
};

}  // namespace views
