#include "engine/base/Durations.h"
#include "game/features/contests/one-life-league/OneLifeLeague.h"

#include "game/backend/BackendTestTypes.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/account/profile/Profile.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/ui/Label.h"

namespace features::contests {

TEST(BeanstalkTest, ItHasAStageForFivePlaces) {
    struct Case {
        int rank, stage;
    };
    for (auto& [rank, stage] : {Case{-1, 0}, {50, 1}, {46, 1}, {45, 2}, {23, 6}, {6, 9}, {5, 10}, {1, 10}})
        EXPECT_EQ(Beanstalk::StageForRank(rank), stage) << rank;
    for (auto& [from, to, first, last] :
         std::vector<std::tuple<int, int, std::string, std::string>>{{0, 3, "Stage_01_Up", "Stage_04_Up"},
                                                                     {5, 2, "Stage_05_Down", "Stage_02_Down"},
                                                                     {9, 10, "Stage_10_Up", "Stage_10_Down"},
                                                                     {10, 8, "Stage_10_Down", "Stage_08_Down"}}) {
        EXPECT_EQ(Beanstalk::GetStageEventName(from, Beanstalk::GoesUp(from, to)), first);
        EXPECT_EQ(Beanstalk::GetStageEventName(to, Beanstalk::GoesUp(from, to)), last);
    }
}

namespace {

class OneLifeLeagueTest : public testing::Test {
protected:
    OneLifeLeagueTest() {
        game.Away("2026-01-20");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(35);
        Mine();
        game.FollowSchedule();
        EXPECT_TRUE(Mine().league.event.Begin());
        game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
    }
    OneLifeLeague& Mine() { return game.Get<OneLifeLeague>(); }
    LeagueInstanceCustomData& Data() { return *Mine().league.event.Data(); }
    void Decide(levelplay::LevelEndState end, int pieces) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = end, .Counts = {{"OneLifeLeague", pieces}}});
    }
    // He is let in, with so many points that are not saved yet.
    void Enter(int points) {
        Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + points);
        Mine().league.ClaimQualificationRewards();
    }
    bool IsAskedAtNextStart() {
        game.Kill();
        Mine();
        game.FollowSchedule();
        game.Get<Placements>().only = "OneLifeLeagueChoice";
        game.ReachLevel("039");  // without a lesson
        game.ShowMap();
        game.Seconds(2);
        return bool(game.View<LeagueClimbView>());
    }
    // What he sees before his next level.
    Object& BeginLevel() {
        game.Get<Placements>().only = "none";
        game.ReachLevel("039");  // without a lesson
        game.ShowMap();
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        return game.Await<levelplay::LevelStartView>().GetObject();
    }
    // He has saved some points, comes back a week later, and is told how it went out.
    void Finish(const std::function<void(League::Outcome&)>& change = [](auto&) {}) {
        Enter(12);
        Mine().Commit();
        game.Seconds(2);
        game.AwayInWorld(8 * oneDay);
        Mine();
        game.FollowSchedule();
        game.Wait(Mine().league.Finish());
        auto& ended = Mine().league.event.Always().Ended.value();
        ended.groupGifts.clear();
        ended.PreviousRank = Beanstalk::StageForRank(ended.Board().GetUserRank()) > 5 ? 50 : 1;
        change(ended);
        game.Get<Placements>().only = "OneLifeLeaguePopups";
        game.ShowMap();
    }
    static float HeightOf(engine::SkeletalAnimation& stalk) { return stalk.GetTracks().Current(0)->Time(); }
    WorldGame game;
};

}  // namespace

TEST_F(OneLifeLeagueTest, OnlyWhatIsSavedInTimeCounts) {
    using enum levelplay::LevelEndState;
    const int goal = Mine().league.QualifyingGoal();
    Decide(Completed, goal - 1);
    Decide(Failed, 3);
    EXPECT_EQ(Data().QualifyingGoalProgress, goal - 1) << "on the way into it nothing is lost";
    Decide(Completed, 8);
    EXPECT_EQ(Data().PendingLeagueProgress, 7);
    game.Get<levelplay::LevelResults>().LevelDecided.Raise({.WasClosed = true});
    EXPECT_EQ(Data().PendingLeagueProgress, 7) << "there was no list yet in which he could have saved them";
    game.Wait(Mine().league.Synchronize());
    EXPECT_EQ(Mine().league.Latest()->GetUserScore(), 0) << "not saved yet";

    Decide(Completed, 10);
    Mine().Commit();
    game.Seconds(1);
    EXPECT_EQ(Mine().league.Latest()->GetUserScore(), 17);
    Decide(Completed, 12);
    Decide(Failed, 4);
    EXPECT_EQ(Data().PendingLeagueProgress, 0);
    Decide(Completed, 9);
    Mine().Commit();
    game.Seconds(1);
    EXPECT_EQ(Mine().league.Latest()->GetUserScore(), 17) << "the best one";
}

// The next start tells of it.
TEST_F(OneLifeLeagueTest, ALevelThatWasClosedCostsNothingThatHeHasWonSinceOnHisOtherPhone) {
    Enter(40);
    game.Wait(Mine().league.Synchronize());
    game.Get<Placements>().only = "none";
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    game.ReachLevel("039");  // without a lesson
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 4\nmove\nwait 2");
    const auto closed = game.storage.texts;
    levels.LevelWon();
    Data().PendingLeagueProgress += 10;
    Mine().league.event.Save();
    game.Frames(1);
    const auto wonSince = game.storage.texts;
    for (auto& [saved, left, attempt] : {std::tuple(closed, 0, 2), {wonSince, 50, 1}}) {
        game.Kill(saved);
        Mine();
        game.FollowSchedule();
        game.Frames(1);
        EXPECT_EQ(Data().PendingLeagueProgress, left);
        EXPECT_EQ(game.Get<levelplay::LevelResults>().CurrentAttempt(), attempt);
    }
}

TEST_F(OneLifeLeagueTest, WhatHeWinsOnOnePhoneAfterHeHasSavedThereStaysThoughHeHasLostOnTheOther) {
    Enter(40);
    const auto last = Data();
    Mine().Commit();
    Decide(levelplay::LevelEndState::Completed, 12);
    const auto there = std::exchange(Data(), last);
    Decide(levelplay::LevelEndState::Failed, 3);
    Data().MergeFromOther(there, &last);
    EXPECT_EQ(Data().PendingLeagueProgress, 12);
    EXPECT_EQ(Data().BestProgress, 40);
}

TEST_F(OneLifeLeagueTest, TheEndTellsOfARunThatWasNotSaved) {
    Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + 12);
    game.Wait(Mine().league.Synchronize());
    game.AwayInWorld(8 * oneDay);
    Mine();
    game.FollowSchedule();
    Decide(levelplay::LevelEndState::Failed, 3);  // in a level that he had begun before
    EXPECT_EQ(game.Wait(Mine().league.Finish()).pointsTooLate, 12);
}

TEST_F(OneLifeLeagueTest, ReportsTellWhatHeLostByLeaving) {
    Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + 400);
    game.ReachLevel("039");  // without a lesson
    game.ShowMap();
    game.Play("calm");
    const std::string lost = game.LeaveLevel();
    EXPECT_TRUE(lost.starts_with("Has Qualified: True | Progress To Lose: 4")) << lost;
}

TEST_F(OneLifeLeagueTest, EachLevelCountsFromNothing) {
    game.Get<levelplay::LevelResults>().Count("OneLifeLeague", 31);  // in the level before
    game.ReachLevel("039");
    game.ShowMap();
    game.Play("calm");
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play");
    const auto& counter = *game.Await<levelplay::GameView>().GetObject().FindBelow<LeaguePoints>()->amount;
    EXPECT_EQ(counter.text, "0");
    game.Play("wait 5\nwin\nwait 1");
    EXPECT_EQ(counter.text, "0") << "the moves that are left have yet to go off";
}

// All begin with nothing, and so would be first.
TEST_F(OneLifeLeagueTest, BeforeALevelHisPlaceIsToldOnceHeHasSaved) {
    Enter(9);
    game.Wait(Mine().league.Synchronize());
    game.Get<Placements>().only = "none";
    game.ReachLevel("039");
    game.ShowMap();
    for (const char* place : {"Not saved", "Place 1", "Place 1"}) {
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        EXPECT_EQ(game.Await<levelplay::LevelStartView>().GetObject().FindBelow<LeagueStanding>()->rank->text, place);
        game.Play("wait 1\ntap LevelStartView(Clone)/panel/close\ngone LevelStartView");
        Mine().Commit();
        game.Seconds(2);
        if (Mine().league.Latest()->GetUserScore() > 0) Data().BestProgress = 0;  // as if his other phone had saved it
    }
}

TEST_F(OneLifeLeagueTest, WithoutPointsHeReadsNoPlace) {
    Enter(0);
    game.Wait(Mine().league.Synchronize());
    EXPECT_EQ(BeginLevel().FindBelow<LeagueStanding>()->rank->text, "");
}

// Without points he stands among many equals, and before them.
TEST_F(OneLifeLeagueTest, HisFirstPointsLetHimClimbFromTheLastPlace) {
    Enter(0);
    League& league = Mine().league;
    game.Wait(league.Synchronize());
    league.ListWasShown(false);
    EXPECT_EQ(league.PreviousRank(), league.Latest()->GetUserRank()) << "until then nothing moves";
    Decide(levelplay::LevelEndState::Completed, 5);
    Mine().Commit();
    game.Seconds(2);
    ASSERT_EQ(league.Latest()->GetUserScore(), 5);
    EXPECT_EQ(league.PreviousRank(), 50);
}

TEST_F(OneLifeLeagueTest, BeforeALevelTheStalkIsPaleUpToWhereHeSawHisPointsLast) {
    Enter(9);
    {
        const Fiber choosing(Mine().Choose());
        game.Await<LeagueClimbView>();
        game.Seconds(1);
        game.View<LeagueClimbView>()->ContinueClicked.Raise();
        game.Seconds(1);
    }
    game.Kill();
    Mine();
    game.FollowSchedule();
    const auto& stalk = *BeginLevel().FindBelow<Beanstalk>();
    EXPECT_GT(HeightOf(*stalk.blueprint), HeightOf(*stalk.stalk));
}

TEST_F(OneLifeLeagueTest, BeforeALevelTheStalkGrowsOnFromWhereHeSawItLast) {
    Enter(40);
    Mine().Commit();
    game.Seconds(2);
    ASSERT_TRUE(Mine().league.Latest());
    ASSERT_LT(Mine().league.Latest()->GetUserRank(), 20);
    Data().LastShownLeaderboardRank = 45;
    auto& stalk = *BeginLevel().FindBelow<Beanstalk>()->stalk;
    const float before = HeightOf(stalk);
    game.Seconds(3);
    EXPECT_GT(HeightOf(stalk), before);
}

TEST_F(OneLifeLeagueTest, BesideTheListTheStalkGrowsToWhatHeHasSavedAndPaleToWhatHeHasNot) {
    Enter(40);
    Mine().Commit();
    game.Seconds(2);
    ASSERT_LT(Mine().league.Latest()->GetUserRank(), 20);
    Decide(levelplay::LevelEndState::Completed, 60);
    Data().LastShownLeaderboardRank = Data().LastShownPendingPlace = 45;
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap OneLifeLeagueMapButton\nuntil Contestant");
    const auto& both = *game.Await<LeagueMapView>().GetObject().FindBelow<Beanstalk>();
    const float before = HeightOf(*both.stalk), paleBefore = HeightOf(*both.blueprint);
    game.Seconds(3);
    EXPECT_GT(HeightOf(*both.stalk), before);
    EXPECT_GT(HeightOf(*both.blueprint), paleBefore);
}

TEST_F(OneLifeLeagueTest, HeClimbsAsSoonAsTheLineIsBack) {
    Enter(40);
    game.own.losesAnswers = true;
    const Fiber choosing(Mine().Choose());
    auto& view = game.Await<LeagueClimbView>();
    EXPECT_TRUE(view.waiting->IsActive());
    game.Seconds(12);
    EXPECT_FALSE(view.waiting->IsActive());
    EXPECT_TRUE(view.status->GetObject().IsActiveInHierarchy());
    game.own.losesAnswers = false;
    game.Seconds(6);
    EXPECT_FALSE(view.status->GetObject().IsActiveInHierarchy());
    EXPECT_TRUE(view.rank->GetObject().IsActiveInHierarchy());
}

TEST_F(OneLifeLeagueTest, HisPointsGoUpAsTheStalkGrows) {
    Enter(40);
    const Fiber choosing(Mine().Choose());
    auto& view = game.Await<LeagueClimbView>();
    while (!view.rank->GetObject().IsActiveInHierarchy()) game.Frames(1);
    const auto height = [&] { return view.points->GetTransform().LocalPosition().y; };
    const float below = height();
    game.Seconds(2);
    EXPECT_GT(height(), below + 100);
}

TEST_F(OneLifeLeagueTest, ThePaleStalkReachesWhoeverIsAheadOfHim) {
    Enter(1);
    Mine().league.MakeUpPlayers([](int place) { return 100 - place; });
    const Fiber choosing(Mine().Choose());
    auto& view = game.Await<LeagueClimbView>();
    game.Seconds(3);
    EXPECT_GT(HeightOf(*view.beanstalk->blueprint), HeightOf(*view.beanstalk->stalk));
}

TEST_F(OneLifeLeagueTest, AfterAWinHeChooses) {
    Decide(levelplay::LevelEndState::Completed, 20);
    game.Wait(Mine().league.Synchronize());
    Mine().league.ClaimQualificationRewards();
    Fiber choosing(Mine().Choose());
    game.Await<LeagueClimbView>().CommitClicked.Raise();
    game.Seconds(2);
    EXPECT_TRUE(choosing.IsTerminated());
    EXPECT_EQ(Mine().league.Latest()->GetUserScore(), 20 - Mine().league.QualifyingGoal());
}

TEST_F(OneLifeLeagueTest, TheStalkOfTheEndGrowsAndHasAFeastWhenHeTakesWhatItGives) {
    Finish();
    auto& view = game.Await<OneLifeLeagueEndView>();
    auto& stalk = *view.beanstalk->stalk;
    const float before = HeightOf(stalk);
    std::set<float> places;  // of the first firework
    for (int i = 0; i < 8; ++i) {
        places.insert(view.sky->Children().front()->transform.LocalPosition().x);
        game.Seconds(0.5f);
    }
    EXPECT_GT(places.size(), 1);
    EXPECT_GT(std::abs(HeightOf(stalk) - before), 0.1f) << "from where he last saw himself";
    EXPECT_FALSE(view.feast->IsActive());
    view.Claimed.Raise();
    game.Seconds(0.5f);
    EXPECT_TRUE(view.feast->IsActive());
}

TEST_F(OneLifeLeagueTest, WithoutARewardThereIsNoFeast) {
    Finish([](League::Outcome& ended) { ended.rewards.clear(); });
    auto& view = game.Await<OneLifeLeagueEndView>();
    game.Seconds(4);
    view.Claimed.Raise();
    game.Frames(2);
    EXPECT_FALSE(view.feast->IsActive());
    EXPECT_TRUE(view.IsClosing());
}

// He came in without a line, or closed the game then: else all that he wins would be lost.
TEST_F(OneLifeLeagueTest, WhoHasNoNameYetGetsOneAndCanSave) {
    game.Get<accounts::ProfileAccess>().ClearCache();
    Enter(7);
    const Fiber choosing(Mine().Choose());
    game.Await<profile::ProfileEditView>().Close();
    auto& view = game.Await<LeagueClimbView>();
    view.ContinueClicked.Raise();
    view.CommitClicked.Raise();  // with a second finger
    game.Seconds(2);
    EXPECT_EQ(Data().BestProgress, 7);
}

TEST_F(OneLifeLeagueTest, WhoHasSavedSeesTheListNextHoweverSlowTheLineIs) {
    Enter(7);
    Data().InfoViewShown = true;
    Data().LastShownQualificationProgress = 1;
    game.Wait(Mine().league.Synchronize());
    game.Get<Placements>().only = "OneLifeLeaguePopups";
    game.backend.secondsToAnswer = 4;
    Mine().Commit();
    game.ShowMap();
    game.Await<LeagueMapView>();
}

TEST_F(OneLifeLeagueTest, WhoClimbedOnIsAskedAgainAfterALevelWithoutPoints) {
    Enter(7);
    Fiber first(Mine().Choose());
    game.Await<LeagueClimbView>().ContinueClicked.Raise();
    game.Seconds(1);
    Decide(levelplay::LevelEndState::Completed, 0);
    const Fiber second(Mine().Choose());
    game.Await<LeagueClimbView>();
}

TEST_F(OneLifeLeagueTest, WhoClosesTheGameAtTheQuestionIsAskedOnTheMapOrAsHeGoesToPlay) {
    for (const char* comesUp : {"OneLifeLeagueChoice", "none"}) {
        Enter(40);
        const int points = Data().PendingLeagueProgress;
        game.Frames(1);
        game.Kill();
        Mine();
        game.FollowSchedule();
        game.Get<Placements>().only = comesUp;
        game.ReachLevel("039");  // without a lesson
        game.ShowMap();
        const bool isFaster = std::string_view(comesUp) == "none";
        if (isFaster) game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Await<LeagueClimbView>().CommitClicked.Raise();
        game.Seconds(2);
        EXPECT_EQ(Data().BestProgress, points) << comesUp;
        if (isFaster)
            EXPECT_EQ(game.Await<levelplay::LevelStartView>().GetObject().FindBelow<LeaguePoints>()->amount->text, "0");
    }
}

TEST_F(OneLifeLeagueTest, WhoClimbsOnIsNotAskedAgainBeforeHisNextWin) {
    Enter(40);
    const auto before = Data();
    {
        const Fiber choosing(Mine().Choose());
        game.Await<LeagueClimbView>().ContinueClicked.Raise();
        game.Seconds(1);
    }
    EXPECT_FALSE(IsAskedAtNextStart());
    Data().MergeFromOther(before, &before);
    Mine().league.event.Save();
    game.Frames(1);
    EXPECT_FALSE(IsAskedAtNextStart()) << "though his other phone has not heard of it";
    Decide(levelplay::LevelEndState::Completed, 5);
    game.Frames(1);
    EXPECT_TRUE(IsAskedAtNextStart());
    game.Await<LeagueClimbView>().ContinueClicked.Raise();
    game.Seconds(1);
    EXPECT_FALSE(IsAskedAtNextStart());
    game.AwayInWorld(Mine().league.event.SecondsLeft() - 1800);
    EXPECT_TRUE(IsAskedAtNextStart()) << "soon it is too late";
}

// The fair's end has taken the place of its introduction.
TEST_F(OneLifeLeagueTest, ItBeginsOnlyWhenThereIsRoomToTellOfIt) {
    game.Configure(R"({"Placements": {"MapIdle": {"ViewLimit": 2,
        "Unskippable": [{"ID": "First", "Enabled": true}, {"ID": "OneLifeLeaguePopups", "Enabled": true}]}}})");
    Mine().league.event.End();
    game.AwayInWorld(28 * oneDay);  // the next one
    Mine();
    game.FollowSchedule();
    auto& placements = game.Get<Placements>();
    bool isFirst = true;
    liveops::NoBreakPopUp other{placements, "First", Turn::End,
                                [&isFirst](this auto, PlacementViewMediator& views) -> Routine<> {
                                    if (std::exchange(isFirst, false)) views.IncrementViewShownCount();
                                    co_return;
                                }};
    Fiber visit;
    for (const bool begins : {false, true}) {
        placements.PlayerHasPlayed();
        visit.Start([](this auto, Placements& placements) -> Routine<> {
            co_await placements.Run(liveops::PlacementIdentifier::MapIdle);
        }(placements));
        game.Seconds(1);
        EXPECT_EQ(Mine().league.event.IsOn(), begins);
        EXPECT_EQ(bool(game.View<LeagueQualificationInfoView>()), begins);
    }
}

TEST_F(OneLifeLeagueTest, WhoHearsOnlyAtTheNextStartThatHeIsInIsAskedAfterThat) {
    Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + 40);
    game.Frames(1);
    EXPECT_FALSE(IsAskedAtNextStart());
    Mine().league.ClaimQualificationRewards();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Await<LeagueClimbView>();
}

// The list knows more than this phone does.
TEST_F(OneLifeLeagueTest, HeSavesOnlyMoreThanHisOtherPhoneHas) {
    Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + 17);
    game.Wait(Mine().league.Synchronize());
    Mine().league.ClaimQualificationRewards();
    Mine().Commit();
    game.Seconds(1);
    ASSERT_EQ(Mine().league.Latest()->GetUserScore(), 17);
    Data().BestProgress = 0;
    Decide(levelplay::LevelEndState::Completed, 9);
    const Fiber choosing(Mine().Choose());
    EXPECT_TRUE(choosing.IsTerminated());

    Data().JoinedInstanceId.clear();  // on a new phone
    game.Wait(Mine().league.Synchronize());
    EXPECT_EQ(Data().BestProgress, 17) << "also after the next start, when the list is not there yet";
}

TEST_F(OneLifeLeagueTest, WhoComesTooLateIsNotSentToLookAfterHisConnection) {
    using enum TournamentRequestError;
    for (auto [error, isProblem] : {std::pair(UnknownError, true), {SubmitWindowEnded, false}}) {
        auto& view = engine::Create<LeagueClimbView>("OneLifeLeague/LeagueClimbView");
        view.ShowProblem(error);
        EXPECT_EQ(view.status->GetObject().IsActiveInHierarchy(), isProblem);
        EXPECT_EQ(view.save->IsActive(), isProblem);
    }
}

TEST_F(OneLifeLeagueTest, NobodyIsUrgedToSaveOnceItIsOver) {
    Enter(7);
    game.AwayInWorld(Mine().league.event.SecondsLeft() - 5);
    Mine();
    game.FollowSchedule();
    Decide(levelplay::LevelEndState::Completed, 3);
    const Fiber choosing(Mine().Choose());
    const auto& view = game.Await<LeagueClimbView>();
    EXPECT_TRUE(view.save->IsActive());
    game.Seconds(6);
    EXPECT_FALSE(view.save->IsActive());
}

TEST_F(OneLifeLeagueTest, WhoHasNotOpenedTheListCanSaveToo) {
    Decide(levelplay::LevelEndState::Completed, Mine().league.QualifyingGoal() + 5);
    EXPECT_TRUE(Fiber(Mine().Choose()).IsTerminated()) << "he does not know yet that he is in";
    Mine().league.ClaimQualificationRewards();
    Decide(levelplay::LevelEndState::Completed, 8);
    const Fiber choosing(Mine().Choose());
    game.Await<LeagueClimbView>().CommitClicked.Raise();
    game.Seconds(2);
    ASSERT_TRUE(Mine().league.Latest());
    EXPECT_EQ(Mine().league.Latest()->GetUserScore(), 13);
}

}  // namespace features::contests
