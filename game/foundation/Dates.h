#pragma once

// What the game says about moments, and how it reads those that it has stored.

#include "engine/base/DateTime.h"
#include "game/foundation/Names.h"

namespace foundation {

// Any single character may separate the numbers, whatever the format has there: "2023/05/07 13.04.09" reads with
// "yyyy-MM-dd HH:mm:ss". None if it does not fit otherwise.
std::optional<DateTime> ParseDateTimeCultureSafe(std::string_view value, std::string_view format);

// "just now", "5 minutes ago", "yesterday", "2 weeks ago", in the player's language; empty for the future and after 30
// days.
std::string GetPrettyDate(DateTime date);

// Days since 1 January 2014, local time.
int GetDayID();
int GetDayIDFromDate(DateTime date);
DateTime DateTimeFromDayId(int dayId);

}  // namespace foundation
