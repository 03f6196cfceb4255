#include "game/features/teams/help/OutOfLives.h"

#include "game/economy/Inventory.h"
#include "game/feature/testing/WorldGame.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"
#include "game/views/Buttons.h"
#include "service/Teams.h"

namespace features::teams {

TEST(OutOfLivesTest, WhoIsInATeamAsksItForLivesAndTakesThemWhereHeHasNone) {
    WorldGame game;
    WorldGame::Phone ann(game, "ann");
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(60);
    game.Get<OutOfLivesSystem>();
    auto& mail = game.Get<Mail>();
    game.own.Ask(backend::CreateProfile, {.UserName = "Me"});
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    Fiber asking(game.Get<accounts::Account>().Profiles().Synchronize());
    game.Seconds(1);
    auto& inventory = game.Get<economy::InventoryService>();
    inventory.Consume(economy::InventoryItem::Life, inventory.Lives(), "Test");
    game.ShowMap();

    Fiber showing;
    const auto open = [&]() -> economy::OutOfLivesView& {
        showing.Start(economy::ShowLivesView(game.Get<views::IViewPresentation>(), game.Get<economy::LivesManager>(),
                                             game.Get<economy::FreeLivesFlowRegistry>()));
        auto& view = game.Await<economy::OutOfLivesView>();
        game.Seconds(1);
        return view;
    };
    auto& alone = open();
    EXPECT_FALSE(alone.friends->GetObject().IsActive());
    alone.Close();
    game.Seconds(1);

    game.own.Ask(backend::JoinTeam, {team});
    game.Wait(game.Get<MyTeam>().Synchronize());
    auto& view = open();
    EXPECT_EQ(view.friends->Title(), "Ask friends");
    view.FriendsClicked.Raise();
    game.Play("until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_FALSE(view.friends->GetObject().IsActive()) << "they know";

    const auto chat = ann.Ask(backend::GetTeamChat, {});
    ASSERT_EQ(chat.LifeRequests.size(), 1u);
    ann.Ask(backend::SendLifeInTeam, {chat.LifeRequests[0].Id});
    asking.Start(mail.AskForNews());
    game.Seconds(1);
    ASSERT_TRUE(view.friends->GetObject().IsActive());
    EXPECT_EQ(view.friends->Title(), "Take");
    game.Play("tap friends\ngone OutOfLivesView");
    EXPECT_EQ(inventory.Lives(), 1);
}

}  // namespace features::teams
