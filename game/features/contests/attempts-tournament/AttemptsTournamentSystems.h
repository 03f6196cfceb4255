#pragma once

// The two garden shows: on the way through the levels, with leagues; and for who has won them all.

#include "game/features/contests/attempts-tournament/AttemptsTournament.h"

namespace features::contests {

struct CONFIG("AttemptsTournamentMP") MARK("RequiredOfBase", "LevelRequired", "MinimumLevelsBeforeEndOfContent",
                                           "Tiers", "MinimumAutomaticLeaderboardInterval") AttemptsTournamentMPConfig
    : AttemptsTournamentConfig {
    DESCRIPTION("Reward for when a player reaches the end of level content before the feature ends.")
    KEY("ConsolationReward") REQUIRED std::vector<ItemAmount> ConsolationReward;  // nothing gives it yet
};
struct CONFIG("AttemptsTournamentEOC") AttemptsTournamentEOCConfig : AttemptsTournamentConfig {
    // Nothing reads these yet: which levels come again is the same with and without a show (game/levelplay/EndOfContent.h).
    DESCRIPTION(
        "Number of levels to shift from the end of the main level database when selecting levels for the tournament.")
    KEY("NumberOfLevelsFromTheEnd") REQUIRED int NumberOfLevelsFromTheEnd = 0;
    DESCRIPTION("Number of levels in the main level database to select levels from.")
    KEY("NumberOfLevelsToChoseFrom") REQUIRED int NumberOfLevelsToChooseFrom = 0;
};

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
                                .opensRegularly = true,
                                .metaVersion = 4,
                                .oldestMetaVersion = 0},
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
                                .metaVersion = 7,
                                .oldestMetaVersion = 0},
                     .looks = {.popUp = "AttemptsTournamentEOCPlacement",
                               .button = "AttemptsTournament/AttemptsTournamentEOCMapButton"},
                     .isForLevelsThatComeAgain = true}};
};

}  // namespace features::contests
