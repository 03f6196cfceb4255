#pragma once

// Named countdowns that go on while the game is closed. They are the player's, on this device: hours of endless lives, say.
//
//     timers.AddTimer("FreebieCooldown", 3600);
//     if (auto timer = timers.GetTimer("FreebieCooldown")) label.SetText(Left(timer->GetTimeLeftInSeconds()));
//     On expired{timers.TimerExpired, [this](const Timer& timer) { if (timer.GetIdentifier() == …) … }};
//
// A timer tells of its end once, within a second, also of an end while the game was closed; then it is forgotten.
// Whoever sets the clock back finds every timer that would lie in the future at its full length again.

#include "engine/base/Event.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace persistence {

struct TimerData {
    KEY("id") std::string Identifier;
    KEY("ts") int64_t StartTimeStamp = 0;  // seconds since 1970
    KEY("du") int Duration = 0;
};

struct PersistedTimersData {
    KEY("timers") std::vector<TimerData> TimerData;
};

int64_t GetNow();  // UTC, seconds since 1970

class Timer {
public:
    explicit Timer(TimerData data) : data(std::move(data)) {}

    const std::string& GetIdentifier() const { return data.Identifier; }
    const TimerData& GetData() const { return data; }
    int64_t GetTimeStarted() const { return data.StartTimeStamp; }
    int GetDuration() const { return data.Duration; }
    int GetTimePassedInSeconds() const {
        return static_cast<int>(std::clamp<int64_t>(Passed(), 0, std::numeric_limits<int>::max()));
    }
    int GetTimeLeftInSeconds() const;
    bool HasExpired() const { return GetTimeLeftInSeconds() < 1; }

private:
    friend class TimeTracker;
    int64_t Passed() const { return GetNow() - data.StartTimeStamp; }
    TimerData data;
};

class TimeTracker {
public:
    TimeTracker(const UserSettings& settings, ILocalStorage& storage, composition::ApplicationLifeCycleEvents& life);

    Event<const Timer&> TimerExpired;  // before it is removed; a handler may start it anew

    bool HasTimer(const std::string& identifier) const { return GetTimer(identifier) != nullptr; }
    std::shared_ptr<const Timer> GetTimer(const std::string& identifier) const;
    void AddTimer(const std::string& identifier, int durationInSeconds);  // from now; replaces one of that name
    void RemoveTimer(const std::string& identifier);

private:
    void Save() const;
    void TakeOverOldTimers(ILocalStorage& storage);
    void CalibrateTimers();
    Routine<> Run();
    void RaiseExpired();

    const DeviceRecord<PersistedTimersData> stored;
    std::vector<std::shared_ptr<Timer>> timers;
    On booted, foreground;
    Fiber fiber;
};

}  // namespace persistence
