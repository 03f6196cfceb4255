#include "game/foundation/spare/JoinableEvent.h"

namespace foundation {

bool JoinableEvent::JoinWindowOpen(int joinWindowDuration) const {
    const double sinceStart = DateTime::UtcNow() - DateTime::Parse(startDate, "yyyy-MM-dd").value_or(DateTime());
    return sinceStart >= 0 && sinceStart <= joinWindowDuration;
}

int JoinableEvent::SecondsLeft(DateTime joinedAt, int eventDuration, int maxPlayTime) const {
    const DateTime start = DateTime::Parse(startDate, "yyyy-MM-dd").value_or(DateTime());
    const int overrun = static_cast<int>(start.AddSeconds(eventDuration) - joinedAt.AddSeconds(maxPlayTime));
    return std::min(maxPlayTime, maxPlayTime + overrun) - static_cast<int>(DateTime::UtcNow() - joinedAt);
}

}  // namespace foundation
