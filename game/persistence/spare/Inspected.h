#pragma once

// Marks for tools that show what a player has: where a record's member stands there, and who gets to see it. The game itself
// reads neither.
//
//     CATEGORY("Money") VISIBILITY(Always) KEY("co") int Coins = 10;

#include "engine/types/Marks.h"

namespace persistence {

enum class VisibilityState { Hidden, Advanced, Always };

}  // namespace persistence

#define CATEGORY(name) MARK("Category", name)
#define VISIBILITY(state) MARK("Visibility", ::persistence::VisibilityState::state)
