#include "game/features/contests/collection-league/CollectionLeague.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/feature/leaderboard/LeaderboardList.h"
#include "game/feature/testing/WorldGame.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/Label.h"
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
    int Coins() { return game.Get<InventoryService>().Coins(); }
    void Join(int points) {
        ASSERT_TRUE(Mine().event.Begin()) << game.Get<FeatureManager>().Describe();
        Mine().Won(Mine().QualifyingGoal() + points);
        Mine().ClaimQualificationRewards();
        game.Wait(game.Get<accounts::ProfileAccess>().EnsureProfileExists());
        ASSERT_EQ(game.Wait(Mine().Synchronize()), TournamentRequestError::NoError);
    }
    WorldGame game;
};

}  // namespace

TEST_F(CollectionLeagueTest, AWeekIsPlayedAndPaidOnce) {
    Join(5);
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 5) << "what was won beyond the goal";
    EXPECT_EQ(Mine().Latest()->Entries.size(), 50u);
    PassTime(6 * 86'400);
    Mine().Won(1500);
    Mine().Send();
    Mine().Won(500);  // while that is on its way
    game.Seconds(2);
    EXPECT_EQ(Mine().Latest()->GetUserScore(), 2005);
    EXPECT_EQ(Mine().Latest()->GetUserRank(), 1);

    PassTime(31 * 86'400);
    Mine().Won(5000);  // nothing counts any more
    const int coins = Coins();
    game.ShowMap();
    game.Await<LeagueEndView>();
    EXPECT_GT(Coins(), coins) << "his before it is shown";
    EXPECT_EQ(Mine().Tier(), 1);
    EXPECT_FALSE(Mine().event.Data());

    const int rich = Coins();
    game.Kill();
    Start();
    game.ShowMap();
    game.Seconds(10);
    EXPECT_EQ(Coins(), rich) << "and only once";
    EXPECT_FALSE(game.View<LeagueEndView>());
}

// No answer at the end: the reward waits, and comes once. Meanwhile the player is not bothered.
TEST_F(CollectionLeagueTest, TheRewardWaitsForALine) {
    Join(5);
    game.own.losesAnswers = true;
    Mine().Won(40);
    Mine().Send();
    PassTime(20 * 86'400);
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

// The one who is first takes the reward; the other phone is told so.
TEST_F(CollectionLeagueTest, TwoPhonesGetOneReward) {
    Join(5);
    PassTime(8 * 86'400);
    game.own.Ask(backend::GenericTournamentProfilePresent, {Mine().event.Id()});
    const int coins = Coins();
    const auto outcome = game.Wait(Mine().Finish());
    EXPECT_EQ(outcome.end, League::End::TakenElsewhere);
    EXPECT_EQ(Coins(), coins);
    EXPECT_FALSE(Mine().event.Data());
}

TEST_F(CollectionLeagueTest, TheListIsGoneAndHeIsThanked) {
    Join(5);
    Mine().event.Data()->JoinedInstanceId = "lost";
    game.world->contests->Forget(game.Get<accounts::ProfileAccess>().GetLocalProfile().Id);
    PassTime(8 * 86'400);
    const int coins = Coins();
    EXPECT_EQ(game.Wait(Mine().Finish()).end, League::End::NotFound);
    EXPECT_GT(Coins(), coins);
}

// He collected enough, and never looked at the list: what he gets comes with a word.
TEST_F(CollectionLeagueTest, WhoNeverJoinedIsThanked) {
    ASSERT_TRUE(Mine().event.Begin());
    Mine().Won(Mine().QualifyingGoal());
    PassTime(8 * 86'400);
    const int coins = Coins();
    game.ShowMap();
    game.Await<views::BasicDialogView>();
    EXPECT_GT(Coins(), coins);
}

TEST(LeagueDataTest, TwoPhonesAddUp) {
    LeagueInstanceCustomData last{{}, "race", "7"}, here = last, there = last;
    last.Score = here.Score = there.Score = 10;
    here.Score += 5;
    there.Score += 7;
    there.BestProgress = 30;
    here.HighestClaimedGroupRewardIndex = 1;
    here.MergeFromOther(there, &last);
    EXPECT_EQ(here.Score, 22);
    EXPECT_EQ(here.BestProgress, 30);
    EXPECT_EQ(here.HighestClaimedGroupRewardIndex, 1);

    // On the way into it, on one phone: progress and reward stay.
    LeagueInstanceCustomData fresh, old{.QualifyingGoalProgress = 12, .HasClaimedQualifyingReward = true};
    fresh.MergeFromOther(old, nullptr);
    EXPECT_EQ(fresh.QualifyingGoalProgress, 12);
    EXPECT_TRUE(fresh.HasClaimedQualifyingReward);
}

TEST(LevelGoalTest, AnObjectiveIsReadAsItStands) {
    const TournamentGoalData red("Collect-Cookie-Orange"), any("Collect-Cookie"), none("Collect"), power("PowerPieces");
    EXPECT_EQ(red.EntityID, "Cookie");
    EXPECT_EQ(red.ColorType, match3::ColorType::Green);
    EXPECT_FALSE(any.ColorType);
    EXPECT_TRUE(none.collectsPieces && none.EntityID.empty());
    EXPECT_FALSE(power.collectsPieces);
    EXPECT_EQ(power.PointsFor(levelplay::CoinAftermath::Plan{.powerPieces = {"Rocket", "Magic", "Bomb"}}), 6);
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

}  // namespace features::contests
