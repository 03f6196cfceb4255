#pragma once

// A month with a present for each day: whoever wins as many levels as the day asks for has it. Days are done one after the
// other; a missed one can be caught up, and once today's is done, further levels wait for tomorrow. Here are the rules;
// LevelCalendarSystem.h joins them to levels and map.

#include "game/economy/Items.h"
#include "game/feature/Day.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Dates.h"
#include "game/foundation/Schema.h"
#include "game/liveops/LiveFeature.h"

namespace features::level_calendar {

using namespace economy;
using namespace liveops;

struct RewardData {
    // Such as an animal for the garden; see Prizes.h.
    KEY("specialItemId") REQUIRED TITLE("Special Item") std::string SpecialItemId;
    KEY("Rewards") DESCRIPTION("Rewards") std::vector<ItemAmount> Rewards;
    std::vector<ItemAmount> All() const;
};
struct CalendarDay {
    KEY("Date") REQUIRED DateTime Date;
    DESCRIPTION("Required completed levels to get the reward.")
    KEY("requiredCompletedLevels") REQUIRED TITLE("Required completed levels") int RequiredCompletedLevels = 1;
    DESCRIPTION("Rewards given when completed.")
    KEY("dayRewards") REQUIRED TITLE("Day Rewards") RewardData DayRewards;
};
struct SCHEDULED("level-calendar") TITLE("📅 Level Calendar")
    DESCRIPTION("Special Rewards. Removed secondary rewards") REQUIREALL LevelCalendarMetaData : FeatureMetaData {
    DESCRIPTION(
        "The id of the calendar, eg Valentines, Christmas, etc. This needs to match the bundle ids in the client.")
    KEY("Id") std::string Id;
    DESCRIPTION("Level required to unlocked the calendar")
    KEY("LevelRequired") int LevelRequired = 0;
    DESCRIPTION("Will show a special info pop up view once, else it will show the normal info view directly")
    KEY("ShowInfoPopupFirst") bool ShowInfoPopupFirst = false;
    DESCRIPTION("Days defined by date in the calendar, these are global and not relative to the feature start date.")
    KEY("Days") std::vector<CalendarDay> Days;
};

struct LevelCalendarInstanceCustomData : FeatureInstanceCustomData {
    KEY("lcs") bool PeriodInfoShownOnce = false;  // he has heard of it
    KEY("lcri") bool HasSeenRules = false;
    KEY("lcd") DateTime LastCompletedDate;
    KEY("lcr") std::vector<int> RewardsToGiveIndexes;  // of days that are done, and whose present he has yet to open
    KEY("lccl") int CompletedLevels = 0;               // for the next day
    KEY("lcud") int LastUnlockedDayIndex = -1;         // that he has seen
    KEY("lcsl") int SeenLevels = 0;                    // of that day, when he was there last
    KEY("lcod") int OpenedOn = 0;                      // the latest day on which he has opened a present
    KEY("op") std::vector<int> Opened;                 // whose present he has
    KEY("pt") std::vector<int> PaidTwice;              // on two phones: to be taken back once
    void MergeFromOther(const LevelCalendarInstanceCustomData& newest, const LevelCalendarInstanceCustomData* last);
};

struct CONFIG("LevelCalendar") LevelCalendarConfig {
    KEY("Enabled") DESCRIPTION("Is the level calendar feature enabled") bool Enabled = false;
};

enum class DayState { Completed, Available, Unavailable };

using CalendarEvent = LiveFeature<LevelCalendarMetaData, LevelCalendarInstanceCustomData>;

class LevelCalendar {
public:
    LevelCalendar(const CalendarEvent& event, const Day& day) : event(event), day(day) {}

    std::vector<CalendarDay> Days() const;
    DayState StateOf(const CalendarDay& one) const;
    int NextToComplete() const;          // -1: all are done
    int LevelsToGo(int dayIndex) const;  // for this day, and for those before it that are still open
    bool IsFinished() const;             // and there is nothing more to open

    void LevelWon();
    void CompleteDays();  // those whose levels were won before their date

    int Waiting() const;                                // a day whose present can be opened; -1: none
    std::vector<ItemAmount> TakePresent(int dayIndex);  // once; to be given in the same frame

private:
    const CalendarEvent& event;
    const Day& day;
};

}  // namespace features::level_calendar
