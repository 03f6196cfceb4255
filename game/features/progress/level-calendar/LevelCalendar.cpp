#include "game/features/progress/level-calendar/LevelCalendar.h"

#include "engine/base/Collections.h"
#include "game/feature/RewardTrack.h"

namespace features::level_calendar {

std::vector<ItemAmount> RewardData::All() const {
    auto all = Rewards;
    if (!SpecialItemId.empty()) all.push_back({SpecialItemId, 1});
    return all;
}

// Two phones that were on the same day add their levels up; else the one that is further on knows how many it has.
void LevelCalendarInstanceCustomData::MergeFromOther(const LevelCalendarInstanceCustomData& newest,
                                                     const LevelCalendarInstanceCustomData* last) {
    using Data = LevelCalendarInstanceCustomData;
    if (LastCompletedDate == newest.LastCompletedDate) {
        const bool isSameDay = last && last->LastCompletedDate == LastCompletedDate;
        persistence::AddUp(*this, newest, isSameDay ? last : nullptr, &Data::CompletedLevels);
    } else if (LastCompletedDate < newest.LastCompletedDate) {
        CompletedLevels = newest.CompletedLevels;
    }
    if (last) PaidTwice = MergedSteps(PaidTwice, features::PaidTwice(Opened, newest.Opened, last->Opened));
    Opened = MergedSteps(Opened, newest.Opened);
    // A present waits unless one of them has opened it.
    const auto has = [](const Data* data, int day) { return data && Contains(data->RewardsToGiveIndexes, day); };
    std::set<int> waiting;
    for (auto* data : {&std::as_const(*this), &newest})
        for (int day : data->RewardsToGiveIndexes)
            if (!has(last, day) || (has(this, day) && has(&newest, day))) waiting.insert(day);
    for (int day : Opened) waiting.erase(day);
    RewardsToGiveIndexes.assign(waiting.begin(), waiting.end());
    LastCompletedDate = std::max(LastCompletedDate, newest.LastCompletedDate);
    PeriodInfoShownOnce |= newest.PeriodInfoShownOnce;
    HasSeenRules |= newest.HasSeenRules;
    OpenedOn = std::max(OpenedOn, newest.OpenedOn);
    const auto seen = [](auto& data) { return std::pair(data.LastUnlockedDayIndex, data.SeenLevels); };
    std::tie(LastUnlockedDayIndex, SeenLevels) = std::max(seen(*this), seen(newest));
}

std::vector<CalendarDay> LevelCalendar::Days() const {
    const auto meta = event.Meta();
    return meta ? meta->Days : std::vector<CalendarDay>();
}

DayState LevelCalendar::StateOf(const CalendarDay& one) const {
    if (!event.Data()) return DayState::Unavailable;
    if (one.Date.Date() <= event.Data()->LastCompletedDate.Date()) return DayState::Completed;
    return GetDayIDFromDate(one.Date) > day.Today() ? DayState::Unavailable : DayState::Available;
}

int LevelCalendar::NextToComplete() const {
    const auto days = Days();
    int next = -1;
    for (int i = 0; i < std::ssize(days); ++i) {
        const auto& one = days[static_cast<size_t>(i)];
        if (StateOf(one) == DayState::Completed) continue;
        if (next < 0 || one.Date.Date() < days[static_cast<size_t>(next)].Date.Date()) next = i;
    }
    return next;
}

int LevelCalendar::LevelsToGo(int dayIndex) const {
    const auto days = Days();
    const CalendarDay& wanted = days.at(static_cast<size_t>(dayIndex));
    int levels = wanted.RequiredCompletedLevels - event.Data()->CompletedLevels;
    for (auto& one : days)
        if (StateOf(one) != DayState::Completed && one.Date.Date() < wanted.Date.Date())
            levels += one.RequiredCompletedLevels;
    return std::max(levels, 0);
}

bool LevelCalendar::IsFinished() const { return !Days().empty() && NextToComplete() < 0 && Waiting() < 0; }

// ---- What happens ----

void LevelCalendar::LevelWon() {
    if (GetDayIDFromDate(event.Data()->LastCompletedDate) >= day.Today()) return;  // today's is done
    ++event.Data()->CompletedLevels;
    event.Save();
    CompleteDays();
}

void LevelCalendar::CompleteDays() {
    const auto days = Days();
    const int next = NextToComplete();
    if (next < 0) return;
    auto& data = *event.Data();
    const CalendarDay& one = days[static_cast<size_t>(next)];
    if (StateOf(one) != DayState::Available || data.CompletedLevels < one.RequiredCompletedLevels) return;
    data.LastCompletedDate = one.Date;
    data.CompletedLevels = 0;
    if (!one.DayRewards.All().empty()) data.RewardsToGiveIndexes.push_back(next);
    event.Save();
}

int LevelCalendar::Waiting() const {
    if (!event.Data()) return -1;
    const auto& waiting = event.Data()->RewardsToGiveIndexes;
    const auto isThere = [count = std::ssize(Days())](int day) { return day < count; };  // it may have become shorter
    const auto found = std::ranges::find_if(waiting, isThere);
    return found == waiting.end() ? -1 : *found;
}

std::vector<ItemAmount> LevelCalendar::TakePresent(int dayIndex) {
    const auto days = Days();
    if (std::erase(event.Data()->RewardsToGiveIndexes, dayIndex) == 0 || dayIndex >= std::ssize(days)) return {};
    event.Data()->Opened.push_back(dayIndex);
    event.Save();
    return days[static_cast<size_t>(dayIndex)].DayRewards.All();
}

}  // namespace features::level_calendar
