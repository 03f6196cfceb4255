#include "game/features/games/wheel/WheelSystem.h"

#include "engine/base/Clock.h"
#include "engine/scene/Colliders.h"
#include "game/analytics/Analytics.h"
#include "game/economy/VisualInventory.h"

namespace features::wheel {

constexpr auto place = "WheelOfFortune";
static const FilmOffer film{place, {}, "spin"};

// Only who can turn it now is invited.
bool WheelSystem::MayInvite() const {
    const auto* data = event.Data();
    if (!data || !assets.AreAssetsReady() || !CanSpin()) return false;
    if (!data->HasShownIntroView) return true;
    const DateTime latest = latestInvitation.Load().Utc;
    return config->InvitesDaily &&
           (latest.Date() != needs.day.Utc().Date() || (wheel.Progress() == 0 && data->LastSpinUtc > latest));
}

Routine<> WheelSystem::Intro(views::IViewPresentation& views, bool& breakFlow) {
    if (!MayInvite()) co_return;
    event.Data()->HasShownIntroView = true;
    event.Save();
    latestInvitation.Save({needs.day.Utc()});
    auto& view = assets.Create<WheelOfFortuneIntroView>("WheelOfFortuneIntroView");
    breakFlow = co_await views::Ask<bool>(views, view, {{view.OnContinueButtonClicked, true}});
    if (breakFlow) co_await Visit();
}

// ---- A turn ----

std::optional<int> WheelSystem::SecondsToFilm() const {
    if (!wheel.Cost().HasOption("Ads") || !needs.films.MayOffer(place)) return std::nullopt;
    const int rest = wheel.Meta()->StepsConfig.CustomSettings.AdsCooldown;
    const double passed = needs.day.SecondsSince(latestFilm.Load().Utc);
    return passed < rest ? rest - static_cast<int>(passed) : 0;
}

void WheelSystem::RestFromFilms() const { latestFilm.Save({needs.day.Utc()}); }

Spin WheelSystem::Turn(int prize) {
    const Spin spin = wheel.Turn(prize);
    button.ShowTimeLeft();
    needs.analytics.LogEvent(WheelOfFortuneProgressedEvent{
        .FeatureInstanceId = event.Id(), .CurrentProgress = spin.progress, .ResetCount = event.Data()->Resets});
    return spin;
}

std::shared_ptr<Purchase> WheelSystem::PurchaseOf(int prize, int coins) const {
    std::shared_ptr<Purchase> purchase = std::make_shared<FreePurchase>();
    if (coins > 0) {
        auto paid = std::make_shared<CoinPurchase>();
        paid->CoinPrice = coins;
        // He may have to get himself coins first, and his other phone may turn it meanwhile, or a day begin.
        paid->isStillOffered = [this, prize, coins] {
            return CanSpin() && HasPrize(prize) && wheel.Cost().Coins() == coins;
        };
        purchase = paid;
    }
    for (auto& item : wheel.Meta()->Rewards.at(static_cast<size_t>(prize)).Reward)
        purchase->Rewards.push_back({WheelItems::type, item.ItemId, item.Amount});
    purchase->isGivenByBuyer = purchase->Rewards.empty();
    return purchase;
}

void WheelSystem::NoteNotSeen(const std::vector<RewardGiver::Granted>& won) const {
    NotSeen noted;
    for (auto& one : won)
        if (one) std::ranges::copy(one->GetItems(), std::back_inserter(noted.Items));
    notSeen.Save(noted);
}

// The game was closed while the wheel turned.
void WheelSystem::ShowNotSeen() const {
    if (!notSeen.Exists()) return;
    needs.gifts.ShowGranted(notSeen.Load().Items, place, "Lucky Wheel");
    notSeen.Delete();
}

// What is won is his in the frame in which he has paid.
Routine<std::optional<Spin>> WheelSystem::Pay(Wish how) {
    std::optional<Spin> spin;
    const int prize = wheel.Draw();
    if (how == Wish::FilmSpin) {
        const auto give = [&, meta = wheel.Meta()] {
            return needs.rewards.Grant(meta->Rewards.at(static_cast<size_t>(prize)).Reward, place);
        };
        co_await needs.films.Watch(film, [&](auto&) {
            // It has ended on his other phone, or has other prizes now, and he has earned his.
            if (!event.Data() || !HasPrize(prize)) return (void)give();
            RestFromFilms();
            booked.Start(Book(PurchaseOf(prize, 0)));
            // A day may have begun meanwhile: its free turn is still his.
            spin = wheel.Cost().IsFree() ? Spin{.prize = prize, .won = give()} : Turn(prize);
            NoteNotSeen({spin->won, spin->chest});
        });
        co_return spin;
    }
    const bool isPaid = how == Wish::CoinsSpin;
    const char* tag = isPaid ? "paidSpin|WheelOfFortune" : "freeSpin|WheelOfFortune";
    const int coins = isPaid ? wheel.Cost().Coins() : 0;
    const auto purchase = PurchaseOf(prize, coins);
    if (!(co_await needs.shop.Purchase(purchase, tag)).Success) co_return spin;
    spin = Turn(prize);
    NoteNotSeen({spin->won, spin->chest});
    spin->coins = coins;
    co_return spin;
}

Routine<> WheelSystem::Book(std::shared_ptr<Purchase> turnForFilm) const {
    co_await needs.shop.Purchase(std::move(turnForFilm), "adsSpin|WheelOfFortune");
}

// From their counter, which does not know yet what the turn has brought.
Routine<> WheelSystem::ShowPrice(int coins, Vec3 place) const {
    auto flight = needs.shown.CreateAnimator({.reportInstantly = false, .initialize = false});
    const int left = needs.shown.GetVisualAmount(InventoryItem::Coin);
    flight->AddAnimatingItem(InventoryItem::Coin, left + coins, left);
    co_await flight->Animate([place](auto&) { return place; }, false);
}

Routine<> WheelSystem::Show(Handle<WheelOfFortuneMainView> view, Spin spin) {
    const auto play = [view](this auto, Routine<> show) -> Routine<> {
        view->Play(std::move(show));
        while (view && view->IsPlaying()) co_await Frame{};
    };
    if (view && spin.coins > 0) co_await ShowPrice(spin.coins, view->coins->transform.Position());
    if (view) {
        view->controls->SetActive(false);
        view->ShowPrizes(needs.inventory, wheel);
        co_await play(view->wheel->AnimateSpin(spin.prize));
    }
    if (!view) co_return;  // the map has come anew, and shows what he has not seen here
    NoteNotSeen({spin.chest});
    co_await needs.rewards.Show(spin.won, DefaultRewardData{});
    while (view && !view->wheel->HasRewardSounded()) co_await Frame{};
    if (view) co_await play(view->goalStand->AnimateProgress(spin.progress));
    if (view && spin.progress == wheel.Steps() - 1) co_await play(view->goalReward->Hop());  // it is near
    if (!view || !spin.chest) co_return;
    DefaultGiftRewardData chest;
    chest.HasChestVisuals = wheel.Meta()->GoalReward.IsChest;
    if (chest.HasChestVisuals) chest.RewardTier = GiftRewardTier(4);  // the blue one, as on the tower
    NoteNotSeen({});
    co_await needs.rewards.Show(spin.chest, std::move(chest));
}

Routine<> WheelSystem::Visit() {
    if (!wheel.IsOn()) co_return;
    if (!std::exchange(event.Data()->HasShownIntroView, true)) event.Save();  // he has found it himself
    auto& made = assets.Create<WheelOfFortuneMainView>("WheelOfFortuneMainView");
    Handle<WheelOfFortuneMainView> view = &made;
    view->Initialize(needs.inventory, wheel);
    auto shown = needs.views.ShowView(*view);
    views::ScopedView closes{view};
    view->Play(view->OpenCurtains());
    std::optional<int> secondsToFilm;
    bool isFilmOffered = false;
    double nextLook = 0;  // at the films: the network is asked once a second
    while (view && !view->IsClosing() && wheel.IsOn()) {
        if (const double now = engine::Clock::RealTime(); now >= nextLook) {
            secondsToFilm = SecondsToFilm();
            nextLook = now + 1;
        }
        view->ShowPrizes(needs.inventory, wheel);
        view->Refresh(wheel, secondsToFilm);
        const bool mayWatch = view->film->IsActive() && secondsToFilm == 0;
        if (mayWatch && !std::exchange(isFilmOffered, true)) needs.films.Offered.Raise(film);
        co_await Frame{};
        if (!view || !wheel.IsOn()) break;
        const Wish wish = std::exchange(view->wish, Wish::None);
        if (wish == Wish::Close) break;
        if (wish == Wish::Info) {
            co_await needs.views.ShowViewAndWait(assets.Create<views::UIView>("WheelOfFortuneInfoView"));
        } else if (wish != Wish::None && wheel.SecondsOfRest() == 0) {
            const auto spin = co_await Pay(wish);
            if (spin) co_await Show(view, *spin);
            if (spin && wish == Wish::FilmSpin) RestFromFilms();  // anew: he has seen what it has brought
            nextLook = spin ? 0 : engine::Clock::RealTime() + Films::secondsUntilNext;
            if (view && view->wish != Wish::Close) view->wish = Wish::None;  // what he has tapped meanwhile
        }
    }
    co_await shown->Close();
}

}  // namespace features::wheel
