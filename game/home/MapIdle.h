#pragma once

// What happens when the player comes to the map: features begin and end while the screen is still covered, or when the
// map has appeared and nothing else is going on; then the pop-ups of the placement MapIdle come up, and buttons that have
// news jump.
//
//     On atMap{map.MapReturned, [this] { activation.EndOrBegin(); }};
//
// Who has just started the game may be on the map before the service has said what is on today: then all that waits for a
// moment, so that an event does not greet him on his second visit only.

#include "game/home/HomeScreen.h"
#include "game/liveops/ButtonRegistration.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"

namespace home {

class MapIdleHandler {
public:
    MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens,
                   liveops::ButtonAreaRegistration& buttons, liveops::FeatureManager& features,
                   ConfigurationService& configuration);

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
    liveops::FeatureManager& features;
    const ConfigGetter<liveops::FeatureSideButtonAnimationsConfig> config;
    std::vector<std::function<bool()>> checkers;
    bool isWaitingToRunHook = false, isWaitingForNews = false;
    double readySince = 0;
    On created, returned, ready, idle, animations;
    Fiber news{FiberBucket::Update};
};

}  // namespace home
