#pragma once

// How many films the player has seen where on this phone, and when the next one may be offered there.

#include "engine/base/DateTime.h"
#include "game/feature/Day.h"
#include "game/features/ads/rules/AdConfiguration.h"
#include "game/persistence/PlayersRecord.h"

namespace features::ads {

struct RewardedVideoPersistedData {
    KEY("lastPlayedDate") std::string LastPlayedDate;  // local: the day counts
    KEY("lastPlayedUtc") DateTime LastPlayedUtc;       // and the pause
    KEY("totalPlayedToday") int TotalPlayedToday = 0;  // on that day
};

struct PlacementDisplayedCount {
    KEY("date") DateTime Date;
    KEY("count") int Count = 0;
};

class RewardedVideoCoolDowns {
public:
    RewardedVideoCoolDowns(const AdConfigurationProvider& rules, const persistence::UserSettings& settings,
                           ILocalStorage& storage, const Day& day)
        : rules(rules), settings(settings), storage(storage), day(day) {}

    int SecondsLeft(const std::string& place) const;  // who has seen all of a day waits for the next one
    int WatchedToday(const std::string& place) const;
    void VideoWasCompleted(const std::string& place);
    int OfferedToday(const std::string& place) const;
    void WasOffered(const std::string& place) const;

private:
    persistence::PlayersRecord<RewardedVideoPersistedData> RecordOf(const std::string& place) const;
    persistence::PlayersRecord<PlacementDisplayedCount> OffersOf(const std::string& place) const;

    const AdConfigurationProvider& rules;
    const persistence::UserSettings& settings;
    ILocalStorage& storage;
    const Day& day;
};

}  // namespace features::ads
