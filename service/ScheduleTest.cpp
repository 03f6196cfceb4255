/*
 * Checks which features a player is told of at a given moment, and how a changed, broken or
 * missing schedule file is dealt with while the service runs. The first tests build a schedule
 * from literal JSON and ask it about a moment of their own, so they need neither files nor a
 * clock. Those of the schedule in force use a folder of their own with a file, a database and a
 * world clock: they write the file, look again, and compare the ids. Time passes there only by
 * moving the clock. The last tests read what comes with the game, and texts that must be refused.
 */
#include "engine/base/Durations.h"
#include "service/Schedule.h"

#include "engine/assets/Resources.h"
#include "engine/base/DateTime.h"
#include "engine/base/Files.h"
#include "game/foundation/LogTestTypes.h"
#include "service/Service.h"

using namespace service;
using namespace backend;

namespace {

// This is 22:13:20 UTC, not a midnight: a player's own days are counted from his very first
// second, those of the calendar from midnight.
constexpr int64_t first = 1'700'000'000, day = 86400;

// Puts a space after each id, so the expected texts end with one too. The order counts as well.
std::string Ids(const std::vector<FeatureDTO>& features) {
    std::string ids;
    for (auto& feature : features) ids += feature.Id + " ";
    return ids;
}

}  // namespace

TEST(ScheduleTest, TurnsComeAndGo) {
    // Survey's turn n lasts from day 2 + 14n to day 5 + 14n. Gift has no start, so it begins at
    // once. New is of a type that the question below doesn't accept, and so is listed as
    // unsupported whatever the day.
    const Schedule schedule(Json::Parse(R"({
        "Survey": {"type": "survey", "start": "2d", "end": "5d", "every": "14d", "minDuration": "1h", "meta": {"a": 1}},
        "Gift": {"type": "gift", "end": "1d", "metaVersion": 3},
        "New": {"type": "unknown", "end": "100d"}})"));
    FeaturesGetParametersV2 asked{.AcceptedVersions = {{"survey", 2}, {"gift", 2}}};
    struct Case {
        double day;
        std::vector<std::string> running, ended;
        const char *upcoming, *available, *unavailable, *hasEnded;
    };
    // On day 2 Gift-0 still runs on the phone, though it ended on day 1, so it is called back. On
    // day 5 the same happens to Survey-0, as the end is no longer part of it, while local-7, which
    // isn't of this schedule, is passed over. On day 31 turn 2 is on, from 30 to 33.
    for (auto& [when, running, ended, upcoming, available, unavailable, hasEnded] : std::vector<Case>{
             {0, {}, {}, "Survey-0 ", "Gift-0 ", "", ""},
             {1, {}, {}, "Survey-0 ", "", "", ""},
             {2, {"Gift-0"}, {}, "Survey-1 ", "Survey-0 ", "Gift-0 ", ""},
             {3, {}, {"Gift-0", "Survey-0"}, "Survey-1 ", "", "", "Gift-0"},  // still to be remembered: Survey-0
             {5, {"Survey-0", "local-7"}, {}, "Survey-1 ", "", "Survey-0 ", ""},
             {31, {"Survey-0"}, {}, "Survey-3 ", "Survey-2 ", "Survey-0 ", ""},
         }) {
        asked.Running = running;
        asked.Ended = ended;
        const auto list = schedule.List(first, first + static_cast<int64_t>(when * day), asked);
        EXPECT_EQ(Ids(list.Upcoming), upcoming) << when;
        EXPECT_EQ(Ids(list.Available), available) << when;
        EXPECT_EQ(Ids(list.Unavailable), unavailable) << when;
        EXPECT_EQ(Ids(list.Unsupported), "New-0 ") << when;
        // This list holds plain ids and not features, so here the expected one has no space after
        // it.
        EXPECT_EQ(list.Ended, *hasEnded ? std::vector<std::string>{hasEnded} : std::vector<std::string>{}) << when;
    }
    // Day 17 lies in turn 1, which lasts from 2 + 14 = 16 to 19. What runs is still Survey-0, from
    // the last case, so Survey-1 is free to be offered.
    const FeatureDTO survey = schedule.List(first, first + 17 * day, asked).Available.at(0);
    EXPECT_EQ(survey.StartAt, first + 16 * day);
    EXPECT_EQ(survey.EndAt, first + 19 * day);
    EXPECT_EQ(survey.MinDuration, 3600);
    EXPECT_EQ(survey.Meta.Write(), R"({"a":1})");
    EXPECT_EQ(survey.MetaVersion, 2) << "what the game wants";
    // At the very start only Gift is on. The version in its file, 3, wins over the 2 that is asked
    // for.
    EXPECT_EQ(schedule.List(first, first, asked).Available.at(0).MetaVersion, 3);

    // On day 59 Survey-4 is on, from 58 to 61. The three named here are all over and are called
    // back, but only the latest of them still brings its meta: this bounds how long an answer can
    // get.
    asked.Running = {"Survey-1", "Survey-2", "Survey-3"};  // more than anybody runs who means well
    const auto many = schedule.List(first, first + 59 * day, asked);
    EXPECT_EQ(Ids(many.Unavailable), "Survey-1 Survey-2 Survey-3 ");
    std::string withData;
    for (auto& one : many.Unavailable) withData += one.Meta.Entries().empty() ? "" : one.Id;
    EXPECT_EQ(withData, "Survey-3") << "beside the one that is on, and the next";
}

TEST(ScheduleTest, ByTheCalendarAllPlayersMeetInOne) {
    const Schedule schedule(Json::Parse(R"({
        "Race": {"type": "race", "start": "2027-02-12", "end": "2027-02-16", "every": "28d"},
        "Winter": {"type": "calendar", "start": "12-20", "end": "01-07"},
        "Puzzle": {"type": "puzzle", "start": "Sat", "end": "Mon"}})"));
    struct Case {
        const char *when, *available, *upcoming;
    };
    // The pairs of moments lie a second before and right at midnight, where Winter begins and
    // ends. It runs into the next year but keeps the name of the day on which it began. The last
    // case is the fifteenth Race: 14 times 28 days after 2027-02-12, over a leap day, is
    // 2028-03-10.
    for (auto& [when, available, upcoming] : std::vector<Case>{
             {"2026-12-19 23:59:59", "Puzzle-2026-12-19 ", "Race-2027-02-12 Winter-2026-12-20 Puzzle-2026-12-26 "},
             {"2026-12-20 00:00:00", "Winter-2026-12-20 Puzzle-2026-12-19 ",
              "Race-2027-02-12 Winter-2027-12-20 Puzzle-2026-12-26 "},
             {"2027-01-06 23:59:59", "Winter-2026-12-20 ", "Race-2027-02-12 Winter-2027-12-20 Puzzle-2027-01-09 "},
             {"2027-01-07 00:00:00", "", "Race-2027-02-12 Winter-2027-12-20 Puzzle-2027-01-09 "},
             {"2027-02-15 12:00:00", "Race-2027-02-12 ", "Race-2027-03-12 Winter-2027-12-20 Puzzle-2027-02-20 "},
             {"2028-03-11 00:00:00", "Race-2028-03-10 Puzzle-2028-03-11 ",
              "Race-2028-04-07 Winter-2028-12-20 Puzzle-2028-03-18 "},
         }) {
        const auto now = static_cast<int64_t>(engine::DateTime::Parse(when, "yyyy-MM-dd HH:mm:ss")->ToUnix());
        // One player began years ago, the other this very second: by the calendar both must be
        // told the same.
        for (const int64_t player : {first, now}) {
            const auto list =
                schedule.List(player, now, {.AcceptedVersions = {{"race", 1}, {"calendar", 1}, {"puzzle", 1}}});
            EXPECT_EQ(Ids(list.Available), available) << when;
            EXPECT_EQ(Ids(list.Upcoming), upcoming) << when;
        }
    }
    // This is 2027-01-15. Winter-2025-12-20 was a real turn, a year earlier, and is called back.
    // No Race begins on 2027-02-13, and the other two ids have no whole date, so they are in
    // neither list.
    const auto list = schedule.List(first, 1'800'000'000,
                                    {.AcceptedVersions = {{"race", 1}, {"calendar", 1}, {"puzzle", 1}},
                                     .Running = {"Winter-2025-12-20", "Race-2027-02-13", "Puzzle-"},
                                     .Ended = {"Puzzle-2026-12-26", "Winter-2026"}});
    EXPECT_EQ(Ids(list.Unavailable), "Winter-2025-12-20 ") << "and nothing that never was";
    EXPECT_EQ(list.Ended, std::vector<std::string>{"Puzzle-2026-12-26"});
}

TEST(ScheduleTest, DaysOfAYearlyFeatureAreThoseOfItsTurn) {
    const Schedule schedule(Json::Parse(R"({"Winter": {"type": "calendar", "start": "12-24", "end": "01-07",
        "meta": {"Days": [{"Date": "12-24"}, {"Date": "01-01", "Levels": 2}], "Name": "12-24"}}})"));
    // A day in January, so that the turn began in the year before: 12-24 becomes one of 2026 and
    // 01-01 one of 2027. Name keeps its text, since only a "Date" is changed.
    const auto now = static_cast<int64_t>(engine::DateTime(2027, 1, 3).ToUnix());
    EXPECT_EQ(schedule.List(0, now, {.AcceptedVersions = {{"calendar", 1}}}).Available.at(0).Meta.Write(),
              R"({"Days":[{"Date":"2026-12-24"},{"Date":"2027-01-01","Levels":2}],"Name":"12-24"})");
}

TEST(ScheduleTest, AnUnreadableFileLeavesTheLastGoodScheduleInForce) {
    // The tests with a folder share this name within one process, so each has to delete it at its
    // end.
    const std::string folder = fmt::format("{}/schedule-{}", testing::TempDir(), getpid());
    const std::string file = folder + "/schedule.json";
    engine::Database database(folder + "/world.db");
    Records records(database);
    WorldClock clock(database);
    const auto races = [](ScheduleInForce& schedule) {
        return Ids(schedule.Look().List(first, first, {.AcceptedVersions = {{"race", 1}}}).Available);
    };
    {
        ScheduleInForce schedule(records, clock, file);
        EXPECT_EQ(races(schedule), "");
        // Survey has to be in the game's own schedule: taking out a name that nobody knows is
        // refused, as Surwey is below.
        engine::Files::Write(file, R"({"Race": {"type": "race", "end": "1d"}, "Survey": null})");
        // SQLite now refuses to write. The new schedule must be in force all the same, though it
        // can't be kept yet.
        database.Do("PRAGMA query_only = 1");  // as if the disk had no room
        EXPECT_EQ(races(schedule), "Race-0 ");
        database.Do("PRAGMA query_only = 0");
        // Some are broken JSON, others have a wrong shape or a misspelt name. The last leaves out
        // mostOfLevel: that has a default, but a contest must still name it. None of them would
        // give Race-0, so seeing it proves that the former schedule holds.
        for (const char* wrong : {"{\"Race\": {", R"({"Race": {"type": "race"}})", R"({"Race": 5})", "[]", "",
                                  R"({"Surwey": null})", R"({"Race": {"type": "race", "ends": "1d", "end": "2d"}})",
                                  R"({"Race": {"type": "race", "start": "2026-01-01", "end": "2027-01-01",
                                      "contest": {"usualADay": 1, "usualOfLevel": 1, "mostOfLevle": 1}}})",
                                  R"({"Race": {"type": "race", "start": "2026-01-01", "end": "2027-01-01",
                                      "contest": {"usualADay": 1, "usualOfLevel": 1}}})"}) {
            engine::Files::Write(file, wrong);
            EXPECT_EQ(races(schedule), "Race-0 ") << wrong;
        }
    }
    // The file still has the last wrong text, so Race-0 can only come from the records. It was
    // first read while nothing could be written, so a later look must have kept it.
    ScheduleInForce afterARestart(records, clock, file);
    EXPECT_EQ(races(afterARestart), "Race-0 ");
    engine::Files::Delete(file);
    EXPECT_EQ(races(afterARestart), "Race-0 ") << "it may just be replaced";
    clock.Travel(10);
    EXPECT_EQ(races(afterARestart), "");
    engine::Files::Delete(folder);
}

TEST(ScheduleTest, TheLogSaysHowItDiffersFromTheGamesOwn) {
    const std::string folder = fmt::format("{}/schedule-{}", testing::TempDir(), getpid());
    const std::string file = folder + "/schedule.json";
    engine::Database database(folder + "/world.db");
    Records records(database);
    const WorldClock clock(database);
    ScheduleInForce schedule(records, clock, file);
    foundation::LogLines log;
    // The words compare with the game's own schedule, not with the case before: the third doesn't
    // mention that Race has gone. The full stop or line end after the names shows that no more
    // follow.
    for (auto [changes, words] :
         {std::pair{R"({"Race": {"type": "race", "end": "1d"}})", "in force with Race. "},
          {R"({"Race": {"type": "race", "end": "1d"}, "Survey": null})", "in force with Race, and without Survey. "},
          {R"({"Survey": null})", "in force without Survey. "},
          {"{}", "in force as it comes with the game\n"}}) {
        log.Clear();
        engine::Files::Write(file, changes);
        schedule.Look();
        EXPECT_TRUE(log.Text().contains(words)) << log.Text();
    }
    engine::Files::Delete(folder);
}

TEST(ScheduleTest, WhatIsOutForAMomentGoesOnForWhoTakesPart) {
    constexpr const char* race = R"({"Race": {"type": "race", "start": "2027-02-12", "end": "2027-02-16",
                                     "contest": {"usualADay": 1, "usualOfLevel": 1, "mostOfLevel": 1}}})";
    // The lists are always asked for this moment, within the race. The ten minutes of grace go by
    // the world's clock instead, which is what moves below.
    const auto now = static_cast<int64_t>(engine::DateTime(2027, 2, 13).ToUnix());
    const std::string folder = fmt::format("{}/schedule-{}", testing::TempDir(), getpid());
    const std::string file = folder + "/schedule.json";
    engine::Database database(folder + "/world.db");
    Records records(database);
    WorldClock clock(database);
    const auto races = [&](ScheduleInForce& schedule, std::vector<std::string> running) {
        const auto list =
            schedule.Look().List(first, now, {.AcceptedVersions = {{"race", 1}}, .Running = std::move(running)});
        return Ids(list.Available);
    };
    const std::string id = "Race-2027-02-12";
    // Three ways to lose the running turn: its file goes, its dates move so that the id is no turn
    // any more, or its type changes under the same id.
    for (const char* slip : {"{}", R"({"Race": {"type": "race", "start": "2027-02-22", "end": "2027-02-26"}})",
                             R"({"Race": {"type": "rcae", "start": "2027-02-12", "end": "2027-02-16"}})"}) {
        ScheduleInForce schedule(records, clock, file);
        engine::Files::Write(file, race);
        EXPECT_EQ(races(schedule, {}), id + " ") << slip;
        engine::Files::Write(file, slip);
        EXPECT_EQ(races(schedule, {}), "") << "nobody begins it any more: " << slip;
        // Ten seconds before the grace of 600 ends. The second one reads the records anew, so what
        // was taken out must have been kept there, with its time.
        clock.Travel(590);
        ScheduleInForce afterARestart(records, clock, file);
        for (auto* one : {&schedule, &afterARestart}) {
            EXPECT_EQ(races(*one, {id}), id + " ") << slip;
            EXPECT_TRUE(one->Look().FindContest(id)) << "its prizes would be given out: " << slip;
        }
        // Put back within the grace, the race is in the schedule again and may also be among those
        // taken out, but it must be listed a single time.
        engine::Files::Write(file, race);
        EXPECT_EQ(races(schedule, {id}), id + " ") << "once: " << slip;
        engine::Files::Write(file, slip);
        EXPECT_EQ(races(schedule, {id}), id + " ") << slip;
        clock.Travel(600);
        EXPECT_EQ(races(schedule, {id}), "") << slip;
        EXPECT_FALSE(schedule.Look().FindContest(id)) << slip;
    }
    engine::Files::Delete(folder);
}

TEST(ScheduleTest, WhatComesWithTheGameIsRight) {
    // Where no such file is packaged there is nothing to check, and the test passes.
    const auto files = engine::Resources::ReadFile("Schedule/schedule", ".json");
    if (files) EXPECT_NO_THROW(Schedule(Json::Parse(*files)));
}

TEST(ScheduleTest, RefusesWhatCantBe) {
    // In turn: no type, no end, an end before the start, turns of three days that would overlap
    // every two, an unreadable time, a date mixed with a player's day, a day that no February has,
    // and a weekly feature that is also told to repeat.
    for (const char* wrong : {R"({"end": "1d"})", R"({"type": "a"})", R"({"type": "a", "start": "2d", "end": "1d"})",
                              R"({"type": "a", "end": "3d", "every": "2d"})", R"({"type": "a", "end": "soon"})",
                              R"({"type": "a", "start": "2027-02-12", "end": "5d"})",
                              R"({"type": "a", "start": "2027-02-30", "end": "2027-03-05"})",
                              R"({"type": "a", "start": "Sat", "end": "Mon", "every": "14d"})"}) {
        try {
            Schedule(Json::Object{{"Race", Json::Parse(wrong)}});
            ADD_FAILURE() << wrong;
        } catch (const std::invalid_argument& error) {
            // The message has to begin with the feature's name, so that whoever wrote the file
            // finds the wrong entry among many.
            EXPECT_TRUE(std::string_view(error.what()).starts_with("Race: ")) << error.what() << ", in which of them?";
        }
    }
    // Two hours and a half are 9000 seconds. Parts may follow each other with or without a space,
    // but each needs a number and a known unit.
    EXPECT_EQ(ReadDuration("1d 2h30m"), engine::oneDay + 9000);
    for (const char* wrong : {"", "5", "-1d", "d", "1y", "1d,2h"})
        EXPECT_THROW(ReadDuration(wrong), std::invalid_argument);
}
