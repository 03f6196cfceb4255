#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/chat/ChatTab.h"
#include "game/features/teams/chat/spare/FilteredMessageTypeVisibility.h"
#include "game/features/teams/rankings/Rankings.h"
#include "game/features/teams/window/Lessons.h"
#include "game/features/teams/window/Search.h"
#include "game/features/teams/window/TeamTabs.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Backdrop.h"
#include "game/views/SharedViews.h"
#include "game/views/StackAnimation.h"
#include "service/Teams.h"

namespace features::teams {

namespace {

class TeamsTest : public testing::Test {
protected:
    TeamsTest() { Start(); }
    void Start() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        chat = &game.Get<ChatSystem>().chat;
        mine = &game.Get<MyTeam>();
        game.Get<RankingSystem>();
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
    void Say(const std::string& text, const std::string& who = "other-31") {
        game.world->teams->Say(mine->Get().Id, who, "text", text, game.world->Now());
    }
    std::string PointAtWhatIsSaid(const std::string& text) {  // by somebody else; gives its row
        Say(text);
        game.Seconds(6);
        auto& list = *Part<ChatTabContent>().list;
        const std::string row = chat->Messages().back().Id;
        list.EntryPressed.Raise(row, *list.Find(row));
        return row;
    }
    template <class T> T& Part() { return *game.View<TeamView>()->GetObject().FindBelow<T>(); }
    std::string Last() const { return chat->Messages().empty() ? "" : TextOf(chat->Messages().back()); }

    WorldGame game;
    Chat* chat;
    MyTeam* mine;
};

}  // namespace

TEST_F(TeamsTest, OneJoinsAndTalksAndLeaves) {
    game.Get<views::ViewStackAnimationSystem>();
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

    auto& questions = game.Get<TeamWindow>().joining.leaveQuestions;
    for (auto* question : {"", "And your half of the cake?", "Never asked"})
        questions.push_back([question] { return question; });
    game.Play("tap TeamView(Clone)/safe/head\nwait 1\ntap AboutMyTeamView(Clone)/panel/info/member/leave\nwait 1");
    EXPECT_EQ(game.Await<LeaveView>().words->text, "And your half of the cake?");
    const auto& card = *game.View<AboutMyTeamView>()->GetObject().FindChild("panel");
    EXPECT_EQ(card.transform.LocalScale().x, 0) << "it does not look out behind the question";
    game.Play(R"(tap LeaveView(Clone)/dialog/leave
        until JoinTabContent
        wait 1)");
    EXPECT_FALSE(mine->IsMember());
    EXPECT_FALSE((*game.Get<analytics::Analytics>().Last("teamStatus"))["IsInTeam"].Bool());
    EXPECT_TRUE(chat->Messages().empty());
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    EXPECT_FALSE(views::Backdrop::CoversScreen());
    EXPECT_FALSE(game.own.Ask(backend::GetTeam, {}).Team);
}

TEST_F(TeamsTest, WhoHasJustComeSeesThatTheOthersAreOnTheirWay) {
    Open();
    game.backend.secondsToAnswer = 3;
    game.Play(
        "tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent\nwait 0.5\ntap OverviewTabButton(Clone)\nwait 0.2");
    const auto& list = *Part<OverviewTabContent>().list;
    EXPECT_TRUE(list.IsEmpty());
    EXPECT_TRUE(list.loadingGraphicsPivot->IsActive());
    game.Seconds(5);
    EXPECT_FALSE(list.IsEmpty());
    EXPECT_FALSE(list.loadingGraphicsPivot->IsActive());
}

TEST_F(TeamsTest, NothingIsToldOfWhatAMemberWithoutAProfileHasDone) {
    Open();
    const auto& assets = game.Get<TeamAssets>();
    for (auto& [look, signs] : std::map<std::string, std::vector<const char*>>{
             {"TeamMainAssets/ListEntries/MemberEntry", {"star", "heart", "cup"}},
             {"TeamMainAssets/ListEntries/OtherMemberEntry", {"star", "heart"}},
             {"TeamRankingsAssets/ListEntries/LeaderboardPlayerEntry", {"cup"}}}) {
        auto& row = assets.Create<MemberEntry>(look);
        for (const char* id : {"", "other-31"}) {
            TeamUserDTO member;
            member.Id = id;
            row.Show(member, "", 1, *mine);
            for (auto* sign : signs)
                EXPECT_EQ(row.GetObject().FindChild(sign)->IsActive(), !member.Id.empty()) << look << " " << sign;
        }
    }
}

TEST_F(TeamsTest, WhoHasJustComeSeesTheOthersAlsoIfTheFirstAnswerGotLost) {
    Open();
    game.backend.answers[backend::GetTeam.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ClientConnectionError)}});
    };
    game.Play(
        "tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent\nwait 0.5\ntap OverviewTabButton(Clone)\nwait 0.2");
    game.backend.answers.erase(backend::GetTeam.path);
    game.Seconds(6);
    EXPECT_FALSE(Part<OverviewTabContent>().list->IsEmpty());
}

TEST_F(TeamsTest, WhoComesBackToTheChatSeesThatNewerWordsMayCome) {
    Join();
    game.Play("tap RankingTabButton(Clone)\nwait 1");
    game.backend.secondsToAnswer = 2;
    game.Play("tap ChatTabButton(Clone)\nwait 1");
    const auto& list = *Part<ChatTabContent>().list;
    EXPECT_TRUE(list.loadingGraphicsPivot->IsActive());
    EXPECT_TRUE(list.Find(chat->Messages().back().Id)->IsActiveInHierarchy()) << "he reads meanwhile";
    game.Seconds(2);
    EXPECT_FALSE(list.loadingGraphicsPivot->IsActive());
}

TEST_F(TeamsTest, TheWindowDoesNotWaitForProgressThatIsLongOnItsWay) {
    Open();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    game.backend.otherwise = [this](const std::string& endpoint, const Json& parameters) {
        game.backend.secondsToAnswer = endpoint.contains("user-settings") ? 60.f : 0.f;
        return game.own.Ask(endpoint, parameters);
    };
    Open();
}

TEST_F(TeamsTest, WithoutANetworkTheChatIsNotAskedForAgainAndAgain) {
    Join();
    auto& line = engine::Phone::Get().reachability;
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    line = 0;
    game.Seconds(7);
    game.backend.asked.clear();
    game.Seconds(20);
    EXPECT_FALSE(
        Contains(game.backend.asked, std::string(backend::GetTeamChat.path), &backend::CloudRequest::endpoint));
    line = 2;
    game.backend.otherwise = answers;
    Say("Are you there?");
    game.Seconds(1);
    EXPECT_EQ(Last(), "Are you there?");
}

TEST_F(TeamsTest, WhatIsSaidGoesBeforeWhatTheGameAsksForBesides) {
    Join();
    for (auto& request : game.backend.asked)
        if (request.endpoint == backend::GetTeamChat.path) EXPECT_EQ(request.priority, backend::Priority::Interactive);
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
    EXPECT_EQ(game.Await<views::BasicDialogView>().description->text, "You're no longer part of this team.");
}

TEST_F(TeamsTest, WhoeverIsSentAwayMeanwhileIsToldOnTheMapOrBeforeHeSeesOtherTeams) {
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    Open();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    for (const bool opensTheWindow : {false, true}) {
        game.world->teams->Enter(team, mine->ProfileId(), static_cast<int64_t>(game.world->Now()));
        mine->Refresh();
        game.Seconds(1);
        ASSERT_TRUE(mine->IsMember());
        game.world->Travel(3600);  // the service may repeat an answer for some minutes
        ann.Ask(backend::RemoveTeamMember, {mine->ProfileId()});
        if (opensTheWindow)
            game.Play("tap TeamMapButton");
        else
            game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
        auto& dialog = game.Await<views::BasicDialogView>();
        EXPECT_EQ(dialog.description->text, "You're no longer part of this team.");
        EXPECT_FALSE(game.View<TeamView>());
        game.Seconds(1);
        dialog.Button0Clicked();
        game.Seconds(3);
        EXPECT_FALSE(game.View<views::BasicDialogView>());
    }
    EXPECT_TRUE(game.View<TeamView>());
}

TEST_F(TeamsTest, WhomTheServiceHasForgottenMakesHimselfKnownAndChoosesATeamAnew) {
    Join();
    const std::string name = game.Get<accounts::ProfileAccess>().GetLocalProfile().Name;
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    game.world->file.Do("DELETE FROM record WHERE type = 'Profile'");
    game.Play(R"(tap TeamMapButton
        tap BasicDialogView(Clone)/panel/first
        gone BasicDialogView
        tap TeamMapButton)");
    auto& dialog = game.Await<views::BasicDialogView>();
    EXPECT_EQ(dialog.description->text, "You're no longer part of this team.");
    dialog.Button0Clicked();
    game.Play("tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent");
    EXPECT_TRUE(mine->IsMember());
    EXPECT_EQ(game.Get<accounts::ProfileAccess>().GetLocalProfile().Name, name);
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

TEST_F(TeamsTest, TheServiceCanHaveEachStartAskForTheWholeTeam) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    const int before = mine->Get().MembersCount;
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile,
            {.UserName = "Ann", .PublicData = Json::Parse(R"({"userProgression": {"progress": 99}})")});
    ann.Ask(backend::JoinTeam, {mine->Get().Id});
    for (const bool trustsSaved : {true, false}) {
        game.Away(60);
        game.Configure(fmt::format(
            R"({{"Teams": {{"Enabled": true, "Available Level": 11, "UseUserSettingsForCache": {}}}}})", trustsSaved));
        mine = &game.Get<MyTeam>();
        game.Seconds(3);
        EXPECT_EQ(mine->Get().MembersCount, before + !trustsSaved);
    }
}

TEST_F(TeamsTest, WhatAnotherPhoneHasChangedIsKnownWhenHeComesBack) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    game.own.Ask(backend::LeaveTeam);
    auto& comesBack = game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground;
    comesBack.Raise();
    game.Seconds(2);
    EXPECT_FALSE(mine->IsMember());

    game.backend.answers[backend::GetTeam.path] = [](const Json& asked) {
        return Json::Parse(asked["fields"].Items().empty() ? R"({"returnCode": -1})"
                                                           : R"({"team": {"_id": "bees", "type": null}})");
    };
    comesBack.Raise();
    game.Seconds(2);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("teamStatus"))["TeamId"].Text(), "bees")
        << "also if nothing else is known of it";
}

TEST_F(TeamsTest, WhoeverChangesTeamsOnAnotherPhoneIsInTheNewOneHereToo) {
    Join();
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    game.own.Ask(backend::LeaveTeam);
    game.own.Ask(backend::JoinTeam, {team});
    game.Seconds(8);
    EXPECT_EQ(mine->Get().Name, "Night Owls");
    for (auto& message : chat->Messages()) EXPECT_EQ(message.Team, team);
}

TEST(TeamDataTest, OtherNewsOfHisOtherPhoneLeavesTheTeamThatHeHasJoinedHere) {
    const TeamDataPersistableState last{"roses", "roses"}, none;
    TeamDataPersistableState here{"bees", "bees"};
    here.MergeFromOther(last, &last);
    EXPECT_EQ(here.Id + " " + here.Paid, "bees bees");
    here.MergeFromOther(none, &last);
    EXPECT_EQ(here.Id, "") << "he has left it there";
    here.MergeFromOther(last, nullptr);
    EXPECT_EQ(here.Id, "roses");
}

TEST_F(TeamsTest, NothingMovesUnderTheReadersEyes) {
    Join();
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    ASSERT_TRUE(list.IsAtBottom());
    const std::string read = chat->Messages()[chat->Messages().size() / 2].Id;
    list.JumpTo(read);
    game.Seconds(1);
    const Vec3 place = list.Find(read)->transform.Position();
    const auto& news = *game.Get<ChatSystem>().button->news;
    EXPECT_FALSE(news.IsActive());
    Say("Who still reads old words?");
    game.Seconds(60);
    EXPECT_NEAR(list.Find(read)->transform.Position().y, place.y, 0.01f);
    EXPECT_TRUE(news.IsActive()) << "there is more below";
    list.JumpToBottom();
    list.StoppedMoving.Raise();
    EXPECT_FALSE(news.IsActive());
    game.Seconds(10);
    EXPECT_TRUE(list.Find(chat->Messages().back().Id)) << "what came meanwhile";
}

TEST_F(TeamsTest, WordsGrowOldAlsoWhileNobodyWrites) {
    Join();
    game.Play("tap message\ntype Hello!\nkey return\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    const std::string said = chat->Messages().back().Id;
    const auto age = [&] { return list.Find(said)->Get<ChatEntry>()->dateLabel->text; };
    ASSERT_EQ(age(), "just now");
    game.backend.otherwise = nullptr;  // all is silent
    game.Seconds(185);
    EXPECT_EQ(age(), "3 minutes ago");
    game.Play("phone.lock 86400");
    game.Seconds(2);
    EXPECT_EQ(age(), "yesterday") << "as soon as he is back";
    EXPECT_EQ(AgeText(40 * 86'400), "More than a month ago.");
}

// Help from the last run is on its way to him, and its answer takes long.
TEST_F(TeamsTest, WhoComesWhileSomethingIsDoneWithTheRowsSeesThemAllTheSame) {
    ++game.Get<ChatRows>().Holders;
    Join();
    EXPECT_FALSE(Part<ChatTabContent>().list->IsEmpty());
}

TEST_F(TeamsTest, WhatComesWhileAMessageIsPointedAtIsShownAfterwards) {
    Join();
    const std::string read = PointAtWhatIsSaid("Look at this!");
    auto& list = *Part<ChatTabContent>().list;
    const auto& popup = Part<ReportChatMessagePopup>().GetObject();
    ASSERT_TRUE(popup.IsActive());
    Say("And at this!");
    game.Seconds(6);
    ASSERT_NE(chat->Messages().back().Id, read);
    EXPECT_FALSE(list.Find(chat->Messages().back().Id));
    game.Play("tap message\nwait 0.5");
    EXPECT_FALSE(popup.IsActive()) << "it goes with any press";
    EXPECT_TRUE(list.Find(chat->Messages().back().Id));

    list.EntryPressed.Raise(read, *list.Find(read));
    const auto& news = *game.Get<ChatSystem>().button->news;
    game.Play("tap RankingTabButton(Clone)\nwait 1");
    Say("Where are you?");
    game.Seconds(62);
    EXPECT_TRUE(news.IsActive());
    game.Play("tap ChatTabButton(Clone)\nwait 1");
    EXPECT_FALSE(news.IsActive()) << "he reads it";
    EXPECT_FALSE(popup.IsActive());
}

TEST_F(TeamsTest, TheBackKeyFirstPutsAwayWhatStandsBesideARow) {
    Join();
    PointAtWhatIsSaid("Look at this!");
    const auto& popup = Part<ReportChatMessagePopup>().GetObject();
    game.Play("key escape\nwait 0.5");
    EXPECT_FALSE(popup.IsActive());
    EXPECT_FALSE(game.View<TeamView>()->IsClosing());
    game.Play("key escape\ngone TeamView");
}

TEST_F(TeamsTest, ALessonGoesWithItsWindow) {
    game.Get<TeamLessons>();
    Open();
    ASSERT_TRUE(game.View<TutorialView>());
    game.Get<TeamCalls>().ConnectionLost.Raise();
    game.Seconds(2);
    EXPECT_FALSE(game.View<TutorialView>());
    Open();
    EXPECT_TRUE(game.View<TutorialView>()) << "he has not read it";
}

TEST_F(TeamsTest, AMessageIsReportedOnlyByWhoIsSure) {
    Join();
    const std::string read = PointAtWhatIsSaid("Look at this!");
    auto& list = *Part<ChatTabContent>().list;
    const auto& popup = Part<ReportChatMessagePopup>().GetObject();
    game.Play("tap ReportChatMessagePopup(Clone)/report\ntap BasicDialogView(Clone)/panel/second\nwait 1");
    EXPECT_TRUE(list.Find(read));
    EXPECT_TRUE(popup.IsActive()) << "all is as before";
    game.Play("tap ReportChatMessagePopup(Clone)/report\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_FALSE(list.Find(read));
    EXPECT_FALSE(popup.IsActive());
}

TEST_F(TeamsTest, WhoeverHasANewNameHasItInAllThatHeSaid) {
    Join();
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    ann.Ask(backend::JoinTeam, {mine->Get().Id});
    ann.Ask(backend::SendTeamChatMessage, {"I am Ann"});
    game.own.Ask(backend::SendTeamChatMessage, {"I am me"});
    game.Seconds(6);
    ann.Ask(backend::UpdateProfile, {.UserName = "Anna"});
    ann.Ask(backend::SendTeamChatMessage, {"I am Anna"});
    game.Seconds(6);
    auto& profiles = game.Get<accounts::Account>().Profiles();
    game.Wait(profiles.SetProfileInformation("Rose", profiles.GetLocalProfile().Avatar));
    std::map<std::string, std::string> names;
    for (auto& message : chat->Messages()) names[message.Text] = message.Sender->UserName;
    EXPECT_EQ(names["I am Ann"], "Anna");
    EXPECT_EQ(names["I am me"], "Rose");
}

// Three messages without a line, and then a field that holds one.
TEST_F(TeamsTest, WordsThatHaveNoRoomWhereHeWritesAreNotLost) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    const std::vector<std::string> words{std::string(200, 'a'), std::string(200, 'b'), "c"};
    for (auto& text : words) chat->Say(text);
    game.Seconds(2);
    game.backend.otherwise = answers;
    const std::string taken = chat->TakeUnsaid();
    EXPECT_EQ(taken, words[1] + " c");
    chat->Say(taken);
    game.Seconds(2);
    std::vector<std::string> said;
    for (auto& message : chat->Messages())
        if (message.Type == "text" && message.Sender->Id == mine->ProfileId()) said.push_back(message.Text);
    EXPECT_EQ(said, (std::vector{words[0], taken}));
}

TEST_F(TeamsTest, WhatCouldNotBeSentIsThereAgainAfterTheGameWasClosed) {
    Join();
    game.Play("tap message\ntype Good morning!\nkey return\nwait 1");  // as each day
    game.world->Travel(86'400);
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    chat->Say("Good morning!");
    game.Seconds(2);
    game.Kill();
    game.backend.otherwise = answers;
    Start();
    const auto field = [&] { return Part<ChatTabContent>().form->fields.at(0)->Typed(); };
    for (int i = 0; i < 2; ++i) {  // nor is it gone if he only looks
        Open();
        EXPECT_EQ(field(), "Good morning!");
        game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    }
    Open();
    game.Play("tap message\nkey return\nwait 1");
    EXPECT_EQ(Last(), "Good morning!");
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    Open();
    EXPECT_EQ(field(), "");
}

// He wrote it before the chat was there, in which the same stands from yesterday.
TEST_F(TeamsTest, WhatHeSaysEachDayIsNotTakenForHeard) {
    Join();
    game.Play("tap message\ntype Good morning!\nkey return\nwait 1");
    game.world->Travel(86'400);
    game.Kill();
    Start();
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    chat->Say("Good morning!");
    game.Seconds(2);
    game.backend.otherwise = answers;
    Open();
    EXPECT_EQ(Part<ChatTabContent>().form->fields.at(0)->Typed(), "Good morning!");
}

// Only the answer got lost, and the chat has it before he is done with the dialog.
TEST_F(TeamsTest, WhatTheTeamHasHeardIsNeitherSentAgainNorOffered) {
    Join();
    game.backend.secondsToAnswer = 0.5f;
    const auto answers = game.backend.otherwise;
    game.backend.otherwise = [&](const std::string& endpoint, const Json& parameters) {
        game.own.losesAnswers = endpoint == backend::SendTeamChatMessage.path;
        const Json answer = answers(endpoint, parameters);
        game.own.losesAnswers = false;
        return answer;
    };
    for (const auto& [words, button] : {std::pair("Good morning!", "first"), {"Good night!", "second"}}) {
        game.Play(fmt::format("tap message\ntype {}\nkey return\nuntil BasicDialogView\nwait 8", words));
        game.Play(fmt::format("tap BasicDialogView(Clone)/panel/{}\ngone BasicDialogView\nwait 8", button));
        if (!game.View<TeamView>()) Open();
        EXPECT_FALSE(game.View<views::BasicDialogView>()) << words;
        EXPECT_EQ(std::ranges::count(chat->Messages(), words, &ChatMessageDTO::Text), 1);
        EXPECT_EQ(Part<ChatTabContent>().form->fields.at(0)->Typed(), "") << words;
    }
}

// He writes before the chat is there, and before he sees what it has kept for him.
TEST_F(TeamsTest, WhatWasKeptDoesNotGoOutWithOtherWords) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    chat->Say("You are all mad!");
    game.Seconds(2);
    game.Kill();
    game.backend.otherwise = answers;
    Start();
    game.backend.secondsToAnswer = 3;
    Open();
    game.Play("tap message\ntype Hi all!\nkey return\nwait 10");
    std::vector<std::string> said;
    for (auto& message : chat->Messages())
        if (message.Type == "text" && message.Sender->Id == mine->ProfileId()) said.push_back(message.Text);
    EXPECT_EQ(said, std::vector<std::string>{"Hi all!"});
    EXPECT_EQ(Part<ChatTabContent>().form->fields.at(0)->Typed(), "");
}

TEST_F(TeamsTest, WhoThinksBetterOfWhatCouldNotBeSentIsRidOfIt) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    chat->Say("You are all mad!");
    game.Seconds(2);
    game.backend.otherwise = answers;
    Open();
    const auto field = [&] { return Part<ChatTabContent>().form->fields.at(0); };
    EXPECT_EQ(field()->Typed(), "You are all mad!");
    game.Play("tap message");
    field()->SetText("");
    Part<ChatTabContent>().SendPressed.Raise();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    Open();
    EXPECT_EQ(field()->Typed(), "");
}

// The answer to what he said in his old team comes when he has already spoken in the new one.
TEST_F(TeamsTest, ALateAnswerTakesNoWordsFromANewTeam) {
    Join();
    const TeamDTO team = mine->Get();
    game.backend.secondsToAnswer = 5;
    chat->Say("Goodbye");
    game.Seconds(0.5f);
    game.backend.secondsToAnswer = 0;
    mine->Set({});
    mine->Set(team);
    chat->Say("Hello");
    game.Seconds(12);
    EXPECT_EQ(std::ranges::count(chat->Messages(), "Hello", &ChatMessageDTO::Text), 1);
}

TEST_F(TeamsTest, ACardStaysWhileWhatItOffersComesToNothing) {
    Join();
    const auto teams = game.own.Ask(backend::GetTeamLeaderboard).Teams;
    const auto other = std::ranges::find_if(teams, [&](auto& team) {
        return team.Id != mine->Get().Id && team.Type == backend::TeamType::open && team.RequiredLevel == 0 &&
               team.MembersCount < backend::mostTeamMembers;
    });
    ASSERT_NE(other, teams.end());
    auto& window = game.Get<TeamWindow>();
    window.Do(window.ShowTeam(other->Id));
    game.Play("tap AboutOtherTeamView(Clone)/panel/info/join\ntap SwitchTeamView(Clone)/dialog/stay\nwait 1");
    EXPECT_TRUE(game.View<AboutOtherTeamView>());
    game.Play("tap AboutOtherTeamView(Clone)/panel/info/join\ntap SwitchTeamView(Clone)/dialog/switch\nwait 2");
    EXPECT_FALSE(game.View<AboutOtherTeamView>());
    EXPECT_EQ(mine->Get().Id, other->Id);
}

TEST_F(TeamsTest, WhoLeadsATeamIsToldWhatAChangeCosts) {
    Open();
    const TeamDTO other = game.own.Ask(backend::SearchTeam, {.Filters = {.Full = false, .Type = "open"}}).Teams.at(0);
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    auto& window = game.Get<TeamWindow>();
    for (const bool isAlone : {true, false}) {
        if (!isAlone) game.world->teams->Enter(mine->Get().Id, "other-9031", game.world->Now());
        game.Wait(mine->Synchronize());
        window.Do(window.Join(other));
        EXPECT_EQ(game.Await<SwitchTeamView>().words->text,
                  isAlone
                      ? "Are you sure you want to leave your team?\nNobody else is in it: the team and its chat will "
                        "be gone."
                      : "Are you sure you want to leave your team? You will lose your owner rights.");
        game.Play("tap SwitchTeamView(Clone)/dialog/stay\ngone SwitchTeamView");
    }
    window.Do(window.RemoveMember("other-9031"));
    const std::string name = mine->Get().Members.at(1).UserName;
    EXPECT_EQ(game.Await<views::BasicDialogView>().description->text,
              fmt::format("Do you want to remove {0} from your team?\n{0} can come back after a week.", name));
}

TEST_F(TeamsTest, WhoHasInvitedManyIsToldToWait) {
    Open();
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.Wait(mine->Synchronize());
    for (int i = 0; i < 50; ++i) game.own.Ask(backend::CreateInviteToTeam, {fmt::format("other-{}", 9000 + i)});
    Fiber inviting(game.Get<TeamWindow>().joining.Invite({.Id = "other-9050"}));
    EXPECT_EQ(game.Await<views::BasicDialogView>().description->text,
              "Many of your invitations are still open. Wait for an answer, then invite more.");
}

TEST_F(TeamsTest, AChangeOfTeamsIsOneWait) {
    Join();
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string other = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    auto& window = game.Get<TeamWindow>();
    window.Do(window.Join({.Id = other, .Name = "Night Owls"}));
    game.backend.secondsToAnswer = 0.7f;
    game.Play("tap SwitchTeamView(Clone)/dialog/switch");
    std::set<int> spinners;
    for (int frame = 0; frame < 600 && mine->Get().Id != other; ++frame) {
        if (const auto spinner = game.View<views::SpinnerView>()) spinners.insert(spinner->GetObject().id);
        game.Frames(1);
    }
    EXPECT_EQ(mine->Get().Id, other);
    EXPECT_EQ(spinners.size(), 1u);
    game.Seconds(1);
    EXPECT_FALSE(game.View<views::SpinnerView>());
}

TEST_F(TeamsTest, WhoHasLostHisTeamWithoutHearingOfItJoinsTheNextOneAtOnce) {
    Join();
    const auto& told = game.Get<analytics::Analytics>();
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string other = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    auto& window = game.Get<TeamWindow>();
    window.Do(window.ShowTeam(other));
    game.Play("tap AboutOtherTeamView(Clone)/panel/info/join\nuntil SwitchTeamView\nwait 1");
    game.own.Ask(backend::LeaveTeam);
    game.Play("tap SwitchTeamView(Clone)/dialog/switch\nwait 2");
    EXPECT_EQ(mine->Get().Id, other);
    EXPECT_FALSE(game.View<AboutOtherTeamView>());
    EXPECT_EQ((*told.Last("teamJoined"))["TeamId"].Text(), other);
}

// Somebody may have left it since the list was made.
TEST_F(TeamsTest, OnlyTheServiceSaysThatATeamIsFull) {
    Join();
    const std::string own = mine->Get().Id;
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string other = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    const auto enter = [&](int i) {
        game.world->teams->Enter(other, fmt::format("other-{}", 9000 + i), game.world->Now());
    };
    for (int i = 1; i < backend::mostTeamMembers; ++i) enter(i);
    auto& window = game.Get<TeamWindow>();
    for (const bool hasRoom : {false, true}) {
        if (hasRoom) game.world->teams->Leave("other-9001", game.world->Now());
        window.Do(window.Join({.Id = other, .Name = "Night Owls", .MembersCount = backend::mostTeamMembers}));
        game.Play("tap SwitchTeamView(Clone)/dialog/switch\nwait 2");
        if (!hasRoom) {
            EXPECT_EQ(game.Await<views::BasicDialogView>().description->text,
                      "The team you tried to join is already full.");
            game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");
        }
        game.Wait(mine->Synchronize());
        EXPECT_EQ(mine->Get().Id, hasRoom ? other : own);
    }
}

TEST_F(TeamsTest, ATeamThatHasBecomeFullIsOfferedNoLonger) {
    Open();
    auto& list = *Part<JoinTabContent>().list;
    const auto found = game.own.Ask(backend::SearchTeam, {.Filters = {.Full = false, .Type = "open"}}).Teams;
    const auto wanted = std::ranges::find_if(found, [&](auto& team) { return list.Find(team.Id); });
    ASSERT_NE(wanted, found.end());
    for (int i = wanted->MembersCount; i < backend::mostTeamMembers; ++i)
        game.world->teams->Enter(wanted->Id, fmt::format("other-{}", 9000 + i), game.world->Now());
    list.Find(wanted->Id)->Get<TeamEntry>()->joins();
    game.Play("until BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_FALSE(list.Find(wanted->Id));
}

// The list that he has chosen it from is older than what it asks for now.
TEST_F(TeamsTest, WhoIsRefusedByAnotherTeamKeepsHisOwn) {
    Join();
    const std::string own = mine->Get().Id;
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    for (const auto& [type, level] : {std::pair("open", 900), {"closed", 0}}) {
        const backend::TeamSettingsDTO asks{
            .Name = "Night Owls", .Type = type, .Banner = "Moon", .RequiredLevel = level};
        const std::string other = ann.Ask(backend::CreateTeam, {asks}).Team->Id;
        auto& window = game.Get<TeamWindow>();
        window.Do(window.Join({.Id = other, .Name = "Night Owls"}));
        game.Play(
            "tap SwitchTeamView(Clone)/dialog/switch\nuntil BasicDialogView\nwait 1\n"
            "tap BasicDialogView(Clone)/panel/first\nwait 1");
        game.Wait(mine->Synchronize());
        EXPECT_EQ(mine->Get().Id, own) << type;
        ann.Ask(backend::LeaveTeam);
    }
}

TEST_F(TeamsTest, WhoHasAskedAClosedTeamStillSeesIt) {
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team =
        ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Type = "closed", .Banner = "Moon"}}).Team->Id;
    Open();
    auto& window = game.Get<TeamWindow>();
    window.Do(window.ShowTeam(team));
    game.Play("tap AboutOtherTeamView(Clone)/panel/info/join\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_EQ(game.Await<views::BasicDialogView>().title->text, "Request sent");
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_TRUE(game.View<AboutOtherTeamView>());
    ann.Ask(backend::AcceptTeamJoinRequest, {ann.Ask(backend::GetJoinTeamRequests).JoinRequests.at(0).Id});
    game.Seconds(12);
    EXPECT_EQ(mine->Get().Id, team) << "he has not closed the window";
    EXPECT_FALSE(game.View<AboutOtherTeamView>());
}

TEST_F(TeamsTest, WhoIsLetIntoOneTeamWhileHeJoinsAnotherIsTold) {
    Open();
    const std::string other =
        game.own.Ask(backend::SearchTeam, {.Filters = {.Full = false, .Type = "open"}}).Teams[0].Id;
    auto& window = game.Get<TeamWindow>();
    window.Do(window.ShowTeam(other));
    auto& card = game.Await<AboutOtherTeamView>();
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Bee"}});
    game.backend.secondsToAnswer = 3;
    card.JoinPressed.Raise();
    game.Seconds(0.5f);
    mine->Set({.Id = "bees", .Name = "Busy Bees"});
    game.Play("gone AboutOtherTeamView\nuntil BasicDialogView\nwait 1\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_FALSE(game.View<views::BasicDialogView>());
}

TEST_F(TeamsTest, WithoutALineNothingOfTheTeamStaysOverTheMap) {
    WorldGame::Phone ann(game, "ann");
    Open();
    game.own.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}});
    game.Wait(mine->Synchronize());
    game.Play(R"(tap TeamView(Clone)/safe/head
        tap AboutMyTeamView(Clone)/panel/info/owner/edit
        tap EditView(Clone)/dialog/type/left
        wait 1)");
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    game.Play("tap EditView(Clone)/dialog/save\ntap BasicDialogView(Clone)/panel/second\nwait 2");
    EXPECT_FALSE(game.View<EditView>());
    EXPECT_FALSE(game.View<AboutMyTeamView>());
    EXPECT_FALSE(game.View<TeamView>());
    game.backend.otherwise = answers;
}

TEST_F(TeamsTest, WhoeverLogsInAgainIsStillInHisTeam) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    auto& account = game.Get<accounts::Account>();
    game.backend.secondsToAnswer = 0.5f;
    Fiber asking([](this auto, MyTeam& mine) -> Routine<> { co_await mine.Synchronize(); }(*mine));
    game.Seconds(0.2f);
    account.Profiles().ClearCache();
    account.UserChanged.Raise(nullptr);
    game.Seconds(1);
    EXPECT_FALSE(mine->IsMember()) << "also when an answer comes late";
    game.backend.secondsToAnswer = 0;
    account.LoggedIn.Raise();
    game.Seconds(2);
    EXPECT_TRUE(mine->IsMember());
}

TEST_F(TeamsTest, WhoeverHasNotComeSoFarOnlyLooks) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(12);
    game.Play(R"(tap TeamMapButton
        until TeamView
        tap RankingTabButton(Clone)
        until LeaderboardTeamEntry
        tap search
        until SearchView
        wait 1
        type Th)");
    const auto& search = *game.View<SearchView>();
    EXPECT_TRUE(search.info->GetObject().IsActive()) << "it takes a third letter";
    game.Play("type yme");
    EXPECT_FALSE(search.info->GetObject().IsActive());
    game.Play("key return\nuntil SearchTeamEntry\nwait 1");
    EXPECT_TRUE(search.GetObject().FindBelow<TeamEntry>()->join->IsButtonDisabled());
    const auto team = game.own.Ask(backend::GetTeamLeaderboard).Teams.front();
    game.Get<TeamWindow>().Do(game.Get<TeamWindow>().Join(team));
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_FALSE(mine->IsMember());
}

TEST_F(TeamsTest, WhoeverFindsHisOwnTeamIsInItAlready) {
    Open();
    game.own.Ask(backend::CreateTeam, {{.Name = "Zebra Crew", .Banner = "Moon"}});
    game.Wait(mine->Synchronize());
    game.Play(R"(tap RankingTabButton(Clone)
        until LeaderboardTeamEntry
        tap search
        tap SearchView(Clone)/dialog/form/words
        type Zebra
        key return
        tap SearchView(Clone)/dialog/search
        until SearchTeamEntry
        wait 1)");
    const auto& found = *game.View<SearchView>()->GetObject().FindBelow<TeamEntry>();
    ASSERT_EQ(found.nameLabel->text, "Zebra Crew");
    EXPECT_FALSE(found.join->GetObject().IsActive());
}

TEST_F(TeamsTest, ALinkDoesNotMakeWordsSmall) {
    Join();
    Say("Look: https://example.com/gardens/roses?from=team&how=to_plant");
    game.Seconds(6);
    const auto& words = *Part<ChatTabContent>().list->Find(chat->Messages().back().Id)->Get<ChatEntry>()->wordsLabel;
    EXPECT_GE(words.ShownSize(), words.textHeight * 0.8f);
}

TEST_F(TeamsTest, WhatIsReportedIsNotSeenAgain) {
    Join();
    game.Seconds(20);
    const ChatMessageDTO last = chat->Messages().back();
    chat->Report(last);
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    EXPECT_FALSE(list.Find(last.Id));
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": ["Plain"]}})");
    for (auto& message : chat->Messages()) EXPECT_EQ(chat->IsHidden(message), message.Type != "system");
    game.Play("tap RankingTabButton(Clone)\nwait 1");
    Say("Nobody shall see this");
    game.Seconds(62);
    EXPECT_FALSE(chat->HasNews());
}

TEST_F(TeamsTest, OtherFeaturesCanHideMessages) {
    Join();
    chat->filters.push_back([](auto& message) { return message.Text.contains("secret"); });
    Say("This is a secret");
    Say("And this is none");
    game.Seconds(6);
    const auto& list = *Part<ChatTabContent>().list;
    const auto& messages = chat->Messages();
    EXPECT_FALSE(list.Find(messages[messages.size() - 2].Id));
    EXPECT_TRUE(list.Find(messages.back().Id));
}

TEST_F(TeamsTest, APartOfTheChatGoesWithAllMessagesThatItServes) {
    using enum ChatMessageType;
    game.Get<FilteredPartsOfChat>();
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": ["LifeRequest", "Plain"]}})");
    for (const auto& [types, isThere] :
         std::vector<std::pair<std::vector<ChatMessageType>, bool>>{{{}, true},
                                                                    {{LifeRequest}, false},
                                                                    {{LifeRequest, BoosterRequest}, true},
                                                                    {{Plain, LifeRequest}, false}}) {
        auto& part = Object::Create("part").Add<FilteredMessageTypeVisibility>();
        part.MessageTypes = types;
        game.Frames(1);
        EXPECT_EQ(part.GetObject().IsActive(), isThere) << types.size();
    }
}

TEST_F(TeamsTest, ARequestForHelpIsNewsToo) {
    Join();
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": ["Plain", "SystemMessage"]}})");
    game.Play("tap RankingTabButton(Clone)\nwait 1");
    EXPECT_FALSE(chat->HasNews());
    game.world->teams->Ask(mine->Get().Id, "other-31", 5, "", {}, static_cast<int64_t>(game.world->Now()));
    game.Seconds(62);
    EXPECT_TRUE(game.Get<ChatSystem>().button->news->IsActive());
    game.Play("tap ChatTabButton(Clone)\nwait 1");
    EXPECT_FALSE(game.Get<ChatSystem>().button->news->IsActive()) << "he reads it";
    game.Play("tap RankingTabButton(Clone)\nwait 1");
    EXPECT_FALSE(chat->HasNews());
}

TEST_F(TeamsTest, WhatAnotherPlayerHasReadHereIsNewsToThisOne) {
    Join();
    ASSERT_FALSE(chat->HasNews());
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    EXPECT_TRUE(chat->HasNews());
}

TEST_F(TeamsTest, WhatHeSaysAndAsksForHimselfIsNoNews) {
    Open();
    game.own.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Type = "closed", .Banner = "Moon"}});  // nobody comes
    game.Wait(mine->Synchronize());
    game.Play("tap ChatTabButton(Clone)\nwait 1\ntap RankingTabButton(Clone)\nwait 1");
    game.own.Ask(backend::SendTeamChatMessage, {"Bye!"});
    game.own.Ask(backend::RequestLivesInTeam, {5});
    game.own.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    game.Seconds(62);
    EXPECT_EQ(Last(), "Bye!");
    EXPECT_EQ(chat->LifeRequests().size(), 1);
    EXPECT_EQ(chat->Gifts().size(), 1);
    EXPECT_FALSE(chat->HasNews());
    Say("Bye!");
    game.Seconds(62);
    EXPECT_TRUE(chat->HasNews());
}

TEST_F(TeamsTest, TheChatIsAskedAsOftenHoweverLongAnAnswerTakes) {
    Join();
    game.backend.secondsToAnswer = 3;
    game.backend.asked.clear();
    game.Seconds(40);
    const auto questions = std::ranges::count(game.backend.asked, std::string(backend::GetTeamChat.path),
                                              &backend::CloudRequest::endpoint);
    EXPECT_NEAR(static_cast<double>(questions), 8, 1);
}

TEST_F(TeamsTest, WhatTheServiceNamesTwiceIsSaidOnce) {
    Join();
    const backend::ChatMessageDTO said{.Id = "1", .Text = "Once", .Type = "text"};
    game.backend.Answer(backend::GetTeamChat, {.Messages = {said, said}, .FullRefresh = true});
    game.Seconds(6);
    EXPECT_EQ(chat->Messages().size(), 1u);
}

TEST_F(TeamsTest, WhatStandsAboveOthersByItsTimeIsNotAskedForAgain) {
    Join();
    const backend::ChatMessageDTO said{
        .Id = "9", .Text = "Quick one", .Type = "text", .CreatedAt = "2090-01-01T12:00:00.5Z"},
        joined{.Id = "10", .Type = "system", .CreatedAt = "2090-01-01T12:00:00Z"};
    game.backend.Answer(backend::GetTeamChat, {.Messages = {said, joined}, .FullRefresh = true});
    game.Seconds(12);
    const auto asked = std::ranges::find(game.backend.asked | std::views::reverse,
                                         std::string(backend::GetTeamChat.path), &backend::CloudRequest::endpoint);
    EXPECT_EQ((*asked).parameters["lastReceivedMessageId"].Text(), "10");
}

TEST_F(TeamsTest, RowsFollowTheirTimesHoweverThoseAreWritten) {
    Join();
    const std::vector<std::string> times{"2090-01-01T12:00:00Z", "2090-01-01T12:00:00.5Z", "2090-01-01T11:30:00-01:00"};
    const auto look = game.Get<TeamAssets>().GetTemplate("TeamChatAssets/ListEntries/SystemChatMessage");
    game.Get<ChatRows>().Sources.emplace_back([&](std::vector<ChatRow>& rows) {
        for (auto& time : times | std::views::reverse) rows.push_back({TimeOf(time), {time, look, [](auto&, int) {}}});
    });
    chat->Updated.Raise();
    game.Seconds(1);
    const auto& list = *Part<ChatTabContent>().list;
    const auto height = [&](const std::string& row) { return list.Find(row)->transform.Position().y; };
    for (size_t i = 1; i < times.size(); ++i) EXPECT_GT(height(times[i - 1]), height(times[i])) << times[i];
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
    game.Seconds(1);

    // It begins with the newest, and goes on with older ones at its top.
    auto& list = *Part<ChatTabContent>().list;
    const auto id = [&](size_t fromEnd) { return chat->Messages()[chat->Messages().size() - fromEnd].Id; };
    ASSERT_TRUE(list.Find(id(100)));
    EXPECT_FALSE(list.Find(id(200)));
    std::string first = id(1);
    for (size_t i = 1; i < 200 && list.Find(id(i)); ++i) first = id(i);
    list.JumpTo(first);
    game.Frames(2);
    const float height = list.Find(first)->transform.Position().y;
    list.StoppedMoving.Raise();
    game.Frames(2);
    EXPECT_TRUE(list.Find(id(200)));
    EXPECT_NEAR(list.Find(first)->transform.Position().y, height, 0.01f);
    game.Get<ChatRows>().Wanted.Raise(id(900));
    EXPECT_TRUE(list.Find(id(900)));
}

TEST_F(TeamsTest, TheButtonShowsHisEmblemAlsoOnAMapThatComesAnew) {
    Join();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\nwait 1");
    auto& window = game.Get<TeamWindow>();
    const Handle<ButtonAreaButton> before = window.button.Live();
    game.Play("ChangeToSameScreen\nwait 3");  // as after a change of the language
    ASSERT_NE(window.button.Live(), before.Get());
    EXPECT_EQ(window.mapEmblem->GetObject().Parent(), &window.button.Live()->GetObject());
}

TEST_F(TeamsTest, WithoutALineTheWindowStaysClosed) {
    game.backend.otherwise = nullptr;
    game.Play("tap TeamMapButton\nwait 3");
    EXPECT_TRUE(game.Await<views::BasicDialogView>().description->text.contains("check your connection"));
    game.Play("key escape\nwait 3");
    EXPECT_FALSE(game.View<TeamView>());
}

}  // namespace features::teams
