#pragma once

// Counts the player's days from his first start; what he will meet later is fetched later. Whoever is on the map at midnight
// meets the new day there.

#include "engine/scene/Application.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/content/BundleDatabases.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/liveops/FeatureManager.h"

namespace features {

struct NewTodaySystem : composition::SystemComposer {
    struct Needs {
        liveops::FeatureManager& features;
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        Day& day;
        levelplay::MainLevelsManager& levels;
        liveops::Placements& placements;
        composition::ApplicationLifeCycleEvents& life;
        content::AssetIdentifierUrlGetter& content;
    } needs;
    PROVIDES NewToday news{needs.features, needs.configuration, needs.settings,
                           needs.day,      needs.levels,        needs.placements};
    On booted{needs.life.BootCompleted, [this] { news.NoteFirstDay(); }};
    int today = 0;
    On frame{engine::Application::FrameBegan, [this] {
                 const int before = std::exchange(today, needs.day.Today());
                 if (before && before < today) needs.features.NewsCame.Raise();
             }};
    composition::Step fetching{[this] { needs.content.PlayersDay = [this] { return news.PlayersDay(); }; }};
};

}  // namespace features
