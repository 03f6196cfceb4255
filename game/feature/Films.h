#pragma once

// A film: an advertisement that the player chooses to watch, for something that he needs just then.
//
//     struct Needs { Films& films; RewardGiver& rewards; … } needs;
//
// FilmButton.h has the whole way from a view's button to the gift; this is what it is made of.
//
// Its button is purple, the kind `film`. How many a day the place offers, and how far apart, stands under its name in
// configuration.list/AdConfig.json; one that is not there offers none. So ask each time that the button could show:
//
//     view.film->SetActive(needs.films.MayOffer("OutOfLives"));
//     if (view.film->IsActive()) needs.films.Offered.Raise({"OutOfLives", {{InventoryItem::Life, 1}}});   // once a view
//
// Once he has pressed it: what he gets for the film is his as soon as the film has ended, while it still covers the game, so
// that no kill can take it away. The show waits until he is back.
//
//     RewardGiver::Granted life;
//     co_await needs.films.Watch({"OutOfLives", {{InventoryItem::Life, 1}}},
//                                [&](auto& gifts) { life = needs.rewards.Grant(gifts, "Film"); });
//     if (life) co_await needs.rewards.Show(life, DefaultRewardData{});
//
// What is no item is written down in the same way:
//
//     const bool wasWatched = co_await needs.films.Watch({"WheelOfFortune", {{"Spin", 1}}}, [&](auto&) {
//         ++handler.Data()->FreeSpins;
//         handler.Save();
//     });
//     if (wasWatched) co_await Spin();
//
// And who wants to know of all of them:
//
//     On watched{needs.films.Watched, [this](const FilmOffer& film) { lastFilm = film.Place; }};
//
// In a test the phone's own films run: engine::Plugin::Find("AdMediation")->Script("show", {.answer = "closed"}) is a player
// who turns one off.

#include "game/economy/Items.h"
#include "game/foundation/Routine.h"

namespace features {

struct FilmOffer {
    std::string Place;                       // such as "OutOfMoves"
    std::vector<economy::ItemAmount> Gifts;  // what the button promises
    std::string Context;                     // why he would watch it, for statistics; may be empty
};

class Films {
public:
    virtual ~Films() = default;

    // Meanwhile the network finds another film: a button stays for so long.
    static constexpr double secondsUntilNext = 2;

    using Earned = std::function<void(const std::vector<economy::ItemAmount>& gifts)>;

    virtual bool MayOffer(const std::string& place) const = 0;     // one is there, and the player may have it now
    virtual int WatchedToday(const std::string& place) const = 0;  // on this phone
    // False: he did not see it to its end, or there was none, which he has been told.
    virtual Routine<bool> Watch(FilmOffer offer, Earned earned) = 0;

    Event<const FilmOffer&> Offered;  // raised by whoever shows the button, for statistics
    Event<const FilmOffer&> Chosen;   // he has pressed it
    Event<const FilmOffer&> Watched;  // to its end, in the frame in which it gives
};

}  // namespace features
