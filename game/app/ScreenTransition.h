#pragma once

// How one full screen gives way to the next: through black.

#include "game/foundation/FullScreenManager.h"
#include "game/views/ViewManager.h"

namespace app {

class ClientFullScreenTransition : public IFullScreenTransition {
public:
    explicit ClientFullScreenTransition(views::UIViewManager& views) : views(views) {}

    HookList<> FadedToBlack;  // for what must happen unseen

    Routine<> TransitionOut() override;
    Routine<> TransitionIn() override;
    void FullyOut() override { views.CloseAll(); }

    // For the story, which fades in its own time.
    void RemoveBlack() { views.SetFrontFill(0); }
    void InstantBlack() { views.SetFrontFill(1); }
    bool IsCurrentlyBlack() const { return views.FrontFill() == 1; }
    Routine<> FadeToBlack(float duration);
    Routine<> FadeToMap(float duration);

private:
    views::UIViewManager& views;
};
using IVistelMapFullScreenTransition = ClientFullScreenTransition;

}  // namespace app
