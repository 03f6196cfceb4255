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

COMMAND("crash.native", "Crashes the game, as a fault in its code would") void ForceCrashNative();
COMMAND("crash.flow", "Throws in a flow what nobody catches") void ForceCrashInFlow();

}  // namespace analytics
