#include "game/map/Definitions.h"

namespace map {

std::vector<std::string> MapsSetup::MapIDs() const {
    if (mapDefinitions.empty()) return mapIDs;
    std::vector<std::string> ids;
    for (auto& definition : mapDefinitions) ids.push_back(definition.ID);
    return ids;
}

const MapDefinition* MapsSetup::GetMapDefinition(std::string_view mapID) const {
    auto found = std::ranges::find(mapDefinitions, mapID, &MapDefinition::ID);
    return found == mapDefinitions.end() ? nullptr : &*found;
}

const std::string& MapsSetup::GetMapType(std::string_view mapID) const {
    if (auto* definition = GetMapDefinition(mapID)) return definition->Type;
    throw std::invalid_argument(fmt::format("Map ID {} is not defined", mapID));
}

std::string MapsSetup::GetMapIDForArea(std::string_view areaName) const {
    auto found = std::ranges::find(mapAreaAssignments, areaName, &MapAreaIDAssignment::areaName);
    return found == mapAreaAssignments.end() || found->mapId.empty() ? DefaultMapID : found->mapId;
}

Vec3 ClientGameSetup::OnGround(Vec2 onPicture) const {
    const Vec3 point = ToWorld(Vec3(onPicture, 0)), forward = Forward();
    return point - forward * (point.y / forward.y);
}

}  // namespace map
