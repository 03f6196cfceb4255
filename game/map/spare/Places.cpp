/*
 * Finds areas by their props, tells whether they are loaded, and makes bounds for the camera from
 * one of them.
 */
#include "game/map/spare/Places.h"

#include "game/foundation/Collections.h"

namespace map {

// The pointers lead into the database and hold only as long as its list stays unchanged.
AreaSceneInfos FindAreaScenesWithProp(const MapAreaSceneController& areas, const std::string& propId) {
    AreaSceneInfos found;
    if (auto* database = areas.Database())
        for (auto& info : database->areaScenes)
            if (Contains(info.props, propId)) found.push_back(&info);
    return found;
}

bool AreAllAreaScenesLoaded(const MapAreaSceneController& areas, const AreaSceneInfos& infos) {
    return std::ranges::all_of(infos, [&](auto* info) {
        const auto* area = areas.TryGetAreaSceneFromName(info->areaName);
        // An area that is not on this map, or whose scene comes from another info, does not hold
        // up the answer.
        return !area || &area->Info != info || area->IsLoaded();
    });
}

MapBoundsInfo GetSubAreaBoundsInfo(const MapAreaSceneDatabase& database, const std::string& id) {
    const auto* info = database.GetAreaByName(id);
    if (!info) throw std::out_of_range("No area bounds info exists for ID " + id);
    return {id, info->seenAt, info->seenAt.Center()};
}

}  // namespace map
