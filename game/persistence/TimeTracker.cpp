#include "game/persistence/TimeTracker.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/persistence/PlayersRecord.h"

namespace persistence {

static const Category category = "TimeTracking";

int64_t GetNow() { return engine::Clock::UtcMilliseconds() / 1000; }

int Timer::GetTimeLeftInSeconds() const {
    return static_cast<int>(std::clamp<int64_t>(data.Duration - Passed(), 0, std::max(data.Duration, 0)));
}

TimeTracker::TimeTracker(const UserSettings& settings, ILocalStorage& storage,
                         composition::ApplicationLifeCycleEvents& life)
    : stored(storage, "Timing", "Timers" + PlayerHere(settings)) {
    for (auto& data : stored.Load().TimerData) timers.push_back(std::make_shared<Timer>(std::move(data)));
    TakeOverOldTimers(storage);
    CalibrateTimers();
    booted = On(life.BootCompleted, [this] {
        CalibrateTimers();
        fiber.Start(Run());
    });
    foreground = On(life.ApplicationWillEnterForeground, [this] { CalibrateTimers(); });
}

std::shared_ptr<const Timer> TimeTracker::GetTimer(const std::string& identifier) const {
    const auto found = std::ranges::find(timers, identifier, [](auto& timer) { return timer->data.Identifier; });
    return found == timers.end() ? nullptr : *found;
}

void TimeTracker::AddTimer(const std::string& identifier, int durationInSeconds) {
    std::erase(timers, GetTimer(identifier));
    timers.push_back(std::make_shared<Timer>(TimerData{identifier, GetNow(), durationInSeconds}));
    Save();
}

void TimeTracker::RemoveTimer(const std::string& identifier) {
    if (std::erase(timers, GetTimer(identifier))) Save();
}

void TimeTracker::Save() const {
    PersistedTimersData all;
    for (auto& timer : timers) all.TimerData.push_back(timer->data);
    stored.Save(all);
}

// Earlier versions kept them in another form.
void TimeTracker::TakeOverOldTimers(ILocalStorage& storage) {
    const auto old = storage.Signed("", "PersistedTimeStampManager");
    if (!old->Exists()) return;
    constexpr auto format = "yyyy-MM-dd HH:mm:ss";
    const std::string text = old->Load();
    const Json json = JsonSerializer::ParseText(text).value_or(Json());
    if (!text.empty() && !json.IsObject()) Log::Error(category, "Persisted timers' JSON was malformatted");
    for (auto& [identifier, entry] : json["timeStamps"].Entries()) {
        const auto start = DateTime::Parse(entry["ts"].Text(), format);
        if (!start || HasTimer(identifier)) continue;
        Log::Info(category, "'{}' was started at {}", identifier, start->Format(format));
        timers.push_back(std::make_shared<Timer>(
            TimerData{identifier, start->ToUnixMilliseconds() / 1000, static_cast<int>(entry["du"].Int())}));
    }
    Save();
    old->Delete();
}

void TimeTracker::CalibrateTimers() {
    const int64_t now = GetNow();
    int changed = 0;
    for (auto& timer : timers) {
        if (timer->data.StartTimeStamp <= now) continue;
        timer->data.StartTimeStamp = now;
        ++changed;
    }
    if (changed == 0) return;
    Log::Info(category, "The clock was set back: {} timers start again with their full time", changed);
    Save();
}

Routine<> TimeTracker::Run() {
    for (int64_t last = GetNow();; co_await Frame{}) {
        if (GetNow() == last) continue;
        if (GetNow() < last) CalibrateTimers();
        RaiseExpired();
        last = GetNow();
    }
}

void TimeTracker::RaiseExpired() {
    std::vector<std::shared_ptr<Timer>> expired;
    for (auto& timer : std::vector(timers)) {
        if (!timer->HasExpired() || !Contains(timers, timer)) continue;  // a handler has removed it
        TimerExpired.Raise(*timer);
        expired.push_back(timer);
    }
    if (expired.empty()) return;
    std::erase_if(timers, [&](auto& timer) { return Contains(expired, timer); });
    Save();
}

}  // namespace persistence
