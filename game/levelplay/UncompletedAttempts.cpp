#include "game/levelplay/UncompletedAttempts.h"

#include "engine/device/Plugin.h"
#include "engine/scene/Application.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

UncompletedLevelAttempts::UncompletedLevelAttempts(ILocalStorage& storage, PlayFlowEvents& playFlowEvents,
                                                   composition::ApplicationLifeCycleEvents& life)
    : persisted(storage, "UncompletedLevelAttempts", "UncompletedLevelAttempt"), data(persisted.Load()) {
    DidCrashInLastSession = [] {
        auto* telemetry = engine::Plugin::Find("CrashTelemetry");
        return telemetry && telemetry->Call<bool>("didLastRunCrash");
    };
    if (!data.IsInitialized) {
        data.IsInitialized = data.LevelAttemptEnded = true;
        Save();
    }
    flowCreated = On(playFlowEvents.PlayFlowCreated, [this](CorePlayFlow& flow) { Follow(flow); });
    booted = On(life.BootCompleted, [this] { CheckLastRun(); });
}

void UncompletedLevelAttempts::Follow(CorePlayFlow& flow) {
    flowSubscriptions.clear();
    const auto keep = [this](On subscription) { flowSubscriptions.push_back(std::move(subscription)); };
    keep(flow.LevelStartedHook.Register([this, &flow](this auto, LevelAttempt& attempt) -> Routine<> {
        movesUsed = 0;
        moved = On(flow.GameImplementation().MovesUsed, [this, &flow, &attempt](int count) {
            movesUsed = count;
            if (count > 0) Open(flow, attempt);
        });
        co_return;
    }));
    keep(flow.LevelEndedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
        moved.End();
        End(attempt.Completed());
        if (attempt.Completed()) Save();
        co_return;
    }));
    // A failure's life is taken after all hooks, which may last. The record is closed in the same frame as that, so that
    // whoever leaves in between still pays, and pays once.
    keep(On(flow.LevelSessionEnded, [this] { Save(); }));
    // A level that broke off by our own fault costs nothing; one that ends with the game does.
    keep(On(flow.PlayFlowEnded, [this] {
        moved.End();
        if (data.LevelAttemptEnded || engine::Application::IsQuitting()) return;
        data.LevelAttemptEnded = true;
        Save();
    }));
}

void UncompletedLevelAttempts::Open(CorePlayFlow& flow, const LevelAttempt& attempt) {
    moved.End();
    const LevelProxy& level = attempt.LevelProxy;
    data.LevelAttemptEnded = false;
    data.ConsumesNormalLives = flow.PlayFlowContext->ConsumesNormalLives();
    data.LevelSessionId = attempt.SessionId;
    data.LevelHumanNumber = level.HumanNumber();
    data.LevelType = level.LevelType();
    data.LevelDifficulty = ToString(level.Difficulty());
    data.PlayFlowContextIdentifier = flow.PlayFlowContext->Identifier();
    data.LevelAttemptTimeStamp = engine::DateTime::UtcNow();
    ++data.LevelAttemptCount;
    Save();
}

void UncompletedLevelAttempts::End(bool completed) {
    data.LevelAttemptEnded = true;
    if (completed && movesUsed == 0) ++data.LevelAttemptCount;
    LevelAttemptEnded.Raise(data.LevelAttemptCount);
    if (completed) data.LevelAttemptCount = 0;
}

void UncompletedLevelAttempts::CheckLastRun() {
    // After a crash the record stays as it is: the player was not to blame.
    if (data.LevelAttemptEnded || DidCrashInLastSession()) return;
    UncompletedAttemptFound.Raise(data);
    End(false);
    Save();
}

}  // namespace levelplay
