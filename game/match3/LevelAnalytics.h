#pragma once

// For statistics only: how much work each goal still is. Not just the pieces that are missing, but what they cost: the
// hit points of blockers, the hit that a cage takes first, pieces that must still come from somewhere.

#include "game/match3/LevelSimulation.h"

namespace match3 {

struct RemainingGoal {
    EntityType goal;  // as the level names it
    float remaining = 0;
};

std::vector<RemainingGoal> GetRemainingGoals(const LevelSimulation& simulation);

// A kind of piece with its colour: "CookieRed". A lock's placeholder counts as what it hides.
std::string AnalyticsKey(const Entity& piece);

// Reports an estimate when a level has been loaded, and one after every turn, if anybody wants to know.
class LevelAnalyticsDataGatherSystem : public System, public IPostUpdateSystem {
public:
    explicit LevelAnalyticsDataGatherSystem(LevelSimulation& simulation) : simulation(simulation) {}
    void Execute(bool increasedTurnCounter) override {
        if (increasedTurnCounter) Report();
    }

    Event<const std::vector<RemainingGoal>&> RemainingGoalsUpdated;

protected:
    void Update(float) override {
        if (std::exchange(isNewLevel, false)) Report();
    }
    void WorldCleared() override { isNewLevel = true; }

private:
    void Report() const {
        if (RemainingGoalsUpdated.HasHandlers()) RemainingGoalsUpdated.Raise(GetRemainingGoals(simulation));
    }

    LevelSimulation& simulation;
    bool isNewLevel = false;
};

// What each turn was worth. One was useless if it brought no goal nearer and made no power piece.
class TurnsWorth {
public:
    explicit TurnsWorth(LevelSimulation& simulation);

    std::vector<int> GoalsDistancePerMove;  // the work that was left after it
    int TotalUselessMoves = 0, BiggestStreakOfUselessMoves = 0;

private:
    struct Standing {
        int distance = 0, piecesCollected = 0;
        std::vector<Point> collectables;  // they come nearer by falling
        ClientSpecificGameBoardStats powers;
    };
    Standing Look() const;
    void Judge();

    const LevelSimulation& simulation;
    Standing before;
    int streak = 0;
    On started, ended;
};

}  // namespace match3
