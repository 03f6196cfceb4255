#pragma once

// What a player meets day by day, told without playing: from the schedule (service/Schedule.h) and the table of what is new
// (game/feature/newtoday/NewToday.h).
//
//     build/dev/calendar >docs/calendar.md                  sixty days from 20 December, as a page
//     garden --ask "features.on 12 2027-02-13"              one day, by the schedule that is in force in this world
//
// He comes each day and wins six levels, so that no event has to wait for him.

#include "engine/base/DateTime.h"
#include "game/feature/newtoday/NewToday.h"
#include "service/Schedule.h"

namespace service {

struct CalendarDay {
    int number = 1;  // 1 is that of his first start
    engine::DateTime date;
    std::vector<std::string> isNew, isOn;  // met for the first time; and what else of the schedule is on
};

std::vector<CalendarDay> LiveThrough(const Schedule& schedule, const features::NewTodayConfig& table,
                                     engine::DateTime first, int days);
features::NewTodayConfig PackagedTable();
std::string CalendarPage(const std::vector<CalendarDay>& days);

COMMAND("features.on", "What a player of some day sees on a date: features.on 12 2027-02-13") std::string FeaturesOn(
    int day, const std::string& date);

}  // namespace service
