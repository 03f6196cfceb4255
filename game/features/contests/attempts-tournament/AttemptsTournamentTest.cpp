#include "game/features/contests/attempts-tournament/AttemptsTournamentSystems.h"

#include "game/feature/testing/WorldGame.h"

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

}  // namespace features::contests
