#include "game/app/ScreenTransition.h"

namespace app {

Routine<> ClientFullScreenTransition::TransitionOut() {
    if (StoryControlsFades) co_return;
    if (std::exchange(firstTransitionOut, false) || !IsInAbTestGroup || UseSimpleLoadingScreen()) {
        views.SetFrontFill(0);
        co_await views.FadeCameraFrontFill(1);
        co_await FadedToBlack.InvokeAll();
    } else {
        loadingScreen = std::make_unique<LoadingScreen>(Foregrounds);
        co_await loadingScreen->InitializeLoadingScreen();
    }
}

// A loading screen that is there goes away here, whatever the settings say by now: nobody else would take it off.
Routine<> ClientFullScreenTransition::TransitionIn() {
    if (loadingScreen) {
        co_await loadingScreen->RunLoadingScreen();
        loadingScreen = nullptr;
    } else if (!StoryControlsFades) {
        co_await views.FadeCameraFrontFill(0);
    }
}

}  // namespace app
