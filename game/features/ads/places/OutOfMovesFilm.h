/*
 * Ties the film button to the play that it would prolong. The handler is the component that shows
 * or hides the button; OutOfMovesFilm decides for a handler whether it is shown, and keeps the
 * play flow, the count of watched rows and the subscriptions from one call to the next.
 */
#pragma once

// Out of moves, a film brings some more: a button beside the one that takes coins.

#include "game/features/ads/films/FilmGifts.h"
#include "game/features/ads/places/NextFilm.h"
#include "game/features/ads/places/PendingGifts.h"
#include "game/levelplay/LeaveViews.h"

namespace features::ads {

class COMPONENT() OutOfMovesRewardedAdHandler : public engine::Component {
public:
    FIELD() Handle<Object> watchAdButton;
    FIELD() Handle<ui::UILabel> rewardedMoves;
    FIELD(0) Handle<Object> instead;  // makes room for it
    BUTTON(OnWatchFilm) Event<> OnWatchAdClicked;

    void Show(int moves) const;
    void Hide() const { SetShown(false); }

private:
    // Button and `instead` take turns, so that they don't claim the same room; `instead` may be
    // left empty, the button may not.
    void SetShown(bool isShown) const {
        watchAdButton->SetActive(isShown);
        if (instead) instead->SetActive(!isShown);
    }
};

class OutOfMovesFilm {
public:
    // Nothing but references: what they refer to must outlive the OutOfMovesFilm that copies them.
    struct Services {
        Films& films;
        FilmGifts& gifts;
        PendingGifts& pending;
        const NextFilm& next;
        levelplay::LeaveLevelViews& leaveViews;
        levelplay::PlayFlowEvents& flows;
    };
    explicit OutOfMovesFilm(Services services);
    static constexpr auto Place = "OutOfMoves";
    // The handle is empty until the first offer. After that the button itself has to be asked,
    // since Hide leaves `offered` as it is.
    bool IsOffered() const { return offered && offered->watchAdButton->IsActive(); }

private:
    void Offer(OutOfMovesRewardedAdHandler& handler);
    int ExtraMovesAmount() const;
    Routine<> PlaceBoosters(levelplay::LevelAttempt& attempt, levelplay::KeepPlayingResult how);
    Routine<> Watch(Handle<OutOfMovesRewardedAdHandler> handler, int promised);

    const Services services;
    levelplay::CorePlayFlow* flow = nullptr;  // that is being played
    int watched = 0;                          // since its last start
    On created, begun, ended, continued, clicked;
    composition::OnComponent<OutOfMovesRewardedAdHandler> handlers;
    Handle<OutOfMovesRewardedAdHandler> offered;
    Fiber claiming;
};

}  // namespace features::ads
