#include "game/levelplay/UncompletedAttempts.h"

#include "game/levelplay/PlayLevel.h"

namespace levelplay {

UncompletedLevelAttempts::UncompletedLevelAttempts(ILocalStorage& storage, PlayFlowEvents& events,
                                                   composition::ApplicationLifeCycleEvents& life)
    : stored(storage, "UncompletedLevelAttempts", "UncompletedLevelAttempt"), data(stored.Load()) {
    if (!data.IsInitialized) {
        data.IsInitialized = data.LevelAttemptEnded = true;
        stored.Save(data);
    }
    created = On(events.PlayFlowCreated, [this](CorePlayFlow& flow) {
        started = flow.LevelStartedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
            hasMoved = false;
            moved = On(attempt.PlayFlow.GameImplementation().MovesUsed, [this, &attempt](int moves) {
                if (moves > 0 && !std::exchange(hasMoved, true)) Begin(attempt);
            });
            co_return;
        });
        ended = flow.LevelEndedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
            moved.End();
            End(attempt.Completed());
            co_return;
        });
    });
    booted = On(life.BootCompleted, [this] {
        if (data.LevelAttemptEnded || DidCrashInLastSession()) return;
        UncompletedAttemptFound.Raise(data);
        hasMoved = true;
        End(false);
    });
}

void UncompletedLevelAttempts::Begin(const LevelAttempt& attempt) {
    const auto& context = *attempt.PlayFlow.PlayFlowContext;
    data.LevelAttemptEnded = false;
    data.ConsumesNormalLives = context.ConsumesNormalLives();
    data.LevelSessionId = attempt.SessionId;
    data.LevelHumanNumber = attempt.LevelProxy.HumanNumber();
    data.LevelType = attempt.LevelProxy.Database();
    data.LevelDifficulty = TypeOf<match3::LevelDifficulty>.NameOf(static_cast<int>(attempt.LevelProxy.Difficulty()));
    data.PlayFlowContextIdentifier = context.Identifier();
    data.LevelAttemptTimeStamp = engine::DateTime::UtcNow();
    ++data.LevelAttemptCount;
    stored.Save(data);
}

void UncompletedLevelAttempts::End(bool completed) {
    data.LevelAttemptEnded = true;
    if (completed && !hasMoved) ++data.LevelAttemptCount;
    LevelAttemptEnded.Raise(data.LevelAttemptCount);
    if (completed) data.LevelAttemptCount = 0;
    stored.Save(data);
}

}  // namespace levelplay
