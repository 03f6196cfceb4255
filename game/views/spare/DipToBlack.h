#pragma once

// From one screen to the next through black.

#include "game/foundation/FullScreenManager.h"
#include "game/views/ViewManager.h"

namespace views {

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

}  // namespace views
