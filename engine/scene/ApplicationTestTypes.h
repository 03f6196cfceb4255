#pragma once

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"

namespace engine {

void TakeBackQuit();  // the game has closed itself, and the test opens it again

// The player puts his phone away, and comes back to a game that was not closed.
inline void HideFor(int64_t seconds) {
    Application::SetHidden(true);
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + seconds * 1000);
    Application::SetHidden(false);
}

}  // namespace engine
