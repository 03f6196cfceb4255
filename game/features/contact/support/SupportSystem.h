#pragma once

// How the player gets to his letters: from the settings.

#include "game/feature/MapButton.h"
#include "game/features/contact/support/Conversation.h"

namespace features::support {

struct UserSupportSystem : composition::SystemComposer {
    struct Needs {
        UserSupport& support;
        liveops::ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    MapButton inSettings{needs.buttons,
                         {.look = "Settings/UserSupportButton",
                          .clicked = [this] { return ShowConversation(); },
                          .badge = {.redNumber = [this] { return needs.support.CountNew(); }}}};

    Fiber asking;
    On booted{needs.life.BootCompleted, [this] { Ask(); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { Ask(); }};

private:
    void Ask();  // what there is to send, and what has come
    Routine<> ShowConversation();
};

}  // namespace features::support
