#pragma once

// The two garden shows: on the way through the levels, with leagues; and for who has won them all.

#include "game/features/contests/attempts-tournament/AttemptsTournament.h"

namespace features::contests {

struct CONFIG("AttemptsTournamentMP") AttemptsTournamentMPConfig : AttemptsTournamentConfig {};
struct CONFIG("AttemptsTournamentEOC") AttemptsTournamentEOCConfig : AttemptsTournamentConfig {};

struct SCHEDULED("attempts-tournament") TITLE("🗽 Attempts Tournament (Main Progression)")
    DESCRIPTION("Added minimum levels before end of content") AttemptsTournamentMPMetaData : LeagueMetaData {};
struct SCHEDULED("end-of-content-tournament") TITLE("🗽 Attempts Tournament  (End of Content)")
    DESCRIPTION("Metadata bump to include new inventory items in the dropdown menus.") AttemptsTournamentEOCMetaData
    : LeagueMetaData {};

struct AttemptsTournamentMP : composition::SystemComposer {
    struct Needs {
        GardenShowServices& show;
        ConfigurationService& configuration;
        levelplay::MainLevelsManager& levels;
    } needs;
    const ConfigGetter<AttemptsTournamentMPConfig> config =
        needs.configuration.GetConfiguration<AttemptsTournamentMPConfig>();
    GardenShow show{needs.show,
                    {.name = "AttemptsTournamentMP",
                     .config = [this]() -> const AttemptsTournamentConfig& { return *config; },
                     .league = {.type = "attempts-tournament",
                                .name = "AttemptsTournament",
                                .nameIfLost = "AttemptsTournamentMPNotFound",
                                .config = [this]() -> const LeagueConfig& { return *config; },
                                .conditions = {{"LevelsLeft", [this] { return !needs.levels.AllLevelsCompleted(); }}},
                                .metaVersion = 4},
                     .looks = {.popUp = "AttemptsTournamentMPPlacement",
                               .button = "AttemptsTournament/AttemptsTournamentMPMapButton"}}};
};

struct AttemptsTournamentEOC : composition::SystemComposer {
    struct Needs {
        GardenShowServices& show;
        ConfigurationService& configuration;
        levelplay::MainLevelsManager& levels;
    } needs;
    const ConfigGetter<AttemptsTournamentEOCConfig> config =
        needs.configuration.GetConfiguration<AttemptsTournamentEOCConfig>();
    GardenShow show{needs.show,
                    {.name = "AttemptsTournamentEOC",
                     .config = [this]() -> const AttemptsTournamentConfig& { return *config; },
                     .league = {.type = "end-of-content-tournament",
                                .name = "AttemptsTournament",
                                .nameIfLost = "AttemptsTournamentEOCNotFound",
                                .config = [this]() -> const LeagueConfig& { return *config; },
                                .conditions = {{"AllLevelsWon", [this] { return needs.levels.AllLevelsCompleted(); }}},
                                .metaVersion = 7},
                     .looks = {.popUp = "AttemptsTournamentEOCPlacement",
                               .button = "AttemptsTournament/AttemptsTournamentEOCMapButton"},
                     .isForLevelsThatComeAgain = true}};
};

}  // namespace features::contests
