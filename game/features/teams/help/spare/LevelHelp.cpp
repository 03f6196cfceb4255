#include "game/features/teams/help/spare/LevelHelp.h"

#include "game/analytics/Analytics.h"

namespace features::teams {

using backend::LevelHelpAttemptDTO;

const LevelHelpAttemptDTO* FirstPassed(const LevelHelpRequestDTO& request) {
    const auto passed = std::ranges::find(request.Helpers, true, &LevelHelpAttemptDTO::PassedLevel);
    return passed == request.Helpers.end() ? nullptr : &*passed;
}
bool HasAllFailed(const LevelHelpRequestDTO& request) {
    return static_cast<int>(request.Helpers.size()) >= request.Attempts && !IsPassed(request);
}
bool CanBeClaimed(const LevelHelpRequestDTO& request) {
    return !request.Claimed && (IsPassed(request) || HasAllFailed(request));
}

void LevelHelp::Report(const std::string& request, const char* type, const char* state) const {
    needs.analytics.LogEvent(TeamActivityEvent{{.TeamId = needs.mine.Get().Id}, request, type, state});
}

Routine<std::string> LevelHelp::Ask(int level, int attempts) {
    const auto reply = co_await needs.calls.Ask(backend::CreateLevelHelpRequest, {"Main", level, attempts});
    if (!reply.WasSuccessful()) co_return "";
    const std::string id = reply.result.LevelHelpRequest.value_or(LevelHelpRequestDTO()).Id;
    Report(id, "LEVEL_HELPS", "REQUEST");
    co_return id;
}

Routine<bool> LevelHelp::Tell(std::string request, bool hasPassed) {
    const auto reply = co_await needs.calls.Ask(backend::UpdateLevelHelpRequestAttempt, {request, hasPassed}, {},
                                                TeamCalls::Wait::Silently);
    if (reply.WasSuccessful()) Report(request, hasPassed ? "LEVEL_HELP_SUCCESS" : "LEVEL_HELP_FAIL", "ACCEPT");
    co_return reply.WasSuccessful();
}

Routine<bool> LevelHelp::Claim(std::string request) {
    co_return (co_await needs.calls.Ask(backend::ClaimLevelHelpReward, {request}, {}, TeamCalls::Wait::Silently))
        .WasSuccessful();
}

Routine<std::optional<LevelHelpRequestDTO>> LevelHelp::FindOwn() {
    co_return (co_await needs.backend.Call(backend::GetLevelHelpRequestByProfile)).result.LevelHelpRequest;
}

// ---- For the console ----

template <class T> static Routine<> Run(Routine<T> routine) { co_await std::move(routine); }

void AskForLevel(LevelHelp& help, int humanNumber, int attempts) {
    help.action.Start(Run(help.Ask(humanNumber - 1, attempts)));
}
void TellTry(LevelHelp& help, const std::string& request, bool hasPassed) {
    help.action.Start(Run(help.Tell(request, hasPassed)));
}
void ClaimLevel(LevelHelp& help, const std::string& request) { help.action.Start(Run(help.Claim(request))); }

}  // namespace features::teams
