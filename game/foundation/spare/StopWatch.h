#pragma once

// How long something takes, in the log:
//
//     auto watch = CorvaneStopWatch::StartNew("Boot");
//     watch.End();                                       // StopWatch: Boot 12.5

#include "engine/base/Clock.h"
#include "game/foundation/Logging.h"

namespace foundation {

struct CorvaneStopWatch {
    std::string name;
    double started = engine::Clock::MachineTime();

    static CorvaneStopWatch StartNew(const std::string& name) { return {"StopWatch: " + name}; }
    double Milliseconds() const { return (engine::Clock::MachineTime() - started) * 1000; }
    void End() const { Log::Info("RuntimeTools", "{} {}", name, Milliseconds()); }
};

}  // namespace foundation
