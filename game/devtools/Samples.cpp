#include "game/devtools/Samples.h"

namespace devtools {

double& Sample::TimingOf(const std::string& name) {
    const auto known = std::ranges::find(timings, name, &std::pair<std::string, double>::first);
    return known != timings.end() ? known->second : timings.emplace_back(name, 0).second;
}

std::string LogSamples() {
    std::string text;
    for (auto& [name, milliseconds] : Sample::timings) text += fmt::format("{} - {:.3f}ms\n", name, milliseconds);
    return text;
}

}  // namespace devtools
