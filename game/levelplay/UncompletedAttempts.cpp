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
    keep(flow.LevelStartedHook.Register([this, &flow](this auto, LevelAttempt& started) -> Routine<> {
        attempt = &started;
        moved = On(flow.GameImplementation().MovesUsed, [this](int count) {
            if (count > 0) Open();
        });
        co_return;
    }));
    keep(flow.LevelEndedHook.Register([this](this auto, LevelAttempt& ended) -> Routine<> {
        moved.End();
        attempt = nullptr;
        End(ended.Completed());
        if (ended.Completed()) Save();
        co_return;
    }));
    // A failure's life is taken after all hooks, which may last. The record is closed in the same frame as that, so that
    // whoever leaves in between still pays, and pays once.
    keep(On(flow.LevelSessionEnded, [this] {
        data.IsWon = false;
        Save();
    }));
    // A level that broke off by our own fault costs nothing; one that ends with the game does.
    keep(On(flow.PlayFlowEnded, [this] {
        moved.End();
        attempt = nullptr;
        if (engine::Application::IsQuitting()) return;
        GiveOwedWin();
        if (data.LevelAttemptEnded) return;
        data.LevelAttemptEnded = true;
        Save();
    }));
}

void UncompletedLevelAttempts::Open() {
    moved.End();
    const LevelProxy& level = attempt->LevelProxy;
    const IPlayFlowContext& context = *attempt->PlayFlow.PlayFlowContext;
    data.LevelAttemptEnded = data.IsWon = false;
    data.ConsumesNormalLives = context.ConsumesNormalLives();
    data.LevelSessionId = attempt->SessionId;
    data.LevelHumanNumber = level.HumanNumber();
    data.LevelType = level.LevelType();
    data.LevelDifficulty = ToString(level.Difficulty());
    data.PlayFlowContextIdentifier = context.Identifier();
    data.LevelAttemptTimeStamp = engine::DateTime::UtcNow();
    ++data.LevelAttemptCount;
    Save();
}

void UncompletedLevelAttempts::NoteWin(int coins) {
    if (!attempt) return;                // a level on trial
    if (data.LevelAttemptEnded) Open();  // the tap that won it was the first one
    data.IsWon = true;
    data.CoinsWon = coins;
    Save();
}

void UncompletedLevelAttempts::WinWasGiven() {
    if (std::exchange(data.IsWon, false)) Save();
}

void UncompletedLevelAttempts::GiveOwedWin() {
    if (!data.IsWon) return;
    OwedWinFound.Raise(data);
    if (!data.LevelAttemptEnded) End(true);
    WinWasGiven();
}

void UncompletedLevelAttempts::End(bool completed) {
    if (completed && std::exchange(data.LevelAttemptEnded, true)) ++data.LevelAttemptCount;  // won without a move
    data.LevelAttemptEnded = true;
    LevelAttemptEnded.Raise(data.LevelAttemptCount);
    if (completed) data.LevelAttemptCount = 0;
}

void UncompletedLevelAttempts::CheckLastRun() {
    GiveOwedWin();
    // After a crash the record stays as it is: the player was not to blame.
    if (data.LevelAttemptEnded || DidCrashInLastSession()) return;
    UncompletedAttemptFound.Raise(data);
    End(false);
    Save();
}

}  // namespace levelplay
