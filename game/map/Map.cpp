#include "game/map/Map.h"

namespace map {

Map::Map(Needs needs) : AreasService(needs.areas), Props(needs.props), AreaSceneController(needs.areas) {
    auto& setup = SproutworkSetup::Get();
    if (!setup.defaultObjectsTemplate) throw std::logic_error("The map's setup has no default objects");
    Object& objects = setup.defaultObjectsTemplate->Create();
    objects.SetLayerBelow(Layer);
    Camera = objects.FindBelow<MapCamera>(engine::Inactive::Include);
    if (!Camera) throw std::logic_error("The map's default objects have no camera");
    Camera->SetStorage(needs.storage);
    InitializeMapComponents(objects, this);
    AreasService.AddArea(objects);
    SetVisible(false);
}

void Map::AddArea(Object& area) {
    auto* own = area.Get<MapObjectCustomLayer>();
    area.SetLayerBelow(own ? own->customLayer : Layer);
    InitializeMapComponents(area, this);
    AreasService.AddArea(area);
    Props.AddArea(area);
}

void Map::RemoveArea(Object& area) {
    Props.RemoveArea(area);
    AreasService.RemoveArea(area);
}

}  // namespace map
