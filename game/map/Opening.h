#pragma once

// A place opens before the player's eyes: the camera goes there, its thickets burst into leaves, the colours come back, and all
// that is tended pops up below the place's name.

#include "game/map/Map.h"

namespace map {

// A short text above the map, for a moment: its place on the map's pictures, and its size, 1 where a unit is a pixel.
Routine<> ShowOnBoard(std::string text, Vec2 place, float size);

Routine<> ShowOpening(Map& map, std::string areaName);

}  // namespace map
