/*
 * Leads the player through the screens of a race, one coroutine per screen. Visit shows pending
 * news first, then a waiting prize, then the screen for the present state; intro, cooldown and
 * replay go on through ShowStart to the pond once a sprint has begun, and from the pond the next
 * level can start. LevelDecided gathers the outcome of levels in `unseen` and `gift`, which stay
 * until ShowJump presents them or a new sprint drops them. The race may change during any wait, so
 * its state is asked for again afterwards, and views held across waits are checked before use.
 */
#include "game/features/contests/battle-royale/BattleRoyaleScreens.h"

#include "game/economy/RewardGrid.h"
#include "game/features/contests/battle-royale/Opponents.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/Presentation.h"

namespace features::battle_royale {

using Identifiers = ContinuePurchasesIdentifiers;

// ---- From the map ----

// What he has not been told yet comes first.
Routine<> BattleRoyaleScreens::Visit(Views& views) {
    if (!race.IsOn()) co_return;
    const auto& data = race.Data();
    foundation::Log::Info(
        "BattleRoyale", "Running General Presentation Flow.\nProgressionState: {}\nProgress: {}\nNumber Of Players: {}",
        engine::TypeOf<State>.NameOf(static_cast<int>(race.GetState())), data.Progress,
        data.NumberOfPlayersInCurrentRun);
    co_await ShowNews(views);
    // The race may have ended while the news was open. A waiting prize then goes before the state,
    // so Completed reaches the replay offer only when no prize is waiting.
    if (!race.IsOn()) co_return;
    if (race.Data().IsPrizeWaiting()) co_return co_await ShowReward(views);
    switch (race.GetState()) {
        case State::Ready:
            co_return co_await ShowIntro(views);
        case State::InProgress:
            co_return co_await ShowMain(views);
        case State::Completed:
            co_return co_await ShowReplay(views);
        case State::Failed:
            co_return co_await ShowCooldown(views);
    }
}

// ---- A sprint begins ----

Routine<> BattleRoyaleScreens::ShowIntro(Views& views) {
    auto& view = services.assets.Create<BattleRoyaleIntroView>("Views/BattleRoyaleIntroView");
    view.Refresh(race.Meta().ProgressRequiredForCompletion, race.Meta().GetGrandPrize(), race.GetSecondsLeft(),
                 Player());
    // Locals are destroyed in reverse order, so `asks` goes before the fiber that its handler
    // starts. The same order is kept in ShowMain and Sell.
    Fiber info;
    On asks{view.InfoPressed, [&] { info.Start(ShowInfo(services.views)); }};
    const bool starts = co_await views::Ask<bool>(views, view, {{view.GoPressed, true}});
    services.reports.SendIntroResult(starts);
    // Whoever has seen it, also by himself, needs no pop-up for it any more.
    race.Remember(&Seen::InvitationPlacementShown, true);
    race.Remember(&Seen::ShouldShowCooldownPlacement, false);
    if (!starts) co_return;
    // The pop-up may have been open for long. If the race is no longer Ready, Visit chooses the
    // fitting screen instead of starting a sprint here.
    if (race.GetState() != State::Ready) co_return co_await Visit(views);  // he has gone on with his other phone
    if (race.StartSprint()) co_await ShowStart(views);
}

Routine<> BattleRoyaleScreens::ShowStart(Views& views) {
    co_await ShowFindingPlayers(views);
    // Without the check of Shown(), ShowInfo would return at once and the tutorial would count as
    // told though nobody saw it. The flag is saved only after the info has closed.
    if (!known->IsTutorialShown && race.Shown()) {
        co_await ShowInfo(views);
        known->IsTutorialShown = true;
        known.Save();
    }
    co_await ShowMain(views);
}

Routine<> BattleRoyaleScreens::ShowFindingPlayers(Views& views) {
    auto& view = services.assets.Create<BattleRoyaleFindingPlayersView>("Views/BattleRoyaleFindingPlayersView");
    // The same seed is used for the avatars on the pond and the reward screen; only their number
    // differs.
    const auto others = GetAvatars(SeedOf(race), view.CountOthers());
    view.Refresh(race.Meta().StartingNumberOfPlayers, Player(), others);
    co_await views.ShowViewAndWait(view);
}

Routine<> BattleRoyaleScreens::ShowInfo(Views& views) {
    if (!race.Shown()) co_return;  // it has just ended on his other phone
    auto& view = services.assets.Create<BattleRoyaleInfoView>("Views/BattleRoyaleInfoView");
    view.Refresh(Player());
    co_await views.ShowViewAndWait(view);
}

// ---- The pond ----

ProgressWidgetData BattleRoyaleScreens::Gather() const {
    constexpr int mostSeen = 100, platforms = 10;  // in a longer race they stand as on the first ones again
    const auto& meta = race.Meta();
    const auto& data = race.Data();
    // Limits the avatars and offsets, not the player counts shown. With 150 starting players there
    // are 100 avatars and 1000 offsets, while MaxPlayerCount stays 150.
    const int others = std::min(meta.StartingNumberOfPlayers, mostSeen);
    // Both "last seen" values equal the present ones, so there is no difference to animate.
    // ShowNews overwrites them with the older values to get a jump.
    ProgressWidgetData pond{.CurrentProgress = data.Progress,
                            .HighestAnimatedProgress = data.Progress,
                            .MaxProgress = meta.ProgressRequiredForCompletion,
                            .CurrentPlayerCount = data.NumberOfPlayersInCurrentRun,
                            .PlayerCountOnLastDisplay = data.NumberOfPlayersInCurrentRun,
                            .MaxPlayerCount = meta.StartingNumberOfPlayers,
                            .FeatureTimeLeft = race.GetSecondsLeft(),
                            .grandPrize = meta.GetGrandPrize(),
                            .PlayerAvatar = Player(),
                            .OpponentAvatars = GetAvatars(SeedOf(race), others),
                            .offsets = GetOffsets(SeedOf(race), others * platforms)};
    // A step named twice just writes the same gift again, as the reward is looked up by stage.
    // Where no tooltip items result, the step gets no entry.
    for (auto& one : meta.CustomSettings.StagesRewards)
        // Some may name a step twice, or what only a later version knows.
        if (auto gift = TooltipItems(services.inventory, meta.GetStageReward(one.Stage).ToItemAmount()); !gift.empty())
            pond.gifts[one.Stage] = std::move(gift);
    return pond;
}

// He has missed the next platform, and so have some of the others.
ProgressWidgetData BattleRoyaleScreens::GatherMiss() const {
    // The number of survivors is drawn anew on each call and changes just this copy, not the race.
    const float survivalRate = foundation::EngineRandom().RangeFloat(0.5f, 0.8f);
    ProgressWidgetData pond = Gather();
    pond.IsPlayerLoser = true;
    ++pond.CurrentProgress;
    // With 40 players and a rate of 0.6, 24 are left. One player at 0.5 would round to 0, so at
    // least 1 is kept.
    const auto left = static_cast<int>(std::nearbyint(survivalRate * static_cast<float>(pond.CurrentPlayerCount)));
    pond.CurrentPlayerCount = std::max(1, left);
    pond.FeatureTimeLeft = race.GetShownRest();
    return pond;
}

Routine<> BattleRoyaleScreens::ShowMain(Views& views) {
    if (!race.Shown()) co_return;
    auto& made = services.assets.Create<BattleRoyaleMainView>("Views/BattleRoyaleMainView");
    Handle<BattleRoyaleMainView> view = &made;
    view->progressWidget->Refresh(Gather());
    // Go is there only until the pond has been seen once in this sprint; later visits show the
    // pond without it.
    view->go->SetActive(!race.Shown()->HasSeenMainViewInCurrentSprint);

    bool plays = false;
    Fiber info;
    On asks{view->InfoPressed, [&] { info.Start(ShowInfo(services.views)); }};
    // The press only notes the wish and closes the view. The level starts below, after the pond
    // has closed and been marked as seen. If the race is already over, the press does no more than
    // close.
    On goes{view->GoPressed, [&] {
                plays = race.IsOn();
                view->CloseClicked();
            }};
    auto state = views.ShowView(*view);
    // Looks each frame whether the race has ended, to take Go away while the pond stays open. The
    // handle is checked because the view may be gone before the result is in.
    while (!state->ClosingResult.has_value()) {
        if (!race.IsOn() && view) view->go->SetActive(false);
        co_await Frame{};
    }
    co_await state->WaitForClose();
    race.Remember(&Seen::HasSeenMainViewInCurrentSprint, true);
    if (plays) services.levelFlows.StartNextLevelFlow();
}

void BattleRoyaleScreens::LevelDecided(Step step) {
    // Several levels not yet shown become one jump: after steps from 2 to 3 and from 3 to 4,
    // progressBefore stays 2. Whether he is out comes from the latest step.
    if (unseen) {
        step.progressBefore = unseen->progressBefore;
        step.playersBefore = unseen->playersBefore;
    }
    // Has to come before the move below, which takes the step's own list away. Gifts of earlier
    // levels are kept.
    gift.insert(gift.end(), step.gift.begin(), step.gift.end());
    unseen = std::move(step);
}

void BattleRoyaleScreens::ForgetNews() {
    unseen.reset();
    // The exchange empties `gift` before the first signal is raised, so a handler that asks
    // GiftNotSeen() finds nothing left.
    for (auto& item : std::exchange(gift, {})) services.visualInventory.VisualInventoryChanged.Raise(item.ItemId);
}

Routine<> BattleRoyaleScreens::ShowNews(Views& views) {
    if (!unseen) co_return;
    // The pond is built completely before ShowJump clears `unseen`. With progress 2 before and 4
    // now, the jump goes from 2 to 4; for a miss the target is one platform beyond his real
    // progress.
    ProgressWidgetData pond = unseen->isOut ? GatherMiss() : Gather();
    pond.HighestAnimatedProgress = unseen->progressBefore;
    pond.PlayerCountOnLastDisplay = unseen->playersBefore;
    if (unseen->isOut)
        co_await ShowJump<BattleRoyaleSprintFailedEndOfLevelView>(views, "Views/BattleRoyaleSprintFailedEndOfLevelView",
                                                                  std::move(pond));
    else
        co_await ShowJump<BattleRoyaleProgressView>(views, "Views/BattleRoyaleProgressView", std::move(pond));
}

// A tap closes it at any time, but a gift is opened first.
template <class V> Routine<> BattleRoyaleScreens::ShowJump(Views& views, std::string look, ProgressWidgetData data) {
    // News and gift are taken before the first wait, so a second call cannot show them again, and
    // what LevelDecided adds meanwhile is kept for the next time.
    unseen.reset();
    const auto present = std::exchange(gift, {});
    // Kept until the routine ends, and so until the present has been shown and the view has
    // closed.
    const auto withoutIt = present.empty() ? nullptr : services.visualInventory.HoldBack(present);
    Handle<V> view = &services.assets.Create<V>(look);
    view->progressWidget->Refresh(std::move(data));
    view->tapToContinue->SetActive(present.empty());
    if (race.GetState() == State::Completed) view->title->SetText(L::Get("You reached the chest!"));
    auto state = views.ShowView(*view);
    co_await Wait{0.7f};
    if (view) view->progressWidget->Play();
    while (view && !view->IsClosing() && view->progressWidget->IsAnimating()) co_await Frame{};
    // The present is shown even if the view has gone or was tapped away; only opening it on the
    // pond needs the view. The hint to tap, hidden until now, returns afterwards.
    if (!present.empty()) {
        if (view) co_await view->progressWidget->OpenGifts();
        co_await services.bought.Show(present, "BattleRoyaleStageReward");
        if (view) view->tapToContinue->SetActive(true);
    }
    co_await state->WaitForClose();
}

// ---- The chest ----

Routine<> BattleRoyaleScreens::ShowReward(Views& views) {
    co_await ShowNews(views);  // he jumps onto the isle
    // The prize may have been taken while the jump was shown. After Visit there is usually no news
    // left, and ShowNews returns at once.
    if (!race.Data().IsPrizeWaiting()) co_return;
    Handle<BattleRoyaleRewardView> view =
        &services.assets.Create<BattleRoyaleRewardView>("Views/BattleRoyaleRewardView");
    const int others = race.Data().NumberOfPlayersInCurrentRun - 1;
    const auto reward = race.Prize();
    // The number of others is passed as it is, but the avatars are limited to the view's places: 5
    // others with 3 places give 3 avatars, and -1 gives none.
    view->Refresh(others, reward.items.empty() ? 0 : reward.items.front().amount, Player(),
                  GetAvatars(SeedOf(race), std::clamp(others, 0, static_cast<int>(view->opponents.size()))));
    RewardGiver::Granted prize;
    // A second press does not claim again after a success; after a failed claim `prize` is still
    // empty, so the next press tries once more.
    On claims{view->GoPressed, [&] {
                  if (!prize) prize = race.TryToClaimRewards();
              }};
    auto state = views.ShowView(*view);
    while (!prize && race.Data().IsPrizeWaiting() && !state->ClosingResult.has_value()) co_await Frame{};
    // Reached when he closed the view or the prize stopped waiting; nothing was granted here, so
    // nothing is shown.
    if (!prize) co_return co_await state->Close();
    std::vector<ItemAmount> coins, besides;
    for (auto& item : prize->GetItems()) (item.ItemId == InventoryItem::Coin ? coins : besides).push_back(item);
    if (view) {
        view->go->SetActive(false);
        // Copied, so that the flying coins do not depend on the view still being there. The prize
        // is already granted, so without a view only the animation is left out.
        const Vec3 place = view->coin->transform.Position();
        std::vector<Routine<>> both;
        both.push_back(services.visualInventory.Animate(std::move(coins), [place](auto&) { return place; }));
        both.push_back(view->CountDownPrize());
        co_await FiberHelper::RunParallel(std::move(both));
    }
    co_await state->Close();
    co_await services.bought.Show(std::move(besides), "BattleRoyaleReward");
}

// ---- What costs coins ----

// The service may change it while he looks.
static FeaturePurchaseSettings SettingsOf(const BattleRoyale& race, std::string_view what) {
    // Any name other than the cooldown's gets the replay settings.
    const auto& types = race.Meta().CustomSettings.ContinuePurchaseTypesSettings;
    return what == Identifiers::CancelCooldownGameItemIdentifier ? types.CancelCooldown : types.ReplaySprint;
}

Routine<> BattleRoyaleScreens::ShowCooldown(Views& views) {
    race.Remember(&Seen::CancelCooldownPlacementShown, true);
    const auto settings = SettingsOf(race, Identifiers::CancelCooldownGameItemIdentifier);
    auto& view = services.assets.Create<BattleRoyaleCooldownView>("Views/BattleRoyaleCooldownView");
    view.Refresh(race.GetShownRest(), settings.CoinPrice, Player());
    view.ShowPurchase(settings.Enabled);
    // If the event ends before or together with the cooldown, no free sprint can follow: 600
    // seconds left with a cooldown of 900 is the last.
    if (race.GetSecondsLeft() <= race.GetCooldownSecondsLeft()) view.SayThatItWasTheLast();
    // Where no sprint is sold, it only tells how long he rests.
    const auto stays = [this, isSold = settings.Enabled] {
        // `isSold` is fixed when the view opens, so a later change of the setting does not switch
        // between the two rules.
        return isSold ? race.CanCancelCooldown() : race.GetState() == State::Failed && race.IsOn();
    };
    if (co_await Sell(views, &view, Identifiers::CancelCooldownGameItemIdentifier, settings.CoinPrice, stays))
        co_await ShowStart(views);
}

Routine<> BattleRoyaleScreens::ShowReplay(Views& views) {
    // Comes before Remember, so an offer that is not open does not count as shown.
    if (!race.CanReplaySprint()) co_return;
    race.Remember(&Seen::ReplaySprintPlacementShown, true);
    const auto settings = SettingsOf(race, Identifiers::ReplaySprintGameItemIdentifier);
    auto& view = services.assets.Create<BattleRoyaleReplaySprintView>("Views/BattleRoyaleReplaySprintView");
    view.Refresh(race.GetSecondsLeft(), settings.CoinPrice, Player());
    if (co_await Sell(views, &view, Identifiers::ReplaySprintGameItemIdentifier, settings.CoinPrice,
                      [this] { return race.CanReplaySprint(); }))
        co_await ShowStart(views);
}

Routine<bool> BattleRoyaleScreens::Sell(Views& views, Handle<BattleRoyalePurchaseView> view, std::string what,
                                        int price, std::function<bool()> isOffered) {
    bool wants = false, hasBought = false;
    Fiber info;
    On asks{view->InfoPressed, [&] { info.Start(ShowInfo(services.views)); }};
    On buys{view->GoPressed, [&] { wants = true; }};
    auto state = views.ShowView(*view);
    // Ends when he has bought, when the offer lapses or when the view closes. Presses only set
    // `wants`; the purchase itself runs here, one at a time.
    while (!hasBought && isOffered() && !state->ClosingResult.has_value()) {
        const int priceNow = SettingsOf(race, what).CoinPrice;
        // If the price goes from 100 to 120 while he looks, 120 is shown and a press made at 100
        // is dropped, so he pays no price he was not shown.
        if (view && std::exchange(price, priceNow) != priceNow) {
            view->ShowPrice(price);
            wants = false;  // he has not seen it yet
        }
        if (wants) hasBought = co_await Buy(view, what, price, isOffered);
        wants = false;  // also what he has tapped meanwhile
        // After a purchase the loop ends without losing a frame; otherwise this wait keeps it from
        // spinning within one frame.
        if (!hasBought) co_await Frame{};
    }
    co_await state->Close();
    // Purchases are reported in Buy, so this covers just the refusals, including offers that
    // lapsed. A cooldown view where nothing is sold reports none.
    if (!hasBought && SettingsOf(race, what).Enabled) services.reports.SendContinuePurchaseResult(what, false, price);
    co_return hasBought;
}

// The sprint begins in the frame in which it is paid.
Routine<bool> BattleRoyaleScreens::Buy(Handle<BattleRoyalePurchaseView> view, std::string what, int price,
                                       std::function<bool()> isOffered) {
    auto coins = services.visualInventory.CreateAnimator({.filter = IsPaidInCoins});
    auto purchase = std::make_shared<CoinPurchase>();
    purchase->CoinPrice = price;
    purchase->Rewards = {{Identifiers::ContinuePurchaseDomainIdentifier, what, 1}};
    // Lets the purchase ask again whether the offer still holds. Moving is fine here, since this
    // is Buy's own copy and Sell goes on using its own.
    purchase->isStillOffered = std::move(isOffered);
    const auto result = co_await services.shop.Purchase(purchase, "BattleRoyale");
    // Reported before the animation, so the report does not depend on the view or on how long the
    // coins fly.
    if (result.Success) services.reports.SendContinuePurchaseResult(what, true, price);
    if (result.Success && view) {
        // Held to the end of this block, so no tap gets in while the coins fly.
        const ui::InputLock lock;  // it closes by itself
        co_await coins->Animate([place = view->go->transform.Position()](auto&) { return place; });
    }
    co_return result.Success;
}

}  // namespace features::battle_royale
