#pragma once

// Questions to the places of a map:
//
//     if (AreAllAreaScenesLoaded(areas, FindAreaScenesWithProp(areas, "Fountain"))) …
//     camera.SwitchMap(GetSubAreaBoundsInfo(database, "Pond"));                        // it stays within that place

#include "game/map/AreaScenes.h"

namespace map {

using AreaSceneInfos = std::vector<const MapAreaSceneInfo*>;
AreaSceneInfos FindAreaScenesWithProp(const MapAreaSceneController& areas, const std::string& propId);
bool AreAllAreaScenesLoaded(const MapAreaSceneController& areas, const AreaSceneInfos& infos);  // of those on this map

MapBoundsInfo GetSubAreaBoundsInfo(const MapAreaSceneDatabase& database, const std::string& id);  // throws without one

}  // namespace map
