// Prints what a player meets in sixty days, as a page: see Calendar.h.

#include <iostream>

#include "service/Service.h"
#include "service/calendar/Calendar.h"

using namespace service;

int main() {
    const engine::DateTime first(2026, 12, 20);
    const auto days = LiveThrough(Schedule(PackagedFiles("Schedule/schedule")), PackagedTable(), first, 60);
    std::cout
        << "# Sixty days of a player's life\n\n"
           "Who opens the game for the first time on 20 December, plays every day and wins six levels a day, meets "
           "one new thing at a\nmost each day; it stands in bold. The others are on. Made by `build/dev/calendar "
           ">docs/calendar.md` from `assets/resources/Schedule`\nand `NewToday.json`.\n\n"
        << CalendarPage(days);
}
