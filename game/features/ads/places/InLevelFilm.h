#pragma once

// Whoever tries a level again and has played for a while sees a gift come up beside the board. For a film it brings a booster
// or some moves at once; the first one costs no film, nor does the first one that may shuffle the board. Whoever has begun with
// the gift of a film needs no second one.

#include "game/features/ads/films/FilmGifts.h"
#include "game/features/ads/places/PendingGifts.h"
#include "game/views/Tooltips.h"

namespace views {
class MaskOverlay;
}

namespace features::ads {

class COMPONENT() InLevelFilmButton : public engine::Component {
public:
    FIELD() Handle<Object> gift;
    FIELD() Handle<ui::UISprite> box;
    FIELD() Handle<Object> sign;  // of a film
    FIELD() Handle<views::HideableTooltip> hint;
    FIELD() engine::Curve popCurve;
    FIELD() engine::Curve popOutCurve = engine::Curve::EaseInOut(0, 1, 0.2f, 0);  // its size as it leaves
    BUTTON(OnWatchFilm) Event<> Pressed;

    Routine<> Show(bool isFree);
    Routine<> PopOut();  // it was used
    void Hide() const { gift->SetActive(false); }

private:
    void Explain();
    std::shared_ptr<views::MaskOverlay> darkness;  // round the first one; it fades after the next press
    On explained;
};

class InLevelFilm {
public:
    struct Services {
        Films& films;
        FilmGifts& gifts;
        PendingGifts& pending;
        const persistence::UserSettings& settings;
        ILocalStorage& storage;
        const InventoryService& inventory;
        levelplay::BoosterRunner& boosters;
        const levelplay::BoosterModel& all;
        levelplay::PlayLevelFactory& playLevels;
    };
    explicit InLevelFilm(Services services);
    static constexpr auto Place = "InLevel";

private:
    Routine<> ComeUp(levelplay::PlayLevelImplementation& game);
    // The first one costs no film, and is noted.
    Routine<bool> Earn(ItemAmount gift, std::shared_ptr<ILocalStorageString> first,
                       levelplay::PlayLevelImplementation& game);
    Routine<> Use(ItemAmount gift, levelplay::PlayLevelImplementation& game);
    bool IsAiming() const;  // a booster waits for a tap on the board

    const Services services;
    On created, begun, ended;
    Fiber playing;  // of one attempt
};

COMMAND("ResetTutorial", "Resets in level ads tutorial to see it again") void ResetInLevelAdsTutorial(
    persistence::UserSettings& settings, ILocalStorage& storage);

}  // namespace features::ads
