#pragma once

// Places of a map at which somebody may idle, as data of that map; some belong to a thing and a person, who says something there.
//
//     if (auto* point = points->FindIdlePoint("Well")) …
//     const auto points = GenerateIdlePoints(map.AreasService);       // of the spots that stand on a map

#include "engine/base/Asset.h"
#include "game/map/Areas.h"
#include "game/map/Definitions.h"
#include "game/map/Residents.h"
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

inline engine::Event<const MapIdlePoints&> IdlePointsGenerated;  // for who keeps them

inline std::unique_ptr<MapIdlePoints> GenerateIdlePoints(const MapAreasService& areas) {
    auto points = std::make_unique<MapIdlePoints>();
    for (auto* spot : areas.IterateComponents<MapIdlepoint>()) {
        auto& point = points->idlePoints.emplace_back(spot->GetObject().name);
        point.Location.Position = spot->GetTransform().Position();
        point.IdlePointTag = spot->IdlePointTag;
        for (auto& action : spot->IdlePointActions) point.IdlePointActions.push_back({action});
    }
    IdlePointsGenerated.Raise(*points);
    return points;
}

}  // namespace map
