#include "game/features/teams/rankings/Rankings.h"

#include "engine/base/Durations.h"
#include "engine/scene/Scene.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/DeviceRegistration.h"
#include "game/feature/testing/WorldGame.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"

namespace features::teams {

struct RankingsTest : testing::Test {
    RankingsTest() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        game.Get<RankingSystem>();
        game.Seconds(1);
        game.ShowMap();
    }
    WorldGame game;
};

TEST_F(RankingsTest, TheBestAreFirstAndLeadToTheirTeams) {
    game.Play(R"(tap TeamMapButton
        tap ProfileEditView(Clone)/dialog/save
        tap RankingTabButton(Clone)
        until LeaderboardTeamEntry
        tap TopPlayersTabButton(Clone)
        until LeaderboardPlayerEntry
        wait 1
        tap LeaderboardPlayerEntry(Clone)
        until AboutOtherTeamView
        wait 1)");
    const auto teams = game.own.Ask(backend::GetTeamLeaderboard).Teams;
    ASSERT_GT(teams.size(), 20u);
    EXPECT_TRUE(std::ranges::is_sorted(teams, std::greater(), &TeamDTO::Score));
    for (auto& player : game.own.Ask(backend::GetTeamUserLeaderboard, {.Country = "DE"}).Profiles)
        EXPECT_EQ(player.Profile->Country, "DE");

    // Whoever is in a team may invite those of others.
    game.Play("tap AboutOtherTeamView(Clone)/panel/close\ngone AboutOtherTeamView");
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "[Coin] Ann"});
    ann.Ask(backend::UpdateProfile, {.PublicData = Json::Object{{"userProgression", Json::Object{{"progress", 100}}}}});
    ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}});
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.world->Travel(engine::oneDay);  // who is new today is in no list
    game.Wait(game.Get<MyTeam>().Synchronize());
    game.Play(R"(tap RankingTabButton(Clone)
        tap TopPlayersTabButton(Clone)
        until LeaderboardPlayerEntry
        tap home
        wait 1)");
    const auto press = [](const std::string& name) {
        for (auto* entry : engine::Scene::FindAll<MemberEntry>())
            if (entry->nameLabel->text.contains(name)) return entry->GetObject().FindBelow<ui::UIButton>()->FireEvent();
    };
    press("Ann");
    const auto& popup = game.View<TeamView>()->GetObject().FindBelow<InvitePlayerPopup>()->GetObject();
    ASSERT_TRUE(popup.IsActive());
    game.Play("tap OverviewTabButton(Clone)\nwait 1\ntap RankingTabButton(Clone)\nwait 1");
    EXPECT_FALSE(popup.IsActive()) << "it was about something that he has left";
    press("Ann");
    game.Play("tap InvitePlayerPopup(Clone)/invite\nwait 1");
    ASSERT_TRUE(game.View<views::BasicDialogView>());
    EXPECT_FALSE(game.View<views::BasicDialogView>()->description->supportEncoding) << "names are names";
    int invitations = 0;
    for (auto& invite : ann.Ask(backend::GetInvitesToTeam).Invites) invitations += invite.Team->Name == "Busy Bees";
    EXPECT_EQ(invitations, 1);
}

TEST_F(RankingsTest, WhoOnlyLooksIsAtHomeWhereHisPhoneIs) {
    game.backend.Answer(backend::CreateOrUpdateDevice, {{.CountryCode = "JP"}});
    auto& device = game.Get<backend::DeviceRegistrator>();
    device.ResetDevice();
    const Fiber registering(device.CreateOrUpdateDevice());
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(12);
    game.Play(
        "tap TeamMapButton\nuntil TeamView\ntap RankingTabButton(Clone)\nuntil LeaderboardTeamEntry\ntap home\nwait 1");
    EXPECT_FALSE(game.Get<accounts::Account>().Profiles().HasValidLocalProfile());
    auto& asked = game.backend.asked;
    const auto last = std::ranges::find(asked.rbegin(), asked.rend(), std::string(backend::GetTeamLeaderboard.path),
                                        &backend::CloudRequest::endpoint);
    EXPECT_EQ(last->parameters["country"].Text(), "JP");
}

TEST_F(RankingsTest, ScoresDecideInWhateverOrderTheyCome) {
    game.Play("tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView");
    auto& mine = game.Get<MyTeam>();
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.Wait(mine.Synchronize());
    game.backend.Answer(backend::GetTeamLeaderboard, {{{.Id = "second", .Score = 1}, {.Id = "first", .Score = 20}}});
    game.Play("tap RankingTabButton(Clone)\nuntil LeaderboardTeamEntry\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<RankingList>()->list;
    const auto rank = [&](const std::string& id) { return list.Find(id)->Get<TeamEntry>()->rankLabel->text; };
    EXPECT_EQ(rank("first") + rank("second") + rank(mine.Get().Id), "12--") << "his own is there, too";
}

TEST_F(RankingsTest, WhereNobodyIsItSaysSo) {
    game.backend.Answer(backend::GetTeamLeaderboard, {});
    game.Play("tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView");
    game.Play("tap RankingTabButton(Clone)\nuntil TopTeamsTabContent(Clone)/nobody");
}

TEST_F(RankingsTest, AnotherListBeginsAtItsTop) {
    std::vector<TeamDTO> teams;
    for (int i = 0; i < 30; ++i) teams.push_back({.Id = fmt::format("{}.", i + 1), .Score = 1000 - i});
    game.backend.Answer(backend::GetTeamLeaderboard, {teams});
    game.Play("tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView");
    game.Play("tap RankingTabButton(Clone)\nuntil LeaderboardTeamEntry\nwait 1");
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<RankingList>()->list;
    list.JumpTo("20.");
    game.Play("wait 1");
    ASSERT_FALSE(list.IsAtTop());
    game.Play("tap home\nwait 1");
    EXPECT_TRUE(list.IsAtTop()) << "also if it has the same teams";
}

}  // namespace features::teams
