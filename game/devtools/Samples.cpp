/*
 * Times nested scopes by name and logs the results. A Sample that begins marks its name with -1 in
 * timings and joins the shared stack; its destructor leaves the stack and replaces the mark by the
 * milliseconds taken. LogSamples prints timings, while DescribeStack prints the running samples.
 */
#include "game/devtools/Samples.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"

namespace devtools {

static const Category category = "Samples";

Sample::Sample(std::string given) : name(std::move(given)) {
    const char* fault = name.empty() ? "Sample name cannot be null or empty"
                        : engine::Contains(stack, name, &Sample::name)
                            ? "Trying to start a new sample when it's already begun"
                            : nullptr;
    if (fault) {
        Log::Warning(category, "{}", fault);
        // Not being on the stack, a refused sample is skipped by the destructor, so it can't
        // overwrite the time of the running one of the same name.
        return;
    }
    Log::Info(category, "Sample Begin: {}", name);
    TimingOf(name) = -1;
    stack.push_back(this);
    started = engine::Clock::Stopwatch();
}

Sample::~Sample() {
    const double taken = Milliseconds();
    if (std::erase(stack, this) == 0) return;
    TimingOf(name) = taken;
    Log::Info(category, "Sample Created: {} {:.3f}ms", name, taken);
}

double Sample::Milliseconds() const { return (engine::Clock::Stopwatch() - started) * 1000; }

double& Sample::TimingOf(const std::string& name) {
    const auto known = std::ranges::find(timings, name, &std::pair<std::string, double>::first);
    // The reference is valid only until another name is appended, as the vector may move its
    // contents.
    return known != timings.end() ? known->second : timings.emplace_back(name, 0).second;
}

std::string Sample::DescribeStack() {
    std::string text = "=========SAMPLE STACK==========\n";
    for (auto* sample : stack | std::views::reverse)
        text += fmt::format("{} - {:.3f}ms\n", sample->name, sample->Milliseconds());
    return text + "===============================";
}

std::string LogSamples() {
    std::string text;
    for (auto& [name, milliseconds] : Sample::timings) text += fmt::format("{} - {:.3f}ms\n", name, milliseconds);
    Log::Info(category, "{}", text);
    return text;
}

}  // namespace devtools
