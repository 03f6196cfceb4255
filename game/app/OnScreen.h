#pragma once

// What the player could see and tap now, for a script that plays in his place.

#include "engine/base/Math.h"

namespace engine {
class Object;
}

namespace app {

engine::Object* FindActive(const std::string& name);  // by its name, or the end of its path
std::string WhatIsOnScreen();                         // the open views, each with its texts
std::optional<engine::Vec2> PlaceOf(engine::Object& object);

// What a story waits for until it is tapped, the most pressing first. None: it goes on by itself.
engine::Object* WhatTheStoryAwaits();

}  // namespace app
