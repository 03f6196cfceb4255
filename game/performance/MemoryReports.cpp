#include "game/performance/MemoryReports.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/performance/DeviceCapabilities.h"
#include "game/platform/Activity.h"

namespace performance {

using engine::Application;
using platform::ActivityManager;

int MemoryMonitor::CurrentRamKb() { return Kilobytes(engine::Phone::GetGameMemory().resident); }
int MemoryMonitor::CurrentVRamKb() { return Kilobytes(engine::Texture::TotalBytes()); }

MemoryMonitor::MemoryMonitor(analytics::IAnalytics& analytics, ILocalStorage& storage)
    : analytics(analytics),
      stored(storage, "Memory", "Warnings"),
      warnings(stored.Load()),
      lowMemory(Application::LowMemory, [this] { OnLowMemory(); }),
      trimMemory(ActivityManager::onTrimMemoryEvent, [this](int level) { OnTrimMemory(level); }),
      frame(Application::FrameBegan, [this] { CountTime(); }),
      returned(ActivityManager::onResumeEvent, [this] { Report(); }) {
    Report();
}

void MemoryMonitor::OnLowMemory() {
    ++warnings.LowMemoryCount;
    warnings.MaxVRamKb = std::min(warnings.MaxVRamKb, CurrentVRamKb());
    warnings.MaxRamKb = std::min(warnings.MaxRamKb, CurrentRamKb());
    stored.Save(warnings);
}

void MemoryMonitor::OnTrimMemory(int level) {
    constexpr int moderate = 5, low = 10, critical = 15;  // of a game that is being played
    warnings.ModerateCount += level == moderate;
    warnings.LowCount += level == low;
    warnings.CriticalCount += level == critical;
    if (warnings.AreAny()) stored.Save(warnings);
}

// The time matters only together with a warning.
void MemoryMonitor::CountTime() {
    constexpr float secondsBetweenSaves = 2;
    warnings.Seconds += engine::Clock::FrameTime();
    if (!warnings.AreAny() || warnings.Seconds - savedAt <= secondsBetweenSaves) return;
    savedAt = warnings.Seconds;
    stored.Save(warnings);
}

void MemoryMonitor::Report() {
    const MemoryWarnings told = std::exchange(warnings, {});
    savedAt = 0;
    if (!told.AreAny()) return;
    const int seconds = static_cast<int>(told.Seconds);
    if (told.LowMemoryCount > 0)
        analytics.LogEvent(ApplicationLowMemoryEvent{told.LowMemoryCount, told.MaxVRamKb, told.MaxRamKb, seconds});
    if (told.ModerateCount + told.LowCount + told.CriticalCount > 0)
        analytics.LogEvent(
            ApplicationOnTrimMemoryEvent{told.ModerateCount, told.LowCount, told.CriticalCount, seconds});
    stored.Save(warnings);
}

}  // namespace performance
