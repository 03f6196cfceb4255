#include "game/app/ScreenTransition.h"

namespace app {

Routine<> ClientFullScreenTransition::TransitionOut() { return FadeToBlack(0); }
Routine<> ClientFullScreenTransition::TransitionIn() { return views.FadeCameraFrontFill(0, 0); }

Routine<> ClientFullScreenTransition::FadeToBlack(float duration) {
    RemoveBlack();
    co_await views.FadeCameraFrontFill(1, duration);
    co_await FadedToBlack.InvokeAll();
}

Routine<> ClientFullScreenTransition::FadeToMap(float duration) {
    InstantBlack();
    co_await views.FadeCameraFrontFill(0, duration);
}

}  // namespace app
