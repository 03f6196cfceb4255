#include "game/map/Locations.h"

#include "engine/base/Clock.h"
#include "game/foundation/JsonSerializer.h"
#include "game/map/Pictures.h"

namespace map {

void MapDoor::OnClickDown() { pressedAt = engine::Clock::Time(); }

bool MapDoor::IsOpen() const {
    auto* area = GetObject().FindAbove<MapArea>();
    auto* prop = GetObject().Get<MapProp>();
    return (!area || area->isOpen) && (!prop || prop->IsBuilt());
}

void MapDoor::OnClicked() {
    constexpr double longest = 0.4;  // who holds it wants to choose how it looks
    if (engine::Clock::Time() - pressedAt < longest && IsOpen()) OwnerMap->DoorEntered.Raise(mapID);
}

MainMapLocationSwitch::MainMapLocationSwitch(FullScreenManager& screens, Map& map, IMapLoader& loader)
    : screens(screens),
      map(map),
      loader(loader),
      midChange(screens.MidChange.Register([this](ChangeInfo) { return Load(std::exchange(mapToSwitchTo, {})); })),
      entered(map.DoorEntered, [this](const std::string& mapId) {
          if (!this->map.IsStoryPlaying) SwitchLocation(mapId);
      }) {}

void MainMapLocationSwitch::SwitchLocation(const std::string& destinationMapId) {
    if (!change.IsTerminated()) return;
    mapToSwitchTo = destinationMapId;
    change.Start(screens.ChangeToSameScreen());
}

// Part of every change of the screen; others, with no map to go to, pass through.
Routine<> MainMapLocationSwitch::Load(std::string mapId) {
    if (mapId.empty()) co_return;
    co_await loader.LoadMap(mapId);
    float progress = 0;
    for (const double start = engine::Clock::Time();
         map.IsLoading(progress) && engine::Clock::Time() - start < MaxWaitTime;)
        co_await Frame{};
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
