#pragma once

// An event that a player joins and then plays for a while; it starts at a UTC midnight, "yyyy-MM-dd". None is like that yet.

#include "game/foundation/Dates.h"

namespace foundation {

struct JoinableEvent {
    std::string startDate;
    bool JoinWindowOpen(int joinWindowDuration) const;
    // Until the player's own time is over, or the event is; negative after that.
    int SecondsLeft(DateTime joinedAt, int eventDuration, int maxPlayTime) const;
};

}  // namespace foundation
