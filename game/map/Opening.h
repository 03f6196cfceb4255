#pragma once

// A place opens before the player's eyes: the camera goes there, its thickets burst into leaves, the colours come back, and all
// that is tended pops up below the place's name.

#include "game/map/Map.h"

namespace map {

// A short text at a place of the map's pictures, for a moment. `view` is what is seen of them.
Routine<> ShowOnBoard(std::string text, Vec2 place, Rect view);

Routine<> ShowOpening(Map& map, std::string areaName);

}  // namespace map
