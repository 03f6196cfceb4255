#include "game/foundation/spare/JoinableEvent.h"

namespace foundation {

bool JoinableEvent::JoinWindowOpen(int joinWindowDuration) const {
    const double sinceStart = DateTime::UtcNow() - DateTime::Parse(startDate, "yyyy-MM-dd").value_or(DateTime());
    return sinceStart >= 0 && sinceStart <= joinWindowDuration;
}

int JoinableEvent::SecondsLeft(DateTime joinedAt, int eventDuration, int maxPlayTime) const {
    const DateTime start = DateTime::Parse(startDate, "yyyy-MM-dd").value_or(DateTime());
    const double overrun = std::trunc(start.AddSeconds(eventDuration) - joinedAt.AddSeconds(maxPlayTime));
    const double left = maxPlayTime + std::min(0.0, overrun) - std::trunc(DateTime::UtcNow() - joinedAt);
    return static_cast<int>(std::max<double>(left, INT_MIN));  // without a start it has long been over
}

}  // namespace foundation
