#pragma once

// Alerts of the phone itself, for what must reach the player even when the game's own views can't.
//
//     if (co_await PlatformAlertView::Show("Delete?", "All progress is lost.", "Keep", "Delete") == 1) …

#include "engine/scene/Component.h"
#include "game/foundation/Routine.h"

namespace platform {

struct PlatformAlertView {
    // Waits until it is closed: 0 for the first button, 1 for the second, 2 if it was closed otherwise. With a single
    // button the answer means nothing.
    static Routine<int> Show(std::string title, std::string message, std::string button0Text,
                             std::string button1Text = {});
};

class COMPONENT() AndroidAlertViewNativeBridge : public engine::Component {
public:
    int ClosingResult = -1;
    HANDLER void AlertViewClosed(std::string response);
};

}  // namespace platform
