#pragma once

// What the routines are doing just now, in the log under "Fibers"; the text is only made if somebody hears it.

#include "engine/base/Clock.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Routine.h"

namespace foundation {

// Only the names of its routines, in one line.
inline std::string ToShortString(const Fiber& fiber) {
    std::string names;
    for (auto line : fiber.ToString() | std::views::split('\n')) {
        const std::string_view state(line);
        const size_t name = state.find(": "), place = state.rfind(" (");
        if (name != state.npos) names += fmt::format("{} ", state.substr(name + 2, place - name - 2));
    }
    return names;
}

inline void WriteLog(const Fiber& fiber) {
    Log::Info("Fibers", [&] {
        const std::string stack = fiber.ToString();  // the routine that is at work stands last
        return fmt::format("[{}] fiber:{}  code:{}", engine::Clock::FrameCount(), stack,
                           fiber.IsTerminated() ? "empty" : stack.substr(stack.rfind(": ") + 2));
    });
}
inline void WriteLogOfAllFibers() { Log::Info("Fibers", &FiberCtrl::ToStringStatic); }

}  // namespace foundation
