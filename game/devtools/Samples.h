#pragma once

// How long a piece of work takes, for whoever is looking for what is slow:
//
//     Sample reading("Levels");          // until the end of its scope; LogSamples tells
//
// `fps` and the performance overlay show what a whole frame takes.

#include "engine/base/Clock.h"
#include "engine/types/Marks.h"

namespace devtools {

class Sample {
public:
    explicit Sample(const std::string& name) : milliseconds(TimingOf(name)) { milliseconds = -1; }
    ~Sample() { milliseconds = (engine::Clock::Stopwatch() - started) * 1000; }
    Sample(const Sample&) = delete;

    // The latest of each name, in the order in which they first began; -1: it goes on.
    static inline std::deque<std::pair<std::string, double>> timings;

private:
    static double& TimingOf(const std::string& name);
    double& milliseconds;
    const double started = engine::Clock::Stopwatch();
};

COMMAND("LogSamples", "Logs the current samples") std::string LogSamples();

}  // namespace devtools
