#include "game/features/ads/interstitials/Interstitials.h"

#include "game/home/HomeScreen.h"

namespace features::ads {

constexpr auto timeFormat = "yyyy-MM-dd HH:mm:ss";

bool SimpleInterstitialConfig::IsForMap(bool isWon) const {
    switch (Placement) {
        case InterstitialPlacement::MainMapOnWin:
        case InterstitialPlacement::GameBoardOnLoseAndMainMapOnWin:
            return isWon;
        case InterstitialPlacement::MainMapAlways:
        case InterstitialPlacement::GameBoardOnLoseAndMainMapAlways:
            return true;
        case InterstitialPlacement::GameBoardOnLose:
            break;
    }
    return false;
}

InterstitialPresenter::InterstitialPresenter(Services services)
    : services(services),
      config(services.configuration.GetConfiguration<InterstitialConfig>()),
      history(services.storage, "Interstitial", "ProviderManagerData"),
      latestFilm(services.storage, "ClientAds", "InterstitialsGracePeriod") {
    decided = On(services.results.LevelDecided, [this](const levelplay::LevelResult& level) {
        justPlayed = level.EndState;
        if (InterstitialRequirementsAreMet() && config->Interstitial->IsForMap(level.IsWon()))
            this->services.network.Request(AdFormat::Interstitial);
    });
    watched = On(services.films.Watched,
                 [this](auto&) { latestFilm.Save({this->services.day.Now().Format(timeFormat), true}); });
    returns = services.screens.PreChange.Register([this](ChangeInfo change) { return ReturnToMap(std::move(change)); });
    arrives = services.screens.PostChange.Register([this](ChangeInfo) { return Thank(); });
    created = On(services.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
        givesUp = flow.ContinueDismissedHook.Register([this](levelplay::LevelAttempt&) { return GiveUp(); });
    });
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
           !HasJustWatchedFilm();
}

bool InterstitialPresenter::HasJustWatchedFilm() const {
    const auto film = latestFilm.Load();
    const auto at = DateTime::Parse(film.Timestamp, timeFormat);
    return film.IsActive && at && services.day.Now() - *at < config->Interstitial->GracePeriod;
}

Routine<> InterstitialPresenter::ReturnToMap(ChangeInfo change) {
    if (!std::dynamic_pointer_cast<home::MainMapState>(change.NextOwner)) co_return;
    const auto played = std::exchange(justPlayed, std::nullopt);
    if (!played || !InterstitialRequirementsAreMet() || !services.network.IsReady(AdFormat::Interstitial)) co_return;
    const bool isWon = *played == levelplay::LevelEndState::Completed;
    if (config->Interstitial->IsForMap(isWon) && services.news.Begins("interstitials")) co_await Show("MainMap");
}

Routine<bool> InterstitialPresenter::GiveUp() {
    if (!InterstitialRequirementsAreMet() || !config->Interstitial->IsForBoard()) co_return false;
    if (services.network.IsReady(AdFormat::Interstitial)) co_await Show("GameBoard");
    services.network.Request(AdFormat::Interstitial);
    co_await Thank();
    co_return false;
}

Routine<> InterstitialPresenter::Show(const char* place) {
    services.analytics.LogEvent(AdConditionsMetToDisplayEvent{.Location = place});
    const auto earned = [this] {
        const int total = history.Load().TotalInterstitialsShown;
        history.Save({services.day.Now(), total + 1, ShownToday() + 1});
        const auto& reward = config->Interstitial->RewardAfterCompleting;
        if (reward && reward->Amount > 0 && services.inventory.DoesItemExist(reward->ItemId))
            thanks = services.rewards.Grant({*reward}, "interstitialReward");
        Completed.Raise();
    };
    co_await services.network.Show(AdFormat::Interstitial, place, earned);
}

Routine<> InterstitialPresenter::Thank() {
    const auto granted = std::exchange(thanks, nullptr);
    if (!granted) co_return;
    auto& view = Create<MessageBoxViewWithRewardItem>("Advertising/MessageBoxViewAds");
    SetSpriteForItem(services.inventory, *view.item, granted->GetItems().front().ItemId);
    views::ScopedView closed(&view);
    services.views.ShowView(view);
    co_await Wait{0.5f};
    QuickRewardData flight;
    flight.WorldPos = view.item->GetTransform().Position();
    view.item->GetObject().SetActive(false);  // it takes off
    co_await services.rewards.Show(granted, flight);
    co_await Wait{1};
}

}  // namespace features::ads
