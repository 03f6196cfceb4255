#pragma once

// What happens when the player comes to the map and nothing else is going on, once each time: first features begin and
// end, then the pop-ups of the placement MapIdle come up.
//
//     On activation{mapIdle.ActivateFeatures, [this] { Activate(); }};

#include "game/home/HomeScreen.h"
#include "game/liveops/Placements.h"

namespace home {

class MapIdleHandler {
public:
    MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements);

    Event<> ActivateFeatures;
    // While one of them answers false the map comes without pop-ups.
    void RegisterRunChecker(std::function<bool()> doesAllow) { checkers.push_back(std::move(doesAllow)); }

private:
    Routine<bool> OnMapIdle();

    liveops::Placements& placements;
    std::vector<std::function<bool()>> checkers;
    bool isWaitingToRunHook = false;
    On created, ready, idle;
};
using MapIdleHandlerSystemComposer = MapIdleHandler;  // its name in the game's composition

}  // namespace home
