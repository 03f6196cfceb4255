#include "game/home/MapIdle.h"

namespace home {

MapIdleHandler::MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens)
    : placements(placements),
      returned(screens.MidChange.Register([this](ChangeInfo change) { return AtChangeOfScreen(std::move(change)); })) {
    created = On(maps.StateCreated, [this](MainMapState& map) {
        ready = On(map.FullScreenReady, [this] { isWaitingToRunHook = true; });
        idle = map.MapIdleHook.Register([this](MainMapState&) { return OnMapIdle(); });
    });
}

Routine<> MapIdleHandler::AtChangeOfScreen(ChangeInfo change) {
    if (std::dynamic_pointer_cast<MainMapState>(change.NextOwner)) MapReturned.Raise();
    co_return;
}

Routine<bool> MapIdleHandler::OnMapIdle() {
    if (!std::exchange(isWaitingToRunHook, false)) co_return false;
    ActivateFeatures.Raise();
    if (!std::ranges::all_of(checkers, [](auto& doesAllow) { return doesAllow(); })) co_return false;
    co_return co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
}

}  // namespace home
