#pragma once

// Marks a stretch of play whose speed on the players' phones is worth knowing, such as loading a level:
//
//     const ProfiledStretch loading{"LoadLevel", "Level_12", level.DisplayName()};      // until it goes out of scope
//
// What is measured, and on which phones, stands in game/performance/LiveProfiler.h. Without it this costs nothing.

#include "game/foundation/Names.h"

namespace foundation {

class ILiveProfiler {
public:
    virtual ~ILiveProfiler() = default;
    // Several stretches with one id may run at a time, if each has a unique id of its own.
    virtual void BeginSample(const std::string& id, const std::string& trigger, const std::string& context,
                             const std::string& uniqueId) = 0;
    virtual void PauseSample(const std::string& key) = 0;  // its unique id, or else its id
    virtual void ResumeSample(const std::string& key) = 0;
    virtual void EndSample(const std::string& key) = 0;
};

struct LiveProfilerHooks {
    static inline ILiveProfiler* LiveProfiler = nullptr;
};

class ProfiledStretch {
public:
    ProfiledStretch(const std::string& id, const std::string& trigger = {}, const std::string& context = {},
                    const std::string& uniqueId = {})
        : key(uniqueId.empty() ? id : uniqueId) {
        if (auto* profiler = LiveProfilerHooks::LiveProfiler) profiler->BeginSample(id, trigger, context, uniqueId);
    }
    ProfiledStretch(const ProfiledStretch&) = delete;
    ~ProfiledStretch() { Tell(&ILiveProfiler::EndSample); }

    void Pause() const { Tell(&ILiveProfiler::PauseSample); }
    void Resume() const { Tell(&ILiveProfiler::ResumeSample); }

private:
    void Tell(void (ILiveProfiler::*what)(const std::string&)) const {
        if (auto* profiler = LiveProfilerHooks::LiveProfiler) (profiler->*what)(key);
    }
    const std::string key;
};

}  // namespace foundation
