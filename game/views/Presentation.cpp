#include "game/views/Presentation.h"

#include "game/ui/Label.h"

namespace views {

Routine<> ShowCountdown(Countdown countdown) {
    while (countdown.label) {
        const int left = countdown.secondsLeft();
        if (left <= 0) {
            countdown.label->SetText(countdown.timeUp);
            co_return;
        }
        countdown.label->SetText(countdown.format(left));
        co_await Wait{countdown.every};
    }
}

}  // namespace views
