/*
 * Puts the race into a wanted state by hand. The sprint commands write straight into the event's
 * data and save, passing by the rules that normally lead there, and do nothing while there is no
 * data.
 */
#include "game/features/contests/battle-royale/BattleRoyaleCommands.h"

#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::battle_royale {

template <class Change> static void ChangeSprint(BattleRoyaleSystem& system, Change change) {
    auto* data = system.event.Data();
    if (!data) return;
    change(*data);
    system.race.Save();
}

// The log shows later that somebody had a hand in it.
static std::string Tell(std::string what) {
    Log::Info("BattleRoyale cheats", "{}", what);
    return what;
}

std::string TryActivate(BattleRoyaleSystem& system) {
    return Tell(fmt::format("BattleRoyale activated = {}", TrueOrFalse(system.event.Begin())));
}

std::string TryDeactivate(BattleRoyaleSystem& system) {
    // A race still running is ended only if the feature is switched off in the config.
    const bool isOver = system.event.IsOver() || (system.event.Data() && !system.config->FeatureEnabled);
    if (isOver) system.event.End();
    return Tell(fmt::format("BattleRoyale deactivated = {}", TrueOrFalse(isOver)));
}

void StartNewSprint(BattleRoyaleSystem& system) {
    ChangeSprint(system, [](auto& data) {
        // Lets CanStart pass even in the middle of a sprint.
        data.ProgressionState = State::Ready;
        data.ReadyToClaimReward = false;  // no chest holds it back
    });
    system.race.StartSprint();
}

// One level before the end.
void SetSuccess(BattleRoyaleSystem& system) {
    // The start comes first, as it resets both values set below. With 10 levels required Progress
    // becomes 9, and the next win completes the sprint; that win also replaces the 6 by the drawn
    // number.
    StartNewSprint(system);
    SetCurrentNumberOfPlayers(system, 6);
    SetCurrentSuccessIndex(system, system.race.Meta().ProgressRequiredForCompletion - 1);
}

void SetCurrentNumberOfPlayers(BattleRoyaleSystem& system, int numberOfPlayers) {
    ChangeSprint(system, [=](auto& data) { data.NumberOfPlayersInCurrentRun = numberOfPlayers; });
}

void SetCurrentSuccessIndex(BattleRoyaleSystem& system, int successIndex) {
    ChangeSprint(system, [=](auto& data) { data.Progress = successIndex; });
}

}  // namespace features::battle_royale
