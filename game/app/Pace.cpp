#include "game/app/Pace.h"

namespace app {

void Pace::Measure(size_t line) {
    timespec work{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &work);
    const auto clock = std::chrono::steady_clock::now().time_since_epoch();
    const Moment now{std::chrono::duration<double>(clock).count(), work.tv_sec + work.tv_nsec * 1e-9};
    if (last.clock > 0) durations.push_back({now.clock - last.clock, now.work - last.work, line});
    last = now;
}

std::string Pace::Tell() {
    auto describe = [&](double Moment::* part) {
        std::ranges::sort(durations, {}, part);
        return fmt::format("{:.1f} ms, slowest {:.1f}", durations[durations.size() / 2].*part * 1000,
                           durations.back().*part * 1000);
    };
    if (durations.empty()) return {};
    const size_t line = std::ranges::max_element(durations, {}, &Moment::work)->line;
    std::string text = fmt::format("{} frames: {}; main thread {} in line {}", durations.size(),
                                   describe(&Moment::clock), describe(&Moment::work), line);
    durations.clear();
    return text;
}

}  // namespace app
