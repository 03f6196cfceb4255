/*
 * Counts failed attempts and turns fails into the number of moves that a continue gives. Both
 * counters live in saved records that are written at each change and begin anew with a win. When
 * two copies of a record meet, they are compared as a whole, level first, and one replaces the
 * other; their counts are never added up.
 */
#include "game/levelplay/LevelAttempts.h"

#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevelFlow.h"

namespace levelplay {

// Of counts that begin anew with a win. The phone on which he has played since the two last met is right; if that is both, the
// one that has come further.
template <class Record>
static bool KnowsBetter(const Record& newest, const Record& mine, const Record& last, const auto& standing) {
    if (standing(mine) == standing(last)) return true;
    // From level 10 with 2 attempts, this copy went to 3 attempts and the other to level 11 with
    // 0: the other wins, as the level is compared first. If only this copy has changed, or both
    // stand equal, it is kept.
    return standing(newest) != standing(last) && standing(newest) > standing(mine);
}

void LevelAttemptsPersistableState::MergeFromOther(const LevelAttemptsPersistableState& newest,
                                                   const LevelAttemptsPersistableState* last) {
    const auto standing = [](auto& one) {
        return std::tie(one.MainLevelProgression, one.AttemptsForLastLevel, one.WithoutMove);
    };
    // Without a common earlier state there is nothing to compare with, and the newest is taken
    // whole.
    if (!last || KnowsBetter(newest, *this, *last, standing)) *this = newest;
}

bool LevelAttempts::HasWon(int humanNumber) const { return levels.CurrentLevel() >= humanNumber; }

void LevelAttempts::LevelEnded(bool completed) {
    // A win adds one to the current level, so this relies on CurrentLevel() not having moved on
    // yet.
    state->MainLevelProgression = levels.CurrentLevel() + completed;
    state->AttemptsForLastLevel = completed ? 0 : state->AttemptsForLastLevel + 1;
    if (completed) state->WithoutMove = 0;
    state.Save();
}

void LevelAttempts::LeftBeforeFirstMove() {
    // LevelEnded() counts the same attempt and saves both numbers together. So WithoutMove can't
    // outgrow the attempts it is subtracted from.
    ++state->WithoutMove;
    LevelEnded(false);
}

int MovesFromFailsConfig::GetMovesForFail(int fails) const {
    const int step = std::max(MovesAddedPerIncrementStep, 1);  // the player pays for them
    // With a step of 5, a stage of 3 fails and a maximum of 20, fails 1 to 3 give 5 moves, the 4th
    // 10, the 5th 15, and from the 6th on 20. Past the first stage each fail adds a step.
    if (fails <= NumberOfFailsPerStage) return step;
    // Multiplied in 64 bits, as a large step times many fails could overflow an int before the
    // maximum is applied.
    const int64_t moves = int64_t{step} * (fails - NumberOfFailsPerStage + 1);
    // The maximum comes first and the step last, so a maximum below the step still gives one full
    // step.
    return static_cast<int>(std::max<int64_t>(step, std::min<int64_t>(moves, MaxMovesToGive)));
}

void MovesFromFailsState::MergeFromOther(const MovesFromFailsState& newest, const MovesFromFailsState* last) {
    // LevelType stands last: a change of it is noticed, but level and fails decide first who has
    // come further.
    const auto standing = [](auto& one) { return std::tie(one.Level, one.Fails, one.LevelType); };
    if (last && KnowsBetter(newest, *this, *last, standing)) *this = newest;
}

MovesFromFails::MovesFromFails(ConfigGetter<MovesFromFailsConfig> config, persistence::UserSettings& settings,
                               MainLevelsManager& levels, LevelFlows& flows)
    : config(config), state(settings), levels(levels), flows(flows) {}

// Fails at another kind of level count anew.
void MovesFromFails::Failed() {
    const std::string type = flows.GetNextLevelFlowType();
    // Three fails at one type make the next one there the 4th; at another type it is the 1st.
    Write(state->LevelType == type ? state->Fails + 1 : 1, type);
}

void MovesFromFails::Write(int fails, std::string levelType) {
    state->Fails = fails;
    state->Level = levels.CurrentLevel();
    state->LevelType = std::move(levelType);
    state.Save();
}

}  // namespace levelplay
