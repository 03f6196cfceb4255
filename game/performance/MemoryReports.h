#pragma once

// How often the phone was short of memory while the game was played. It is told when the player comes back, or at the
// next start: a game that the phone closes for that reason can't tell it any more.

#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/persistence/Saved.h"

namespace performance {

// This event is sent every time the device boots or returns from background, tracks OnApplicationLowMemory triggered in
// the previous session.
struct EVENT("applicationLowMemory", "ApplicationLowMemory") ApplicationLowMemoryEvent {
    int LowMemoryCount = 0;    // Amount of times a low memory has been detected during last session.
    int MaxVRamKb = 0;         // Smaller maximum VRAM recorded in kb.
    int MaxRamKb = 0;          // Smaller maximum RAM recorded in kb.
    int IntervalDuration = 0;  // Monitored interval duration in seconds.
};
// This event is sent every time the device boots or returns from background, tracks onTrimMemory triggered in the
// previous session.
struct EVENT("applicationOnTrimMemory", "ApplicationOnTrimMemory") ApplicationOnTrimMemoryEvent {
    DESCRIPTION("Amount of times TRIM_MEMORY_RUNNING_MODERATE has been called during last session.")
    int TrimMemoryRunningModerate = 0;
    DESCRIPTION("Amount of times TRIM_MEMORY_RUNNING_LOW has been called during last session.")
    int TrimMemoryRunningLow = 0;
    DESCRIPTION("Amount of times TRIM_MEMORY_RUNNING_CRITICAL has been called during last session.")
    int TrimMemoryRunningCritical = 0;
    int IntervalDuration = 0;  // Monitored interval duration in seconds.
};

struct MemoryWarnings {
    KEY("LowMemoryCount") int LowMemoryCount = 0;
    KEY("MaxVRamKb") int MaxVRamKb = std::numeric_limits<int>::max();
    KEY("MaxRamKb") int MaxRamKb = std::numeric_limits<int>::max();
    KEY("ModerateCount") int ModerateCount = 0;
    KEY("LowCount") int LowCount = 0;
    KEY("CriticalCount") int CriticalCount = 0;
    KEY("Seconds") float Seconds = 0;
    bool AreAny() const { return LowMemoryCount + ModerateCount + LowCount + CriticalCount > 0; }
};

class MemoryMonitor {
public:
    MemoryMonitor(analytics::IAnalytics& analytics, ILocalStorage& storage);

    static int CurrentRamKb();
    static int CurrentVRamKb();

private:
    void OnLowMemory();
    void OnTrimMemory(int level);
    void CountTime();
    void Report();

    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<MemoryWarnings> stored;
    MemoryWarnings warnings;  // since the last report
    float savedAt = 0;
    On lowMemory, trimMemory, frame, returned;
};

struct MemoryMonitorSystem : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        ILocalStorage& storage;
    } needs;
    MemoryMonitor memoryMonitor{needs.analytics, needs.storage};
};

}  // namespace performance
