#pragma once

// The button of a film, from the offer to the gift: a button of the kind `film` in a view, and a member of whoever shows
// the view.
//
//     film watch "+20" 0,-90,-1 300x92                                              in the template
//
//     RewardGiver::Granted energy;
//     FilmButton film(needs.films, *view.watch,
//                     {.offer = {"MergeEnergy", {{"merge-board-energy", 20}}},
//                      .earned = [&](auto& gifts) { energy = needs.rewards.Grant(gifts, "MergeEnergyFilm"); },
//                      .watched = [&] { return needs.rewards.Show(energy, QuickRewardData{}); }});
//     co_await needs.views.ShowViewAndWait(view);
//
// It is there only if the player may have a film at this place now (AdConfig.json), and goes once he has watched it. What
// `earned` writes down is his from that frame on; `watched` runs when he sees the game again.

#include "game/feature/Films.h"
#include "game/ui/Button.h"

namespace features {

class FilmButton {
public:
    struct Options {
        FilmOffer offer;
        std::function<bool()> isNeeded;  // none: always
        Films::Earned earned;
        std::function<Routine<bool>()> buy;  // in place of `earned`: a purchase that is paid with the film
        std::function<Routine<>()> watched;  // none: there is nothing to show
    };
    FilmButton(Films& films, engine::Object& button, Options options);
    FilmButton(const FilmButton&) = delete;

    void Refresh();  // when something has changed that decides whether it is needed
    bool IsWatching() const { return !watching.IsTerminated(); }

private:
    Routine<> Watch();

    Films& films;
    const Handle<engine::Object> button;
    const Options options;
    bool isOffered = false;
    On clicked;
    Fiber watching;
};

}  // namespace features
