#pragma once

// What the build finds out about the maps, so that the game need not open every bundle: which areas there are and where,
// which props and with which looks, and what stands in the way of those who walk.

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace map {

// Files of the content manifest, by name, from the packed bundles MAP_Area and MAP_Ground.
std::map<std::string, engine::Json> BakeMaps();

}  // namespace map
