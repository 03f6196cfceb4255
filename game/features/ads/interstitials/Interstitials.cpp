#include "game/features/ads/interstitials/Interstitials.h"

#include "game/home/HomeScreen.h"

namespace features::ads {

using economy::InventoryItem;

InterstitialPresenter::InterstitialPresenter(Services services)
    : services(services),
      config(services.configuration.GetConfiguration<InterstitialConfig>()),
      history(services.storage, "Interstitial", "ProviderManagerData") {
    decided = On(services.results.LevelDecided, [this](const levelplay::LevelResult& level) {
        justPlayed = level.EndState;
        if (level.IsWon() && InterstitialRequirementsAreMet()) this->services.network.Request(AdFormat::Interstitial);
    });
    watched = On(services.films.Watched, [this](auto&) { latestFilm = engine::Clock::RealTime(); });
    returns = services.screens.PreChange.Register([this](ChangeInfo change) { return ReturnToMap(std::move(change)); });
}

int InterstitialPresenter::ShownToday() const {
    const auto shown = history.Load();
    return shown.LastInterstitialShown.Date() == services.day.Now().Date() ? shown.InterstitialsShownToday : 0;
}

bool InterstitialPresenter::InterstitialRequirementsAreMet() const {
    const auto* active = services.rules.GetActiveInterstitialConfig();
    const auto* when = config->Interstitial.get();
    return active && when && !services.store.user->IsPayingUser && ShownToday() < active->DailyLimit &&
           services.day.Now() - history.Load().LastInterstitialShown >= active->MinimumSecondsBetweenInterstitials &&
           engine::Clock::RealTime() >= latestFilm + when->GracePeriod;
}

Routine<> InterstitialPresenter::ReturnToMap(ChangeInfo change) {
    if (!std::dynamic_pointer_cast<home::MainMapState>(change.NextOwner)) co_return;
    const auto played = std::exchange(justPlayed, std::nullopt);
    if (!played || !InterstitialRequirementsAreMet() || !services.network.IsReady(AdFormat::Interstitial)) co_return;
    const auto placement = config->Interstitial->Placement;
    const bool isItsTurn =
        placement == InterstitialPlacement::MainMapAlways ||
        (placement == InterstitialPlacement::MainMapOnWin && *played == levelplay::LevelEndState::Completed);
    if (isItsTurn && services.news.Begins("interstitials")) co_await Show();
}

Routine<> InterstitialPresenter::Show() {
    std::vector<std::string> running;
    for (const char* item : {InventoryItem::UnlimitedLives, InventoryItem::BoosterBomb_Unlimited,
                             InventoryItem::BoosterCross_Unlimited, InventoryItem::BoosterHelperMissile_Unlimited,
                             InventoryItem::BoosterMagic_Unlimited, InventoryItem::BoosterRocket_Unlimited})
        if (services.unlimitedItems.Exists(item)) running.emplace_back(item);
    const double start = engine::Clock::RealTime();
    if (!co_await services.network.Show(AdFormat::Interstitial, "MainMap")) co_return;

    const int total = history.Load().TotalInterstitialsShown;
    history.Save({services.day.Now(), total + 1, ShownToday() + 1});
    const int taken = std::min(static_cast<int>(std::ceil(engine::Clock::RealTime() - start)),
                               config->Interstitial->MaxUnlimitedItemsRestoreSeconds);
    if (taken > 0)
        for (auto& item : running) services.unlimitedItems.Add(item, taken, "AdsRestored");
}

}  // namespace features::ads
