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
    explicit Sample(std::string name) : name(std::move(name)) {}
    ~Sample() { timings.emplace_back(name, (engine::Clock::Stopwatch() - started) * 1000); }
    Sample(const Sample&) = delete;

    static inline std::vector<std::pair<std::string, double>> timings;  // milliseconds

private:
    const std::string name;
    const double started = engine::Clock::Stopwatch();
};

COMMAND("LogSamples", "Logs the current samples") std::string LogSamples();

}  // namespace devtools
