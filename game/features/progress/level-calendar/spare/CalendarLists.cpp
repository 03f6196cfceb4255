/*
 * Plain lookups over two lists: the period ids in the order of their calendars, and the texts as a
 * map by key.
 */
#include "game/features/progress/level-calendar/spare/CalendarLists.h"

namespace features::level_calendar {

std::vector<std::string> LevelCalendarDatabase::GetPeriodIds() const {
    std::vector<std::string> ids;
    for (auto& calendar : calendars) ids.push_back(calendar.periodId);
    return ids;
}

std::map<std::string, std::string> LevelCalendarLocalizationTexts::Texts() const {
    std::map<std::string, std::string> map;
    // Of two texts with the same key, the later one stays.
    for (auto& [key, value] : texts) map[key] = value;
    return map;
}

}  // namespace features::level_calendar
