#pragma once

// All that is drawn of an object and of what lies below it fades, or comes:
//
//     co_await views::Fade(prompt, 1, 0, 0.5f);

#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace views {

Routine<> Fade(Handle<engine::Object> shown, float from, float to, float seconds);

}  // namespace views
