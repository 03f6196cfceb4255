#pragma once

// What is drawn comes and goes:
//
//     co_await views::Fade(prompt, 1, 0, 0.5f);

#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace views {

// With all that lies below it.
Routine<> Fade(Handle<engine::Object> shown, float from, float to, float seconds, engine::Curve curve = {});

// What joins a view that stands already. However it ends, it has its size then.
Routine<> PopIn(Handle<engine::Object> joining);

}  // namespace views
