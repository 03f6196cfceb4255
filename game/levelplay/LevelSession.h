#pragma once

// The counters of one attempt. The board writes them; its moves counter and the statistics read them.

#include "engine/base/Clock.h"
#include "engine/base/Event.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/PlayRecords.h"

namespace levelplay {

// What changes the moves that a level starts with, in this order. Each may be missing.
struct StartingMovesRules {
    std::function<std::optional<int>(const LevelProxy&)> HardLevel;  // in place of the level's own number
    std::function<int(const LevelProxy&)> Adjustment;                // added; may be negative
    std::function<int()> Minimum;
};

enum class SessionState {
    Playing,
    GoalReached,
    Completed,
    NoMoreMoves,
    BombsTimedOut,
    NoPossibleMoves,
    Failed,
    Abandoned
};

class LevelSession {
public:
    explicit LevelSession(LevelProxy level, StartingMovesRules rules = {})
        : Level(std::move(level)), rules(std::move(rules)) {}

    const LevelProxy Level;
    int MovesLeft = 0, MovesUsed = 0, Shuffles = 0, Points = 0;
    int LevelSeed = 0;

    // -1: the level's own seed, or a random one.
    void Reset(int levelSeed);
    int GetStartingMovesAvailable() const;
    int GetSecondsPlayed() const { return static_cast<int>(engine::Clock::PlayedTime() - levelBeginTime); }
    void UseMove();
    void AddExtraMoves(int number, const std::string& source);
    const std::map<std::string, int>& ExtraMoves() const { return extraMoves; }
    int GetExtraMovesAddedBySource(const std::string& source) const;

    int TotalGoalAmount() const;
    void AddPoints(int value);  // no piece gives any yet
    SessionState State() const { return state; }
    void SetState(SessionState value);
    bool FirstTimeCompleted() const {  // no level is won twice
        return state == SessionState::GoalReached || state == SessionState::Completed;
    }

    Event<int> PointsAdded;
    Event<LevelSession&> StateChanged;
    Event<> MovesChanged;
    Event<> Ended;

private:
    const StartingMovesRules rules;
    SessionState state = SessionState::Playing;
    std::map<std::string, int> extraMoves;
    double levelBeginTime = 0;
};

}  // namespace levelplay
