#pragma once

// What happens when the player comes to the map, or back to the game that he has left there for a while: features begin
// and end (Moment::Map in game/liveops/LiveFeature.h), also while the screen is still covered. Once the map is there and
// quiet the pop-ups of the placement MapIdle come up, and buttons that have news jump, until a task of the story is paid for.
//
// Whoever has just started the game may be on the map before the service has said what is on today: then all that waits for a
// moment, so that an event does not greet him on his second visit only. Whoever stays there past midnight meets the new day as
// soon as nothing else is on the screen.

#include "game/liveops/ButtonRegistration.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace foundation {
struct ChangeInfo;
}
namespace liveops {
class FeatureManager;
class Placements;
}  // namespace liveops

namespace story {
struct StoryEvents;
}

namespace home {

class MainMapStateFactory;

class MapIdleHandler {
public:
    MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens,
                   liveops::ButtonAreaRegistration& buttons, liveops::FeatureManager& features,
                   ConfigurationService& configuration, composition::ApplicationLifeCycleEvents& life,
                   story::StoryEvents& story);

    Event<> MapReturned;  // unseen, before the map is there again
    // While one of them answers false the map comes without pop-ups.
    void RegisterRunChecker(std::function<bool()> doesAllow) { checkers.push_back(std::move(doesAllow)); }
    // A pop-up that must not wait for his next visit only because a lesson has ended those of this one: they go on after it.
    void InsistOn(std::string popUp, std::function<bool()> isDue) {
        insisting.emplace_back(std::move(popUp), std::move(isDue));
    }
    void LevelEnded(bool isWon) { hasLost = !isWon; }
    // While one of them answers true all of that waits.
    void WaitWhile(std::function<bool()> isBusy) { others.push_back(std::move(isBusy)); }
    bool IsBusy() const {
        return std::ranges::any_of(others, [](auto& isBusy) { return isBusy(); });
    }

private:
    void PlayerComes();
    void PlayerReturns();
    Routine<> AtChangeOfScreen(ChangeInfo change);
    Routine<bool> OnMapIdle();
    Routine<> ShowNews();
    bool IsOneDue() const;

    liveops::Placements& placements;
    liveops::ButtonAreaRegistration& buttons;
    liveops::FeatureManager& features;
    const ConfigGetter<liveops::FeatureSideButtonAnimationsConfig> config;
    std::vector<std::function<bool()>> checkers, others;
    std::vector<std::pair<std::string, std::function<bool()>>> insisting;
    bool isWaitingToRunHook = false, isWaitingForNews = false;
    bool hasSeenScene = false;  // since he came to the map
    bool hasLost = false;       // the level from which he comes
    double readySince = 0;
    int64_t leftAt = 0;  // by the phone's clock
    On created, returned, ready, idle, animations, left, foreground, news, paid, scene;
    Fiber jumps{FiberBucket::Update};
};

}  // namespace home
