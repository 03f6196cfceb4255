#include "game/backend/BackendTestTypes.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/chat/ChatTab.h"
#include "game/features/teams/window/TeamTabs.h"
#include "game/views/Backdrop.h"
#include "service/Teams.h"

namespace features::teams {

namespace {

class TeamsTest : public testing::Test {
protected:
    TeamsTest() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        chat = &game.Get<ChatSystem>().chat;
        mine = &game.Get<MyTeam>();
        game.Seconds(1);
        game.ShowMap();
    }
    void Open() {
        if (!mine->ProfileId().empty()) return game.Play("tap TeamMapButton\nuntil TeamView\nwait 1");
        game.Play("tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView\nwait 1");
    }
    void Join() {
        Open();
        game.Play("tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent\nwait 1");
    }
    std::string Last() const { return chat->Messages().empty() ? "" : TextOf(chat->Messages().back()); }

    WorldGame game;
    Chat* chat;
    MyTeam* mine;
};

}  // namespace

TEST_F(TeamsTest, OneJoinsAndTalksAndLeaves) {
    Join();
    ASSERT_TRUE(mine->IsMember());
    EXPECT_TRUE(views::Backdrop::CoversScreen()) << "the map rests";
    game.Play(R"(tap message
        type Hello, can anybody hear me?
        key return
        wait 1)");
    EXPECT_EQ(Last(), "Hello, can anybody hear me?");
    const auto said = chat->Messages().size();
    game.Seconds(40);
    EXPECT_GT(chat->Messages().size(), said) << "somebody answers";
    EXPECT_EQ(game.own.Ask(backend::GetTeam, {}).Team->Id, mine->Get().Id);

    game.Play(R"(tap TeamView(Clone)/safe/head
        tap AboutMyTeamView(Clone)/panel/info/member/leave
        tap LeaveView(Clone)/dialog/leave
        until JoinTabContent
        wait 1)");
    EXPECT_FALSE(mine->IsMember());
    EXPECT_TRUE(chat->Messages().empty());
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    EXPECT_FALSE(views::Backdrop::CoversScreen());
    EXPECT_FALSE(game.own.Ask(backend::GetTeam, {}).Team);
}

TEST_F(TeamsTest, TheWindowMayCloseWhileSomebodyJoins) {
    Open();
    game.Play("tap JoinTeamListEntry(Clone)/join");
    game.View<TeamView>()->Close();
    game.Play("gone TeamView\nwait 1");
    EXPECT_TRUE(mine->IsMember());
    Open();
    game.Play("until ChatTabContent");
}

TEST_F(TeamsTest, WhoeverIsSentAwayIsTold) {
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    Open();
    game.own.Ask(backend::JoinTeam, {team});
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    Open();
    game.Play("until ChatTabContent\nwait 1");
    EXPECT_EQ(mine->Get().Name, "Night Owls");
    EXPECT_FALSE(mine->IsOwner());
    ann.Ask(backend::RemoveTeamMember, {mine->ProfileId()});
    game.Play("wait 6\nuntil JoinTabContent");
    EXPECT_FALSE(mine->IsMember());
}

TEST_F(TeamsTest, WhenSomebodyElseLogsInTheWindowOpensAnewForHim) {
    Join();
    const auto before = game.View<TeamView>();
    game.Get<accounts::Account>().LoggedIn.Raise();
    game.Play("gone TeamView\nuntil TeamView\nuntil ChatTabContent\nwait 1");
    EXPECT_FALSE(before) << "it is another one, wherever it lies in memory";
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\nwait 3");
    EXPECT_FALSE(game.View<TeamView>()) << "once";
}

TEST_F(TeamsTest, WhatAnotherPhoneHasChangedIsKnownWhenHeComesBack) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    game.own.Ask(backend::LeaveTeam);
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(2);
    EXPECT_FALSE(mine->IsMember());
}

TEST_F(TeamsTest, NothingMovesUnderTheReadersEyes) {
    Join();
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    ASSERT_TRUE(list.IsAtBottom());
    const std::string read = chat->Messages()[chat->Messages().size() / 2].Id;
    list.JumpTo(read);
    game.Seconds(1);
    const Vec3 place = list.Find(read)->transform.Position();
    game.Seconds(60);
    EXPECT_NEAR(list.Find(read)->transform.Position().y, place.y, 0.01f);
    list.JumpToBottom();
    game.Seconds(10);
    EXPECT_TRUE(list.Find(chat->Messages().back().Id)) << "what came meanwhile";
}

TEST_F(TeamsTest, WhatIsReportedIsNotSeenAgain) {
    Join();
    game.Seconds(20);
    const ChatMessageDTO last = chat->Messages().back();
    chat->Report(last);
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    EXPECT_FALSE(list.Find(last.Id));
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": [1]}})");
    for (auto& message : chat->Messages()) EXPECT_EQ(chat->IsHidden(message), message.Type != "system");
}

// Of this thread alone: others may have the machine meanwhile.
static double BusyTime() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

TEST_F(TeamsTest, ALongChatOpensAtOnce) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    for (int i = 0; i < 1000; ++i)
        game.world->teams->Say(mine->Get().Id, "other-31", "text", fmt::format("Message {}, and more words", i),
                               game.world->Now());
    const double start = BusyTime();
    game.Play("tap TeamMapButton\nuntil ChatTabContent\nuntil OtherPlainChatMessage");
    EXPECT_EQ(chat->Messages().size(), 1000u);
    EXPECT_LT(BusyTime() - start, __has_feature(address_sanitizer) ? 3 : 0.3);
}

TEST_F(TeamsTest, WithoutALineTheWindowStaysClosed) {
    game.backend.otherwise = nullptr;
    game.Play("tap TeamMapButton\nwait 3");
    EXPECT_FALSE(game.View<TeamView>());
}

}  // namespace features::teams
