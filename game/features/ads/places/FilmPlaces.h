#pragma once

// Where in a level films are offered. Each place has its part of "AdConfig" (game/features/ads/rules/AdConfiguration.h).

#include "game/features/ads/places/AftermathFilm.h"
#include "game/features/ads/places/InLevelFilm.h"
#include "game/features/ads/places/LevelStartFilm.h"
#include "game/features/ads/places/OutOfLivesFilm.h"
#include "game/features/ads/places/OutOfMovesFilm.h"
#include "game/tutorials/Tutorials.h"

namespace features::ads {

struct FilmPlacesSystem : composition::SystemComposer {
    struct Needs {
        Films& films;
        FilmGifts& gifts;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayLevelFactory& playLevels;
        levelplay::PlayFlowEvents& flows;
        levelplay::BoosterRunner& boosters;
        levelplay::BoosterModel& allBoosters;
        levelplay::LeaveLevelViews& leaveViews;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& around;
        FreeLivesFlowRegistry& freeLives;
        GameItemsDistributor& items;
        InventoryService& inventory;
        RewardGiver& rewards;
        views::IViewPresentation& views;
        tutorials::Tutorials& tutorials;
    } needs;
    PROVIDES PendingGifts pending{needs.settings,   needs.storage,  needs.levels,   needs.playLevels,
                                  needs.leaveViews, needs.boosters, needs.inventory};
    composition::Step sold{[this] { needs.items.RegisterSupportedGameItems(pending); }};
    NextFilm next{needs.films, needs.gifts, needs.inventory, needs.views};
    OutOfMovesFilm outOfMoves{{needs.films, needs.gifts, pending, next, needs.leaveViews, needs.flows}};
    LevelStartFilm levelStart{{needs.films, needs.gifts, pending, next, needs.inventory, needs.flows}};
    InLevelFilm inLevel{{needs.films, needs.gifts, pending, needs.settings, needs.storage, needs.inventory,
                         needs.boosters, needs.allBoosters, needs.playLevels}};
    AftermathFilm aftermath{{needs.films, needs.gifts, needs.inventory, needs.results, needs.around}};
    FreeLivesAdsFlow outOfLives{needs.films, needs.gifts, needs.inventory, needs.rewards};
    composition::Step lives{[this] { needs.freeLives.RegisterFreeLivesFlow(outOfLives); }};
    On presented{levelStart.Presented, [this] { needs.tutorials.TryToRunTutorial("Ads/LevelStartViewAdsWatched"); }};
    composition::Step lessons{[this] {
        needs.tutorials.AddModel("AdsTutorialModel", {});
        needs.tutorials.AddCondition("Ads/PrelevelAds", [this] { return levelStart.IsOffered(); });
        needs.tutorials.AddCondition("Ads/LevelStartViewAdsWatched", [this] { return levelStart.WasOfferedMore(); });
        needs.tutorials.AddCondition("Ads/OutOfMovesWithAds", [this] { return outOfMoves.IsOffered(); });
        needs.tutorials.AddCondition("Ads/OutOfLivesWithAds", [this] { return outOfLives.CouldBeShown(); });
        needs.tutorials.AddCondition("Ads/AftermathResultViewWithAds", [this] { return aftermath.IsOffered(); });
    }};
};

}  // namespace features::ads
