/*
 * Plays contests through test phones against a service whose schedule is a file in the test's
 * folder and whose clock is moved on by hand. The tests join players, travel ahead and look at the
 * lists, scores and refusals that come back; one asks a ContestList for its rivals with no service
 * at all. Expected numbers follow from the pace written in the fixture, so changing that means
 * working them out again.
 */
#include "engine/base/Durations.h"
#include "service/Contests.h"

#include "engine/base/DateTime.h"
#include "service/ServiceTestTypes.h"

using engine::oneDay;

using namespace service;
using enum backend::PresentResponseResult;

namespace {

// A race that begins today and lasts a week.
class ContestsTest : public ServiceTest {
protected:
    ContestsTest() {
        // Cut to midnight, because the schedule holds dates without a time of day, and ends is
        // compared with EndAt to the second.
        const int64_t midnight = static_cast<int64_t>(service->Now()) / oneDay * oneDay;
        const auto date = [](int64_t time) {
            return engine::DateTime::FromUnix(static_cast<double>(time)).Format("yyyy-MM-dd");
        };
        // Race adds up all points and Climb counts the best run, so both kinds of limit can be
        // tried. Doubled braces are single ones after fmt.
        Files::Write(folder + "/schedule.json", fmt::format(R"({{
                         "Race": {{"type": "race", "start": "{0}", "end": "{1}",
                                   "contest": {{"usualADay": 100, "usualOfLevel": 20, "mostOfLevel": 50}}}},
                         "Climb": {{"type": "climb", "start": "{0}", "end": "{1}", "contest":
                                    {{"usualADay": 16, "usualOfLevel": 20, "mostOfLevel": 250, "isBest": true}}}}}})",
                                                            date(midnight), date(midnight + 7 * oneDay)));
        // A contest's id is its name in the schedule and the day it starts.
        id = "Race-" + date(midnight);
        ends = midnight + 7 * oneDay;
    }
    // The name is the phone's too, so a test can find the phone as a device in the database.
    std::unique_ptr<TestPhone> Player(const std::string& name) {
        auto phone = std::make_unique<TestPhone>(*service, name);
        phone->Call(CreateProfile, {.UserName = name});
        return phone;
    }
    // Sends 0 points, which never raises a score, so it can be called again just to see which list
    // somebody is in.
    GenericTournamentProfileStatusResult Join(TestPhone& phone, int tier = 0) {
        return phone.Call(GenericTournamentProfileJoin, {{id}, Json::Object{{"tier", tier}}, Points(0)}).result;
    }
    // Empty if the score was taken, also when it was not the highest.
    std::string Submit(TestPhone& phone, int points) {
        return phone.Call(GenericTournamentProfileSubmit, {{id}, Points(points)}).errorInfo;
    }
    static Json Points(int points) { return Json::Object{{tournamentPoints, points}}; }
    int Own(TestPhone& phone) {
        return static_cast<int>(
            phone.Call(GenericTournamentProfileStatus, {id}).result.Entry->Score[tournamentPoints].Int());
    }
    std::string id;
    int64_t ends = 0;
};

}  // namespace

TEST_F(ContestsTest, WhoeverJoinsIsInAListOfFifty) {
    auto ann = Player("Ann"), bob = Player("Bob"), eve = Player("Eve");
    EXPECT_EQ(ann->Call(GenericTournamentProfileStatus, {id}).errorInfo, tournament_refusals::noEntry);
    const auto joined = Join(*ann);
    ASSERT_TRUE(joined.Entry && joined.Competitors);
    // Ann and the 49 rivals.
    EXPECT_EQ(joined.Competitors->Entries.size(), 50u);
    EXPECT_EQ(joined.Competitors->Profiles.size(), 50u);
    EXPECT_EQ(joined.EndAt, ends);
    EXPECT_EQ(Join(*ann).Entry->TournamentId, joined.Entry->TournamentId) << "once";
    EXPECT_EQ(Join(*bob).Entry->TournamentId, joined.Entry->TournamentId) << "he comes at the same time";
    EXPECT_NE(Join(*eve, 2).Entry->TournamentId, joined.Entry->TournamentId) << "she is two leagues above them";

    // Names and not ids, so two different rivals who are called the same would fail here too.
    std::set<std::string> names;
    for (auto& profile : joined.Competitors->Profiles) names.insert(profile.UserName);
    EXPECT_EQ(names.size(), 50u);
}

TEST_F(ContestsTest, ThoseWhoJoinAtTheSameTimeMeet) {
    // Away from the start, a list is dated a full six hours back and closes six hours after it was
    // made. On the first morning it could still be open seven hours later, and the last check
    // would fail.
    service->Travel(2 * oneDay);
    std::map<int64_t, int> lists;
    for (int i = 0; i < 8; ++i) ++lists[Join(*Player(fmt::format("Player {}", i))).Entry->TournamentId];
    // Six fill the first list, and the other two open a second one. The map is sorted by number,
    // so the full one comes first.
    EXPECT_EQ(lists.size(), 2u);
    EXPECT_EQ(lists.begin()->second, 6);
    service->Travel(7 * 3600);
    EXPECT_EQ(lists.count(Join(*Player("Late")).Entry->TournamentId), 0u) << "the others have played for long";
}

// Else five phones that nobody has seen before take the first five places of his list.
TEST_F(ContestsTest, WhoIsNewMeetsOthersWhoAre) {
    auto ann = Player("Ann"), bob = Player("Bob"), carl = Player("Carl"), old = Player("Eve");
    ann->LogIn("ann");
    old->LogIn("eve");
    // The four are now on their second day, and whoever is made from here on is on his first. Open
    // never puts the two together.
    service->Travel(oneDay);
    TestPhone second(*service, "Ann's new phone");
    second.LogIn("ann");
    const auto list = [&](TestPhone& phone) { return Join(phone).Entry->TournamentId; };
    const auto anns = list(second);
    EXPECT_EQ(list(*bob), anns) << "a new phone makes nobody new";
    for (int i = 0; i < 5; ++i) EXPECT_NE(list(*Player(fmt::format("Eve {}", i))), anns);
    TestPhone posing(*service, "one more phone");
    posing.LogIn("ann");
    // Without an account, the phone gets a new profile, whose first day is today although the
    // phone has played as Ann.
    posing.Call(LogoutFromDeviceUser);
    posing.user = {};
    posing.Call(CreateProfile, {.UserName = "Eve"});
    EXPECT_NE(list(posing), anns) << "one old account makes no phone old";
    old->LogIn("another");
    old->Call(CreateProfile, {.UserName = "Eve"});
    EXPECT_NE(list(*old), anns) << "nor does an old phone make accounts old";
    // He is the third of six, after Ann and Bob, since none of the others took a place.
    EXPECT_EQ(list(*carl), anns) << "there is still room";
}

TEST_F(ContestsTest, AGoodRunCountsOnTheFirstDay) {
    auto ann = Player("Ann");
    // Both contests have the same dates, so only the name differs.
    id.replace(0, 4, "Climb");
    Join(*ann);
    service->Travel(3600);
    // A best run may reach 60 * 16 = 960 on the first day. The 20 usual days of a sum would allow
    // only 320 and refuse this.
    EXPECT_EQ(Submit(*ann, 440), "");
    EXPECT_EQ(Own(*ann), 440);
    EXPECT_NE(Submit(*ann, 3000), "");
}

TEST_F(ContestsTest, TheHighestScoreStaysAndMustBePossible) {
    auto ann = Player("Ann");
    Join(*ann);
    service->Travel(3600);
    EXPECT_EQ(Submit(*ann, 60), "");
    EXPECT_EQ(Submit(*ann, 60), "") << "an answer was lost";
    EXPECT_EQ(Submit(*ann, 40), "") << "and one came late";
    EXPECT_EQ(Own(*ann), 60);
    // 3000 would pass the limit of a level every 30 seconds, which is at least 6050 after an hour;
    // it is the 20 usual days of 100 that stop it.
    for (int impossible : {10'000'000, 3000, -1}) EXPECT_NE(Submit(*ann, impossible), "") << impossible;
    EXPECT_EQ(Own(*ann), 60);
    service->Travel(7 * oneDay);
    // The end is checked before the score, so this is the reason given, even for a score that
    // would be possible.
    EXPECT_EQ(Submit(*ann, 80), tournament_refusals::hasEnded);
    EXPECT_EQ(Own(*ann), 60);
    EXPECT_EQ(Player("Bob")->Call(GenericTournamentProfileJoin, {{id}}).errorInfo, tournament_refusals::notRunning);
    EXPECT_EQ(Player("Eve")->Call(GenericTournamentProfileJoin, {{"Unknown"}}).code, ReturnCode::NotFound);
}

TEST_F(ContestsTest, TheEndIsToldOnceAndUntilItIsHeard) {
    auto ann = Player("Ann"), bob = Player("Bob"), eve = Player("Eve");
    for (auto* phone : {&ann, &eve}) Join(**phone);
    const auto present = [&](TestPhone& phone) {
        return phone.Call(GenericTournamentProfilePresent, {id}).result.PresentResult;
    };
    EXPECT_EQ(present(*bob), NoValidEntry);
    EXPECT_EQ(present(*ann), TournamentActive);
    service->Travel(30 * oneDay);
    EXPECT_EQ(ann->Call(GenericTournamentProfileGetPastUnclaimed, {"race"}).result.FeatureId, id);
    for (auto* phone : {&ann, &eve}) {
        // The service does its part and marks the entry, but the phone never hears of it.
        engine::WebLose("*/present");
        EXPECT_FALSE((*phone)->Call(GenericTournamentProfilePresent, {id}).WasAnswered());
        engine::WebOk();
    }
    // Only Eve's answer is emptied. So Ann tries the answer that was kept, and Eve the way on
    // which it has to be made again.
    service->file.Do("UPDATE told SET answer = '' WHERE device = 'Eve'");  // as an earlier version has kept it
    Open();
    for (auto* phone : {&ann, &eve}) {
        EXPECT_EQ(present(**phone), Presented);
        EXPECT_EQ(present(**phone), PreviouslyPresented);
    }
    // With nothing left to present, the result is an empty one.
    EXPECT_EQ(ann->Call(GenericTournamentProfileGetPastUnclaimed, {"race"}).result.FeatureId, "");
}

// Nobody loses points, and whoever wins as much as is usual ends in the middle.
TEST_F(ContestsTest, RivalsPlayUntilTheEnd) {
    auto ann = Player("Ann");
    std::map<std::string, int64_t> before;
    Join(*ann);
    int moved = 0;
    // Fourteen looks, half a day apart, the last one half a day before the end.
    for (int hours = 0; hours < 7 * 24; hours += 12) {
        for (auto& entry : ann->Call(GenericTournamentProfileStatus, {id}).result.Competitors->Entries) {
            const int64_t points = entry.Score[tournamentPoints].Int();
            EXPECT_GE(points, before[entry.Profile]);
            moved += points > before[entry.Profile];
            before[entry.Profile] = points;
        }
        service->Travel(12 * 3600);
    }
    // Of 14 * 50 = 700 comparisons, more than 233 must show a rise, so rivals don't win everything
    // in a few leaps.
    EXPECT_GT(moved, 14 * 50 / 3);
    const auto above = [&](int64_t points) {
        return std::ranges::count_if(before, [=](auto& one) { return one.second > points; });
    };
    // Seven usual days make 700 points, which is what a rival of strength 1 wins, and he stands in
    // the middle of the 49.
    EXPECT_NEAR(above(7 * 100), 25, 5);
    // The strongest has 1.6 times the usual number of levels, about 1120 points, so 1540 leaves
    // room for luck.
    EXPECT_EQ(above(7 * 100 * 2.2), 0);
}

// So whoever joins on the last evening is not the first of all with nothing.
TEST(ContestListTest, RivalsWhoMeetLateHaveWonSomethingInTheEnd) {
    for (const auto& pace : {ContestPace{.UsualADay = 16, .UsualOfLevel = 20, .IsBest = true},
                             ContestPace{.UsualADay = 140, .UsualOfLevel = 30}}) {
        // Opened twelve hours before the end of a week. The best run then counts the root of 0.5 *
        // 7, about 1.9 days, or 1.5 usual levels. With the plain half day it would be 0.4, and
        // even the strongest would not finish one.
        ContestList list{.number = 2, .starts = 0, .opened = 7 * oneDay - 12 * 3600, .ends = 7 * oneDay, .pace = pace};
        int have = 0;
        for (uint32_t place = 0; place < ContestList::rivals; ++place) have += list.PointsOfRival(place, list.ends) > 0;
        EXPECT_GT(have, 20) << pace.UsualADay;
    }
}

// The next one to ask is refused, and all that his question has kept is taken back.
TEST_F(ContestsTest, WhatIsTakenOutStaysOutAfterARestart) {
    EXPECT_TRUE(Join(*Player("Ann")).Entry);
    const std::string file = folder + "/schedule.json";
    Files::Write(file, "{}");
    EXPECT_FALSE(Player("Bob")->Call(GenericTournamentProfileJoin, {{"none"}, {}, Points(0)}).WasSuccessful());
    // This cannot be parsed, so the empty schedule before it stays in force.
    Files::Write(file, "{");
    Open();
    service->Travel(3600);
    // The race's week is not over, so only its absence from the schedule can keep Eve out.
    EXPECT_FALSE(Join(*Player("Eve")).Entry) << "the last good one is in force";
}
