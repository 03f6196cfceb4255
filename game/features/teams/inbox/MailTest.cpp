#include "game/features/teams/inbox/Mail.h"

#include "engine/base/Collections.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/inbox/InboxTab.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"
#include "service/Teams.h"

namespace features::teams {

namespace {

class MailTest : public testing::Test {
protected:
    MailTest() {
        Start();
        game.own.Ask(backend::CreateProfile, {.UserName = "Me"});
        ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
        team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
        Finish(game.Get<accounts::Account>().Profiles().Synchronize());
    }
    void Start() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        game.Get<InboxSystem>();
        mail = &game.Get<Mail>();
        game.Seconds(1);
    }
    template <class T> void Finish(Routine<T> routine) {
        Fiber fiber(
            [](this auto, Routine<T> routine) -> Routine<> { co_await std::move(routine); }(std::move(routine)));
        for (int i = 0; i < 300 && !fiber.IsTerminated(); ++i) game.Frames(1);
    }
    void GetLife() {
        game.own.Ask(backend::JoinTeam, {team});
        const auto asked = game.own.Ask(backend::RequestLivesInTeam, {.Amount = 5});
        ann.Ask(backend::SendLifeInTeam, {asked.LivesRequest->Id});
    }
    void GetInvitation() {
        WorldGame::Phone bob(game, "bob");
        bob.Ask(backend::CreateProfile, {.UserName = "Bob"});
        bob.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Banner = "Bee"}});
        bob.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    }
    int Lives() { return game.Get<economy::InventoryService>().Lives(); }
    // He leads a team, and so many would like to join it.
    void Lead(int others) {
        MyTeam& mine = game.Get<MyTeam>();
        game.own.Ask(backend::LeaveTeam);
        game.own.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Type = "closed", .Banner = "Bee"}});
        Finish(mine.Synchronize());
        for (int i = 0; i < others; ++i) {
            WorldGame::Phone other(game, fmt::format("other {}", i));
            other.Ask(backend::CreateProfile, {.UserName = "Bob"});
            other.Ask(backend::AskToJoinTeam, {mine.Get().Id});
        }
    }
    std::vector<LetterEntry*> Rows() {
        const auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
        return list.GetObject().FindAllBelow<LetterEntry>(engine::Inactive::Include);
    }

    WorldGame game;
    WorldGame::Phone ann{game, "ann"};
    std::string team;
    Mail* mail;
};

}  // namespace

// Whatever gets lost, and whichever of his phones he takes them with.
TEST_F(MailTest, ALifeIsTakenOnce) {
    GetLife();
    Finish(mail->Fetch());
    ASSERT_EQ(mail->CountLives(), 1);
    EXPECT_EQ(mail->Letters()[0].From.Name, "Ann");
    game.Get<economy::InventoryService>().Consume(economy::InventoryItem::Life, Lives(), "Test");

    game.own.losesAnswers = true;
    mail->TakeLives();
    game.Seconds(1);
    EXPECT_EQ(mail->CountLives(), 0);
    EXPECT_EQ(Lives(), 0) << "nobody knows yet whether he was the first";
    game.own.losesAnswers = false;
    game.backend.answers[backend::UseProfileInboxItem.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ClientConnectionError)}});
    };
    Finish(mail->Fetch());  // the list has come, without it, and nothing else
    game.backend.answers.erase(backend::UseProfileInboxItem.path);
    game.Kill();
    Start();
    Finish(mail->Fetch());
    EXPECT_EQ(Lives(), 1);
    Finish(mail->Fetch());
    EXPECT_EQ(Lives(), 1);
}

TEST_F(MailTest, WithoutALineAllStaysAsItWas) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    Finish(mail->Fetch());
    const size_t letters = mail->Letters().size();
    ASSERT_GT(letters, 0u);
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    Finish(mail->Fetch());
    game.backend.otherwise = answers;
    EXPECT_EQ(mail->Letters().size(), letters);
    Finish(mail->AskForNews());
    EXPECT_FALSE(mail->HasNews()) << "he has seen them all";
}

TEST_F(MailTest, WithoutANetworkNobodyAsksInVain) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    auto& line = engine::Phone::Get().reachability;
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    line = 0;
    auto& comesBack = game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground;
    comesBack.Raise();
    game.Seconds(2);
    game.backend.asked.clear();
    comesBack.Raise();
    game.Seconds(2);
    EXPECT_FALSE(Contains(game.backend.asked, std::string(backend::GetInboxNewItemsCount.path),
                          &backend::CloudRequest::endpoint));
    line = 2;
    game.backend.otherwise = answers;
    game.Seconds(1);
    EXPECT_TRUE(mail->HasNews()) << "as soon as there is one";
}

TEST_F(MailTest, WhatAnotherPlayerHasSeenHereIsNewsToThisOne) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    Finish(mail->Fetch());
    ASSERT_NE(mail->latest.Load().Time, "");
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    EXPECT_EQ(mail->latest.Load().Time, "");
}

TEST_F(MailTest, WhoComesBackToTheGameHearsAtOnceWhatHasComeIn) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(12);
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(2);
    ASSERT_TRUE(mail->HasNews());
    const auto hasSign = [&] {
        return std::ranges::any_of(game.Get<TeamWindow>().news, [](auto& has) { return has(); });
    };
    EXPECT_FALSE(hasSign()) << "his window has no inbox yet";
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    EXPECT_TRUE(hasSign());
}

TEST_F(MailTest, WhatHisFriendsSentWhileHeWasAwayIsThereAtTheFirstLook) {
    const auto teams = game.own.Ask(backend::SearchTeam, {{.MaxRequiredLevel = 0, .Full = false, .Type = "open"}});
    game.own.Ask(backend::JoinTeam, {teams.Teams.at(0).Id});
    game.own.Ask(backend::RequestLivesInTeam, {.Amount = 5});
    game.world->Travel(3600);
    Finish(mail->Fetch());
    EXPECT_GT(mail->CountLives(), 0);
}

TEST_F(MailTest, WhoTurnsAwayFromItHearsAtOnceWhatComesIn) {
    game.Get<TeamWindow>().Opened.Raise();
    game.Seconds(2);
    mail->isRead = true;
    game.Seconds(2);
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    mail->isRead = false;
    game.Seconds(2);
    EXPECT_TRUE(mail->HasNews());
}

// Else he would be asked once more, and told that there is no such request.
TEST_F(MailTest, WhatHeHasAnsweredStaysAnsweredWithoutALine) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    Finish(mail->Fetch());
    const auto find = [&] {
        const auto letters = mail->Letters();
        const auto found = std::ranges::find(letters, team, [](auto& letter) { return letter.Team.Id; });
        return found == letters.end() ? std::nullopt : std::optional(*found);
    };
    ASSERT_TRUE(find());
    Finish(mail->Answer(*find(), false));
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    Finish(mail->Fetch());
    game.backend.otherwise = answers;
    ASSERT_TRUE(find());
    EXPECT_EQ(find()->WasAccepted, false);
    Finish(mail->Fetch());
    EXPECT_FALSE(find());
}

TEST_F(MailTest, WhatHeHasAnsweredStaysAnsweredWhenAnOlderListArrives) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    Finish(mail->Fetch());
    const auto letter = mail->Letters().at(0);
    game.backend.secondsToAnswer = 2;
    Fiber fetching(mail->Fetch());
    game.Seconds(2.5f);  // the list is on its way
    game.backend.secondsToAnswer = 0;
    Finish(mail->Answer(letter, false));
    ASSERT_EQ(mail->Letters().at(0).WasAccepted, false);
    ASSERT_FALSE(fetching.IsTerminated());
    game.Seconds(5);
    ASSERT_TRUE(fetching.IsTerminated());
    EXPECT_EQ(mail->Letters().at(0).WasAccepted, false);
}

TEST_F(MailTest, WhatHasComeWhileTheWindowWasOpenIsKnownWhenItCloses) {
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const int before = mail->news;
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\nwait 1");
    EXPECT_EQ(mail->news, before + 1);

    game.Play("tap TeamMapButton\nuntil TeamView\nwait 1");
    const auto& sign = *game.Get<InboxSystem>().button->news;
    EXPECT_TRUE(sign.IsActive());
    game.backend.secondsToAnswer = 5;
    game.Play("tap InboxTabButton(Clone)\nstep 2");
    EXPECT_FALSE(sign.IsActive()) << "he looks";
}

TEST_F(MailTest, WhoeverHasRoomAgainMayTakeLives) {
    GetLife();
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    const auto mayTake = [&] { return !list.Find("lives")->Get<LetterEntry>()->claim->IsButtonDisabled(); };
    EXPECT_FALSE(mayTake()) << "he has all";
    game.Get<economy::InventoryService>().Consume(economy::InventoryItem::Life, 1, "Test");
    game.Frames(2);
    EXPECT_TRUE(mayTake());
    game.Get<economy::InventoryService>().Add(economy::InventoryItem::Life, 1, "Test");
    game.Frames(2);
    EXPECT_FALSE(mayTake());
}

// The service confirms them one by one.
TEST_F(MailTest, LivesFlyToTheirCounterTogether) {
    game.own.Ask(backend::JoinTeam, {team});
    WorldGame::Phone bob(game, "bob");
    bob.Ask(backend::CreateProfile, {.UserName = "Bob"});
    bob.Ask(backend::JoinTeam, {team});
    const auto asked = game.own.Ask(backend::RequestLivesInTeam, {.Amount = 5});
    for (auto* phone : {&ann, &bob}) phone->Ask(backend::SendLifeInTeam, {asked.LivesRequest->Id});
    game.Get<economy::InventoryService>().Consume(economy::InventoryItem::Life, 2, "Test");
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto& content = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>();
    const auto& counter = *content.GetObject().FindBelow<economy::InventoryLabel>()->label;
    const int before = Lives();
    int flights = 0;
    On flown{game.Get<economy::VisualInventory>().AnimationStarted, [&](auto&, int from, int to) {
                 ++flights;
                 EXPECT_EQ(from, before);
                 EXPECT_EQ(to, before + 2);
             }};
    game.backend.secondsToAnswer = 0.2f;
    content.list->Find("lives")->Get<LetterEntry>()->AcceptPressed.Raise();
    EXPECT_TRUE(content.list->Find("lives")) << "it shrinks first";
    game.Seconds(0.8f);
    EXPECT_EQ(counter.text, std::to_string(before));
    game.Seconds(2);
    EXPECT_EQ(counter.text, std::to_string(before + 2));
    EXPECT_EQ(flights, 1);
    EXPECT_FALSE(content.list->Find("lives"));
}

TEST_F(MailTest, WhoTakesHisLivesAsSoonAsHeSeesThemHasThem) {
    GetLife();
    GetInvitation();
    game.Get<economy::InventoryService>().Consume(economy::InventoryItem::Life, 1, "Test");
    const int before = Lives();
    game.ShowMap();
    game.Play(R"(tap TeamMapButton
        until TeamView
        wait 1
        tap InboxTabButton(Clone)
        tap LivesInboxEntry(Clone)/claim
        wait 3)");
    EXPECT_EQ(Lives(), before + 1);
}

TEST_F(MailTest, WhatComesToLieUnderHisFingerIsNotPressed) {
    GetLife();
    GetInvitation();
    game.Get<economy::InventoryService>().Consume(economy::InventoryItem::Life, 1, "Test");
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    const std::string invitation = mail->letters.at(0).Id;
    const auto reject = [&] { list.Find(invitation)->Get<LetterEntry>()->RejectPressed.Raise(); };
    list.Find("lives")->Get<LetterEntry>()->AcceptPressed.Raise();
    for (int i = 0; i < 100 && list.Find("lives"); ++i) game.Frames(1);
    ASSERT_FALSE(list.Find("lives"));
    reject();
    game.Seconds(1);
    EXPECT_FALSE(mail->letters.at(0).WasAccepted);
    reject();
    game.Seconds(1);
    EXPECT_EQ(mail->letters.at(0).WasAccepted, false);
}

// The inbox is fetched anew after each answer.
TEST_F(MailTest, HeMayAnswerOneAfterTheOther) {
    WorldGame::Phone bob(game, "bob");
    bob.Ask(backend::CreateProfile, {.UserName = "Bob"});
    bob.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Banner = "Bee"}});
    for (auto* phone : {&ann, &bob}) phone->Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto answered = mail->Letters();
    ASSERT_GE(answered.size(), 2u);
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    game.backend.secondsToAnswer = 0.3f;
    for (size_t i = 0; i < 2; ++i) {
        list.Find(answered[i].Id)->Get<LetterEntry>()->RejectPressed.Raise();
        game.Seconds(0.5f);
    }
    game.Seconds(4);
    for (auto& letter : mail->Letters())
        if (letter.Id == answered[0].Id || letter.Id == answered[1].Id) EXPECT_EQ(letter.WasAccepted, false);
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    for (auto& letter : mail->Letters())
        EXPECT_TRUE(letter.Id != answered[0].Id && letter.Id != answered[1].Id) << letter.Team.Name;
}

// His team is asked anew after each of them, and a slow answer to that keeps nobody waiting.
TEST_F(MailTest, TheOwnerLetsInOneAfterTheOther) {
    MyTeam& mine = game.Get<MyTeam>();
    game.own.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Type = "closed", .Banner = "Bee"}});
    Finish(mine.Synchronize());
    WorldGame::Phone bob(game, "bob"), cleo(game, "cleo");
    for (auto* phone : {&bob, &cleo}) {
        phone->Ask(backend::CreateProfile, {.UserName = "Bob"});
        phone->Ask(backend::AskToJoinTeam, {mine.Get().Id});
    }
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nuntil JoinRequestInboxEntry\nwait 1");
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    auto letters = mail->Letters();
    std::erase_if(letters, [](auto& letter) { return letter.Kind != LetterKind::Request; });
    ASSERT_GE(letters.size(), 2u);
    game.backend.secondsToAnswer = 2;
    for (size_t i = 0; i < 2; ++i) {
        list.Find(letters[i].Id)->Get<LetterEntry>()->AcceptPressed.Raise();
        game.Seconds(2.5f);
        EXPECT_FALSE(list.Find(letters[i].Id)->Get<LetterEntry>()->answers->IsActive());
    }
    game.Seconds(10);
    EXPECT_GE(mine.Get().MembersCount, 3);
    EXPECT_GE((*game.Get<analytics::Analytics>().Last("teamJoined"))["TeamSize"].Int(), 3) << "as they are now";
}

TEST_F(MailTest, WhoeverIsInvitedIsLetIn) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    Finish(mail->AskForNews());
    EXPECT_TRUE(mail->HasNews());
    Finish(mail->Fetch());
    EXPECT_FALSE(mail->HasNews()) << "he has seen it";
    const auto letters = mail->Letters();
    const auto invitation = std::ranges::find(letters, team, [](auto& letter) { return letter.Team.Id; });
    ASSERT_NE(invitation, letters.end());
    Finish(mail->Answer(*invitation, true));
    EXPECT_EQ(game.Get<MyTeam>().Get().Id, team);
}

TEST_F(MailTest, WhoIsInvitedIntoATeamThatIsFullByNowIsToldSo) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    for (int i = 1; i < backend::mostTeamMembers; ++i)
        game.world->teams->Enter(team, fmt::format("other-{}", 9000 + i), game.world->Now());
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto letters = mail->Letters();
    const auto invitation = std::ranges::find(letters, team, [](auto& letter) { return letter.Team.Id; });
    ASSERT_NE(invitation, letters.end());
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    list.Find(invitation->Id)->Get<LetterEntry>()->AcceptPressed.Raise();
    game.Play("until BasicDialogView\nwait 1");
    EXPECT_EQ(game.View<views::BasicDialogView>()->description->text, "The team you tried to join is already full.");
}

TEST_F(MailTest, WhoWasLetInWithoutHearingOfItSeesIt) {
    ann.Ask(backend::CreateInviteToTeam, {game.Get<MyTeam>().ProfileId()});
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nwait 1");
    const auto letters = mail->Letters();
    const auto invitation = std::ranges::find(letters, team, [](auto& letter) { return letter.Team.Id; });
    ASSERT_NE(invitation, letters.end());
    game.own.Ask(backend::AcceptInviteToTeam, {invitation->Id});  // as if its answer had got lost
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    list.Find(invitation->Id)->Get<LetterEntry>()->AcceptPressed.Raise();
    game.Seconds(2);
    EXPECT_FALSE(game.View<views::BasicDialogView>()) << "all is well";
    EXPECT_EQ(game.Get<MyTeam>().Get().Id, team);
    EXPECT_FALSE(Contains(mail->Letters(), invitation->Id, &Letter::Id));
}

// The next row would come to lie under his finger.
TEST_F(MailTest, WhomHeHasAnsweredKeepsHisPlaceUntilHeLooksAnew) {
    MyTeam& mine = game.Get<MyTeam>();
    game.own.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Type = "closed", .Banner = "Bee"}});
    Finish(mine.Synchronize());
    WorldGame::Phone bob(game, "bob"), cleo(game, "cleo");
    const auto knock = [&](auto& phone, const char* name) {
        phone.Ask(backend::CreateProfile, {.UserName = name});
        phone.Ask(backend::AskToJoinTeam, {mine.Get().Id});
        game.Seconds(1);
    };
    knock(bob, "Bob");
    knock(cleo, "Cleo");
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nuntil JoinRequestInboxEntry\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<InboxTabContent>()->list;
    const auto names = [&] {  // of the first: more come by and by
        std::string all;
        for (auto* row : Rows() | std::views::take(3)) all += row->nameLabel->text + " ";
        return all;
    };
    ASSERT_EQ(names(), "Bob Cleo ");
    const auto first = [&] { return Rows().at(0); };
    const float height = first()->GetTransform().Position().y;
    first()->AcceptPressed.Raise();
    game.Seconds(2);
    EXPECT_EQ(names(), "Bob Cleo ");
    EXPECT_FALSE(first()->answers->IsActive());
    ann.Ask(backend::CreateInviteToTeam, {mine.ProfileId()});  // the service tells invitations first
    game.Seconds(62);
    EXPECT_EQ(names(), "Bob Cleo Night Owls ");
    EXPECT_EQ(first()->GetTransform().Position().y, height);
    game.Play("tap InboxTabButton(Clone)\nwait 1");
    EXPECT_FALSE(names().contains("Bob")) << names();
}

TEST_F(MailTest, NothingMovesWhileHeReadsThoughAllIsFetchedAnew) {
    GetLife();
    Lead(8);  // more than fit on the screen
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nuntil JoinRequestInboxEntry\nwait 1");
    const auto heights = [&] {
        std::vector<float> all;
        for (auto* row : Rows()) all.push_back(row->GetTransform().Position().y);
        return all;
    };
    const auto before = heights();
    ASSERT_GE(before.size(), 9u);
    mail->Refresh();
    game.Seconds(2);
    EXPECT_EQ(heights(), before);
}

// They are the first that he sees when he looks anew.
TEST_F(MailTest, LivesThatComeWhileHeReadsLieBelow) {
    GetLife();
    Lead(8);
    auto& inbox = game.backend.answers[backend::GetProfileInbox.path];
    inbox = [](const Json&) { return Json(Json::Object{{"returnCode", 0}, {"profileInbox", Json::Array{}}}); };
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView\ntap InboxTabButton(Clone)\nuntil JoinRequestInboxEntry\nwait 1");
    const auto* first = Rows().at(0);
    const float height = first->GetTransform().Position().y;
    game.backend.answers.erase(backend::GetProfileInbox.path);
    mail->Refresh();
    game.Seconds(2);
    ASSERT_EQ(mail->CountLives(), 1);
    EXPECT_TRUE(Rows().back()->claim);
    EXPECT_EQ(first->GetTransform().Position().y, height);
    game.Play("tap InboxTabButton(Clone)\nwait 1");
    EXPECT_TRUE(Rows().front()->claim);
    EXPECT_EQ(Rows().front()->GetTransform().Position().y, height);
}

TEST_F(MailTest, WhoeverAnswersWhatIsNoLongerThereIsToldSo) {
    MyTeam& mine = game.Get<MyTeam>();
    game.own.Ask(backend::CreateTeam, {{.Name = "Early Birds", .Type = "closed", .Banner = "Bee"}});
    Finish(mine.Synchronize());
    ann.Ask(backend::CreateInviteToTeam, {mine.ProfileId()});
    WorldGame::Phone bob(game, "bob");
    bob.Ask(backend::CreateProfile, {.UserName = "Bob"});
    bob.Ask(backend::AskToJoinTeam, {mine.Get().Id});
    Finish(mail->Fetch());
    const auto letters = mail->Letters();
    bob.Ask(backend::JoinTeam, {team});
    ann.Ask(backend::LeaveTeam);
    for (auto& letter : letters)
        for (const bool accepts : {false, true}) {
            const bool isRequest = letter.Kind == LetterKind::Request;
            if (!isRequest && letter.Team.Id != team) continue;
            Fiber answering([](this auto, Mail& mail, Letter letter, bool accepts) -> Routine<> {
                co_await mail.Answer(letter, accepts);
            }(*mail, letter, accepts));
            if (!isRequest && accepts) game.Play("tap SwitchTeamView(Clone)/dialog/switch");
            EXPECT_EQ(game.Await<views::BasicDialogView>().description->text,
                      isRequest ? "This request is no longer there." : "This invitation is no longer there.");
            game.Play("wait 1\ntap BasicDialogView(Clone)/panel/first\nwait 1");
        }
}

}  // namespace features::teams
