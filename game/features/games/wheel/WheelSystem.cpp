#include "game/features/games/wheel/WheelSystem.h"

#include "engine/scene/Colliders.h"
#include "game/analytics/Analytics.h"

namespace features::wheel {

constexpr auto place = "WheelOfFortune", filmCooldown = "WheelOfFortuneAdsCooldown";

Routine<> WheelSystem::Intro(views::IViewPresentation& views) {
    auto* data = event.Data();
    if (!data || data->HasShownIntroView || !assets.AreAssetsReady()) co_return;
    data->HasShownIntroView = true;
    event.Save();
    auto& view = assets.Create<WheelOfFortuneIntroView>("WheelOfFortuneIntroView");
    if (co_await views::Ask<bool>(views, view, {{view.OnContinueButtonClicked, true}})) co_await Visit();
}

// ---- A turn ----

std::optional<int> WheelSystem::SecondsToFilm() const {
    if (!wheel.Cost().HasOption("Ads") || !needs.films.MayOffer(place)) return std::nullopt;
    const auto rest = needs.timers.GetTimer(filmCooldown);
    return rest ? rest->GetTimeLeftInSeconds() : 0;
}

Spin WheelSystem::Turn() {
    const Spin spin = wheel.Turn();
    button.ShowTimeLeft();
    needs.analytics.LogEvent(WheelOfFortuneProgressedEvent{
        .FeatureInstanceId = event.Id(), .CurrentProgress = spin.progress, .ResetCount = event.Data()->Resets});
    return spin;
}

// What is won is his in the frame in which he has paid.
Routine<std::optional<Spin>> WheelSystem::Pay(Wish how) {
    std::optional<Spin> spin;
    if (how == Wish::FilmSpin) {
        co_await needs.films.Watch({place, {{"Spin", 1}}}, [&](auto&) {
            needs.timers.AddTimer(filmCooldown, wheel.Meta()->StepsConfig.CustomSettings.AdsCooldown);
            spin = Turn();
        });
        co_return spin;
    }
    std::shared_ptr<Purchase> purchase = std::make_shared<FreePurchase>();
    if (how == Wish::CoinsSpin) {
        auto coins = std::make_shared<CoinPurchase>();
        coins->CoinPrice = wheel.Cost().Coins();
        purchase = coins;
    }
    purchase->isGivenByBuyer = true;
    const char* tag = how == Wish::CoinsSpin ? "paidSpin|WheelOfFortune" : "freeSpin|WheelOfFortune";
    if ((co_await needs.shop.Purchase(purchase, tag)).Success) spin = Turn();
    co_return spin;
}

Routine<> WheelSystem::Show(Handle<WheelOfFortuneMainView> view, Spin spin) {
    const auto play = [view](this auto, Routine<> show) -> Routine<> {
        view->Play(std::move(show));
        while (view && view->IsPlaying()) co_await Frame{};
    };
    if (view) {
        view->controls->SetActive(false);
        co_await play(view->wheel->AnimateSpin(spin.prize));
    }
    co_await needs.rewards.Show(spin.won, DefaultRewardData{});
    if (view) co_await play(view->goalStand->AnimateProgress(spin.progress));
    if (view && spin.progress == wheel.Steps() - 1) co_await play(view->goalReward->Hop());  // it is near
    if (!spin.chest) co_return;
    DefaultGiftRewardData chest;
    chest.HasChestVisuals = true;
    chest.RewardTier = GiftRewardTier(4);  // the blue one, as on the tower
    co_await needs.rewards.Show(spin.chest, std::move(chest));
}

Routine<> WheelSystem::Visit() {
    if (!wheel.IsOn()) co_return;
    auto& made = assets.Create<WheelOfFortuneMainView>("WheelOfFortuneMainView");
    Handle<WheelOfFortuneMainView> view = &made;
    view->Initialize(needs.inventory, wheel);
    auto shown = needs.views.ShowView(*view);
    views::ScopedView closes{view};
    view->Play(view->OpenCurtains());
    while (view && !view->IsClosing() && wheel.IsOn()) {
        view->Refresh(wheel, SecondsToFilm());
        co_await Frame{};
        if (!view) break;
        const Wish wish = std::exchange(view->wish, Wish::None);
        if (wish == Wish::Close) break;
        if (wish == Wish::Info) {
            co_await needs.views.ShowViewAndWait(assets.Create<views::UIView>("WheelOfFortuneInfoView"));
        } else if (wish != Wish::None && wheel.SecondsOfRest() == 0) {
            if (const auto spin = co_await Pay(wish)) co_await Show(view, *spin);
            if (view && view->wish != Wish::Close) view->wish = Wish::None;  // what he has tapped meanwhile
        }
    }
    co_await shown->Close();
}

}  // namespace features::wheel
