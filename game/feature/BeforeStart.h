#pragma once

// What the player is asked between the loading bar and the start button, such as to agree to the terms:
//
//     On atStart = needs.beforeStart.Asked.Register([this] { return AskForConsent(); });

#include "game/foundation/HookList.h"

namespace features {

struct BeforeStart {
    BeforeStart() = default;
    HookList<> Update;  // comes first: who has to update is asked for nothing in a version that he can't play
    HookList<> Asked;
};

}  // namespace features
