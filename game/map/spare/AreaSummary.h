#pragma once

// The places of the map that are in memory, in one line for reports of a crash:
//
//     SummarizeAreas(map.AreaSceneController)        // {Pond-12mb(Loaded)},{Orchard-8.5mb(Loading)}

#include "game/map/AreaScenes.h"

namespace map {

std::string SummarizeAreas(const MapAreaSceneController& areas);

}  // namespace map
