#include "game/levelplay/LevelResult.h"

#include "game/levelplay/Aftermath.h"
#include "game/levelplay/UncompletedAttempts.h"

namespace levelplay {

LevelResults::LevelResults(PlayFlowEvents& flows, CoinAftermath& aftermath, UncompletedLevelAttempts& attempts)
    : attempts(attempts),
      created(flows.PlayFlowCreated, [this](CorePlayFlow& flow) { Follow(flow); }),
      won(aftermath.CoinsSettled,
          [this](int coins) {
              if (this->attempts.Data().IsWon) Tell(LevelEndState::Completed, coins);  // else a level on trial
          }),
      leftLastTime(attempts.UncompletedAttemptFound, [this] { Tell(LevelEndState::Abandoned); }) {}

int LevelResults::Counted(const std::string& what) const {
    const auto found = counts.find(what);
    return found == counts.end() ? 0 : found->second;
}

void LevelResults::Follow(CorePlayFlow& flow) {
    hooks.clear();
    hooks.push_back(flow.LevelStartedHook.Register([this](this auto, LevelAttempt&) -> Routine<> {
        counts.clear();
        co_return;
    }));
    hooks.push_back(flow.LevelEndedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
        if (attempt.DidPlayAndFail()) Tell(attempt.FinalEndState);
        co_return;
    }));
}

void LevelResults::Tell(LevelEndState end, int coins) {
    const UncompletedLevelAttempt& attempt = attempts.Data();
    LevelDecided.Raise({.EndState = end,
                        .LevelSessionId = attempt.LevelSessionId,
                        .PlayFlowContextIdentifier = attempt.PlayFlowContextIdentifier,
                        .LevelHumanNumber = attempt.LevelHumanNumber,
                        .LevelType = attempt.LevelType,
                        .LevelDifficulty = attempt.LevelDifficulty,
                        .LevelAttemptTimeStamp = attempt.LevelAttemptTimeStamp,
                        .LevelAttemptCount = attempt.LevelAttemptCount,
                        .ConsumesNormalLives = attempt.ConsumesNormalLives,
                        .Coins = coins,
                        .Counts = counts});
}

}  // namespace levelplay
