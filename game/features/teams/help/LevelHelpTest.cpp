#include "game/features/teams/help/spare/LevelHelp.h"

#include "game/analytics/Analytics.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/help/spare/RequestCounts.h"

namespace features::teams {

TEST(LevelHelpTest, OthersHelpWithALevelAndTheCountsFollow) {
    WorldGame game;
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    auto& levels = game.Get<LevelHelp>();
    game.Get<Chat>();
    game.Seconds(1);
    game.ShowMap();
    game.Play(R"(tap TeamMapButton
        tap ProfileEditView(Clone)/dialog/save
        until TeamView
        wait 1
        tap JoinTeamListEntry(Clone)/join
        until ChatTabContent
        wait 2)");
    const RequestCounts counts{game.Get<Chat>(), game.Get<MyTeam>()};
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    ann.Ask(backend::JoinTeam, {game.Get<MyTeam>().Get().Id});
    const std::string own = game.Wait(levels.Ask(41, 1));
    EXPECT_FALSE(game.Wait(levels.Claim(own))) << "Ann may still try it";
    ann.Ask(backend::UpdateLevelHelpRequestAttempt, {own, false});
    EXPECT_TRUE(HasAllFailed(game.Wait(levels.FindOwn()).value()));
    EXPECT_TRUE(game.Wait(levels.Claim(own)));

    const std::string hers = ann.Ask(backend::CreateLevelHelpRequest, {"Main", 7, 3}).LevelHelpRequest->Id;
    game.Seconds(6);
    EXPECT_EQ(counts.LevelsToTry(), 1);
    EXPECT_TRUE(game.Wait(levels.Tell(hers, true)));
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("teamActivity"))["ActivityType"].Text(), "LEVEL_HELP_SUCCESS");
    game.Seconds(6);
    EXPECT_EQ(counts.LevelsToTry(), 0);

    const int before = counts.LivesToGive();
    const std::string plea = ann.Ask(backend::RequestLivesInTeam, {.Amount = 5}).LivesRequest->Id;
    game.Seconds(6);
    EXPECT_EQ(counts.LivesToGive(), before + 1);
    game.own.Ask(backend::SendLifeInTeam, {plea});
    game.own.Ask(backend::RequestTierBoostersInTeam, {.Tiers = {{1, 15}}, .Type = "BoosterRocket_Unlimited"});
    game.Seconds(6);
    EXPECT_EQ(counts.LivesToGive(), before);
    EXPECT_EQ(counts.BoostersToClaim(), 0);
    ann.Ask(backend::SendTierBoosterInTeam, {game.Get<Chat>().BoosterRequests().back().Id});
    game.Seconds(6);
    EXPECT_EQ(counts.BoostersToClaim(), 1);
    EXPECT_TRUE(counts.IsBoostersRequestComplete());
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": ["BoosterRequest"]}})");
    EXPECT_EQ(counts.BoostersToClaim(), 0) << "nor does the chat show it";
}

}  // namespace features::teams
