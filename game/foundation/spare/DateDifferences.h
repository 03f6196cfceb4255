#pragma once

// Whole hours and days between moments; days as the player's calendar counts them are in Dates.h.

#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "game/foundation/Names.h"

namespace foundation {

// Hours since 1 January 2014, local time.
inline int GetHourID() { return static_cast<int>((DateTime::LocalNow() - DateTime(2014, 1, 1)) / 3600); }

inline int DifferenceInDays(DateTime from, DateTime to, bool absolute = true) {
    const int days = static_cast<int>((to - from) / oneDay);
    return absolute ? std::abs(days) : days;
}

}  // namespace foundation
