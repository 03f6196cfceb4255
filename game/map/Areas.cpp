#include "game/map/Areas.h"

#include "game/foundation/Texts.h"
#include "game/map/Definitions.h"

namespace map {

void InitializeMapComponents(Object& area, IMap* map) {
    std::vector<Handle<MapComponent>> components;
    for (auto* component : area.FindAllBelow<MapComponent>(engine::Inactive::Include)) components.push_back(component);
    using Order = MapComponentInitializationOrder;
    for (auto order : {Order::Default, Order::Second, Order::Last})
        for (auto& component : components)
            if (component && component->IntializationOrder() == order) component->Initialize(map);
}

std::string IdOf(const Component& component) {
    auto* id = component.GetObject().Get<MapObjectID>();
    return id ? id->Id() : "";
}

std::string NameOfArea(const Object& area) {
    constexpr std::string_view mark = "(Clone)";
    std::string name = area.name;
    for (size_t at; (at = name.find(mark)) != name.npos;) name.erase(at, mark.size());
    return std::string(Trim(name));
}

void MapAreasService::AddArea(Object& area) {
    areas.emplace_back(area);
    IndexObjects();
    MapAreaAdded.Raise(area);
}

void MapAreasService::RemoveArea(Object& area) {
    std::erase_if(areas, [&](auto& one) { return !one || one == &area; });
    IndexObjects();
    MapAreaRemoved.Raise(area);
}

void MapAreasService::IndexObjects() {
    ids.clear();
    for (auto* one : IterateComponents<MapObjectID>()) ids.try_emplace(one->Id(), one);
}

Object* MapAreasService::Find(std::string_view id) const {
    auto found = ids.find(id);
    return found != ids.end() && found->second ? &found->second->GetObject() : nullptr;
}

Object* MapAreasService::GetArea(std::string_view name) const {
    for (auto& area : areas)
        if (area && NameOfArea(*area) == name) return area.Get();
    return nullptr;
}

bool MapAreasService::IsAreaVisible(std::string_view name) const {
    auto* area = GetArea(name);
    return area && area->IsActiveInHierarchy();
}

bool MapAreasService::Visible() const {
    for (auto& area : areas)
        if (area) return area->IsActive();
    return true;
}

void MapAreasService::SetVisible(bool visible) {
    for (auto& area : areas)
        if (area) area->SetActive(visible);
}

std::string MapAreasService::GetMapIDForArea(const std::string& areaName) const {
    const auto setup = assets.LoadAsset<MapsSetup>();
    return setup ? setup->GetMapIDForArea(areaName) : MapsSetup::DefaultMapID;
}

}  // namespace map
