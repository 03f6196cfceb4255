#include "game/features/teams/rankings/Rankings.h"

#include "game/feature/testing/WorldGame.h"

namespace features::teams {

TEST(RankingsTest, TheBestAreFirstAndLeadToTheirTeams) {
    WorldGame game;
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    game.Get<RankingSystem>();
    game.Seconds(1);
    game.ShowMap();
    game.Play(R"(tap TeamMapButton
        tap ProfileEditView(Clone)/dialog/save
        tap RankingTabButton(Clone)
        until LeaderboardTeamEntry
        tap TopPlayersTabButton(Clone)
        until LeaderboardPlayerEntry
        wait 1
        tap LeaderboardPlayerEntry(Clone)
        until AboutOtherTeamView)");
    const auto teams = game.own.Ask(backend::GetTeamLeaderboard).Teams;
    ASSERT_GT(teams.size(), 20u);
    EXPECT_TRUE(std::ranges::is_sorted(teams, std::greater(), &TeamDTO::Score));
    for (auto& player : game.own.Ask(backend::GetTeamUserLeaderboard, {.Country = "DE"}).Profiles)
        EXPECT_EQ(player.Profile->Country, "DE");
}

}  // namespace features::teams
