#pragma once

// For a week each piece of one kind counts that a won level has brought.

#include "game/features/contests/league/LeagueScreens.h"
#include "game/features/contests/league/LevelGoal.h"

namespace features::contests {

struct CONFIG("CollectionLeague") CollectionLeagueConfig : LeagueConfig {};
struct SCHEDULED("collection-league") CollectionLeagueMetaData : LeagueMetaData {};

struct CollectionLeague : composition::SystemComposer {
    struct Needs {
        LeagueServices& league;
        LeagueScreenServices& screens;
        LevelGoalServices& goals;
        ConfigurationService& configuration;
        levelplay::LevelResults& results;
    } needs;
    static constexpr auto name = "CollectionLeague", title = "Garden League";
    const ConfigGetter<CollectionLeagueConfig> config = needs.configuration.GetConfiguration<CollectionLeagueConfig>();
    League league{needs.league,
                  {.type = "collection-league",
                   .name = name,
                   .config = [this]() -> const LeagueConfig& { return *config; },
                   .metaVersion = 6,
                   .oldestMetaVersion = 2}};
    LevelGoal goal{needs.goals,
                   {.name = name,
                    .title = title,
                    .objective = [this] { return league.Objective(); },
                    .start = {.look = "CollectionLeague/CollectionLeagueInfoDisplayLevelStart",
                              .fill = [this](Object& made) { screens.FillStanding(made, league.PointsSoFar()); },
                              .isThere = [this] { return league.HasJoined(); }},
                    .reportLoss =
                        [this](int points) {
                            return fmt::format("Objective Type: {} | Progress: {}", league.Objective().value_or(""),
                                               points);
                        }}};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) {
                   if (!level.IsWon()) return;
                   league.Won(level.Counted(name));
                   league.Send();
               }};
    LeagueScreens screens{needs.screens,
                          league,
                          {.name = title,
                           .popUp = "CollectionLeaguePopups",
                           .button = "CollectionLeague/CollectionLeagueMapButton",
                           .badge = "CollectionLeague/CollectionLeagueLevelStartBadge",
                           .objective = [](auto& type) { return TournamentGoalData(type).Look(); }}};
};

}  // namespace features::contests
