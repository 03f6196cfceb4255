#include "game/app/ScreenTransition.h"

#include "game/ui/UICamera.h"

namespace app {

Routine<> ClientFullScreenTransition::TransitionOut() {
    if (StoryControlsFades) co_return;
    deaf = std::make_shared<ui::InputLock>();
    if (std::exchange(firstTransitionOut, false) || UseSimpleLoadingScreen()) {
        views.SetFrontFill(0);
        co_await views.FadeCameraFrontFill(1);
        isBlack = true;
    } else {
        const auto screen = loadingScreen = std::make_shared<LoadingScreen>(Foregrounds);
        co_await screen->InitializeLoadingScreen();
    }
}

// What covers the screen goes away here, whatever the settings say by now, and if a task has begun behind it: nobody else
// would take it off.
Routine<> ClientFullScreenTransition::TransitionIn() {
    deaf.reset();
    if (const auto screen = std::exchange(loadingScreen, nullptr)) {
        co_await screen->RunLoadingScreen();
    } else if (std::exchange(isBlack, false) || !StoryControlsFades) {
        co_await views.FadeCameraFrontFill(0);
    }
}

}  // namespace app
