#include "game/app/ScreenTransition.h"

namespace app {

Routine<> ClientFullScreenTransition::TransitionOut() {
    if (StoryControlsFades) co_return;
    if (std::exchange(firstTransitionOut, false) || UseSimpleLoadingScreen()) {
        views.SetFrontFill(0);
        co_await views.FadeCameraFrontFill(1);
        isBlack = true;
        co_await FadedToBlack.InvokeAll();
    } else {
        loadingScreen = std::make_unique<LoadingScreen>(Foregrounds);
        co_await loadingScreen->InitializeLoadingScreen();
    }
}

// What covers the screen goes away here, whatever the settings say by now, and if a task has begun behind it: nobody else
// would take it off.
Routine<> ClientFullScreenTransition::TransitionIn() {
    if (loadingScreen) {
        co_await loadingScreen->RunLoadingScreen();
        loadingScreen = nullptr;
    } else if (std::exchange(isBlack, false) || !StoryControlsFades) {
        co_await views.FadeCameraFrontFill(0);
    }
}

}  // namespace app
