#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/chat/ChatTab.h"
#include "game/features/teams/inbox/InboxTab.h"
#include "game/features/teams/rankings/Rankings.h"

namespace features::teams {

namespace {

struct Line {
    const char* name;
    float seconds;  // until an answer is there
    int loses;      // every so many of them; 0: none
};

// Whatever the line does, what the player does in his team happens, and once.
class BadLineTest : public testing::TestWithParam<Line> {
protected:
    BadLineTest() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        game.Get<ChatSystem>();
        game.Get<InboxSystem>();
        game.Get<RankingSystem>();
        inventory.Add(economy::InventoryItem::Coin, 700, "Test");
        game.Seconds(1);
        game.ShowMap();
        game.Play("tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView\nwait 1");
    }
    void Worsen() {
        game.backend.secondsToAnswer = GetParam().seconds;
        game.backend.otherwise = [this](const std::string& endpoint, const Json& parameters) {
            game.own.losesAnswers = GetParam().loses > 0 && ++questions % GetParam().loses == 0;
            const Json answer = game.own.Ask(endpoint, parameters);
            game.own.losesAnswers = false;
            return answer;
        };
    }
    // He tries again as often as he is asked.
    bool Until(const std::function<bool()>& isDone) {
        for (int i = 0; i < 240 && !isDone(); ++i, game.Seconds(0.5f))
            if (const auto dialog = game.View<views::BasicDialogView>()) dialog->Button0Clicked();
        return isDone();
    }
    std::string TeamAtService() {
        const auto team = game.own.Ask(backend::GetTeam, {.Fields = {"_id"}}).Team;
        return team ? team->Id : "";
    }
    WorldGame game;
    economy::InventoryService& inventory = game.Get<economy::InventoryService>();
    MyTeam& mine = game.Get<MyTeam>();
    int questions = 0;
};

}  // namespace

TEST_P(BadLineTest, FoundingATeam) {
    game.Play(R"(tap TeamCreationTabButton(Clone)
        tap form/name
        type Busy Bees!
        key return
        tap form/change
        tap BannerSelectView(Clone)/dialog/choose
        wait 1)");
    Worsen();
    game.Play("tap form/create\ntap BasicDialogView(Clone)/panel/first");
    EXPECT_TRUE(Until([&] { return mine.IsOwner(); }));
    EXPECT_EQ(inventory.Coins(), 200);
    EXPECT_EQ(mine.Get().Name, "Busy Bees!");
}

TEST_P(BadLineTest, JoiningOne) {
    Worsen();
    game.Play("tap JoinTeamListEntry(Clone)/join");
    EXPECT_TRUE(Until([&] { return mine.IsMember(); }));
    EXPECT_EQ(mine.Get().Id, TeamAtService());
    EXPECT_TRUE(Until([&] { return !game.Get<Chat>().Messages().empty(); }));
}

TEST_P(BadLineTest, ChangingToAnother) {
    game.Play(R"(tap JoinTeamListEntry(Clone)/join
        until ChatTabContent
        wait 1
        tap RankingTabButton(Clone)
        until LeaderboardTeamEntry
        tap search
        tap SearchView(Clone)/dialog/form/words
        type Moonlight
        key return
        tap SearchView(Clone)/dialog/search
        until SearchTeamEntry
        wait 1)");
    const std::string before = mine.Get().Id;
    Worsen();
    game.Play("tap SearchTeamEntry(Clone)/join\ntap SwitchTeamView(Clone)/dialog/switch");
    EXPECT_TRUE(Until([&] { return mine.IsMember() && mine.Get().Id != before; }));
    EXPECT_EQ(mine.Get().Id, TeamAtService());
}

TEST_P(BadLineTest, Writing) {
    game.Play("tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent\nwait 1");
    Worsen();
    game.Play("tap message\ntype First\nkey return\ntap message\ntype Second\nkey return");
    const auto said = [&](std::string_view text) {
        return std::ranges::count(game.Get<Chat>().Messages(), text, &ChatMessageDTO::Text);
    };
    EXPECT_TRUE(Until([&] { return said("First") > 0 && said("Second") > 0; }));
    game.Seconds(30);
    EXPECT_EQ(said("First"), 1);
    EXPECT_EQ(said("Second"), 1);
    EXPECT_EQ(game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->form->fields[0]->Typed(), "");
}

TEST_P(BadLineTest, LeavingWhoStays) {
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.Wait(mine.Synchronize());
    const std::string team = mine.Get().Id;
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    ann.Ask(backend::JoinTeam, {team});
    Worsen();
    ann.Ask(backend::SendTeamChatMessage, {"Here I am!"});
    EXPECT_TRUE(Until(
        [&] { return std::ranges::count(game.Get<Chat>().Messages(), "Here I am!", &ChatMessageDTO::Text) == 1; }));
    game.Play(R"(tap TeamView(Clone)/safe/head
        tap AboutMyTeamView(Clone)/panel/info/owner/leave
        tap LeaveView(Clone)/dialog/leave)");
    EXPECT_TRUE(Until([&] { return !mine.IsMember(); }));
    EXPECT_EQ(TeamAtService(), "");
    EXPECT_EQ(ann.Ask(backend::GetTeam).Team->Id, team);
}

TEST_P(BadLineTest, TakingLives) {
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.Wait(mine.Synchronize());
    game.own.Ask(backend::RequestLivesInTeam, {.Amount = 5});
    for (int i = 0; i < 5; ++i) {
        WorldGame::Phone friendly(game, fmt::format("friend {}", i));
        friendly.Ask(backend::CreateProfile, {.UserName = "Ann"});
        friendly.Ask(backend::JoinTeam, {mine.Get().Id});
        for (auto& plea : friendly.Ask(backend::GetTeamChat).LifeRequests)
            if (plea.Profile->Id == mine.ProfileId()) friendly.Ask(backend::SendLifeInTeam, {plea.Id});
    }
    inventory.Consume(economy::InventoryItem::Life, 2, "Test");
    Mail& mail = game.Get<Mail>();
    game.Play("tap InboxTabButton(Clone)\nuntil LivesInboxEntry\nwait 1");
    ASSERT_GE(mail.CountLives(), 5);
    const int sent = mail.CountLives();
    Worsen();
    game.Play("tap claim\ntap LivesInboxEntry(Clone)");
    mail.TakeLives();
    EXPECT_TRUE(Until([&] { return inventory.Lives() == 5; }));
    game.Seconds(70);  // until the next look at the inbox
    EXPECT_EQ(inventory.Lives(), 5) << "as many as there is room for";
    EXPECT_EQ(mail.CountLives(), sent - 2);
}

INSTANTIATE_TEST_SUITE_P(, BadLineTest,
                         testing::Values(Line{"SlowAnswers", 6, 0}, Line{"EveryThirdLost", 0.1f, 3},
                                         Line{"EverySecondLost", 0.1f, 2}),
                         [](auto& line) { return std::string(line.param.name); });

}  // namespace features::teams
