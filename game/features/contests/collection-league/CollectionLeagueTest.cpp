#include "game/features/contests/collection-league/CollectionLeague.h"

#include "game/feature/testing/WorldGame.h"
#include "game/liveops/FeatureManager.h"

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

}  // namespace features::contests
