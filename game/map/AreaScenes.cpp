#include "game/map/AreaScenes.h"

namespace map {

void MapAreaSceneDatabase::Initialize(std::string lodId) { currentLod = std::move(lodId); }

std::vector<const MapAreaSceneInfo*> MapAreaSceneDatabase::AreaScenes() const {
    std::vector<const MapAreaSceneInfo*> scenes;
    for (auto& scene : areaScenes)
        if (!currentLod || scene.lod == *currentLod) scenes.push_back(&scene);
    return scenes;
}

const MapAreaSceneInfo* MapAreaSceneDatabase::GetAreaByName(std::string_view areaName) const {
    for (auto* scene : AreaScenes())
        if (scene->areaName == areaName) return scene;
    return nullptr;
}

MapBoundsInfo MapAreaSceneDatabase::GetMapBoundsInfo() const {
    for (auto& zone : subAreaBounds)
        if (zone.zoneId == mapID) return zone;
    return {mapID, worldMin, worldMax};
}

bool MapAreaSceneController::IsLoading(float* minProgress) const {
    if (minProgress) *minProgress = 1;
    return false;
}
bool MapAreaSceneController::IsAreaLoaded(std::string_view areaName) const { return areas.GetArea(areaName); }

}  // namespace map
