#pragma once

// When features are on. Each has a file in assets/resources/Schedule/schedule.list:
//
//     {"type": "external-survey", "start": "2d", "end": "5d", "every": "14d", "minDuration": "1h", "meta": {…}}
//
// This one can't be joined in its last hour. "start" and "end" are both of one of these forms; the end itself is no longer
// part of it:
//
//     "start": "2d",         "end": "5d"            of the player's own days: his third to his fifth
//     "start": "2027-02-12", "end": "2027-02-16"    four days of the calendar
//     "start": "12-20",      "end": "01-07"         each year
//     "start": "Sat",        "end": "Mon"           each week
//
// In the "meta" of what comes each year, a "Date" of "12-24" is the one of this turn.
//
// "every" repeats the first two: "14d" after two weeks, and so on. By the calendar, all players begin and end together, at
// midnight UTC, and meet in the same race. From which day of his a player takes part at all is decided by the game.
//
// In a contest ("contest", see Contests.h) players are compared, so it has dates.
//
// Each turn is a feature of its own. Its id is the file's name and the turn, "Survey-0", "Survey-1" …, or the day on which
// it begins, "Race-2027-02-12": so a file that has been in force keeps its name, and its "start" stays as it is.

#include "engine/types/Type.h"
#include "game/backend/LiveContent.h"

namespace service {

class Records;
class Service;
class WorldClock;

// "2d", "90m", "1h 30m": seconds. Throws for anything else.
double ReadDuration(std::string_view text);

// Throws for a name that this record hasn't got, such as a misspelt one, which would be passed over.
void CheckNames(const Json& written, const engine::Type& record, const std::string& where);

// How many points are won in a contest: for the service alone, which makes rivals of it, and finds out who can't be true.
struct ContestPace {
    KEY("usualADay") int UsualADay = 0;  // by a player in the middle
    KEY("usualOfLevel") int UsualOfLevel = 0;
    KEY("isBest") bool IsBest = false;       // the best of several runs counts: it grows fast at first
    KEY("mostOfLevel") int MostOfLevel = 0;  // that anybody can win with one
};

struct ScheduledFeature {
    KEY("type") std::string Type;  // which part of the game handles it
    KEY("start") std::string Start = "0d";
    KEY("end") std::string End;
    KEY("every") std::optional<std::string> Every;  // once, if it is left out
    KEY("minDuration") std::optional<std::string> MinDuration;
    KEY("maxDuration") std::optional<std::string> MaxDuration;  // of those that have joined; else until its end
    KEY("contest") std::optional<ContestPace> Contest;
    KEY("meta") Json Meta = Json::Object{};
    KEY("metaVersion") std::optional<int> MetaVersion;  // else the one that the game wants
};

// A feature that isn't in the schedule any more, or not as it was. Phones on which it runs hear of it for ten more minutes, and
// its contest goes on: else it would be over for good for who opens the game before it is put back.
struct TakenOut {
    KEY("name") std::string Name;
    KEY("file") Json File;
    KEY("until") int64_t Until = 0;
};

class Schedule {
public:
    Schedule() = default;  // nothing is ever on
    // By name; throws for one that can't be.
    explicit Schedule(const Json& files, const std::vector<TakenOut>& takenOut = {});

    // What a player is told whose first day began at `first`.
    backend::FeaturesGetResultV2 List(int64_t first, int64_t now, const backend::FeaturesGetParametersV2& asked) const;
    std::set<std::string> Types() const;

    struct Contest {
        std::string type;
        int64_t starts, ends;
        ContestPace pace;
    };
    std::optional<Contest> FindContest(const std::string& id) const;  // by the feature's id

    // Another of its type that is still on when this one begins.
    std::optional<std::string> FindEarlier(const std::string& name) const;
    // The one of its type before it, if that is over when this one begins: in between none is on.
    std::optional<std::string> FindEndedBefore(const std::string& name) const;
    // What somebody may take part in though it was taken out, and until when. Of other types than these, nobody does.
    std::map<std::string, int64_t> TakenOutWhileOn(int64_t now, const std::set<std::string>& types) const;

private:
    enum class Form { FirstStart, Date, Year, Week };
    struct Moment {
        Form form;
        int64_t time;  // seconds since the first start, or 1970; of Year and Week, in the first one after that
    };
    static Moment ReadMoment(const std::string& text);

    struct Entry {
        Entry(std::string name, ScheduledFeature feature);
        int64_t At(int64_t time, int64_t turn, int64_t first) const;
        int64_t Begin(int64_t turn, int64_t first) const { return At(start, turn, first); }
        int64_t End(int64_t turn, int64_t first) const { return At(end, turn, first); }
        int64_t LatestTurn(int64_t first, int64_t now) const;  // that has begun; -1 if none has
        std::string IdOf(int64_t turn) const;
        std::optional<int64_t> TurnOf(const std::string& id) const;
        backend::FeatureDTO Feature(int64_t turn, int64_t first) const;  // without its data
        Json MetaOf(int64_t turn, int64_t first) const;

        std::string name;
        ScheduledFeature feature;
        Form form = Form::FirstStart;
        int64_t start = 0, end = 0, every = 0;  // seconds; every: 0 for once
        int minDuration = 0, maxDuration = 0;
        std::optional<int64_t> outUntil;
    };
    const Entry* Find(const std::string& type, const std::string& id) const;
    std::vector<Entry> entries;  // those that were taken out come last
};

// The game's own schedule, by name, with what a world changes in it. Throws for changes that can't be.
Json WithChanges(Json files, const Json& changes);

struct LastGoodSchedule {
    KEY("files") Json Files;
    KEY("takenOut") std::vector<TakenOut> Out;  // the latest first
};

// The schedule in force. Whoever runs the service changes it by a file in the world's folder, while it runs:
//
//     schedule.json    {"Race": {"type": "race", "start": "2027-02-12", …}, "Survey": null}
//
// adds a race, or changes the one that comes with the game, and takes the survey out. As long as something in it can't be
// read, or has a name that nobody knows, the last good schedule stays in force: for phones, a feature that is missing has been
// taken back. The log says why. A file that has gone may just be replaced, so that counts only after some seconds.
class ScheduleInForce {
public:
    explicit ScheduleInForce(Service& service);
    ScheduleInForce(Records& records, const WorldClock& clock, std::string file);
    // Looks at the file anew, and keeps what it says. Never within a question: if that is refused, all is taken back that was
    // kept meanwhile.
    const Schedule& Look();
    const Schedule& Get() const { return schedule; }

private:
    void Read(const std::string& changes, bool isFirst, int64_t now);

    Records& records;
    const WorldClock& clock;
    const std::string file;
    const Json packaged;
    std::optional<std::string> seen;  // of the file, good or not
    int64_t seenAt = 0;               // when it was there last
    LastGoodSchedule last;
    bool isKept = true;
    Schedule schedule;
};

}  // namespace service
