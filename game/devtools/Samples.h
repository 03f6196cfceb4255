#pragma once

// How long a piece of work takes, for whoever is looking for what is slow. The log says it, and LogSamples:
//
//     Sample reading("Levels");          // until the end of its scope; it may lie within another one
//
// `fps` and the performance overlay show what a whole frame takes.

#include "engine/types/Marks.h"

namespace devtools {

class Sample {
public:
    explicit Sample(std::string name);  // one that has none, or goes on already, is not taken
    ~Sample();
    Sample(const Sample&) = delete;

    // The latest of each name, in milliseconds, in the order in which they first began; -1: it goes on.
    static inline std::vector<std::pair<std::string, double>> timings;
    static std::string DescribeStack();  // those that go on, the innermost first

private:
    double Milliseconds() const;
    static double& TimingOf(const std::string& name);
    static inline std::vector<const Sample*> stack;
    const std::string name;
    double started = 0;
};

COMMAND("LogSamples", "Logs the current samples") std::string LogSamples();

}  // namespace devtools
