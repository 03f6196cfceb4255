#pragma once

// What the player is asked between the loading bar and the start button, such as to update the game:
//
//     On atStart = needs.beforeStart.Asked.Register([this] { return AskForUpdate(); });

#include "game/foundation/HookList.h"

namespace features {

struct BeforeStart {
    BeforeStart() = default;
    HookList<> Asked;
};

}  // namespace features
