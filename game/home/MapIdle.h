#pragma once

// What happens when the player comes to the map: features begin and end while the screen is still covered, or when the
// map has appeared and nothing else is going on; then the pop-ups of the placement MapIdle come up, and buttons that have
// news jump.
//
//     On atMap{map.MapReturned, [this] { activation.EndOrBegin(); }};

#include "game/home/HomeScreen.h"
#include "game/liveops/ButtonRegistration.h"
#include "game/liveops/Placements.h"

namespace home {

class MapIdleHandler {
public:
    MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens,
                   liveops::ButtonAreaRegistration& buttons, ConfigurationService& configuration);

    Event<> MapReturned;       // unseen, before the map is there again
    Event<> ActivateFeatures;  // it is there and quiet; once each time
    // While one of them answers false the map comes without pop-ups.
    void RegisterRunChecker(std::function<bool()> doesAllow) { checkers.push_back(std::move(doesAllow)); }

private:
    Routine<> AtChangeOfScreen(ChangeInfo change);
    Routine<bool> OnMapIdle();
    Routine<> ShowNews();

    liveops::Placements& placements;
    liveops::ButtonAreaRegistration& buttons;
    const ConfigGetter<liveops::FeatureSideButtonAnimationsConfig> config;
    std::vector<std::function<bool()>> checkers;
    bool isWaitingToRunHook = false, isWaitingForNews = false;
    On created, returned, ready, idle, animations;
    Fiber news{FiberBucket::Update};
};
using MapIdleHandlerSystemComposer = MapIdleHandler;  // its name in the game's composition

}  // namespace home
