// Prints what a player meets in sixty days, as a page: see Calendar.h.

#include <iostream>

#include "service/Service.h"
#include "service/calendar/Calendar.h"

using namespace service;

int main() {
    // The start and the sixty days must be the same as in CalendarTest, which looks for this very
    // table in the written page.
    const engine::DateTime first(2026, 12, 20);
    const auto days = LiveThrough(Schedule(PackagedFiles("Schedule/schedule")), PackagedTable(), first, 60);
    // Goes to standard output, so the caller chooses the file. The text above the table is fixed:
    // a change of the schedule alters the table alone, and what is told here of pictures and dates
    // has to be changed by hand.
    std::cout
        << "# Sixty days of a player's life\n\n"
           "Who opens the game for the first time on 20 December and never pays. Each picture is from a run of his "
           "game in `game/app/life`,\nwhich `./test` plays; `tools/life` makes them anew.\n\n"
           "![His first three weeks: a garden, a fair, friends, a season](pictures/life-0.jpg)\n"
           "![Three more, with a league, a race, and a letter that had been lost](pictures/life-1.jpg)\n"
           "![The last ones: Rosa is back, and the cake is picked up](pictures/life-2.jpg)\n\n"
           "## What is on\n\n"
           "Who wins six levels a day meets at most one new thing a day; it stands in bold. The others are on. "
           "Made by\n`build/dev/calendar >docs/calendar.md` from `assets/resources/Schedule` and `NewToday.json`.\n\n"
        << CalendarPage(days);
}
