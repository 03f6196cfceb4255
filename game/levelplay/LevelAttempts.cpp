#include "game/levelplay/LevelAttempts.h"

#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevelFlow.h"

namespace levelplay {

void LevelAttemptsPersistableState::MergeFromOther(const LevelAttemptsPersistableState& newest,
                                                   const LevelAttemptsPersistableState* last) {
    if (!last) {
        *this = newest;
    } else if (std::tie(MainLevelProgression, AttemptsForLastLevel) <
               std::tie(newest.MainLevelProgression, newest.AttemptsForLastLevel)) {
        AttemptsForLastLevel = newest.AttemptsForLastLevel;
        WithoutMove = newest.WithoutMove;
    }
}

void LevelAttempts::LevelEnded(bool completed) {
    state->MainLevelProgression = levels.CurrentLevel();
    state->AttemptsForLastLevel = completed ? 0 : state->AttemptsForLastLevel + 1;
    if (completed) state->WithoutMove = 0;
    state.Save();
}

void LevelAttempts::LeftBeforeFirstMove() {
    ++state->WithoutMove;
    LevelEnded(false);
}

int MovesFromFailsConfig::GetMovesForFail(int fails) const {
    const int step = std::max(MovesAddedPerIncrementStep, 1);  // the player pays for them
    if (fails <= NumberOfFailsPerStage) return step;
    const int64_t moves = int64_t{step} * (fails - NumberOfFailsPerStage + 1);
    return static_cast<int>(std::max<int64_t>(step, std::min<int64_t>(moves, MaxMovesToGive)));
}

void MovesFromFailsState::MergeFromOther(const MovesFromFailsState& newest, const MovesFromFailsState* last) {
    if (!last || Level > newest.Level) return;
    *this = newest;
}

MovesFromFails::MovesFromFails(ConfigGetter<MovesFromFailsConfig> config, persistence::UserSettings& settings,
                               MainLevelsManager& levels, LevelFlows& flows)
    : config(config), state(settings), levels(levels), flows(flows) {}

// Fails at another kind of level count anew.
void MovesFromFails::Failed() {
    const std::string type = flows.GetNextLevelFlowType();
    Write(state->LevelType == type ? state->Fails + 1 : 1, type);
}

void MovesFromFails::Write(int fails, std::string levelType) {
    state->Fails = fails;
    state->Level = levels.CurrentLevel();
    state->LevelType = std::move(levelType);
    state.Save();
}

}  // namespace levelplay
