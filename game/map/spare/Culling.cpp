/*
 * At each move of the camera, tells the cullable things in the map's areas whether it sees their
 * bounds. RestsUnseen answers by switching its children off or on.
 */
#include "game/map/spare/Culling.h"

#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"

namespace map {

void RestsUnseen::SetCulled(bool isOutOfSight) {
    // The camera reports often; the children are touched only when the answer changes.
    if (std::exchange(isCulled, isOutOfSight) == isOutOfSight) return;
    for (auto& child : GetObject().Children()) child->SetActive(!isOutOfSight);
}

MapAreaObjectCulling::MapAreaObjectCulling(Map& map) : map(map), moved(map.Camera.Moved, [this] { Update(); }) {}

void MapAreaObjectCulling::Update() const {
    for (auto* area : map.AreasService.IterateComponents<MapArea>()) {
        auto* scene = map.AreaSceneController.TryGetAreaSceneFromName(NameOfArea(area->GetObject()));
        // An area for which no scene is found is still gone through.
        if (scene && !scene->Visible()) continue;
        for (auto* one : area->GetObject().FindAllBelow<IMapCullable>())
            if (one->CanBeCulled()) one->SetCulled(!map.Camera.Sees(one->Bounds()));
    }
}

}  // namespace map
