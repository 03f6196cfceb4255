/*
 * Turns the course of a play flow into one result for each level that counts. The first move opens
 * a record on the device, and a win, a loss or a departure closes it through Decide, which tells
 * the listeners first and Settle last. Two things carry the state: the attempt pointer says that a
 * level is being played and not decided yet, and LevelAttemptEnded says whether the stored record
 * is still open. A record found open when the boot completes belongs to a run that was cut short,
 * and is decided or forgiven then.
 */
#include "game/levelplay/LevelResult.h"

#include "engine/base/Json.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Application.h"
#include "game/composition/LifeCycle.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

using engine::Json;

static constexpr const char *domain = "UncompletedLevelAttempts", *key = "UncompletedLevelAttempt";

LevelResults::LevelResults(ILocalStorage& storage, PlayFlowEvents& flows, composition::ApplicationLifeCycleEvents& life,
                           LevelAttempts& attempts)
    : attempts(attempts), persisted(storage, domain, key), open(persisted.Load()) {
    DidCrashInLastSession = [] {
        auto* telemetry = engine::Plugin::Find("CrashTelemetry");
        return telemetry && telemetry->Call<bool>("didLastRunCrash");
    };
    // A fresh record must count as ended, or the check at the start would take it for a level that
    // was left.
    if (!open.IsInitialized) {
        open.IsInitialized = open.LevelAttemptEnded = true;
        Save();
    }
    created = On(flows.PlayFlowCreated, [this](CorePlayFlow& flow) { Follow(flow); });
    booted = On(life.BootCompleted, [this, &storage] {
        // The first versions gave a win only after its show, and noted here until then that they owed it.
        const Json noted = persistence::DeviceRecord<Json>(storage, domain, key).Load();
        // Either the owed win or the check, not both. No attempt is running yet, so a result from
        // here has WasClosed set.
        noted["isWon"].Bool() ? Decide(LevelEndState::Completed, static_cast<int>(noted["coinsWon"].Int()))
                              : CheckLastRun();
    });
}

// Attempts that have ended with moves are counted there, so the one under way is one more: after 2
// lost ones this is 3.
int LevelResults::CurrentAttempt() const { return attempts.GetAttemptsWithMoves() + 1; }

void LevelResults::Follow(CorePlayFlow& flow) {
    flowSubscriptions.clear();
    const auto keep = [this](On subscription) { flowSubscriptions.push_back(std::move(subscription)); };
    keep(flow.LevelStartedHook.Register([this, &flow](this auto, LevelAttempt& started) -> Routine<> {
        attempt = &started;
        // The record outlives the attempt, so counts of the previous board would otherwise leak
        // into this one.
        open.Counts.clear();
        // Open ends this subscription itself, so later moves do not write the record anew.
        moved = On(flow.GameImplementation().MovesUsed, [this](int count) {
            if (count > 0) Open();
        });
        co_return;
    }));
    keep(flow.LevelEndedHook.Register([this](this auto, LevelAttempt& ended) -> Routine<> {
        // An attempt that is still set has not been decided: a win went through LevelWon, which
        // cleared it. A record that is still closed means that no move was made.
        if (attempt && open.LevelAttemptEnded) {
            attempts.LeftBeforeFirstMove();
        } else if (attempt) {
            Decide(ended.FinalEndState);
        }
        moved.End();
        attempt = nullptr;
        co_return;
    }));
    // A level that broke off by our own fault costs nothing; one that ends with the game does.
    keep(On(flow.PlayFlowEnded, [this] {
        moved.End();
        attempt = nullptr;
        // On quitting the record stays open on purpose: the next start finds it and counts the
        // level as left.
        if (!engine::Application::IsQuitting()) Forgive();
    }));
}

void LevelResults::Count(const std::string& what, int amount) {
    open.Counts[what] += amount;
    // Before the first move the counts stay in memory; the save in Open takes them along.
    if (!open.LevelAttemptEnded) Save();
}

void LevelResults::Open() {
    moved.End();
    const LevelProxy& level = attempt->LevelProxy;
    const IPlayFlowContext& context = *attempt->PlayFlow.PlayFlowContext;
    open.LevelAttemptEnded = false;
    open.ConsumesNormalLives = context.ConsumesNormalLives();
    open.LevelSessionId = attempt->SessionId;
    open.LevelHumanNumber = level.HumanNumber();
    open.LevelType = level.LevelType();
    open.LevelDifficulty = ToString(level.Difficulty());
    open.PlayFlowContextIdentifier = context.Identifier();
    open.LevelAttemptTimeStamp = engine::DateTime::UtcNow();
    // Taken before the attempts hear of the end; afterwards the number would already be that of
    // the next try.
    open.LevelAttemptCount = CurrentAttempt();
    Save();
}

void LevelResults::LevelWon(int coins) {
    if (!attempt) return;                // a level on trial
    if (open.LevelAttemptEnded) Open();  // the tap that won it was the first one
    Decide(LevelEndState::Completed, coins);
}

void LevelResults::Decide(LevelEndState end, int coins) {
    LevelResult decided = open;
    decided.EndState = end;
    decided.Coins = coins;
    // Clearing the pointer here keeps the hook at the level's end from deciding the same level
    // again. If it was empty already, the level belongs to an earlier run.
    decided.WasClosed = !std::exchange(attempt, nullptr);
    decided.WasWonSince =
        decided.WasClosed && !decided.IsWon() && !decided.ComesAgain() && attempts.HasWon(decided.LevelHumanNumber);
    open.LevelAttemptEnded = true;
    // Closed and saved before anyone is told, so that the next start does not find the record open
    // and decide it twice.
    Save();
    if (!decided.WasWonSince) attempts.LevelEnded(decided.IsWon());  // else it would count for the next one
    LevelDecided.Raise(decided);
    if (Settle) Settle(decided);
}

void LevelResults::Forgive() {
    if (open.LevelAttemptEnded) return;
    open.LevelAttemptEnded = true;
    Save();
}

void LevelResults::CheckLastRun() {
    if (open.LevelAttemptEnded) return;
    DidCrashInLastSession() ? Forgive() : Decide(LevelEndState::Abandoned);
}

// The condition is asked when the flow is made and again when a level in it starts. Once true it
// stays true for the rest of that flow, even if the condition lapses during play; the next flow
// asks afresh.
BegunWhile::BegunWhile(PlayFlowEvents& flows, std::function<bool()> condition)
    : created(flows.PlayFlowCreated, [this, condition = std::move(condition)](CorePlayFlow& flow) {
          held = condition();
          started = flow.LevelStartedHook.Register([this, condition](this auto, LevelAttempt&) -> Routine<> {
              held = held || condition();  // it may have begun over the level's first view
              co_return;
          });
      }) {}

// Takes the longer row, unless one side has fallen below the last known value, which means a loss
// there. With 5 and 2, a last value of 4 gives 2, but a last value of 2 gives 5, as does none.
int MergedRow(int here, int there, const int* last) {
    const auto [fewest, most] = std::minmax(here, there);
    return last && fewest < *last ? fewest : most;
}

}  // namespace levelplay
