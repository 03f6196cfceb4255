#include "game/home/MapIdle.h"

#include "engine/base/Clock.h"

namespace home {

MapIdleHandler::MapIdleHandler(MainMapStateFactory& maps, liveops::Placements& placements, FullScreenManager& screens,
                               liveops::ButtonAreaRegistration& buttons, liveops::FeatureManager& features,
                               ConfigurationService& configuration)
    : placements(placements),
      buttons(buttons),
      features(features),
      config(configuration.GetConfiguration<liveops::FeatureSideButtonAnimationsConfig>()),
      returned(screens.MidChange.Register([this](ChangeInfo change) { return AtChangeOfScreen(std::move(change)); })) {
    created = On(maps.StateCreated, [this](MainMapState& map) {
        ready = On(map.FullScreenReady, [this] {
            isWaitingToRunHook = isWaitingForNews = true;
            readySince = engine::Clock::RealTime();
        });
        idle = map.MapIdleHook.Register([this](MainMapState&) { return OnMapIdle(); });
        animations = map.MapIdleUiAnimationsHook.Register([this](MainMapState&) { return ShowNews(); });
    });
}

Routine<> MapIdleHandler::AtChangeOfScreen(ChangeInfo change) {
    if (!std::dynamic_pointer_cast<MainMapState>(change.NextOwner)) co_return;
    features.MomentCame.Raise(liveops::Moment::Map);
    MapReturned.Raise();
}

Routine<bool> MapIdleHandler::OnMapIdle() {
    constexpr double longestWait = 3;  // for the service; seconds
    if (features.IsUpdatingFeatureLists() && engine::Clock::RealTime() < readySince + longestWait) co_return false;
    if (!std::exchange(isWaitingToRunHook, false)) co_return false;
    features.MomentCame.Raise(liveops::Moment::Map);  // the service may have told of some since
    ActivateFeatures.Raise();
    if (!std::ranges::all_of(checkers, [](auto& doesAllow) { return doesAllow(); })) co_return false;
    co_return co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
}

// They may still jump while the player goes on.
Routine<> MapIdleHandler::ShowNews() {
    if (std::exchange(isWaitingForNews, false) && config->Enabled) news.Start(buttons.PlayNews());
    return {};
}

}  // namespace home
