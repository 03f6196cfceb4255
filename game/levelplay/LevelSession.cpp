/*
 * Keeps the numbers of an attempt: the seed, the moves and where extra ones came from, the points
 * and the state. Reset has to come before play, since until then there are no moves and the clock
 * has no starting point. Changes to moves, points and state are announced after the fields are
 * written, so listeners read the new values.
 */
#include "game/levelplay/LevelSession.h"

#include "engine/base/Random.h"
#include "game/match3/Level.h"

namespace levelplay {

void LevelSession::Reset(int levelSeed) {
    const auto level = Level.GetLevelAsset();
    // A seed that is passed in wins over the level's own, and chance decides if both are -1.
    LevelSeed = levelSeed != -1     ? levelSeed
                : level->Seed != -1 ? level->Seed
                                    : engine::GlobalRandom::Int(0, std::numeric_limits<int>::max());
    MovesLeft = GetStartingMovesAvailable();
    MovesUsed = Points = 0;
    extraMoves.clear();
    levelBeginTime = engine::Clock::PlayedTime();
}

// Say a level has 20 moves, the hard rule says 15, the adjustment is -3 and the minimum 14: 15 - 3
// = 12 is raised to 14. A bonus level ignores the minimum and keeps 12.
int LevelSession::GetStartingMovesAvailable() const {
    const auto hard = rules.HardLevel ? rules.HardLevel(Level) : std::nullopt;
    const int moves = hard.value_or(Level.GetLevelAsset()->Moves) + (rules.Adjustment ? rules.Adjustment(Level) : 0);
    const int fewest = rules.Minimum && Level.LevelType() != LevelProxy::Bonus ? rules.Minimum() : 0;
    return std::max({moves, fewest, 1});  // with none it would be lost before it begins
}

void LevelSession::UseMove() {
    --MovesLeft;
    ++MovesUsed;
    MovesChanged.Raise();
}

int LevelSession::TotalGoalAmount() const {
    int amount = 0;
    for (auto& goal : Level.GetLevelAsset()->collectGoals) amount += goal.goal;
    return amount;
}

void LevelSession::AddPoints(int value) {
    if (value == 0) return;
    Points += value;
    PointsAdded.Raise(value);
}

void LevelSession::SetState(SessionState value) {
    state = value;
    StateChanged.Raise(*this);
}

// Noted by source as well, so that gifts can be told apart later: 5 and then 3 from one source are
// read back as 8.
void LevelSession::AddExtraMoves(int number, const std::string& source) {
    MovesLeft += number;
    extraMoves[source] += number;
    MovesChanged.Raise();
}

int LevelSession::GetExtraMovesAddedBySource(const std::string& source) const {
    auto found = extraMoves.find(source);
    return found == extraMoves.end() ? 0 : found->second;
}

}  // namespace levelplay
