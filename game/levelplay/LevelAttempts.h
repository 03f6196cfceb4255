#pragma once

// What the game remembers of the player's failures: attempts at the main level he is stuck at, and how many moves a
// continue gives after so many of them.

#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"

namespace levelplay {

class LevelFlows;
class MainLevelsManager;

struct RECORD("la") LevelAttemptsPersistableState {
    KEY("all") int AttemptsForLastLevel = 0;  // without a win since the last one
    KEY("idle") int WithoutMove = 0;          // of those
    KEY("mlp") int MainLevelProgression = 0;  // the level that they are at
    void MergeFromOther(const LevelAttemptsPersistableState& newest, const LevelAttemptsPersistableState* last);
};

// On all phones of the player. Whoever wants to know how often he has tried asks LevelResults::CurrentAttempt().
class LevelAttempts {
public:
    LevelAttempts(persistence::UserSettings& settings, MainLevelsManager& levels) : state(settings), levels(levels) {}
    int GetAttempts() const { return state->AttemptsForLastLevel; }  // also those that he left before the first move
    int GetAttemptsWithMoves() const { return state->AttemptsForLastLevel - state->WithoutMove; }
    bool HasWon(int humanNumber) const;
    void LevelEnded(bool completed);
    void LeftBeforeFirstMove();  // in place of that

private:
    const persistence::Saved<LevelAttemptsPersistableState> state;
    MainLevelsManager& levels;
};

struct CONFIG("MovesFromFails") TITLE("Moves from Fails Configuration") MovesFromFailsConfig {
    KEY("MovesAddedPerStage") int MovesAddedPerIncrementStep = 5;  // Number of moves to add for each stage.
    DESCRIPTION("Number of fails until next stage of adding more moves.")
    KEY("NumberOfFailsPerStage") int NumberOfFailsPerStage = 1000;
    KEY("MaxMovesToGive") int MaxMovesToGive = 99;  // Maximum number of moves to give.
    int GetMovesForFail(int fails) const;
};

struct RECORD("movesFromFails") MovesFromFailsState {
    KEY("f") int Fails = 0;  // since the last level that was won
    KEY("l") int Level = 0;  // the player's place among the main levels at the last change
    KEY("lt") std::string LevelType;
    void MergeFromOther(const MovesFromFailsState& newest, const MovesFromFailsState* last);
};

class MovesFromFails {
public:
    MovesFromFails(ConfigGetter<MovesFromFailsConfig> config, persistence::UserSettings& settings,
                   MainLevelsManager& levels, LevelFlows& flows);
    void Failed();  // once for each time the player runs out of moves
    void LevelWon() { Write(0, ""); }
    int GetMovesToAdd() const { return config->GetMovesForFail(state->Fails); }

private:
    void Write(int fails, std::string levelType);

    const ConfigGetter<MovesFromFailsConfig> config;
    const persistence::Saved<MovesFromFailsState> state;
    MainLevelsManager& levels;
    LevelFlows& flows;
};

}  // namespace levelplay
