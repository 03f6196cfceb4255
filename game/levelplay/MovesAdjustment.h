#pragma once

// Moves that a level starts with beyond its own number, or below it: corrections of single levels and of replayed ones,
// and what a row of wins changes. The configuration holds all of them, and they are off by default.
//
//     adjustment.Register("event", [](auto& level) { return level.Index() == 7 ? std::optional(2) : std::nullopt; });
//
// Whatever a level has got once it keeps for all attempts, also when the configuration changes in between.

#include "game/composition/SystemComposer.h"
#include "game/foundation/Schema.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

class MovesAdjustment {
public:
    using Adjuster = std::function<std::optional<int>(const LevelProxy&)>;  // moves to add; none: not its business
    void Register(std::string id, Adjuster adjuster);                       // the first one of an id stays

    std::vector<std::pair<std::string, int>> Calculate(const LevelProxy& level) const;  // by id; some may add 0
    int Total(const LevelProxy& level) const;

private:
    std::vector<std::pair<std::string, Adjuster>> adjusters;
};

// The last level whose moves were changed, by its number.
struct AdjustedLevel {
    KEY("lal") int LastAdjustedLevel = 0;
    KEY("lma") int LastMovesAdjustment = 0;
    void TakeNewer(const AdjustedLevel& other) {
        if (other.LastAdjustedLevel >= LastAdjustedLevel) *this = other;
    }
};

// ---- Corrections ----

struct MovesAdjustmentForMainLevel {
    static constexpr int NotSet = std::numeric_limits<int>::max();
    KEY("ln") int LevelNumber = 0;                  // the level's, as the player sees it
    KEY("ma") int MovesAdjustment = 0;              // moves to add; below 0 they are taken away
    KEY("mma") int ManualMovesAdjustment = NotSet;  // if it is set, it counts in place of "ma"
    KEY("t") std::string Track;                     // of another row of levels; those of this game have none
};
struct CONFIG("MovesAdjustmentForMainLevels") MovesAdjustmentForMainLevelsConfig {
    KEY("e") TITLE("Enabled") bool Enabled = false;
    KEY("l") TITLE("Levels") std::vector<MovesAdjustmentForMainLevel> Levels;
    std::optional<int> GetAdjustment(int humanNumber) const;  // none: the level is not listed
};
struct RECORD("movesAdjustmentForMainLevels") MovesAdjustmentForMainLevelsPersistence : AdjustedLevel {
    void MergeFromOther(const MovesAdjustmentForMainLevelsPersistence& newest,
                        const MovesAdjustmentForMainLevelsPersistence*) {
        TakeNewer(newest);
    }
};

// Of levels that are played again after the last one.
struct CONFIG("MovesAdjustmentForEndOfContent") MovesAdjustmentForEndOfContentConfig {
    KEY("Enabled") bool Enabled = false;             // changes levels that come again after the last one
    KEY("MovesAdjustment") int MovesAdjustment = 0;  // moves to add to each, but for bonus levels
};

struct CONFIG("MinimumMoves") MinimumMovesConfig {
    KEY("minimumMoves") int MinimumMoves = 0;  // no level starts with fewer, but for bonus levels
};

// ---- Rows of wins ----

enum class MovesPercentageRounding { Round, Ceil, Floor };

struct CONFIG("MovesAdjustmentConsecutiveWinsCounter") ConsecutiveWinsCounterConfig {
    DESCRIPTION("A win with a bought continue does not make the row longer")
    KEY("streakShouldNotIncreaseIfBoughtContinue") bool StreakShouldNotIncreaseIfBoughtContinue = false;
};
struct CONFIG("ConsecutiveWinsBasedMovesAdjustment") ConsecutiveWinsConfig {
    struct LevelDifficulty {
        TITLE("Difficulty")
        KEY("v") STRINGENUM("Normal", "Hard", "SuperHard") std::string Value;
    };
    struct MovesAdjustment {
        KEY("fcw") int FromConsecutiveWins = 0;      // wins in a row, from which this counts, up to the next higher one
        KEY("m") int Moves = 0;                      // moves to add; below 0 they are taken away
        KEY("ump") bool UseMovesPercentage = false;  // takes away a part of the level's moves, in place of "m"
        KEY("mp") int MovesPercentage = 0;           // of the level's moves, to take away: 0 to 100
        DESCRIPTION("How the moves that a percentage comes to are rounded")
        KEY("mpr") MovesPercentageRounding Rounding = MovesPercentageRounding::Round;
        int GetMoves(int movesOfLevel) const;
    };
    struct DifficultyMovesAdjustment {
        KEY("ld") std::vector<LevelDifficulty> LevelDifficulties;  // each in one of these entries only
        KEY("ma") std::vector<MovesAdjustment> MovesAdjustments;   // by wins in a row
    };
    KEY("ie") TITLE("Enabled") bool IsEnabled = false;
    KEY("dma") std::vector<DifficultyMovesAdjustment> DifficultyMovesAdjustments;  // for levels of some difficulties
    int GetMovesToAddAtConsecutiveWins(int wins, const std::string& difficulty, int movesOfLevel) const;
};

struct LostStreak {
    KEY("lali") int LostAtLevelIndex = 0;
    KEY("cw") int ConsecutiveWins = 0;
};
struct RECORD("consecutiveWinsBasedMovesAdjustment") ConsecutiveWinsProgress {
    KEY("cw") int ConsecutiveWins = 0;
    // So that every further attempt at that level is treated as the first one.
    KEY("ls") std::optional<levelplay::LostStreak> LostStreak;
    void MergeFromOther(const ConsecutiveWinsProgress& newest, const ConsecutiveWinsProgress* last) {
        ConsecutiveWins = MergedRow(ConsecutiveWins, newest.ConsecutiveWins, last ? &last->ConsecutiveWins : nullptr);
    }
};
struct RECORD("consecutiveWinsBasedMovesLastAdjustments") ConsecutiveWinsLastAdjustment : AdjustedLevel {
    void MergeFromOther(const ConsecutiveWinsLastAdjustment& newest, const ConsecutiveWinsLastAdjustment*);
};

class ConsecutiveWinsCounter {
public:
    ConsecutiveWinsCounter(ConfigGetter<ConsecutiveWinsCounterConfig> config, persistence::UserSettings& settings,
                           LevelResults& results, PlayLevelFactory& playLevels);
    int GetConsecutiveWins(int levelIndex) const;
    void LevelEnded(int levelIndex, bool isWon, bool usedContinue);

private:
    const ConfigGetter<ConsecutiveWinsCounterConfig> config;
    const persistence::Saved<ConsecutiveWinsProgress> state;
    std::weak_ptr<PlayLevelImplementation> game;
    On gameCreated, decided;
};

struct MovesAdjustmentSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        MainLevelsManager& levels;
        LevelResults& results;
        PlayLevelFactory& playLevels;
    } needs;
    PROVIDES MovesAdjustment adjustment;
    PROVIDES ConsecutiveWinsCounter wins{needs.configuration.GetConfiguration<ConsecutiveWinsCounterConfig>(),
                                         needs.settings, needs.results, needs.playLevels};
    composition::Step rules{[this] { Register(); }};

private:
    void Register();
};

}  // namespace levelplay
