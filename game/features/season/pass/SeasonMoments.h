#pragma once

// When the season shows itself on the map, and when it reminds the player of its ticket.

#include "game/feature/Day.h"
#include "game/features/season/pass/Season.h"

namespace features::season {

class SeasonMoments {
public:
    SeasonMoments(SeasonPass& season, const Day& day) : season(season), day(day) {}

    // `seenPoints`: those that he has seen, `hasNewTicket`: there is one whose gifts he has not seen open. From its third day
    // on the season comes for that, and for a chest; for all else once a day.
    bool IsSeasonDue(int seenPoints, bool hasNewTicket) const;
    void SeasonWasShown();
    bool TakeReminder();  // true: it is due, and noted as shown

private:
    bool HasNewChest(int reachedBefore) const;
    bool TakeLastReminder(const SeasonPassAboutToEndReminderConfig& rule);
    bool TakeStageReminder(const std::vector<int>& stages);

    SeasonPass& season;
    const Day& day;
    bool wasShownInThisRun = false;
};

}  // namespace features::season
