#pragma once

// A game that crashed wrote down where. The next start tells of it.

#include "game/analytics/EventReporter.h"

namespace analytics {

struct CrashReports : composition::SystemComposer {
    struct Needs {
        IAnalytics& analytics;
        const EventReporter& reporter;
    } needs;
    composition::Step told{[this] { TellOfLastRun(); }};
    void TellOfLastRun() const;
};

std::string WithoutFolders(std::string_view report);  // they can name the player

COMMAND("[Native_Crash]ForceCrashNullPointer", "Forces a crash by causing a null pointer") void ForceCrashNullPointer();
COMMAND("[Native_Crash]ForceCrashThrowException", "Forces a crash by throwing an exception") void
ForceCrashThrowException();
COMMAND("[Native_Crash]ForceCrashRaiseException", "Forces a crash by raising an exception") void
ForceCrashRaiseException();
COMMAND("[Native_Crash]ForceCrashNative", "Forces a crash by calling a native method") void ForceCrashNative();
COMMAND("[Engine_Script_Crash]ForceCrashScriptNullReference", "Forces a crash by throwing an exception in a flow") void
ForceCrashInFlow();

}  // namespace analytics
