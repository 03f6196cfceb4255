#pragma once

// What the routines are doing just now, in the log under "Fibers"; the text is only made if somebody hears it.

#include "engine/base/Clock.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Routine.h"

namespace foundation {

inline void WriteLog(const Fiber& fiber) {
    Log::Info("Fibers", [&] { return fmt::format("[{}] fiber:{}", engine::Clock::FrameCount(), fiber.ToString()); });
}
inline void WriteLogOfAllFibers() { Log::Info("Fibers", &FiberCtrl::ToStringStatic); }

}  // namespace foundation
