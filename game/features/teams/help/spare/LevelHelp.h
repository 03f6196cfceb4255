#pragma once

// Help with a level: who is stuck asks his team, and others try that level, so many times. No screen has it yet; the console
// plays it:
//
//     level.ask 42 3              then on another phone: level.tried ID true                    and here again: level.claim ID

#include "game/features/teams/help/Help.h"

namespace features::teams {

using backend::LevelHelpRequestDTO;

const backend::LevelHelpAttemptDTO* FirstPassed(const LevelHelpRequestDTO& request);  // none if nobody has
inline bool IsPassed(const LevelHelpRequestDTO& request) { return FirstPassed(request) != nullptr; }
bool HasAllFailed(const LevelHelpRequestDTO& request);  // nobody may try any more
bool CanBeClaimed(const LevelHelpRequestDTO& request);

struct LevelHelp : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        MyTeam& mine;
        TeamCalls& calls;
        analytics::IAnalytics& analytics;
    } needs;
    Routine<std::string> Ask(int level, int attempts);  // its id; empty if it failed
    Routine<bool> Tell(std::string request, bool hasPassed);
    Routine<bool> Claim(std::string request);
    Routine<std::optional<LevelHelpRequestDTO>> FindOwn();  // that is open
    Fiber action;                                           // of the console

private:
    void Report(const std::string& request, const char* type, const char* state) const;
};

COMMAND("level.ask", "Asks the team for help with a level: level.ask NUMBER ATTEMPTS") void AskForLevel(LevelHelp& help,
                                                                                                        int humanNumber,
                                                                                                        int attempts);
COMMAND("level.tried", "Tells that one has tried another member's level: level.tried ID PASSED") void TellTry(
    LevelHelp& help, const std::string& request, bool hasPassed);
COMMAND("level.claim", "Takes the help that others gave with a level: level.claim ID") void ClaimLevel(
    LevelHelp& help, const std::string& request);

}  // namespace features::teams
