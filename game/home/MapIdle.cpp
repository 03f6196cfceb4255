#include "game/home/MapIdle.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FullScreenManager.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/ComesUp.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"
#include "game/story/StoryEvents.h"

namespace home {

MapIdleHandler::MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens,
                               liveops::ButtonAreaRegistration& buttons, liveops::FeatureManager& features,
                               ConfigurationService& configuration, composition::ApplicationLifeCycleEvents& life,
                               story::StoryEvents& story)
    : placements(placements),
      buttons(buttons),
      features(features),
      config(configuration.GetConfiguration<liveops::FeatureSideButtonAnimationsConfig>()),
      returned(screens.MidChange.Register([this](ChangeInfo change) { return AtChangeOfScreen(std::move(change)); })),
      left(engine::Application::FocusChanged,
           [this](bool isBack) {
               if (!isBack) leftAt = engine::Clock::UtcMilliseconds();
           }),
      foreground(life.ApplicationWillEnterForeground, [this] { PlayerReturns(); }),
      news(features.NewsCame, [this] { isWaitingToRunHook = isWaitingForNews = true; }),
      paid(story.TaskCompletedByCurrency,
           [this] {
               jumps.Terminate();
               this->buttons.DropNews();
           }),
      scene(story.TaskStarted, [this] {
          hasSeenScene = true;
          this->placements.SetOverrideCategoryViewLimit(liveops::PlacementCategory::Monetization, 0);
      }) {
    created = On(maps.StateCreated, [this](MainMapState& map) {
        ready = On(map.FullScreenReady, [this] { PlayerComes(); });
        idle = map.MapIdleHook.Register([this](MainMapState&) { return OnMapIdle(); });
        animations = map.MapIdleUiAnimationsHook.Register([this](MainMapState&) { return ShowNews(); });
    });
}

// What moved him goes with him into the next level, and nothing is for sale when he is back from it; nor when he has lost.
void MapIdleHandler::PlayerComes() {
    const bool hadScene = std::exchange(hasSeenScene, false), lost = std::exchange(hasLost, false);
    if (hadScene || lost)
        placements.SetOverrideCategoryViewLimit(liveops::PlacementCategory::Monetization, 0);
    else
        placements.RemoveOverrideCategoryViewLimit(liveops::PlacementCategory::Monetization);
    isWaitingToRunHook = isWaitingForNews = true;
    readySince = engine::Clock::RealTime();
}

// Who has only answered a message goes on where he was.
void MapIdleHandler::PlayerReturns() {
    constexpr int64_t aWhile = 5 * 60'000;
    if (engine::Clock::UtcMilliseconds() - leftAt < aWhile) return;
    hasSeenScene = false;
    placements.PlayerHasPlayed();
    PlayerComes();
}

Routine<> MapIdleHandler::AtChangeOfScreen(ChangeInfo change) {
    if (!std::dynamic_pointer_cast<MainMapState>(change.NextOwner)) co_return;
    features.MomentCame.Raise(liveops::Moment::Map);
    MapReturned.Raise();
}

Routine<bool> MapIdleHandler::OnMapIdle() {
    constexpr double longestWait = 3;  // for the service; seconds
    if (IsBusy()) co_return true;
    if (features.IsUpdatingFeatureLists() && engine::Clock::RealTime() < readySince + longestWait) co_return false;
    if (!std::exchange(isWaitingToRunHook, false)) co_return false;
    features.MomentCame.Raise(liveops::Moment::Map);  // the service may have told of some since
    if (!std::ranges::all_of(checkers, [](auto& doesAllow) { return doesAllow(); })) co_return false;
    const bool isEndedEarly = co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
    isWaitingToRunHook |= isEndedEarly && IsOneDue();
    co_return isEndedEarly;
}

bool MapIdleHandler::IsOneDue() const {
    return std::ranges::any_of(insisting, [this](auto& popUp) {
        auto& [id, isDue] = popUp;
        return isDue() && liveops::ComesUpOnMap(placements, id);
    });
}

// They may still jump while the player goes on.
Routine<> MapIdleHandler::ShowNews() {
    if (isWaitingToRunHook) return {};  // the pop-ups come first
    if (!jumps.IsTerminated()) return {};
    if (std::exchange(isWaitingForNews, false) && config->Enabled) jumps.Start(buttons.PlayNews());
    return {};
}

}  // namespace home
