#include "game/feature/Day.h"

#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "game/foundation/Dates.h"
#include "game/liveops/FeatureManager.h"

namespace features {

// Without an answer of the service the phone's clock goes on alone, and that may be years ahead: a day that was seen stays.
constexpr int64_t longestAlone = 7 * oneDay;

DateTime Day::Utc() const {
    const int64_t time = service->ServerTimestamp ? features.ServerTime() : engine::Clock::UtcMilliseconds() / 1000;
    return DateTime::FromUnix(static_cast<double>(time));
}

DateTime Day::LocalTime() const {
    const int64_t told = service->ServerTimestamp;
    const DateTime time = told ? std::min(Utc(), DateTime::FromUnix(static_cast<double>(told + longestAlone))) : Utc();
    return time.AddSeconds(engine::Clock::UtcOffsetSeconds());
}

DateTime Day::Now() const {
    const DateTime now = LocalTime();
    if (const int day = GetDayIDFromDate(now); day > state->Latest && service->ServerTimestamp) {
        state->Latest = day;
        state.Save();
    }
    return std::max(now, DateTimeFromDayId(state->Latest));
}

int Day::Today() const { return GetDayIDFromDate(Now()); }

double Day::SecondsSince(DateTime utc, DateTime local) const {
    const bool isOld = utc == DateTime() && local != DateTime();
    return SecondsSince(isOld ? local.AddSeconds(-engine::Clock::UtcOffsetSeconds()) : utc);
}

double Day::SecondsSince(DateTime utc) const {
    constexpr double correction = 60;  // by which the service may put the clock right meanwhile
    const double passed = Utc() - utc;
    return passed < -correction ? std::numeric_limits<double>::max() : std::max(passed, 0.0);
}

int Day::SecondsLeft() const { return static_cast<int>(std::ceil(DateTimeFromDayId(Today() + 1) - LocalTime())); }

}  // namespace features
