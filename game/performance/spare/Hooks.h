#pragma once

// What the profiler is told besides stretches of play, for who has none at hand. Without one nothing happens.
//
//     performance::SampleTimeSinceBoot("ShopReady");    // how long the game has taken to get here

#include "game/performance/LiveProfiler.h"

namespace performance {

inline void SampleTimeSinceBoot(const std::string& id) {
    if (auto* profiler = dynamic_cast<LiveProfiler*>(LiveProfilerHooks::LiveProfiler))
        profiler->SampleTimeSinceBoot(id);
}
inline void RecordSample(const std::string& id, const std::string& trigger, const std::string& context,
                         int milliseconds) {
    if (auto* profiler = dynamic_cast<LiveProfiler*>(LiveProfilerHooks::LiveProfiler))
        profiler->RecordSample(id, trigger, context, milliseconds);
}

}  // namespace performance
