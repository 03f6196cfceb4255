/*
 * Holds the packaged schedule and table to their promises by living through sixty days, and
 * compares the written calendar with what they give now.
 */
#include "service/calendar/Calendar.h"

#include "engine/base/Files.h"
#include "service/Service.h"

namespace service {

// Whoever begins on whichever day: what has no day of its own in the table, or one that is taken, shows here.
TEST(CalendarTest, NoDayBringsTwoNewThings) {
    const Schedule schedule(PackagedFiles("Schedule/schedule"));
    const auto table = PackagedTable();
    for (int weekday = 0; weekday < 7; ++weekday) {
        // Seven starts in a row, one for each weekday, since events with dates meet him on other
        // days of his own.
        const engine::DateTime first = engine::DateTime(2026, 12, 20).AddDays(weekday);
        std::map<std::string, int> met;
        for (auto& day : LiveThrough(schedule, table, first, 60)) {
            EXPECT_LE(day.isNew.size(), 1u)
                << day.date.Format("d MMMM") << " brings " << fmt::format("{}", fmt::join(day.isNew, " and "));
            for (auto& name : day.isNew) met.emplace(name, day.number);
        }
        for (auto& thing : table.Things) {
            const auto found = met.find(thing.Feature);
            // Up to two days late is allowed: a thing of day 10 may come on day 12. What wasn't
            // listed as new, such as quiet things, is passed over.
            if (found != met.end()) EXPECT_LE(found->second, thing.Day + 2) << thing.Feature << " is crowded out";
        }
    }
    std::set<int> days;
    for (auto& thing : table.Things)
        if (!thing.IsQuiet && !thing.ByDate)
            EXPECT_TRUE(days.insert(thing.Day).second)
                << thing.Feature << " is the second new thing on day " << thing.Day;
}

TEST(CalendarTest, ThePageIsUpToDate) {
    const auto days =
        LiveThrough(Schedule(PackagedFiles("Schedule/schedule")), PackagedTable(), engine::DateTime(2026, 12, 20), 60);
    // contains, because the file has a heading and pictures before the table. A file that can't be
    // read counts as empty and fails.
    EXPECT_TRUE(engine::Files::Read("docs/calendar.md").value_or("").contains(CalendarPage(days)))
        << "What is on has changed: cmake --build build/dev --target calendar && build/dev/calendar >docs/calendar.md";
}

}  // namespace service
