/*
 * Asks the player who is out of moves, or wants to leave, whether he goes on, and breaks a heart
 * if he doesn't. Both dialogs work alike: a coroutine creates the view, lets callbacks write the
 * answer into its own local variables, and looks at these once a frame until there is an answer or
 * the view has got a closing result. Until the routine ends the callbacks stay connected, so an
 * answer can still change while the heart breaks. Then the losses are reported, the view is closed
 * and the answer returned. Buying a continue runs in a fiber of its own beside that loop.
 */
#include "game/levelplay/LeaveViews.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/PlayLevel.h"
#include "game/ui/Label.h"

namespace levelplay {

static void ShowGoalsLeft(match3::ObjectiveGrid* grid, PlayLevelImplementation& game) {
    if (grid) grid->Initialize(*game.Level.GetLevelAsset(), &game.Board()->Simulation());
}

// ---- The heart ----

void HeartButtonImpactAnimator::SetLives(int lives) {
    // The number is remembered even without a label, since Animate() counts down from it. As it
    // begins at -1, the first real count is written too.
    if (std::exchange(shownLives, lives) != lives && amount) amount->SetText(std::to_string(lives));
}

Routine<> HeartButtonImpactAnimator::Animate(int levelNumber) {
    // With lastLevel 20, level 20 still shows the animation and level 21 returns at once, without
    // any wait.
    if (!heart || (lastLevel > 0 && levelNumber > lastLevel)) co_return;
    if (particleEffectAtStart) particleEffectAtStart->Play();
    if (levelNumber <= lastLevelOfFright) co_await TakeFright();
    // Both times count from the start of the "Broken" track, so the second wait is only the
    // difference, 0.45 seconds.
    constexpr float untilItBreaks = 0.3f, untilItFalls = 0.75f;
    const auto breaking = heart->GetTracks().Set(0, "Broken", false);
    co_await Wait{untilItBreaks};
    audio::Sounds::Play("LifeLost");
    // Only the label counts down here; the lives themselves are not touched. Zero stays zero.
    SetLives(std::max(shownLives - 1, 0));
    co_await Wait{untilItFalls - untilItBreaks};
    if (amount) amount->GetObject().SetActive(false);  // it would hang in the air
    // What is left of the track: one of 1.25 seconds has 0.5 to go after the two waits.
    co_await Wait{breaking->Duration() - untilItFalls};
    if (particleEffectAtEnd) particleEffectAtEnd->Play();
    co_await Wait{endDelay};
}

// No coroutine itself: it returns the routine that Animate() makes. Its locals are gone by the
// time that runs, so the lambda takes the rest position by value and refers to the component's
// transform, not to a local.
Routine<> HeartButtonImpactAnimator::TakeFright() {
    auto& transform = GetTransform();
    const Vec3 rest = transform.LocalPosition();
    return FiberAnimation::Animate(animationDuration, [=, this, &transform](float part) {
        // The movement curves are offsets from the rest position, but scale and angles are set
        // outright. The curves therefore have to end at offset 0 and the normal scale and angles
        // if the heart is to look as before.
        transform.SetLocalPosition(
            rest + Vec3(movementXCurve.Evaluate(part), movementYCurve.Evaluate(part), movementZCurve.Evaluate(part)));
        transform.SetLocalScale(scaleCurve.Evaluate(part));
        transform.SetLocalAngles(
            {rotationXCurve.Evaluate(part), rotationYCurve.Evaluate(part), rotationZCurve.Evaluate(part)});
    });
}

// Cheap enough to be called in each frame: the text is written only if the count has changed. The
// heart's being active is also what BreakHeart() goes by.
void LeaveLevelViews::ShowHeart(HeartButtonImpactAnimator& heart, const PlayLevelImplementation& game) const {
    heart.SetLives(lives.GetLivesCount());
    heart.GetObject().SetActive(game.Context().ConsumesNormalLives() && !lives.HasUnlimitedLives());
}

Routine<> LeaveLevelViews::BreakHeart(Handle<HeartButtonImpactAnimator> heart, PlayLevelImplementation& game) const {
    if (!heart) co_return;
    ShowHeart(*heart, game);  // he may have got lives since the view came, or an hour without end
    if (!heart->GetObject().IsActive()) co_return;
    // The handle is captured by value and asked again as the animation goes on, because the view
    // may be destroyed while the heart breaks.
    co_await FiberHelper::RunWhile(heart->Animate(game.Level.HumanNumber()), [heart] { return heart != nullptr; });
}

void LeaveLevelViews::TellOfLosses(const QuitConsequencesContainer& losses, const PlayLevelImplementation& game,
                                   bool playsOn) const {
    for (auto& [feature, shown, report, isThere] : losses.Losses) {
        // A report of the feature's own comes first. Without one, the label below the shown object
        // supplies the words, and if there is none either, the loss is sent with an empty text.
        const auto* words = shown && report.empty() ? shown->FindBelow<ui::UILabel>() : nullptr;
        ReactedToLoss.Raise({playsOn, game.Level.HumanNumber(), feature, words ? words->text : report});
    }
}

// ---- More moves ----

void OutOfMovesView::Update() {
    constexpr float longEnough = 0.5f;
    // Touches at 0.2 and 0.4 seconds put the end of the pause at 0.9. Unscaled time keeps counting
    // if the game's time is slowed or stopped.
    pause = engine::Input::AnythingWentDown() ? 0 : pause + engine::Clock::UnscaledFrameTime();
    // Once set it stays set, so the very tap on a button, which puts the pause back to 0, still
    // counts.
    hasPaused |= pause >= longEnough;
}

Routine<KeepPlayingResult> LeaveLevelViews::OfferMoreMoves(PlayLevelImplementation& game) {
    // Comes before GetMovesToAdd(), so that the present fail already counts for the number of
    // moves offered.
    movesFromFails.Failed();
    auto& view = Create<OutOfMovesView>(game.Context().OutOfMovesView());
    auto* item = catalog.GetCatalogItem(economy::CatalogItemIdentifier::Continue);
    // Fixed for as long as this offer stands: the label, the purchase and the result all use this
    // number.
    const int moves = movesFromFails.GetMovesToAdd();
    view.movesLabel->SetText(L::Format(moves == 1 ? "+{0} move" : "+{0} moves", moves));
    view.continueLabel->SetText(L::Get("Play On") + "  [C] " + L::FormatNumber(item ? item->CoinPrice() : 0));
    ShowHeart(*view.lives, game);
    for (auto& grid : {view.objectiveGrid, view.aboveLosses}) ShowGoalsLeft(grid.Get(), game);
    view.losses->Refresh();

    // Declared before the fiber and the subscriptions, which refer to it, and so destroyed after
    // them.
    Offer offer{.moves = moves};
    Fiber purchase;
    views::ScopedView closed(&view);
    On dismissed{view.CloseClicked, [&] {
                     // A purchase that is under way may still take coins: it has to come to its end.
                     if (!offer.isBuying) offer.isClosed = true;
                 }};
    On bought{view.ContinueClicked, [&] {
                  if (!offer.isBuying && !offer.isClosed) purchase.Start(BuyContinue(offer, item));
              }};
    On otherwise{AdditionalReasonTriggered, [&](const KeepPlayingResult& result) {
                     // The first result that lets him go on stands, and later ones are ignored.
                     // One that comes after he has dismissed the view is still taken.
                     if (offer.result.shouldContinue) return;
                     offer.result = result;
                     if (result.continueType == ContinueType::Purchase) offer.result.moves = moves;  // as promised
                     offer.isClosed = true;
                 }};
    auto state = views.ShowView(view);
    while (!offer.isClosed && !state->ClosingResult.has_value()) {
        ShowHeart(*view.lives, game);  // one may come back meanwhile
        view.losses->Refresh();
        // The mark is shown only if there is something to lose and no active giveUp object in this
        // view.
        if (view.wayOut)
            view.wayOut->SetActive(!view.losses->Losses.empty() && !(view.giveUp && view.giveUp->IsActive()));
        co_await Frame{};
    }
    purchase.Terminate();
    // Only a purchase with coins sets the price. Each picture flies to the same point, which is
    // read before the wait.
    if (offer.price && !state->ClosingResult.has_value()) {
        const Vec3 button = view.continuePivot->transform.Position();
        co_await offer.price->Animate([button](auto&) { return button; });
    }
    offer.price = nullptr;
    // Taken before the wait, as the view may be gone after it; the handle can then be checked
    // without touching the view.
    const Handle losses = view.losses;
    if (!state->ClosingResult.has_value())  // what he gets while his heart breaks still saves it
        co_await FiberHelper::RunWhile(BreakHeart(view.lives, game), [&offer] { return !offer.result.shouldContinue; });
    if (losses) TellOfLosses(*losses, game, offer.result.shouldContinue);
    co_await state->Close();
    co_return offer.result;
}

// For the price that he sees, and as many moves, whatever has changed since.
Routine<> LeaveLevelViews::BuyContinue(Offer& offer, const economy::CatalogItem* item) {
    if (!item) co_return;
    offer.isBuying = true;
    // Clears the flag on each way out, also the early return below, so that he can close the view
    // or try again after a failed purchase.
    OnExit done([&offer] { offer.isBuying = false; });
    // Has to exist before the purchase, to notice the coins as they go.
    auto price = visualInventory.CreateAnimator({.filter = economy::IsPaidInCoins});
    // A copy, so that the condition set below does not stick to the catalog's own purchase.
    const auto purchase = item->Purchase->Clone();
    const auto hasOne = [this] { return inventory.GetAmount("Continue") > 0; };
    purchase->isStillOffered = [hasOne] { return !hasOne(); };  // one may come with his coins
    co_await shop.Purchase(purchase, "OutOfMoves");
    // The inventory decides whether it worked, not the shop's answer. A continue that came along
    // with bought coins counts as well.
    if (!hasOne()) co_return;
    inventory.Consume("Continue", 1, "OutOfMoves");
    MovesBought.Raise(offer.moves);
    offer.result = {offer.moves, true, ContinueType::Coins};
    offer.price = price;
    // Set after result and price, with no wait in between, so the loop in OfferMoreMoves() finds
    // both when it sees the offer closed.
    offer.isClosed = true;
}

// ---- Leaving ----

Routine<bool> LeaveLevelViews::AskToAbandonLevel(PlayLevelImplementation& game) {
    auto& view = Create<AbandonLevelView>(game.Context().AbandonLevelView());
    ShowHeart(*view.lives, game);
    // Decided once, as the view opens: the warning about the life gives way to a heading for the
    // goals, and the panel closes the gap, from a height of 600 to 484, for example.
    if (!view.lives->GetObject().IsActive()) {
        view.warning->SetText(L::Get("Still missing:"));
        constexpr float heartHeight = 116;  // which would be a hole
        auto& panel = *ui::GetElement(*view.losses->GetObject().Parent());
        panel.SetSizeAndDoLayout(panel.Size() - Vec2(0, heartHeight));
    }
    ShowGoalsLeft(view.objectiveGrid.Get(), game);
    view.losses->Refresh();

    // Empty as long as he hasn't answered, which is different from false.
    std::optional<bool> stays;
    // Staying wins: true after false turns the answer round, but false after true leaves it true.
    const auto answer = [&stays](bool value) { return [&stays, value] { stays = stays.value_or(false) || value; }; };
    views::ScopedView closed(&view);
    On goesOn{view.ContinueClicked, answer(true)};
    On quits{view.QuitClicked, answer(false)};
    auto state = views.ShowView(view);
    while (!stays && !state->ClosingResult.has_value()) {
        // A heart that is hidden stays hidden, since the panel may have been made smaller for it.
        // One that is shown may still vanish.
        if (view.lives->GetObject().IsActive()) ShowHeart(*view.lives, game);
        view.losses->Refresh();
        co_await Frame{};
    }
    const Handle losses = view.losses;
    // An empty optional is not equal to false, so a view that was closed without an answer breaks
    // no heart.
    if (stays == false)  // he may still change his mind while his heart breaks
        co_await FiberHelper::RunWhile(BreakHeart(view.lives, game), [&stays] { return stays == false; });
    if (stays && losses) TellOfLosses(*losses, game, *stays);
    co_await state->Close();
    // No answer means that he stays: a level is abandoned only if he has said so.
    co_return stays.value_or(true);
}

// Returns at once with the view's state, so the caller chooses whether to wait for it;
// ShowLevelCantBePlayed() waits itself.
std::shared_ptr<views::UIViewState> ShowAllLevelsCompleted(views::IViewPresentation& views) {
    return views.ShowView(Create<views::UIView>("MainLevels/AllLevelsCompletedView"));
}

Routine<> ShowLevelCantBePlayed(views::IViewPresentation& views) {
    co_await views.ShowViewAndWait(Create<views::UIView>("LevelPlaying/LevelCantBePlayedView"));
}

}  // namespace levelplay
