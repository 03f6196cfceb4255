#pragma once

// When the season shows itself on the map, and when it reminds the player of its ticket.

#include "game/features/season/pass/Season.h"

namespace features::season {

class SeasonMoments {
public:
    explicit SeasonMoments(SeasonPass& season) : season(season) {}

    // `seenPoints`: those that he has seen, `hasNewTicket`: there is one that he doesn't know of.
    bool IsSeasonDue(int seenPoints, bool hasNewTicket) const;
    void SeasonWasShown();
    bool TakeReminder();  // true: it is due, and noted as shown

private:
    bool IsAboutToEnd(const SeasonPassMetadata& meta) const;
    bool TakeLastReminder(const SeasonPassAboutToEndReminderConfig& rule);
    bool TakeStageReminder(const std::vector<int>& stages);

    SeasonPass& season;
    bool wasShownInThisRun = false;
};

}  // namespace features::season
