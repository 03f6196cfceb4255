#pragma once

// Where in a level films are offered. Each place has its part of "AdConfig" (game/features/ads/rules/AdConfiguration.h).

#include "game/features/ads/places/LevelStartFilm.h"
#include "game/features/ads/places/OutOfLivesFilm.h"
#include "game/features/ads/places/OutOfMovesFilm.h"

namespace features::ads {

struct FilmPlacesSystem : composition::SystemComposer {
    struct Needs {
        Films& films;
        FilmGifts& gifts;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayLevelFactory& playLevels;
        levelplay::PlayFlowEvents& flows;
        levelplay::BoosterRunner& boosters;
        levelplay::LeaveLevelViews& leaveViews;
        FreeLivesFlowRegistry& freeLives;
        InventoryService& inventory;
        RewardGiver& rewards;
    } needs;
    PROVIDES PendingGifts pending{needs.storage, needs.levels, needs.playLevels, needs.boosters};
    OutOfMovesFilm outOfMoves{{needs.films, needs.gifts, pending, needs.leaveViews, needs.flows}};
    LevelStartFilm levelStart{{needs.films, needs.gifts, pending, needs.inventory, needs.flows}};
    FreeLivesAdsFlow outOfLives{needs.films, needs.inventory, needs.rewards};
    composition::Step lives{[this] { needs.freeLives.RegisterFreeLivesFlow(outOfLives); }};
};

}  // namespace features::ads
