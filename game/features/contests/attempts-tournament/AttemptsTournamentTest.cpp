#include "game/features/contests/attempts-tournament/AttemptsTournamentSystems.h"

#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/WorldGame.h"
#include "game/levelplay/EndOfContent.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/StartView.h"
#include "game/match3/Level.h"
#include "game/ui/Label.h"
#include "game/views/ContentAreas.h"

namespace features::contests {

TEST(AttemptsTournamentTest, FewerTriesBringMore) {
    AttemptsTournamentConfig config;
    config.PointsForAttempts = {{3, 50}, {0, 100}, {5, 20}, {1, 80}};
    struct Case {
        const char* difficulty;
        int attempts, points;
    };
    for (auto& [difficulty, attempts, points] : {Case{"Normal", 0, 100},
                                                 {"Normal", 2, 80},
                                                 {"Normal", 4, 50},
                                                 {"Normal", 9, 20},
                                                 {"Hard", 2, 160},
                                                 {"SuperHard", 2, 80}})
        EXPECT_EQ(config.GetPointsForAttempts(difficulty, attempts), points) << difficulty << attempts;
    EXPECT_EQ(AttemptsTournamentConfig().GetPointsForAttempts("Normal", 0), 0);
}

// Who wins the last level on the way goes on in the other show.
TEST(AttemptsTournamentTest, EachShowHasItsLevels) {
    WorldGame game;
    game.Away("2026-01-26");
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(25);
    GardenShow& onTheWay = game.Get<AttemptsTournamentMP>().show;
    GardenShow& forWinners = game.Get<AttemptsTournamentEOC>().show;
    game.FollowSchedule();
    EXPECT_TRUE(onTheWay.league.event.Begin());
    EXPECT_FALSE(forWinners.league.event.Begin());

    const auto win = [&](const char* context, int tries) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = levelplay::LevelEndState::Completed,
                                                                .PlayFlowContextIdentifier = context,
                                                                .LevelDifficulty = "Normal",
                                                                .LevelAttemptCount = tries});
    };
    win("Main", 1);
    win("Main", 2);
    EXPECT_EQ(onTheWay.league.PointsSoFar(), 18);
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    EXPECT_TRUE(forWinners.league.event.Begin());
    win("EOC", 1);
    EXPECT_EQ(onTheWay.league.PointsSoFar(), 18);
    EXPECT_EQ(forWinners.league.PointsSoFar(), 10);
    EXPECT_EQ(forWinners.league.HighestTier(), 0);
}

// Each group of players has its own.
TEST(AttemptsTournamentTest, OfTwoShowsTheOneThatIsHisBegins) {
    TestGame game;
    game.Configure(R"({"NewToday": {"Things": []}})");
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(25);
    auto& event = game.Get<AttemptsTournamentMP>().show.league.event;
    const auto show = [&](const char* id, int hoursLeft, int chapter) {
        return backend::FeatureDTO{
            .Id = id,
            .Type = "attempts-tournament",
            .EndAt = game.Now() + hoursLeft * 3600,
            .Meta = Json::Object{{"MinimumHoursRemainingToActivate", 12}, {"TargetChapter", chapter}},
            .MetaVersion = 4};
    };
    game.Schedule({show("theirs", 6, 99), show("his", 24, -1)});
    game.ShowMap();
    game.Seconds(1);
    EXPECT_EQ(event.Id(), "his") << event.missing();
}

namespace {

class GardenShowTest : public testing::Test {
protected:
    GardenShowTest() {
        game.Away("2026-01-26");
        Levels().SetCurrentLevel(25);
        game.Get<AttemptsTournamentMP>();
        game.Get<AttemptsTournamentEOC>();
        game.FollowSchedule();
    }
    levelplay::MainLevelsManager& Levels() { return game.Get<levelplay::MainLevelsManager>(); }
    // He is let in, with so many points, and has not seen the list yet.
    void Enter(League& league, int points = 0) {
        ASSERT_TRUE(league.event.Begin());
        league.Won(league.QualifyingGoal() + points);
        league.ClaimQualificationRewards();
    }
    // The same, and he is on the list.
    void TakePart(League& league) {
        Enter(league, 1);
        game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
        ASSERT_EQ(game.Wait(league.Synchronize()), TournamentRequestError::NoError);
    }
    WorldGame game;
};

}  // namespace

TEST_F(GardenShowTest, MadeUpPlayersComeAndGo) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    game.Play("AttemptsTournament.AddFakeLeaderboardUsers");
    ASSERT_EQ(league.madeUp.size(), 49u);
    EXPECT_EQ(league.madeUp[5].Score, league.madeUp[4].Score);
    game.Play("AttemptsTournament.AddFakeLeaderboardUsers false");
    EXPECT_TRUE(league.madeUp.empty());
}

// Yesterday he has failed four times.
TEST_F(GardenShowTest, TriesBeforeItBeganDontCount) {
    auto& show = game.Get<AttemptsTournamentMP>().show;
    ASSERT_TRUE(show.league.event.Begin());
    show.league.event.Data()->TriesBefore = 4;
    const auto win = [&](int tries) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = levelplay::LevelEndState::Completed,
                                                                .PlayFlowContextIdentifier = "Main",
                                                                .LevelDifficulty = "Normal",
                                                                .LevelAttemptCount = tries});
        return show.league.PointsSoFar();
    };
    EXPECT_EQ(win(5), 10) << "his first try of the show";
    EXPECT_EQ(win(2), 18) << "from now on each one does";
}

// Without a line he is let in, too, and comes into a list later.
TEST_F(GardenShowTest, WhoIsInSeesThePointsThatHisListWillHave) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    ASSERT_TRUE(league.event.Begin());
    league.Won(league.QualifyingGoal() + 4);
    EXPECT_EQ(league.PointsSoFar(), league.QualifyingGoal() + 4);
    league.ClaimQualificationRewards();
    EXPECT_EQ(league.PointsSoFar(), 4);
}

// Who has won all levels is in a list without leagues.
TEST_F(GardenShowTest, AReportNamesALeagueOnlyWhereThereAreSome) {
    std::map<std::string, std::string> told;
    const auto listen = [&] {
        return On(game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
            const Json& facts = event.Parameters;
            if (event.Name == "tournamentJoined") told[facts["FeatureType"].Text()] += facts["League"].Write();
            if (event.Name == "tournamentEnded")
                told[facts["FeatureType"].Text()] += " " + facts["LeagueAdvancement"].Write();
        });
    };
    On logged = listen();
    TakePart(game.Get<AttemptsTournamentMP>().show.league);
    Levels().SetCurrentLevel(Levels().NumberOfAvailableLevels());
    TakePart(game.Get<AttemptsTournamentEOC>().show.league);
    game.AwayInWorld(31 * 86'400);
    logged = listen();
    game.Wait(game.Get<AttemptsTournamentMP>().show.league.Finish());
    game.Wait(game.Get<AttemptsTournamentEOC>().show.league.Finish());
    EXPECT_EQ(told, (std::map<std::string, std::string>{{"attempts-tournament", "0 \"Remain\""},
                                                        {"end-of-content-tournament", "null null"}}));
}

// He has seen at its start what the level would bring.
TEST_F(GardenShowTest, AWinAfterTheEndIsNamedAmongThePointsThatCameTooLate) {
    TakePart(game.Get<AttemptsTournamentMP>().show.league);
    game.AwayInWorld(31 * 86'400);
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = levelplay::LevelEndState::Completed,
                                                            .PlayFlowContextIdentifier = "Main",
                                                            .LevelDifficulty = "Normal",
                                                            .LevelAttemptCount = 1});
    EXPECT_EQ(game.Wait(league.Finish()).pointsTooLate, 10);
}

// After a start, on a slow line, he opens the list while his points are on their way.
TEST_F(GardenShowTest, WhatIsOnItsWayIsNotAskedForTwice) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    TakePart(league);
    league.Won(10);
    game.backend.secondsToAnswer = 1;
    game.backend.asked.clear();
    league.Refresh();
    league.Send();
    EXPECT_EQ(game.Wait(league.Synchronize()), TournamentRequestError::NoError);
    EXPECT_EQ(league.Latest()->GetUserScore(), 11);
    EXPECT_EQ(game.backend.asked.size(), 2) << "to take them, and for the list";

    game.own.losesAnswers = true;
    league.Refresh();
    EXPECT_EQ(game.Wait(league.Synchronize()), TournamentRequestError::UnknownError);
    EXPECT_EQ(game.backend.asked.size(), 3) << "he is told as soon as that is known";
}

TEST_F(GardenShowTest, WhatIsSentInTheBackgroundGoesBeforeNobody) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    TakePart(league);
    league.Won(10);
    game.backend.asked.clear();
    league.Send();
    while (league.IsRefreshing()) game.Frames(1);
    EXPECT_EQ(game.backend.asked.size(), 2);
    for (auto& call : game.backend.asked) EXPECT_EQ(call.priority, backend::Priority::Default) << call.endpoint;
}

TEST_F(GardenShowTest, WhoeverNeverCameToTheListHearsNothingOfItsEnd) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    Enter(league);
    EXPECT_TRUE(game.Wait(league.Finish()).rewards.empty());
    EXPECT_FALSE(league.event.Always().Ended);
}

TEST_F(GardenShowTest, EachTryIsToldAsItBegins) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    Enter(league);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 1");
    const Json* told = game.Get<analytics::Analytics>().Last("attemptsTournamentLevelStarted");
    ASSERT_TRUE(told) << "also of who has not moved yet";
    EXPECT_EQ((*told)["LevelNumber"].Int(), 26);
    EXPECT_EQ((*told)["TournamentLevelNumber"].Int(), 1);
    EXPECT_EQ((*told)["TokenReward"].Int(), 10);
}

TEST_F(GardenShowTest, ItsListOpensByItselfAgainAfterAWhile) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    TakePart(league);
    league.ClaimGroupGoals();
    league.ListWasShown(true);
    EXPECT_FALSE(league.HasNews());
    league.event.Data()->LeaderboardShowTime -= league.Config().MinimumAutomaticLeaderboardInterval + 1;
    EXPECT_TRUE(league.HasNews());
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    game.Wait(league.Synchronize());
    EXPECT_FALSE(league.HasNews()) << "without a line it could only say so";
    game.backend.otherwise = answers;
    game.Wait(league.Synchronize());
    EXPECT_TRUE(league.HasNews());
    game.Configure(R"({"AttemptsTournamentMP": {"Enabled": true, "MinimumAutomaticLeaderboardInterval": -1}})");
    EXPECT_FALSE(league.HasNews());
}

TEST_F(GardenShowTest, ItsListOpensByItselfAlsoAfterAStart) {
    const auto start = [&]() -> League& {
        Levels().SetCurrentLevel(25);
        auto& league = game.Get<AttemptsTournamentMP>().show.league;
        game.FollowSchedule();
        game.Get<Placements>().only = "AttemptsTournamentMPPlacement";
        return league;
    };
    League& before = start();
    ASSERT_TRUE(before.event.Begin());
    before.event.Data()->InfoViewShown = true;
    before.event.Data()->LastShownQualificationProgress = 1;
    before.Won(before.QualifyingGoal());
    before.ClaimQualificationRewards();
    game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
    ASSERT_EQ(game.Wait(before.Synchronize()), TournamentRequestError::NoError);
    game.AwayInWorld(86'400);
    start();
    game.ShowMap();
    game.Await<LeagueMapView>();
}

TEST_F(GardenShowTest, WhoHasAskedHowItGoesIsToldLessOften) {
    auto& league = game.Get<AttemptsTournamentMP>().show.league;
    Enter(league);
    game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Configure(R"({"AttemptsTournamentMP": {"Enabled": true, "PointsForAttempt": [
        {"Attempts": 0, "Points": 10}, {"Attempts": 2, "Points": 5}]}})");
    game.Play("tap AttemptsTournamentMPMapButton\nuntil Contestant\nwait 4\ntap safe/info");
    std::string points;  // of the first tries
    for (auto& label : game.Await<AttemptsTournamentInfoView>().amountLabels) points += label->text + " ";
    EXPECT_EQ(points, "10 10 5 5 ");
    EXPECT_EQ(league.event.Always().TimesSeenInfoView, 1);
    EXPECT_TRUE(league.event.Data()->InfoViewShown) << "and not again during this show";
}

TEST_F(GardenShowTest, ATryThatBringsNothingShowsNoPumpkin) {
    ASSERT_TRUE(game.Get<AttemptsTournamentMP>().show.league.event.Begin());
    game.Get<Placements>().only = "none";
    game.Configure(
        R"({"AttemptsTournamentMP": {"Enabled": true, "PointsForAttempt": [{"Attempts": 1, "Points": 5}]}})");
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 1");
    EXPECT_FALSE(engine::Scene::Find("AttemptsTournamentToken(Clone)"));
}

TEST_F(GardenShowTest, WhatTheLastLevelOnTheWayBringsIsSeen) {
    Levels().SetCurrentLevel(Levels().NumberOfAvailableLevels() - 1);
    League& league = game.Get<AttemptsTournamentMP>().show.league;
    ASSERT_TRUE(league.event.Begin());
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play(
        "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 5\nmove\nwait 2\nwin\nuntil LevelCompletedView");
    game.Play("until AttemptsTournamentTokens");
}

TEST_F(GardenShowTest, AListOffersALevelOnlyWhileThatWouldCountThere) {
    League& league = game.Get<AttemptsTournamentMP>().show.league;
    TakePart(league);
    game.Get<Placements>().only = "none";
    for (const bool isLevelLeft : {true, false}) {
        if (!isLevelLeft) Levels().SetCurrentLevel(Levels().NumberOfAvailableLevels());
        game.ShowMap();
        game.Play("wait 1\ntap AttemptsTournamentMPMapButton\nuntil Contestant\nwait 4");
        EXPECT_EQ(game.View<LeagueMapView>()->play->IsActive(), isLevelLeft);
        game.Play("tap safe/close\ngone LeagueMapView");
    }
}

// No level is left that would count for it.
TEST_F(GardenShowTest, WhoHasWonAllLevelsIsNotAskedToJoinTheShowOnTheWay) {
    League& league = game.Get<AttemptsTournamentMP>().show.league;
    ASSERT_TRUE(league.event.Begin());
    league.Won(league.QualifyingGoal() / 2);
    game.Get<Placements>().only = "AttemptsTournamentMPPlacement";
    game.ShowMap();
    game.Play("until AttemptsTournamentInfoView\ncalm");
    EXPECT_TRUE(engine::Scene::Find("AttemptsTournamentMPMapButton(Clone)"));
    league.event.Data()->LastShownQualificationProgress = 0;
    Levels().SetCurrentLevel(Levels().NumberOfAvailableLevels());
    game.ShowMap();
    game.Seconds(5);
    EXPECT_FALSE(game.View<LeagueQualificationView>());
    EXPECT_FALSE(engine::Scene::Find("AttemptsTournamentMPMapButton(Clone)"));
}

TEST_F(GardenShowTest, ALevelThatBringsNothingCountsAmongThoseOfTheShow) {
    League& league = game.Get<AttemptsTournamentMP>().show.league;
    Enter(league);
    league.Won(0);
    EXPECT_EQ(league.event.Data()->LevelProgress, 1);
}

// There is no place for the seventh.
TEST_F(GardenShowTest, TheLastPlaceTellsWhatThisTryBrings) {
    auto& places = Create<AttemptsTournamentPointsIndicator>("AttemptsTournament/AttemptsTournamentPointsIndicator");
    AttemptsTournamentConfig config;
    config.PointsForAttempts = {{0, 10}, {5, 2}};
    for (auto [failed, points] : {std::pair(1, "10"), {6, "2"}}) {
        places.Show(config, "Normal", failed, failed);
        EXPECT_EQ(places.tries.back().amount->text, points);
    }
}

TEST_F(GardenShowTest, AtALevelsStartHeSeesWhatHeHas) {
    Enter(game.Get<AttemptsTournamentMP>().show.league, 34);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until AttemptsTournamentLevelStartBadge");
    const auto* badge = engine::Scene::Find("AttemptsTournamentLevelStartBadge(Clone)");
    EXPECT_EQ(badge->FindBelow<LeagueMapButton>()->points->text, "34");
    game.Play("tap AttemptsTournamentPointsIndicator(Clone)/info\nuntil AttemptsTournamentInfoView");  // and can ask
}

TEST_F(GardenShowTest, WhatALevelBringsStandsBesideItsTitle) {
    Enter(game.Get<AttemptsTournamentMP>().show.league);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until AttemptsTournamentPrize\nwait 1");
    const auto edge = [](const ui::UILabel& label, float side) {
        return label.GetTransform().PointToWorld({side * ui::GetElementSize(label.GetObject()).x / 2, 0, 0}).x;
    };
    const auto& points = *engine::Scene::Find("AttemptsTournamentPrize(Clone)")->FindBelow<ui::UILabel>();
    EXPECT_LT(edge(points, 1), edge(*game.View<levelplay::LevelStartView>()->levelName, -1));
}

TEST_F(GardenShowTest, AScheduleWithoutAVersionCanBeRead) {
    for (auto* show : {&game.Get<AttemptsTournamentMP>().show, &game.Get<AttemptsTournamentEOC>().show}) {
        IFeatureTypeHandler& handler = show->league.event;
        EXPECT_TRUE(handler.UpgradeMetaData(Json::Object{}, 0, 1));
    }
}

// Whatever comes after a film's offer would take its place.
TEST_F(GardenShowTest, WhatAWinBringsToAShowIsSeenBeforeAFilmIsOffered) {
    const auto& areas = game.Get<levelplay::LevelPlaces>().Areas();
    for (const char* show : {"AttemptsTournamentMP", "AttemptsTournamentEOC"})
        EXPECT_LT(areas.Rank("LevelCompletedView", show), areas.Rank("LevelCompletedView", "AftermathFilm"));
}

// Each sequence of levels that come again ends with a hard one.
TEST_F(GardenShowTest, WinnersReadWhatAHardLevelBrings) {
    Levels().SetCurrentLevel(Levels().NumberOfAvailableLevels());
    auto& show = game.Get<AttemptsTournamentEOC>().show;
    ASSERT_TRUE(show.league.event.Begin());
    auto& selector = game.Get<levelplay::EndOfContentLevelsSystem>().selector;
    for (int i = 0; i < 40 && selector.GetLevelProxy().Difficulty() != match3::LevelDifficulty::Hard; ++i)
        selector.LevelWon(selector.GetLevelProxy());
    ASSERT_EQ(selector.GetLevelProxy().Difficulty(), match3::LevelDifficulty::Hard);
    EXPECT_EQ(show.PointsNow(), 20);
}

}  // namespace features::contests
