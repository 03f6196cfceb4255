#include "game/devtools/Samples.h"

namespace devtools {

std::string LogSamples() {
    std::string text;
    for (auto& [name, milliseconds] : Sample::timings) text += fmt::format("{} - {:.3f}ms\n", name, milliseconds);
    return text;
}

}  // namespace devtools
