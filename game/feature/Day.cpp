#include "game/feature/Day.h"

#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "game/foundation/Dates.h"
#include "game/liveops/FeatureManager.h"

namespace features {

// Without an answer of the service the phone's clock goes on alone, and that may be years ahead.
constexpr int64_t longestAlone = 31 * oneDay;

DateTime Day::Utc() const {
    const int64_t time = service->ServerTimestamp ? features.ServerTime() : engine::Clock::UtcMilliseconds() / 1000;
    return DateTime::FromUnix(static_cast<double>(time));
}

DateTime Day::LocalTime() const {
    const int64_t told = service->ServerTimestamp;
    const DateTime time = told ? std::min(Utc(), DateTime::FromUnix(static_cast<double>(told + longestAlone))) : Utc();
    return time.AddSeconds(engine::Clock::UtcOffsetSeconds());
}

// The day of the service's latest answer, or one that he has seen before it, further east. Earlier versions have also kept what
// a phone's clock alone had said: a day that has yet to begin anywhere is none that he has seen.
int Day::Known() const {
    const int64_t told = service->ServerTimestamp;
    if (!told) return state->Latest;
    const auto dayAt = [time = DateTime::FromUnix(static_cast<double>(told))](int offset) {
        return GetDayIDFromDate(time.AddSeconds(offset));
    };
    constexpr int farthestEast = 14 * 3600;
    const int here = dayAt(engine::Clock::UtcOffsetSeconds());
    if (here > state->Latest || state->Latest > dayAt(farthestEast)) {
        state->Latest = here;
        state.Save();
    }
    return state->Latest;
}

DateTime Day::Now() const {
    const DateTime now = LocalTime();
    const int known = Known();
    const bool stays = known && features.IsWaitingForTime();
    const int today = std::max(known, stays ? dayOfLeaving : GetDayIDFromDate(now));
    return std::clamp(now, DateTimeFromDayId(today), DateTimeFromDayId(today + 1).AddSeconds(-1));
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

int Day::SecondsLeft() const {
    return std::max(1, static_cast<int>(std::ceil(DateTimeFromDayId(Today() + 1) - LocalTime())));
}

}  // namespace features
