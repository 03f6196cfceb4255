#pragma once

// Contests: lists of some fifty players, and who has most points when the time is up. What the points are for is the
// game's; how many are usual stands beside the dates in the schedule:
//
//     {"type": "collection-league", "start": "2026-01-12", "end": "2026-01-19", "every": "28d",
//      "contest": {"usualADay": 140, "usualOfLevel": 30, "mostOfLevel": 250}, "meta": {…}}
//
// Whoever joins comes into a list with players of his tier who have just joined too. Most of them nobody plays
// (Others.h): what they have at any time follows from the list's number and the clock. Half of them win less than is
// usual, and the best one a good half more, at times of their own. In their first week, players meet only those who began on the
// same day, so that nobody can fill another's list with phones that he has just made up.
//
// A game sends the whole score that it has reached, and the highest one stays: what comes twice or late counts once.
// Nothing counts after the end, and nothing that nobody could have won since the beginning.

#include "game/backend/Contests.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace service {

// One list of a contest, and what those in it have at some time whom nobody plays.
struct ContestList {
    static constexpr uint32_t rivals = 49;
    int64_t number = 0;
    std::string feature, type;
    int tier = 0;
    int64_t starts = 0, opened = 0, ends = 0;  // the contest, and this list of it
    ContestPace pace;

    std::string Rival(uint32_t place) const;  // his profile
    int PointsOfRival(uint32_t place, int64_t now) const;
};

class Contests {
public:
    explicit Contests(Service& service);
    void Forget(const std::string& profile);

private:
    using List = ContestList;
    struct Entry {
        int64_t list = 0;
        std::string profile;
        int points = 0;
        int64_t joined = 0, changed = 0;
        bool wasPresented = false;
    };
    void AddEndpoints();
    std::optional<List> FindList(int64_t number) const;
    std::optional<Entry> FindEntry(const std::string& feature, const std::string& profile) const;
    Entry Wanted(const std::string& feature, const std::string& profile) const;  // refuses who is not in it
    // One that has room; refuses if nothing is on.
    List Open(const std::string& feature, int tier, int newcomersDay, int64_t now);
    bool IsOver(const List& list, int64_t now);
    void Submit(const std::string& feature, const Entry& entry, const Json& score, int64_t now);

    template <class Result> Result Describe(const Entry& entry, int64_t now) const;

    Service& service;
    engine::Database& file;
};

}  // namespace service
