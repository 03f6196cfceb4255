#pragma once

// How one full screen gives way to the next: the first time through black, then behind a loading screen.

#include "game/app/LoadingScreen.h"
#include "game/foundation/FullScreenManager.h"
#include "game/views/ViewManager.h"

namespace ui {
class InputLock;
}

namespace app {

class ClientFullScreenTransition : public IFullScreenTransition {
public:
    explicit ClientFullScreenTransition(views::UIViewManager& views) : views(views) {}

    Routine<> TransitionOut() override;
    Routine<> TransitionIn() override;
    void FullyOut() override { views.CloseAll(); }

    LoadingScreenForegrounds Foregrounds;
    std::function<bool()> UseSimpleLoadingScreen = [] { return false; };

    bool StoryControlsFades = false;  // a task plays and fades in its own time: changes of the screen are not covered

private:
    views::UIViewManager& views;
    bool firstTransitionOut = true;
    bool isBlack = false;                          // by this
    std::shared_ptr<ui::InputLock> deaf;           // until the next screen shows what a tap would begin there
    std::shared_ptr<LoadingScreen> loadingScreen;  // of the latest change: one may begin while another still ends
};

}  // namespace app
