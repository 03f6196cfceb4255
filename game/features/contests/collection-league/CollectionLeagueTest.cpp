#include "engine/base/Durations.h"
#include "game/features/contests/collection-league/CollectionLeague.h"

#include <regex>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/economy/QuickRewards.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/leaderboard/LeaderboardList.h"
#include "game/feature/testing/WorldGame.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/liveops/FeatureManager.h"
#include "game/match3/Goals.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/SharedViews.h"
#include "service/Contests.h"

namespace features::contests {

namespace {

class CollectionLeagueTest : public testing::Test {
protected:
    CollectionLeagueTest() {
        game.Away("2026-01-09");
        Start();
    }
    void Start() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(25);
        Mine();
        game.FollowSchedule();
    }
    void PassTime(int64_t seconds) {
        game.AwayInWorld(seconds);
        Start();
    }
    League& Mine() { return game.Get<CollectionLeague>().league; }
    void OpenPresent() { game.Play("until BasicRewardView\ndismiss BasicRewardView(Clone)/touch\nwait 1"); }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    void Join(int points) {
        ASSERT_TRUE(Mine().event.Begin()) << game.Get<FeatureManager>().Describe();
        Mine().Won(Mine().QualifyingGoal() + points);
        Mine().ClaimQualificationRewards();
        game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
        ASSERT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    }
    // He has won enough to be let in, and opens the window that tells him so.
    void LookOnceQualified() {
        ASSERT_TRUE(Mine().event.Begin());
        Mine().Won(Mine().QualifyingGoal());
        game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
        game.Get<Placements>().only = "none";
        game.ShowMap();
        game.Play("tap CollectionLeagueMapButton\nuntil LeagueQualificationView");
    }
    // The service has forgotten it.
    void LoseList() { game.world->contests->Forget(game.Get<accounts::ProfileAccess>().GetLocalProfile().Id); }
    // The schedule names none: all are let in, unless the settings name one.
    void DropGoal() { std::const_pointer_cast<LeagueMetaData>(Mine().event.Meta())->QualifyingGoalAmount = 0; }
    WorldGame game;
};

}  // namespace

TEST_F(CollectionLeagueTest, AWeekIsPlayedAndPaidOnce) {
    Join(5);
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 5) << "what was won beyond the goal";
    EXPECT_EQ(Mine().Latest()->Entries.size(), 50u);
    PassTime(6 * oneDay);
    Mine().Won(1500);
    Mine().Send();
    Mine().Won(500);  // while that is on its way
    game.Seconds(2);
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 2005);
    EXPECT_EQ(Mine().Latest()->GetUserRank(), 1);

    PassTime(31 * oneDay);
    Mine().Won(5000);  // nothing counts any more
    const int coins = Coins();
    game.ShowMap();
    EXPECT_EQ(game.Await<LeagueEndView>().note->text, "Too late to count: 5,000");
    EXPECT_GT(Coins(), coins) << "his before it is shown";
    EXPECT_EQ(Mine().Tier(), 1);
    EXPECT_FALSE(Mine().event.Data());

    const int rich = Coins();
    game.Kill();
    Start();
    game.ShowMap();
    game.Seconds(10);
    EXPECT_EQ(Coins(), rich) << "and only once";
}

// No answer at the end: the reward waits, and comes once. Meanwhile the player is not bothered.
TEST_F(CollectionLeagueTest, TheRewardWaitsForALine) {
    Join(5);
    game.own.losesAnswers = true;
    Mine().Won(40);
    Mine().Send();
    PassTime(20 * oneDay);
    game.ShowMap();
    game.Seconds(10);
    EXPECT_FALSE(game.View<LeagueEndView>());
    EXPECT_TRUE(Mine().event.Data());
    game.own.losesAnswers = false;
    PassTime(60);
    const int coins = Coins();
    game.ShowMap();
    game.Await<LeagueEndView>();
    EXPECT_GT(Coins(), coins);
}

// He may not win another level before the end, nor look at the list.
TEST_F(CollectionLeagueTest, PointsWonWithoutALineAreSentWhenHeComesBack) {
    Join(5);
    Mine().Won(40);
    Mine().event.Data()->InfoViewShown = true;
    Mine().event.Data()->LastShownQualificationProgress = 1;
    PassTime(3600);
    game.Get<Placements>().only = "CollectionLeaguePopups";
    game.ShowMap();
    game.Seconds(5);
    EXPECT_FALSE(game.View<LeagueMapView>());
    EXPECT_EQ(Mine().event.Data()->SubmittedScore, 45);
}

TEST_F(CollectionLeagueTest, AServiceThatHasGoneBackToACopyHearsOfHisPointsAgain) {
    Join(45);
    game.world->file.Do("UPDATE contestant SET points = 20");
    EXPECT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    EXPECT_EQ(game.world->file.Find("SELECT max(points) FROM contestant"), "45");
}

TEST_F(CollectionLeagueTest, WhoAsksForTheEndSeesThatTheAnswerTakesAMoment) {
    Join(5);
    PassTime(8 * oneDay);
    game.backend.secondsToAnswer = 8;
    game.ShowMap();
    game.Play("wait 4\ntap CollectionLeagueMapButton\nwait 1");
    EXPECT_TRUE(game.View<views::SpinnerView>());
    game.Await<LeagueEndView>();
}

TEST_F(CollectionLeagueTest, WhoAsksForTheEndWithoutALineIsToldAtOnceAndSeesItWhenThatIsBack) {
    Join(5);
    game.own.losesAnswers = true;
    PassTime(20 * oneDay);
    game.ShowMap();
    game.Play("wait 4\ntap CollectionLeagueMapButton\nwait 3");
    ASSERT_TRUE(game.View<views::BasicDialogView>());
    game.own.losesAnswers = false;
    game.Play(
        "tap BasicDialogView(Clone)/panel/first\ngone BasicDialogView\nwait 1\n"
        "tap CollectionLeagueMapButton\nuntil LeagueEndView");
}

// The answer comes late, or there was enough to see: until he hears of it, only what it gives is not counted.
TEST_F(CollectionLeagueTest, NoCounterStandsStillUntilAnEndCanBeShown) {
    for (const bool isSlow : {false, true}) {
        SCOPED_TRACE(isSlow);
        Join(5);
        PassTime(8 * oneDay);
        game.backend.secondsToAnswer = isSlow ? 8 : 0;
        if (!isSlow)
            game.Get<liveops::Placements>().RegisterRunnable(
                {"Gift",
                 [](this auto, liveops::PlacementViewMediator& views, bool&) -> Routine<> {
                     views.IncrementViewShownCount();
                     co_return;
                 },
                 false, liveops::Turn::Question});
        const int coins = Coins();
        game.ShowMap();
        for (int frame = 0; frame < 2000 && Mine().event.Data(); ++frame) game.Frames(1);
        game.Frames(2);
        EXPECT_FALSE(game.View<LeagueEndView>());
        EXPECT_GT(Coins(), coins);
        game.Get<InventoryService>().Add(InventoryItem::Coin, 5, {});
        EXPECT_EQ(game.Get<economy::VisualInventory>().GetVisualAmount(InventoryItem::Coin), coins + 5);
        game.backend.secondsToAnswer = 0;
        Mine().event.Always().Ended.reset();
        Mine().event.Save();
        PassTime(20 * oneDay);  // to the next one
    }
}

// Of two leagues one often begins as the other ends.
TEST_F(CollectionLeagueTest, WhatHeHasWonComesBeforeAnInvitation) {
    Join(5);
    PassTime(8 * oneDay);
    bool isInvited = false;
    game.Get<liveops::Placements>().RegisterRunnable({"Another",
                                                      [&](this auto, auto& views, bool&) -> Routine<> {
                                                          isInvited = true;
                                                          views.IncrementViewShownCount();
                                                          co_return;
                                                      },
                                                      false, liveops::Turn::Contest});
    game.ShowMap();
    game.Await<LeagueEndView>();
    EXPECT_FALSE(isInvited);
}

TEST_F(CollectionLeagueTest, NobodyHearsHowItEndedForWhoPlayedHereBefore) {
    Join(5);
    PassTime(8 * oneDay);
    auto& placements = game.Get<Placements>();
    placements.RegisterRunnable({"Gift",
                                 [](this auto, PlacementViewMediator& views, bool&) -> Routine<> {
                                     views.IncrementViewShownCount();
                                     co_return;
                                 },
                                 false, Turn::Question});
    game.ShowMap();
    for (int frame = 0; frame < 2000 && Mine().event.Data(); ++frame) game.Frames(1);
    game.Frames(2);
    ASSERT_TRUE(Mine().event.Always().Ended) << "there was enough to see";
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    placements.only = "CollectionLeaguePopups";
    placements.PlayerHasPlayed();
    game.Get<FeatureManager>().NewsCame.Raise();
    game.Seconds(5);
    EXPECT_FALSE(game.View<LeagueEndView>());
}

// The one who is first takes the reward; the other phone is told so.
TEST_F(CollectionLeagueTest, TwoPhonesGetOneReward) {
    Join(5);
    PassTime(8 * oneDay);
    game.own.Ask(backend::GenericTournamentProfilePresent, {Mine().event.Id()});
    const int coins = Coins();
    const auto outcome = game.Wait(Mine().Finish());
    EXPECT_EQ(outcome.end, League::End::TakenElsewhere);
    EXPECT_EQ(Coins(), coins);
    EXPECT_FALSE(Mine().event.Data());
    game.ShowMap();
    ASSERT_NE(outcome.TournamentBucketId, "");
    EXPECT_TRUE(game.Await<views::BasicDialogView>().description->text.ends_with(
        IdentifiersOf(outcome.FeatureInstanceId, outcome.TournamentBucketId)))
        << "for who asks support about it";
}

TEST_F(CollectionLeagueTest, TheListIsGoneAndHeIsThanked) {
    Join(5);
    Mine().event.Data()->JoinedInstanceId = "lost";
    LoseList();
    PassTime(8 * oneDay);
    const int coins = Coins();
    EXPECT_EQ(game.Wait(Mine().Finish()).end, League::End::NotFound);
    EXPECT_GT(Coins(), coins);
}

// He collected enough, and never looked at the list: what he gets comes with a word.
TEST_F(CollectionLeagueTest, WhoNeverJoinedIsThanked) {
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    PassTime(8 * oneDay);
    const int coins = Coins();
    game.ShowMap();
    game.Await<views::BasicDialogView>();
    EXPECT_GT(Coins(), coins);
}

TEST(LeagueDataTest, TwoPhonesAddUp) {
    LeagueInstanceCustomData last{{}, "race", "7"}, here = last, there = last;
    last.Score = here.Score = there.Score = 10;
    last.PendingLeagueProgress = there.PendingLeagueProgress = 20;
    here.Score += 5;
    there.Score += 7;
    there.BestProgress = 30;
    here.HighestClaimedGroupRewardIndex = 1;
    here.MergeFromOther(there, &last);
    EXPECT_EQ(here.Score, 22);
    EXPECT_EQ(here.BestProgress, 30);
    EXPECT_EQ(here.PendingLeagueProgress, 0) << "what he has lost here";
    EXPECT_EQ(here.HighestClaimedGroupRewardIndex, 1);
    EXPECT_TRUE(here.GroupGoalsPaidTwice.empty());

    // On the way into it, on one phone: progress and reward stay.
    LeagueInstanceCustomData fresh, old{.QualifyingGoalProgress = 12, .HasClaimedQualifyingReward = true};
    fresh.MergeFromOther(old, nullptr);
    EXPECT_EQ(fresh.QualifyingGoalProgress, 12);
    EXPECT_TRUE(fresh.HasClaimedQualifyingReward);
}

TEST_F(CollectionLeagueTest, AGiftThatBothPhonesHaveGivenIsTakenBackAlsoAfterItsEnd) {
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings before, there;
    settings.UserSettingsToHashTable(before.Private, before.Public);
    Mine().ClaimQualificationRewards();
    Mine().event.End();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);  // the other phone did the same
    EXPECT_EQ(game.Get<InventoryService>().GetAmount(InventoryItem::BoosterRocket), 1);
}

TEST_F(CollectionLeagueTest, AGiftThatBothPhonesHaveGivenIsTakenBackOnce) {
    auto& inventory = game.Get<InventoryService>();
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    const auto before = *Mine().event.Data();
    inventory.Set(InventoryItem::BoosterRocket, 1, {});  // given there
    Mine().ClaimQualificationRewards();
    EXPECT_EQ(inventory.GetAmount(InventoryItem::BoosterRocket), 2);
    const auto there = *Mine().event.Data();
    Mine().event.Data()->MergeFromOther(there, &before);
    for (int again = 0; again < 2; ++again) {
        Mine().event.manager.OnFeaturesMerged.Raise();
        EXPECT_EQ(inventory.GetAmount(InventoryItem::BoosterRocket), 1);
    }
}

TEST(LevelGoalTest, AnObjectiveIsReadAsItStands) {
    const TournamentGoalData red("Collect-Cookie-Orange"), any("Collect-Cookie"), none("Collect"), power("PowerPieces");
    EXPECT_EQ(red.EntityID, "Cookie");
    EXPECT_EQ(red.ColorType, match3::ColorType::Green);
    EXPECT_EQ(red.Look().sprite, "CookieGreen") << "as the picture is called";
    EXPECT_FALSE(any.ColorType);
    EXPECT_TRUE(none.collectsPieces && none.EntityID.empty());
    EXPECT_FALSE(power.collectsPieces);
    EXPECT_FALSE(TournamentGoalData(LeagueMetaData().ObjectiveType).collectsPieces);
    EXPECT_EQ(power.PointsFor(levelplay::CoinAftermath::Plan{.powerPieces = {"Rocket", "Magic", "Bomb"}}), 6);
}

TEST_F(CollectionLeagueTest, WhatGoesOffAfterAWinCountsToo) {
    ASSERT_TRUE(Mine().event.Begin());
    std::const_pointer_cast<LeagueMetaData>(Mine().event.Meta())->ObjectiveType = "Collect-Cookie";
    game.Get<Placements>().only = "none";
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Await<levelplay::LevelStartView>().PlayButtonClicked.Raise();
    auto& board = *game.Await<levelplay::GameView>().board;
    game.Seconds(3);
    int won = 0, cookies = 0;
    On decided{game.Get<levelplay::LevelResults>().LevelDecided,
               [&](auto& level) { won = level.Counted("CollectionLeague"); }};
    On changed{game.Get<levelplay::CoinAftermath>().Planned, [&](auto& plan) {
                   for (auto& [piece, kind] : plan.replacements) cookies += piece->Id() == "Cookie";
               }};
    On gone{board.Simulation().System<match3::CollectSlotCollectSystem>().EntityCollected,
            [&](auto& piece) { cookies += piece.Id() == "Cookie"; }};
    game.Play("win");
    game.Await<levelplay::LevelCompletedView>();
    EXPECT_EQ(won, cookies);
    EXPECT_GT(won, board.Session().MovesLeft);
}

// An empty field of the schedule's form.
TEST(LevelGoalTest, WithoutAnObjectivePowerPiecesCount) {
    TestGame game;
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(25);
    League& league = game.Get<CollectionLeague>().league;
    game.Schedule({{.Id = "spring",
                    .Type = "collection-league",
                    .EndAt = game.Now() + oneDay,
                    .Meta = Json::Parse(R"({"ObjectiveType": "", "QualifyingGoalAmount": 5})"),
                    .MetaVersion = 6}});
    ASSERT_TRUE(league.event.Begin());
    ASSERT_EQ(league.Objective(), "");
    EXPECT_EQ(
        TournamentGoalData(*league.Objective()).PointsFor(levelplay::CoinAftermath::Plan{.powerPieces = {"Bomb"}}), 2);
}

TEST_F(CollectionLeagueTest, WhoseRewardsHeLooksAtIsTold) {
    Join(5);
    game.ShowMap();
    game.Play("calm\ntap CollectionLeagueMapButton\nuntil Contestant");
    const auto row = game.Await<LeagueMapView>().rows->GetObject().FindBelow<LeaderboardItem>();
    row->rewardTooltip->Show();
    const Json& told = *game.Get<analytics::Analytics>().Last("Tooltip");
    EXPECT_EQ(told["FeatureType"].Text(), "collection-league");
    EXPECT_EQ(std::to_string(told["RewardID"].Int()), row->rankLabel->text);
}

TEST_F(CollectionLeagueTest, EachRowTellsTheLeagueThatItsPlaceLeadsTo) {
    Mine().event.Always().CurrentTier = 1;  // bronze
    Join(5);
    game.ShowMap();
    game.Play("calm\ntap CollectionLeagueMapButton\nuntil Contestant");
    for (auto* row : game.Await<LeagueMapView>().rows->GetObject().FindAllBelow<LeaderboardItem>()) {
        const int rank = std::stoi(row->rankLabel->text);
        EXPECT_EQ(row->league->SpriteName, rank <= 12   ? "LeagueBadge_Silver"
                                           : rank >= 41 ? "LeagueBadge_Stone"
                                                        : "LeagueBadge_Bronze")
            << rank;
    }
}

// He closes the game as soon as it has ended: what it gives is his, and how it ended is told the next time.
TEST_F(CollectionLeagueTest, TheEndIsToldUntilHeHasSeenIt) {
    Join(5);
    PassTime(8 * oneDay);
    const int before = Coins();
    auto end = std::make_unique<LeagueOutcome>(game.Wait(Mine().Finish()));
    const std::string rank = std::to_string(end->Board().GetUserRank());
    const std::string id = end->FeatureInstanceId;
    const size_t presents = end->groupGifts.size();
    const int coins = Coins();
    end.reset();
    game.Kill();
    Start();
    auto& shown = game.Get<economy::VisualInventory>();
    std::vector<int> seen{shown.GetVisualAmount(InventoryItem::Coin)};
    On counted{shown.VisualInventoryChanged, [&] { seen.push_back(shown.GetVisualAmount(InventoryItem::Coin)); }};
    game.ShowMap();
    auto& view = game.Await<LeagueEndView>();
    EXPECT_EQ(view.rank->text, rank);
    constexpr auto all = engine::Inactive::Include;
    EXPECT_EQ(view.rows->GetObject().FindAllBelow<LeagueZone>(all).size(), 1u)
        << "nobody goes down from the lowest one";
    for (auto* row : view.rows->GetObject().FindAllBelow<LeaderboardItem>(all))
        EXPECT_EQ(row->arrow->GetObject().IsActive(),
                  std::stoi(row->rankLabel->text) <= Mine().Config().Tiers.at(0).ThresholdForPromotion);
    for (size_t i = 0; i < presents; ++i) OpenPresent();
    view.rows->GetObject().FindBelow<LeaderboardItem>()->rewardTooltip->Show();
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("Tooltip"))["FeatureInstanceID"].Text(), id);
    game.Play("tap claim\ngone LeagueEndView\nuntil BasicRewardView");
    EXPECT_TRUE(game.View<rewards::BasicRewardView>()->GetObject().FindBelow<rewards::BasicVisualGift>(all)->isChest);
    game.Play("calm");
    EXPECT_EQ(Coins(), coins) << "they only fly to their counter";
    EXPECT_EQ(seen.front(), before);
    EXPECT_TRUE(std::ranges::is_sorted(seen)) << testing::PrintToString(seen);
    EXPECT_EQ(seen.back(), coins);
    EXPECT_FALSE(Mine().event.Always().Ended);
}

TEST_F(CollectionLeagueTest, AnEndThatTheServiceLetsNobodySeeIsCountedAtOnce) {
    Join(5);
    PassTime(8 * oneDay);
    game.Wait(Mine().Finish());
    game.Configure(R"({"CollectionLeague": {"Enabled": false},
                       "Placements": {"MapIdle": {"Unskippable": [{"ID": "Lesson", "Enabled": true}]}}})");
    game.Kill();
    Mine();
    EXPECT_TRUE(Mine().event.Always().Ended);
    EXPECT_FALSE(Mine().Config().FeatureEnabled);
    EXPECT_EQ(game.Get<economy::VisualInventory>().GetVisualAmount(InventoryItem::Coin), Coins());
}

TEST_F(CollectionLeagueTest, ForWhoTriesItTheEndComesAndGivesAgain) {
    Join(5);
    PassTime(8 * oneDay);
    game.Wait(Mine().Finish());
    Mine().givesAgain = true;
    const size_t presents = Mine().event.Always().Ended->groupGifts.size();
    const int coins = Coins();
    game.ShowMap();
    game.Await<LeagueEndView>();
    for (size_t i = 0; i < presents; ++i) OpenPresent();
    game.Play("tap claim\ngone LeagueEndView\ncalm");
    EXPECT_GT(Coins(), coins);
    EXPECT_TRUE(Mine().event.Always().Ended);
}

TEST_F(CollectionLeagueTest, WhoHasWonNothingIsOfferedNothingToTake) {
    Join(5);
    PassTime(8 * 86'400);
    game.Wait(Mine().Finish());
    ASSERT_TRUE(Mine().event.Always().Ended);
    Mine().event.Always().Ended->rewards.clear();
    game.ShowMap();
    const auto& claim = *game.Await<LeagueEndView>().claim;
    EXPECT_EQ(claim.FindBelow<ui::UILabel>(engine::Inactive::Include)->text, "Continue");
}

// All have won a present together. He can't close the list before he has seen it.
TEST_F(CollectionLeagueTest, PresentsOfAllAreShownToTheirEnd) {
    Join(5);
    PassTime(6 * oneDay);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil Contestant");
    auto& view = game.Await<LeagueMapView>();
    ASSERT_GE(Mine().event.Data()->HighestClaimedGroupRewardIndex, 0);
    game.Seconds(1);
    const auto bottom = [](const ui::UISprite& sprite) {
        return sprite.Element()->LocalPosition().y - sprite.Size().y / 2;
    };
    EXPECT_NEAR(bottom(*view.badge), bottom(*view.pedestal), 40) << "it has landed there, on a high screen too";
    EXPECT_FALSE(view.waysOut[0]->IsActive());
    for (int i = 0; i <= Mine().event.Data()->HighestClaimedGroupRewardIndex; ++i) OpenPresent();
    game.Seconds(3);
    EXPECT_TRUE(view.waysOut[0]->IsActive());
    const auto goals = Mine().GroupGoals();
    const auto markers = view.groupGoals->GetObject().FindAllBelow<GroupGoalMarker>();
    EXPECT_EQ(
        markers.back()->rewards->progressLabel->text,
        fmt::format("{}/{}", std::min(Mine().Latest()->GetTotalScore(), goals.back().Amount), goals.back().Amount))
        << "how far all have come, as they stand now";
}

// While he waits for it he may leave. Then his way out stays.
TEST_F(CollectionLeagueTest, AListWithoutNewsTakesNoButtonAway) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.backend.secondsToAnswer = 0.5f;
    game.ShowMap();
    game.Play(
        "tap CollectionLeagueMapButton\nuntil Contestant\nwait 3\nkey escape\ngone LeagueMapView\n"
        "tap CollectionLeagueMapButton");
    const auto& view = game.Await<LeagueMapView>();
    int framesWithout = 0;
    for (int frame = 0; frame < 120; ++frame) {
        game.Frames(1);
        framesWithout += !view.waysOut[0]->IsActive();
    }
    EXPECT_TRUE(view.rows->GetObject().IsActive());
    EXPECT_EQ(framesWithout, 0);
}

TEST_F(CollectionLeagueTest, AListThatWasOpenedWithoutALineComesWhenItIsBack) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.own.losesAnswers = true;
    game.Play("tap CollectionLeagueMapButton");
    const auto& view = game.Await<LeagueMapView>();
    game.Play("wait 15");
    EXPECT_TRUE(view.status->GetObject().IsActive());
    game.own.losesAnswers = false;
    game.Play("until Contestant");
    EXPECT_FALSE(view.status->GetObject().IsActive());
    EXPECT_FALSE(view.identifiers->GetObject().IsActive());
}

TEST_F(CollectionLeagueTest, WhoComesInWithoutALineOrANameIsInTheListWhenTheLineIsBack) {
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    Mine().ClaimQualificationRewards();
    game.Get<Placements>().only = "none";
    game.ShowMap();
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    game.Play("tap CollectionLeagueMapButton");
    const auto& view = game.Await<LeagueMapView>();
    game.Seconds(3);
    EXPECT_TRUE(view.status->GetObject().IsActive());
    game.backend.otherwise = answers;
    game.Play("until Contestant");
}

TEST_F(CollectionLeagueTest, AnOpenListThatIsOverTellsHowItEnded) {
    Join(5);
    game.ShowMap();
    game.Play("calm\ntap CollectionLeagueMapButton\nuntil Contestant");
    game.Await<LeagueMapView>();
    constexpr int64_t aWeek = 7 * oneDay;
    game.world->Travel(aWeek);
    engine::HideFor(aWeek);
    game.Await<LeagueEndView>();
}

TEST_F(CollectionLeagueTest, PointsThatTheServiceRefusesHideNoList) {
    Join(5);
    int refused = 0;
    game.backend.answers[backend::GenericTournamentProfileSubmit.path] = [&](const Json&) {
        ++refused;
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ValidationError)}});
    };
    Mine().Won(10);
    Mine().Send();
    game.Seconds(5);
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    EXPECT_EQ(refused, 2) << "it may take them by now";
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 5);
}

// Whichever way he closes the window that tells him so.
TEST_F(CollectionLeagueTest, WhoIsLetInSeesTheListNext) {
    LookOnceQualified();
    game.Play("wait 1\ntap LeagueQualificationView(Clone)/panel/close");
    OpenPresent();
    game.Await<LeagueMapView>();
}

TEST_F(CollectionLeagueTest, WhatHeGetsForComingInRisesOutOfThePresentOnTheBar) {
    LookOnceQualified();
    EXPECT_TRUE(game.View<LeagueQualificationView>()->qualified->IsActive());
    game.Play("until QuickRewardUISpriteEffect(Clone)");
    EXPECT_NEAR(engine::Scene::FindAll<QuickRewardUISpriteEffect>().at(0)->GetTransform().Position().x,
                game.View<LeagueQualificationView>()->present->GetTransform().Position().x, 1);
    game.Play("wait 1\ntap LeagueQualificationView(Clone)/panel/play\nuntil LeagueMapView");
}

// Only a list that has come by itself makes the next one wait.
TEST_F(CollectionLeagueTest, WhoLooksAtTheListStillHearsThatHeMovesUp) {
    Join(5);
    PassTime(6 * oneDay);
    Mine().Won(1500);
    ASSERT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    Mine().ClaimGroupGoals();
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil Contestant\nwait 3");
    const auto movesUp = [&] {
        Mine().event.Data()->LastShownLeaderboardRank = 50;
        return Mine().HasNews();
    };
    EXPECT_TRUE(movesUp());
    Mine().ListWasShown(true);
    EXPECT_FALSE(movesUp());
}

TEST_F(CollectionLeagueTest, HisRankChangesWhenHisNameHasClimbed) {
    Join(5);
    PassTime(6 * oneDay);
    Mine().Won(1500);
    Mine().event.Data()->LastShownLeaderboardRank = 30;
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil Contestant");
    const auto rows = engine::Scene::FindAll<LeaderboardItem>();
    const auto& own = **std::ranges::find_if(rows, [](auto* row) { return row->mine->GetObject().IsActive(); });
    const auto tapped = [&] {  // the rank whose rewards he has looked at, as it is told
        own.rewardTooltip->Show();
        return std::to_string((*game.Get<analytics::Analytics>().Last("Tooltip"))["RewardID"].Int());
    };
    EXPECT_EQ(own.rankLabel->text, "30");
    EXPECT_EQ(tapped(), "30");
    game.Seconds(5);
    EXPECT_EQ(own.rankLabel->text, std::to_string(Mine().Latest()->GetUserRank()));
    EXPECT_EQ(tapped(), own.rankLabel->text);
}

TEST_F(CollectionLeagueTest, NewsThatComesByItselfNeedsNoLine) {
    Join(5);
    Mine().event.Data()->InfoViewShown = true;
    Mine().event.Data()->LastShownLeaderboardRank = 50;
    game.own.losesAnswers = true;
    game.ShowMap();
    game.Play("until Contestant");
}

TEST_F(CollectionLeagueTest, WhoPressesTwiceIsToldOnceHowItGoes) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil Contestant\nwait 3");
    auto& pressed = game.Await<LeagueMapView>().InfoPressed;
    pressed.Raise();
    game.Frames(3);
    pressed.Raise();
    game.Play("until LeagueInfoView\nwait 1\ntap ok\ngone LeagueInfoView\nwait 1");
    EXPECT_FALSE(game.View<LeagueInfoView>());
}

TEST_F(CollectionLeagueTest, OtherLeaguesArePalerButCanBeRead) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil Contestant\nwait 3");
    game.Await<LeagueMapView>().InfoPressed.Raise();
    auto& view = game.Await<LeagueInfoView>();
    const engine::Color ink = view.GetObject().FindAnywhereBelow("words")->Get<ui::UILabel>()->color;
    int pale = 0;
    for (auto& item : view.tiers) {
        const bool isPale = item.title->Alpha() < 1;
        pale += isPale;
        EXPECT_EQ(item.title->color, isPale ? ink * view.inactiveColor : ink) << item.title->text;
    }
    EXPECT_EQ(pale, static_cast<int>(view.tiers.size()) - 1);
}

TEST_F(CollectionLeagueTest, WithoutANetworkTheListWaitsForOneAndAsksNoMore) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    auto& network = engine::Phone::Get().reachability;
    network = 0;
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    int failures = 0;
    On told{game.Get<analytics::Analytics>().EventLogged,
            [&](const analytics::LoggedEvent& event) { failures += event.Name == "tournamentRequestError"; }};
    game.Play("tap CollectionLeagueMapButton\nuntil LeagueMapView");
    game.Seconds(30);
    Mine().Won(3);
    Mine().Send();
    game.Seconds(1);
    EXPECT_EQ(failures, 1);
    game.backend.otherwise = answers;
    network = 2;
    game.Play("until Contestant");
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 8);
    network.reset();
}

TEST_F(CollectionLeagueTest, WhoAsksHowItGoesWhileTheListIsLoadingSeesWhatIsNewFirst) {
    Join(5);
    Mine().Won(1500);
    Mine().event.Data()->LastShownLeaderboardRank = 50;
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.backend.secondsToAnswer = 2;
    game.Play("tap CollectionLeagueMapButton\nuntil LeagueMapView");
    game.Await<LeagueMapView>().InfoPressed.Raise();
    game.Seconds(1);
    EXPECT_FALSE(game.View<LeagueInfoView>());
    game.Await<LeagueInfoView>();
    EXPECT_EQ(Mine().event.Data()->LastShownLeaderboardRank, 1);
}

TEST_F(CollectionLeagueTest, TheButtonOnTheMapTellsWhatHisOtherPhoneHasCollected) {
    ASSERT_TRUE(Mine().event.Begin());
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("until CollectionLeagueMapButton");
    Mine().event.Data()->QualifyingGoalProgress = 3;
    Mine().event.Changed.Raise();
    const auto& text =
        engine::Scene::Find("CollectionLeagueMapButton(Clone)")->FindBelow<LeagueMapButton>()->progress->text;
    EXPECT_TRUE(text.starts_with("3/")) << text;
}

TEST_F(CollectionLeagueTest, BeforeALevelHisStandingLeadsToTheList) {
    Join(5);
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\nwait 2\ntap CollectionLeagueInfoDisplayLevelStart(Clone)/info");
    game.Await<LeagueMapView>();
    game.Play("wait 2\nkey escape\ngone LeagueMapView\ntap LevelStartView(Clone)/panel/play\nuntil GameView");
}

TEST_F(CollectionLeagueTest, WhoIsLetInBeforeALevelIsNoLongerToldHowFarHeIs) {
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\nwait 2");
    const auto& badge =
        *engine::Scene::Find("CollectionLeagueLevelStartBadge(Clone)")->FindBelow<LeagueMapButton>()->join;
    EXPECT_TRUE(badge.IsActive());
    game.Play("tap CollectionLeagueLevelStartBadge\nuntil LeagueQualificationView\nwait 3");
    EXPECT_FALSE(badge.IsActive());
}

TEST_F(CollectionLeagueTest, WhileNobodyHasPointsHeIsNotCalledTheFirst) {
    Join(0);
    for (auto [points, place] : {std::pair(0, ""), {5, "Place 1"}}) {
        Mine().Won(points);
        ASSERT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
        ASSERT_EQ(Mine().Latest()->GetUserRank(), 1);
        auto& shown =
            engine::Resources::Load<engine::Template>("CollectionLeague/CollectionLeagueInfoDisplayLevelStart")
                ->Create();
        game.Get<CollectionLeague>().screens.FillStanding(shown, points);
        EXPECT_EQ(shown.FindBelow<LeagueStanding>()->rank->text, place);
    }
}

// He has not played since; others have. Whatever else comes up on the map.
TEST_F(CollectionLeagueTest, AfterDaysAwayHeReadsHisPlaceOfToday) {
    Join(5);
    ASSERT_EQ(Mine().Latest()->GetUserRank(), 1);
    for (const bool wasClosed : {false, true}) {
        if (wasClosed) {
            Mine().event.Data()->LastShownLeaderboardRank = 1;
            PassTime(oneDay);
        }
        game.Get<Placements>().only = "none";
        game.ShowMap();
        game.Seconds(2);
        if (!wasClosed) {
            game.world->Travel(oneDay);
            engine::HideFor(oneDay);
            game.Seconds(2);
        }
        EXPECT_GT(Mine().Latest()->GetUserRank(), 20);
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        const auto& standing = *game.Await<levelplay::LevelStartView>().GetObject().FindBelow<LeagueStanding>();
        EXPECT_EQ(standing.rank->text, fmt::format("Place {}", Mine().Latest()->GetUserRank()));
        game.Play("wait 1\ntap LevelStartView(Clone)/panel/close\ngone LevelStartView");
    }
}

TEST_F(CollectionLeagueTest, NoOldListOpensByItself) {
    Join(5);
    Mine().ClaimGroupGoals();
    Mine().event.Data()->LastShownLeaderboardRank = 50;
    EXPECT_TRUE(Mine().HasNews());
    engine::HideFor(2 * 3600);
    EXPECT_FALSE(Mine().HasNews());
}

TEST_F(CollectionLeagueTest, NoPresentIsPromisedWhereTheSettingsHaveNone) {
    ASSERT_TRUE(Mine().event.Begin());
    game.Configure(R"({"CollectionLeague": {"Enabled": true}})");
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil LeagueQualificationView\nwait 1");
    EXPECT_FALSE(game.View<LeagueQualificationView>()->rewards->GetObject().IsActiveInHierarchy());
    EXPECT_FALSE(game.View<LeagueQualificationView>()->qualified->IsActive()) << "he has yet to collect";
    game.Play("key escape\ngone LeagueQualificationView");

    // Whom nothing keeps out has nothing to collect for it.
    DropGoal();
    Mine().event.Changed.Raise();
    const auto& button = *engine::Scene::Find("CollectionLeagueMapButton(Clone)")->FindBelow<LeagueMapButton>();
    EXPECT_FALSE(button.join->IsActive()) << button.progress->text;
}

TEST_F(CollectionLeagueTest, WithoutTiersTheListHasTheLeaguesNameAndTheEndNoBadge) {
    ASSERT_TRUE(Mine().event.Begin());
    game.Configure(R"({"CollectionLeague": {"Enabled": true}})");
    auto& list = Create<LeagueMapView>("Contests/LeagueMapView");
    list.ShowTier(0, Mine().HighestTier(), "Garden League");
    EXPECT_EQ(list.league->text, "Garden League");
    auto& end = Create<LeagueEndView>("Contests/LeagueEndView");
    end.Show({.highestTier = Mine().HighestTier()}, {"Atlases/Pieces", "CookieRed"}, game.Get<InventoryService>());
    EXPECT_FALSE(end.badge->GetObject().IsActive());
    EXPECT_EQ(end.rank->text, "") << "the service has left him out";
}

// He has ended it on his other phone, and asks here what it is about.
TEST_F(CollectionLeagueTest, ALeagueThatHasJustEndedIsNotExplained) {
    ASSERT_TRUE(Mine().event.Begin());
    game.Get<Placements>().only = "none";
    game.ShowMap();
    game.Play("tap CollectionLeagueMapButton\nuntil LeagueQualificationView\nwait 1");
    Mine().event.End();
    game.Play("tap LeagueQualificationView(Clone)/panel/info\nwait 1");
    EXPECT_FALSE(game.View<LeagueQualificationInfoView>());
    game.Play("tap LeagueQualificationView(Clone)/panel/close\ngone LeagueQualificationView");
}

// Without a goal on the way into it, too.
TEST_F(CollectionLeagueTest, WhoeverWasInAListThatIsGoneIsThanked) {
    Join(5);
    DropGoal();
    LoseList();
    const auto end = game.Wait(Mine().Finish());
    EXPECT_EQ(end.end, League::End::NotFound);
    EXPECT_EQ(end.rewards.size(), 1u);
}

TEST_F(CollectionLeagueTest, WithoutAGoalWhoHasWonPointsAndNeverHadALineIsThanked) {
    for (const int points : {0, 5}) {
        ASSERT_TRUE(Mine().event.Begin());
        DropGoal();
        Mine().Won(points);
        EXPECT_EQ(game.Wait(Mine().Finish()).rewards.empty(), points == 0);
        PassTime(28 * oneDay);
    }
}

// His list is gone, and there was no line to join another one.
TEST_F(CollectionLeagueTest, WhoeverHasLostHisListIsThanked) {
    Join(5);
    DropGoal();
    LoseList();
    game.backend.answers[backend::GenericTournamentProfileJoin.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ClientConnectionError)}});
    };
    EXPECT_NE(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    EXPECT_EQ(game.Wait(Mine().Finish()).rewards.size(), 1u);
}

TEST_F(CollectionLeagueTest, TheListGoesWhenHisOtherPhoneHasBegunTheNextOne) {
    Join(5);
    PassTime(28 * oneDay);
    game.Wait(Mine().Synchronize());
    ASSERT_TRUE(Mine().Latest());
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings both;
    settings.UserSettingsToHashTable(both.Private, both.Public);
    auto there = both;
    const std::string over = Mine().event.Id(), next = "CollectionLeague-2026-02-06";
    Json& state = there.Private["fmps"];  // of all events; "df" are those that have ended
    state = Json::Parse(std::regex_replace(state.Write(), std::regex(over), next));
    state["df"] = Json::Array{over};
    settings.MergeFromCloud(there, &both);
    game.Frames(1);
    ASSERT_EQ(Mine().event.Id(), next);
    EXPECT_FALSE(Mine().Latest());
}

// With the next level that he wins.
TEST_F(CollectionLeagueTest, WhoeverHasLostHisListJoinsAnotherOne) {
    Join(5);
    LoseList();
    Mine().Won(3);
    Mine().Send();
    game.Seconds(3);
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 8);
}

// The one that he is at does not count.
TEST_F(CollectionLeagueTest, ItNeedsLevelsThatAreStillToCome) {
    game.Configure(R"({"CollectionLeague": {"Enabled": true, "MinimumLevelsRemaining": 10}})");
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    for (auto [left, begins] : {std::pair(10, false), {11, true}}) {
        levels.SetCurrentLevel(levels.NumberOfAvailableLevels() - left);
        EXPECT_EQ(Mine().event.Begin(), begins) << left;
    }
}

TEST_F(CollectionLeagueTest, TheSettingsSayTheGoalWhereTheScheduleDoesNot) {
    ASSERT_TRUE(Mine().event.Begin());
    DropGoal();
    game.Configure(R"({"CollectionLeague": {"Enabled": true, "QualifyingGoalAmount": 30}})");
    Mine().Won(32);
    EXPECT_EQ(Mine().event.Data()->Score, 2);
    Mine().ClaimQualificationRewards();
    game.Configure(R"({"CollectionLeague": {"Enabled": true, "QualifyingGoalAmount": 50}})");
    Mine().Won(5);
    EXPECT_EQ(Mine().event.Data()->Score, 7) << "whoever is in stays in";
}

TEST_F(CollectionLeagueTest, SwitchedOffItEnds) {
    Join(5);
    game.Configure(R"({"CollectionLeague": {"Enabled": false}})");
    game.ShowMap();
    game.Seconds(2);
    EXPECT_FALSE(Mine().event.Data());
}

TEST(LeagueErrorTest, WhatTheServiceSaysIsToldApart) {
    using enum TournamentRequestError;
    using Code = backend::ReturnCode;
    struct Case {
        backend::ReturnCode code;
        const char* info;
        TournamentRequestError error;
    };
    for (auto& [code, info, error] :
         {Case{Code::NoError, "", NoError},
          {Code::NoError, backend::tournament_refusals::noEntry, NoError},
          {Code::NotFound, "", TournamentNotFound},
          {Code::ProfileMissing, "", TournamentNotFound},
          {Code::InvalidOrMissingDataInBody, backend::tournament_refusals::noEntry, TournamentNotFound},
          {Code::InvalidOrMissingDataInBody, backend::tournament_refusals::hasEnded, SubmitWindowEnded},
          {Code::InvalidOrMissingDataInBody, "something else", UnknownError}}) {
        backend::ReplyStatus status;
        status.code = code;
        status.errorInfo = info;
        EXPECT_EQ(ErrorOf(status), error) << static_cast<int>(code) << info;
    }
}

}  // namespace features::contests
