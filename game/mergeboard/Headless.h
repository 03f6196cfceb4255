#pragma once

// The merge board without a screen: as text, and played by a simple strategy on the days of a player's life. Goals are
// tuned with it (tools/merge), and tests look for boards on which nothing goes on.

#include "game/mergeboard/Content.h"

namespace mergeboard {

// What the game around the board has, in a few numbers.
class PlainWorld : public IMergeWorld {
public:
    DateTime now = DateTime(2026, 1, 1, 8);
    int energy = 50, energySpent = 0, coins = 0, saves = 0;
    std::vector<std::string> rewarded;
    LevelData saved;

    DateTime Now() const override { return now; }
    int CurrentEnergy() const override { return energy; }
    int MaxEnergy() const override { return 50; }
    void UseEnergy(int amount) override {
        energy -= amount;
        energySpent += amount;
    }
    void GiveCoins(int amount, const std::string&) override { coins += amount; }
    bool TryConsumeCoins(int amount, const std::string&) override {
        if (coins < amount) return false;
        coins -= amount;
        return true;
    }
    void GiveReward(const ObjectiveDefinition& objective) override {
        coins += objective.CurrencyReward;
        energy += objective.EnergyReward;
    }
    std::vector<std::string>& RewardedPieces() override { return rewarded; }
    void Save(LevelData board, bool) override {
        saved = std::move(board);
        ++saves;
    }
};

std::set<std::string> AuthoredPictures();   // for MergeContent::Check, from the sources in assets
std::string ToText(const MergeGame& game);  // a word for each cell, as in Board.json

// One thing that a player does who looks at the goals: pays them, merges, feeds, taps what makes what is wanted, and sells
// when there is no room. False: there is nothing to do without more energy, or without waiting.
bool PlayStep(MergeGame& game);
// Any press and release, also senseless ones.
MergeInputInfo AnyInput(const MergeGame& game, IRandom& random);

struct PlayerHabits {
    int visits = 4;           // a day, five hours apart
    int energyAVisit = 50;    // the most that has come back by then
    int energyOfLevels = 50;  // won each day
    int days = 14;
};
struct GoalReached {
    const ObjectiveDefinition* goal;
    int energy = 0, film = 0;
    float day = 0;
};
struct DayPlayed {
    int goals = 0, energy = 0, film = 0;
    int covers = 0;  // crates and webs that are left
};
struct PlayerLife {
    std::vector<GoalReached> goals;
    std::vector<DayPlayed> days;
    std::map<std::string, float> makers;  // the day on which each has come to light
    int fullVisits = 0;                   // that ended with energy left, and a board on which nothing was possible
    int emptyVisits = 0;                  // in which nobody got what he asked for
    int sold = 0;
};
PlayerLife PlayLife(const MergeContent& content, const PlayerHabits& habits, int seed, PlainWorld* after = nullptr);

}  // namespace mergeboard
