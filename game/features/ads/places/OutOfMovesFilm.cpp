/*
 * Follows the play flow in progress, offers a film on the button component when there is one, and
 * turns watched films into a continue. Offer checks the limits and wires the click; Watch runs the
 * films, stores each gift in PendingGifts and raises the reason to go on. When the level is
 * continued that way, PlaceBoosters brings the boosters. `flow` ties these steps together: without
 * it nothing is offered.
 */
#include "game/features/ads/places/OutOfMovesFilm.h"

#include "game/foundation/Logging.h"
#include "game/ui/Label.h"

namespace features::ads {

namespace ContinueType = levelplay::ContinueType;

void OutOfMovesRewardedAdHandler::Show(int moves) const {
    SetShown(true);
    rewardedMoves->SetText(fmt::format("+{}", moves));
}

OutOfMovesFilm::OutOfMovesFilm(Services services)
    : services(services),
      handlers(
          composition::Timing::Created, [this](auto& handler) { Offer(handler); },
          [this](auto&) { claiming.Terminate(); }) {
    created = On(services.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& made) {
        flow = &made;
        ended = On(made.PlayFlowEnded, [this] { flow = nullptr; });
        begun = On(made.LevelSessionStarted, [this](auto&) { watched = 0; });
        continued = made.LevelContinuedHook.Register(
            [this](levelplay::LevelAttempt& attempt, auto how) { return PlaceBoosters(attempt, how); });
    });
}

// Moves are left out here, since Watch has already passed on their number with the reason to
// continue.
Routine<> OutOfMovesFilm::PlaceBoosters(levelplay::LevelAttempt& attempt, levelplay::KeepPlayingResult how) {
    auto& game = attempt.PlayFlow.GameImplementation();
    if (how.continueType == ContinueType::Ads)
        co_await services.pending.PlaceBoosters(game, services.pending.For(game.Context()));
}

int OutOfMovesFilm::ExtraMovesAmount() const {
    for (auto& choice : services.gifts.Choices(Place))
        if (choice.ItemId == InventoryItem::ExtraMoves) return choice.Amount;
    return 0;
}

void OutOfMovesFilm::Offer(OutOfMovesRewardedAdHandler& handler) {
    const int moves = ExtraMovesAmount();
    const auto* config = services.gifts.ConfigOf(Place);
    // `watched` counts rows, not films: with a limit of 1, a row of three films uses it up just as
    // a single one does.
    const bool isEnough = config && watched >= config->PlacementLimitForThisLevel;
    if (isEnough) Log::Debug("ClientAds", "No film at {}: no more in this attempt", Place);
    if (!flow || isEnough || !services.gifts.MayOffer(Place) || moves < 1) return handler.Hide();
    handler.Show(moves);
    offered = &handler;
    services.films.Offered.Raise({Place, {{InventoryItem::ExtraMoves, moves}}});
    clicked = On(handler.OnWatchAdClicked, [this, shown = Handle(&handler), moves] {
        // A second click while a row is still running is dropped.
        if (claiming.IsTerminated()) claiming.Start(Watch(shown, moves));
    });
}

// He has the moves as soon as the film has ended. If nobody can use them here any more, the next attempt has them.
Routine<> OutOfMovesFilm::Watch(Handle<OutOfMovesRewardedAdHandler> handler, int promised) {
    constexpr int mostFilms = 3;
    // Taken before the first wait, because `flow` becomes null when the play flow ends, and the
    // gifts still need their context then.
    const auto play = flow->PlayFlowContext;
    const ItemAmount moves{InventoryItem::ExtraMoves, promised};
    const auto won = co_await services.next.WatchInARow(Place, moves, mostFilms,
                                                        [&](auto& gift) { services.pending.Add(gift, *play, Place); });
    if (handler) handler->Hide();
    if (won.empty()) co_return;
    ++watched;
    // The sum covers all moves that wait for this play: 3 and then 2 more make 5.
    services.leaveViews.AdditionalReasonTriggered.Raise(
        {PendingGifts::MovesIn(services.pending.For(*play)), true, ContinueType::Ads});
}

}  // namespace features::ads
