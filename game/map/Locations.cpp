#include "game/map/Locations.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/map/Pictures.h"
#include "game/map/PropAnimators.h"

namespace map {

void MapDoor::OnClickDown() { pressedAt = engine::Clock::Time(); }

bool MapDoor::IsOpen() const {
    auto* area = GetObject().FindAbove<MapArea>();
    auto* prop = GetObject().Get<MapProp>();
    return !isShut && (!area || area->isOpen) && (!prop || prop->IsBuilt());
}

void MapDoor::OnClicked() {
    constexpr double longest = 0.4;  // who holds it wants to choose how it looks
    if (engine::Clock::Time() - pressedAt >= longest || !IsOpen()) return;
    const auto knock = engine::Resources::Load<engine::Template>("VistelMap/Answers/Door");
    FiberCtrl::Pool.Run(ShowEffectAt(GetObject(), knock, 1), true);
    OwnerMap->DoorEntered.Raise(mapID);
}

MainMapLocationSwitch::MainMapLocationSwitch(Services services)
    : services(services),
      midChange(
          services.screens.MidChange.Register([this](ChangeInfo) { return Load(std::exchange(mapToSwitchTo, {})); })),
      entered(services.map.DoorEntered, [this](const std::string& mapId) {
          if (!this->services.map.IsStoryPlaying) SwitchLocation(mapId);
      }) {}

void MainMapLocationSwitch::SwitchLocation(const std::string& destinationMapId) {
    if (!change.expired()) return;
    auto flow = FlowOf("LocationSwitchFlow", [=, this] { return Change(destinationMapId); });
    change = flow;
    services.flows.Push(std::move(flow));
}

Routine<> MainMapLocationSwitch::Change(std::string destination) {
    const auto here = services.screens.Top();
    if (!co_await services.downloads.Fetch(SeenFirst(destination))) co_return;
    if (services.screens.IsChanging() || services.screens.Top() != here) co_return;  // he has begun a level meanwhile
    mapToSwitchTo = destination;
    co_await services.screens.ChangeToSameScreen();
}

// The rest may come while he is there.
content::PrerequisiteList MainMapLocationSwitch::SeenFirst(const std::string& mapId) const {
    content::PrerequisiteList bundles{content::BundlePrerequisite(GroundOf(mapId))};
    const auto setup = services.assets.LoadAsset<MapsSetup>();
    const auto* definition = setup ? setup->GetMapDefinition(mapId) : nullptr;
    const auto database = services.assets.LoadAsset<MapAreaSceneDatabase>(content::NameOf<MapAreaSceneDatabase>(mapId));
    if (definition && database)
        for (auto& area : database->areaScenes)
            if (area.seenAt.Contains(definition->start))
                bundles.push_back(content::BundlePrerequisite(area.assetBundleId.id));
    return bundles;
}

// Part of every change of the screen; others, with no map to go to, pass through.
Routine<> MainMapLocationSwitch::Load(std::string mapId) {
    if (mapId.empty()) co_return;
    co_await services.loader.LoadMap(mapId);
    co_await services.map.WaitForAreas(MaxWaitTime);
}

void MapPersistence::Save() {
    storage.Unsigned("Vistel", "Map")->Save(JsonSerializer::Encode(MapPrefsState{map.CurrentMap}));
}

std::string MapPersistence::GetLastMapId() const {
    return JsonSerializer::Decode<MapPrefsState>(storage.Unsigned("Vistel", "Map")->Load())
        .value_or(MapPrefsState())
        .LastMapID;
}

}  // namespace map
