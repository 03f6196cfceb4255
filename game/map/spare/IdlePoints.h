#pragma once

// Places of a map at which somebody may idle, as data of that map; some belong to a thing and a person, who says something there.
//
//     if (auto* point = points->FindIdlePoint("Well")) …

#include "engine/base/Asset.h"
#include "game/map/Definitions.h"
#include "game/map/spare/Bearings.h"

namespace map {

struct IdlePointAction {
    FIELD() std::string actionID = "idle";
};
struct MapIdlepointData {
    FIELD() std::string IdlePointId;
    FIELD() map::Location Location;
    FIELD() std::string IdlePointTag;
    FIELD() std::vector<IdlePointAction> IdlePointActions;
    FIELD() CardinalDirection ChangeDirectionOnArrival = CardinalDirection::NONE;
};
struct MapPropIdlePointData {
    FIELD() map::Location Location;
    FIELD() std::string MapModelId;
    FIELD() std::string PropId;
    FIELD() std::string Speak;
};

class ASSET() MapIdlePoints : public engine::DataAsset {
public:
    FIELD() std::vector<MapIdlepointData> idlePoints;
    FIELD() std::vector<MapPropIdlePointData> propIdlePoints;
    const MapIdlepointData* FindIdlePoint(std::string_view id) const {
        const auto found = std::ranges::find(idlePoints, id, &MapIdlepointData::IdlePointId);
        return found == idlePoints.end() ? nullptr : &*found;
    }
};

}  // namespace map
