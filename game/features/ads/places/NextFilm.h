#pragma once

// Where the configuration has several films in a row, each brings something more; the player may stop after each.
//
//     const auto won = co_await next.WatchInARow(Place, moves, mostFilms, [&](auto& gift) { pending.Add(gift, *play); });

#include "game/economy/RewardGrid.h"
#include "game/features/ads/films/FilmGifts.h"
#include "game/views/Presentation.h"

namespace features::ads {

// Offers another one.
class COMPONENT() ConsecutiveAdView : public views::UIView {
public:
    struct Guest {  // who asks
        FIELD() std::string place;
        FIELD() Handle<Object> figure;
    };
    struct Won {
        FIELD() Handle<ui::UISprite> item;
        FIELD() Handle<ui::UILabel> extraMoves;
    };
    FIELD() std::vector<Guest> guests;
    FIELD() std::vector<Won> won;
    FIELD() Handle<Object> question;  // in place of the second thing that was won
    FIELD() Handle<economy::RewardGrid> possible;
    BUTTON(WatchClicked) Event<> WatchClicked;
    BUTTON(ExitClicked) Event<> ExitClicked;

    void Initialize(const InventoryService& inventory, const std::string& place, const std::vector<ItemAmount>& gifts,
                    const std::vector<ItemAmount>& possibleGifts);
};

class NextFilm {
public:
    NextFilm(Films& films, const FilmGifts& gifts, const InventoryService& inventory, views::IViewPresentation& views)
        : films(films), gifts(gifts), inventory(inventory), views(views) {}

    using Earned = std::function<void(const ItemAmount& gift)>;  // in the frame in which that film ends
    Routine<std::vector<ItemAmount>> WatchInARow(std::string place, ItemAmount first, int most, Earned earned) const;

private:
    Routine<bool> Ask(std::string place, std::vector<ItemAmount> won) const;

    Films& films;
    const FilmGifts& gifts;
    const InventoryService& inventory;
    views::IViewPresentation& views;
};

}  // namespace features::ads
