/*
 * Listens to films, the network and the start of levels, keeps the counts in a saved state, and
 * offers the service two providers that read them. The members of AdTargeting are set up in the
 * order they stand in, and the later ones use needs and state, so that order has to stay.
 */
#pragma once

// What the service knows of a player to choose what he is offered: how he gets on, and how he takes to films.

#include "game/backend/Backend.h"
#include "game/economy/Inventory.h"
#include "game/feature/Day.h"
#include "game/feature/Films.h"
#include "game/features/ads/network/AdNetwork.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/PlayFlow.h"
#include "game/story/Storylines.h"

namespace features::ads {

// One day of play by the UTC date, without a time, as Today compares the whole value.
struct AdsEntry {
    KEY("day") DateTime Day;
    KEY("adsWatchedThisDay") int AdsWatchedThisDay = 0;
};
struct AdValueData {  // of the films that were fetched, in dollars for a thousand; -1: none so far
    KEY("mav") float MaxAdValue = -1;
    KEY("lav") float LifetimeAverageAdValue = -1;
    // The weight of the average in Add; at 0 the -1 above has no part in the result.
    KEY("laac") int LifetimeAverageAdCount = 0;
    void Add(float value);
};
struct RECORD("adstp") AdsTargetingParametersPersistableState {
    // In the order they were added, seven at most when added through Today.
    KEY("e") std::vector<AdsEntry> Entries;  // one for each day on which he has played
    // The number as players see it, from the farthest unlocked level; 0: no film yet.
    KEY("llaw") int LevelForLastAdWatched = 0;
    KEY("av") AdValueData AdValueData;

    // May add an entry, so who calls it has to save afterwards.
    AdsEntry& Today(DateTime today);
    void MergeFromOther(const AdsTargetingParametersPersistableState& newest,
                        const AdsTargetingParametersPersistableState* last);
};

struct AdTargeting : composition::SystemComposer {
    struct Needs {
        backend::TargetingParameters& targeting;
        persistence::UserSettings& settings;
        Films& films;
        AdNetwork& network;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelAttempts& attempts;
        levelplay::PlayFlowEvents& flows;
        content::IVistelAssetLoader& assets;
        story::IAvailableChapters& chapters;
        economy::InventoryService& inventory;
        Day& day;
    } needs;
    persistence::Saved<AdsTargetingParametersPersistableState> state{needs.settings};
    // The providers hold this, and work out their answers anew at each call.
    composition::Step tells{[this] {
        needs.targeting.RegisterTargetingParametersProvider([this] { return AboutFilms(); });
        needs.targeting.RegisterTargetingParametersProvider([this] { return AboutProgress(); });
    }};
    On watched{needs.films.Watched, [this](auto&) { CountFilm(); }};
    // Revenue is for one showing: 0.01 becomes 10 for a thousand. Films with no known revenue are
    // left out, as a 0 would pull the average down.
    On loaded{needs.network.Happened, [this](AdEvent event, const AdInfo& ad) {
                  if (event == AdEvent::Loaded && ad.Format == AdFormat::RewardedVideo && ad.Revenue > 0)
                      Count(static_cast<float>(ad.Revenue) * 1000);
              }};
    // Holds the hook of the latest flow; a new flow replaces it. It stands before created, whose
    // handler assigns to it, so it is also destroyed after it.
    On begun;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   begun = flow.LevelStartedHook.Register([this](auto&) {
                       CountDay();
                       return Routine<>();
                   });
               }};

    Json AboutFilms() const;
    Json AboutProgress() const;

private:
    int StarsNeeded(const story::StorylinePersistableState& story, int chapter) const;
    void CountFilm();
    void CountDay();
    // Expects the value for a thousand showings, already checked to be above 0.
    void Count(float value);
};

}  // namespace features::ads
