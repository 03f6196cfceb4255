#include "game/features/teams/help/Help.h"

#include "engine/graphics/Device.h"
#include "engine/scene/Scene.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/economy/QuickRewards.h"
#include "game/economy/TimedItems.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/help/HelpLesson.h"
#include "game/levelplay/Boosters.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "service/Teams.h"

namespace features::teams {

TEST(PleaTest, BoostersLastAsLongAsTheHighestTierThatIsReached) {
    backend::InventoryTierItemDTO claimed{
        .Type = "BoosterRocket_Unlimited,,BoosterBomb_Unlimited", .Tiers = {{5, 30}, {10, 60}}, .ReceivedHelps = 7};
    const auto won = WonBoosters(claimed);
    ASSERT_EQ(won.size(), 2u);
    EXPECT_EQ(won[1].ItemId, "BoosterBomb_Unlimited");
    EXPECT_EQ(won[1].Amount, 1800);
    claimed.ReceivedHelps = 4;
    EXPECT_TRUE(WonBoosters(claimed).empty());
    claimed.ReceivedHelps = 99;
    EXPECT_EQ(WonBoosters(claimed)[0].Amount, 3600);
}

TEST(PleaTest, WhatAsksForNobodysHelpCanBeTakenAtOnce) {
    EXPECT_TRUE(Plea::From(backend::TierBoostersRequestDTO{}).CanBeClaimed());
    EXPECT_FALSE(Plea::From(backend::TierBoostersRequestDTO{.Tiers = {{1, 30}}}).CanBeClaimed());
}

namespace {

class HelpTest : public testing::Test {
protected:
    HelpTest() {
        Start();
        game.ShowMap();
        game.Play(
            "tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView\nwait 1\n"
            "tap JoinTeamListEntry(Clone)/join\nuntil ChatTabContent\nwait 2");
    }
    void Start() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        help = &game.Get<HelpSystem>().help;
        game.Get<levelplay::BoosterModel>();  // makes time of boosters that cost nothing for a while
        game.Seconds(1);
    }
    int Coins() { return game.Get<economy::InventoryService>().Coins(); }
    Plea Find(HelpKind kind, bool isOwn) {
        auto& chat = game.Get<Chat>();
        std::vector<Plea> all;
        for (auto& request : chat.LifeRequests()) all.push_back(Plea::From(request));
        for (auto& request : chat.BoosterRequests()) all.push_back(Plea::From(request));
        for (auto& plea : all)
            if (plea.Kind == kind && (plea.By.Id == game.Get<MyTeam>().ProfileId()) == isOwn) return plea;
        return {};
    }
    void GetBoosters() {  // that wait to be taken
        game.Play("tap foot/choices/ask\ntap RequestSelectorView(Clone)/dialog/boosters/ask\nwait 1");
        game.world->Travel(3600);
        game.Seconds(7);
        const Plea plea = Find(HelpKind::Boosters, true);
        ASSERT_TRUE(plea.CanBeClaimed());
        game.Get<ChatRows>().Wanted.Raise(plea.Id);  // others may have said a lot since
        game.Seconds(1);
    }
    WorldGame game;
    Help* help;
};

}  // namespace

TEST_F(HelpTest, WhoeverHelpsGetsCoinsOnce) {
    const Plea plea = Find(HelpKind::Lives, false);
    ASSERT_FALSE(plea.Id.empty()) << "somebody always needs lives";
    game.Get<ChatRows>().Wanted.Raise(plea.Id);
    game.Seconds(1);
    game.Play("tap OtherLivesRequestMessage(Clone)/help");
    const auto coins = [] { return engine::Scene::FindFirst<economy::QuickRewardUISpriteEffect>(); };
    for (int frame = 0; frame < 120 && !coins(); ++frame) game.Frames(1);
    EXPECT_TRUE(coins());
    EXPECT_FALSE(engine::Scene::FindFirst<views::SpinnerView>()) << "they would rise behind it";
    game.Play("wait 2\ntap OtherLivesRequestMessage(Clone)/help\nwait 2");
    EXPECT_EQ(Coins(), 10);
    EXPECT_TRUE(help->HasGiven(plea));
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");  // he reads that he has helped before
}

TEST_F(HelpTest, WhileHeIsThankedHeMayHelpTheNextOne) {
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    ann.Ask(backend::JoinTeam, {game.Get<MyTeam>().Get().Id});
    ann.Ask(backend::RequestLivesInTeam, {.Amount = 5});
    game.Seconds(6);
    std::vector<std::string> pleas;
    for (auto& request : game.Get<Chat>().LifeRequests()) pleas.push_back(request.Id);
    ASSERT_GE(pleas.size(), 2u);
    auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    for (size_t i = pleas.size() - 2; i < pleas.size(); ++i) {
        auto& entry = *list.Find(pleas[i])->Get<PleaEntry>();
        entry.HelpPressed.Raise();
        game.Seconds(0.2f);
        entry.HelpPressed.Raise();  // a finger that is too quick
        game.Seconds(0.1f);
    }
    game.Seconds(4);
    EXPECT_EQ(Coins(), 20);
    EXPECT_FALSE(game.View<views::BasicDialogView>());
    EXPECT_EQ(game.Get<ChatRows>().Holders, 0);
}

TEST_F(HelpTest, TheFirstRequestForBoostersIsPointedAtUntilThePlayerHasSeenIt) {
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
    ann.Ask(backend::RequestTierBoostersInTeam, {.Tiers = {{3, 15}}, .Type = "BoosterRocket_Unlimited"});
    auto& lesson = game.Get<HelpLesson>();
    game.own.Ask(backend::LeaveTeam);
    game.own.Ask(backend::JoinTeam, {team});
    game.Play(
        "tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil BoosterHelpTutorialView\nwait 1");
    ASSERT_TRUE(game.View<BoosterHelpTutorialView>());
    EXPECT_EQ(game.Get<ChatRows>().Holders, 1);
    EXPECT_FALSE(lesson.seen.Load().IsSeen);
    game.View<TeamView>()->Close();  // as when the line breaks
    game.Play("gone TeamView\ngone BoosterHelpTutorialView\nwait 1");
    EXPECT_FALSE(lesson.seen.Load().IsSeen);
    game.Play("tap TeamMapButton\nuntil BoosterHelpTutorialView\nwait 1");
    const Object& button = game.View<TeamView>()->GetObject().FindBelow<PleaEntry>()->help->GetObject();
    const Object& hole = game.View<BoosterHelpTutorialView>()->helpButtonHole->GetObject();
    const Vec2 screen = engine::Device::ScreenSize();
    for (const float height : {1.2f, 1.f}) {
        engine::Device::SetScreenSize(screen * Vec2(1, height));
        game.Seconds(0.5f);
        EXPECT_LT(glm::distance(Vec2(button.transform.Position()), Vec2(hole.transform.Position())), 1) << height;
    }
    game.Play("tap BoosterHelpTutorialView(Clone)/helpButtonHole\ngone BoosterHelpTutorialView\nwait 3");
    EXPECT_EQ(Coins(), 10) << "the press went through to the request";
    EXPECT_EQ(game.Get<ChatRows>().Holders, 0);
    game.Seconds(30);
    EXPECT_FALSE(game.View<BoosterHelpTutorialView>());
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    EXPECT_FALSE(lesson.seen.Load().IsSeen) << "who plays on this phone next knows nothing of it";
}

TEST_F(HelpTest, NothingIsPointedAtWhileHeChoosesWhatToAskFor) {
    game.Get<HelpLesson>();
    WorldGame::Phone ann(game, "ann");
    ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
    ann.Ask(backend::JoinTeam, {game.Get<MyTeam>().Get().Id});
    game.Play("tap foot/choices/ask\nuntil RequestSelectorView");
    ann.Ask(backend::RequestTierBoostersInTeam, {.Tiers = {{3, 15}}, .Type = "BoosterRocket_Unlimited"});
    game.Seconds(8);
    EXPECT_FALSE(game.View<BoosterHelpTutorialView>());
    for (int i = 0; i < 20; ++i)
        game.world->teams->Say(game.Get<MyTeam>().Get().Id, "other-31", "text", std::to_string(i), game.world->Now());
    game.Seconds(6);
    game.View<RequestSelectorView>()->ClosePressed.Raise();
    game.Play("until BoosterHelpTutorialView\nwait 1");
    const auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
    EXPECT_FALSE(list.IsAtBottom());
    game.Play("tap BoosterHelpTutorialView(Clone)/safe/continue\nwait 1");
    EXPECT_TRUE(list.IsAtBottom()) << "he sees what is said to him";
}

TEST_F(HelpTest, WhatTheServiceHidesCanNeitherBeSeenNorAskedFor) {
    game.Configure(R"({"TeamChatFiltering": {"filteredMessageTypes": [1, 2]}})");
    game.Seconds(1);
    auto& content = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>();
    EXPECT_FALSE(content.list->Find(Find(HelpKind::Lives, false).Id));
    EXPECT_FALSE(content.choices->FindChild("message")->IsActive());
    EXPECT_NEAR(content.choices->FindChild("ask")->transform.Position().x, content.GetTransform().Position().x, 0.1f);
    game.Play("tap ask\nuntil RequestSelectorView");
    EXPECT_FALSE(game.View<RequestSelectorView>()->lives->IsActive());
    EXPECT_TRUE(game.View<RequestSelectorView>()->boosters->IsActive());
}

TEST_F(HelpTest, WhatHeIsAskedGoesWithHisTeam) {
    game.Play("tap foot/choices/ask\nuntil RequestSelectorView\nwait 1");
    auto& mine = game.Get<MyTeam>();
    const TeamDTO team = mine.Get();
    mine.Set({});  // the owner has removed him
    game.Play("gone RequestSelectorView");
    mine.Set(team);
    game.Play(R"(until ChatTabContent
        tap TeamView(Clone)/safe/head
        tap AboutMyTeamView(Clone)/panel/info/member/leave
        until LeaveView
        wait 1)");
    mine.Set({});
    game.Play("gone LeaveView\ngone AboutMyTeamView");
    EXPECT_FALSE(game.View<views::BasicDialogView>());
}

TEST_F(HelpTest, ABoosterThatTheSettingsNameTwiceIsSeenOnce) {
    game.Configure(R"({"Teams": {"Enabled": true, "Enable Boosters Help Requests": true, "HelpBoosters": [
        {"Type": "BoosterRocket_Unlimited"}, {"Type": "BoosterRocket_Unlimited"}, {"Type": "BoosterBomb_Unlimited"}]}})");
    game.Play("tap foot/choices/ask\nuntil RequestSelectorView");
    const auto& items = game.View<RequestSelectorView>()->items;
    EXPECT_EQ(std::ranges::count_if(items, [](auto& item) { return item->GetObject().IsActive(); }), 2);
}

TEST_F(HelpTest, ASingleBoosterStandsInTheMiddle) {
    game.Configure(R"({"Teams": {"Enabled": true, "Enable Boosters Help Requests": true,
                                 "HelpBoosters": [{"Type": "BoosterBomb_Unlimited"}]}})");
    game.Play("tap foot/choices/ask\nuntil RequestSelectorView");
    for (auto& item : game.View<RequestSelectorView>()->items) {
        const bool isInMiddle = item->GetTransform().LocalPosition().x == 0;
        EXPECT_EQ(item->GetObject().IsActive(), isInMiddle);
    }
}

TEST_F(HelpTest, WhoCanAskForNothingIsNotOfferedIt) {
    for (auto* boosters :
         {R"("BoosterTiers": [])",
          R"("BoosterTiers": [{"Helps": 1, "Duration": 5}], "HelpBoosters": [{"Type": "OfNextYear"}])"}) {
        game.Configure(R"({"Teams": {"Enabled": true, "Available Level": 0, "Unlocked Level": 0,
                                     "Enable Boosters Help Requests": true, )" +
                       std::string(boosters) + R"(}, "TeamChatFiltering": {"filteredMessageTypes": [2]}})");
        game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil ChatTabContent\nwait 2");
        const auto& content = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>();
        EXPECT_FALSE(content.choices->FindChild("ask")->IsActive()) << boosters;
    }
}

TEST_F(HelpTest, LivesAreAskedForOnceInAWhile) {
    game.Play("tap foot/choices/ask\ntap RequestSelectorView(Clone)/dialog/lives/ask\nwait 1");
    EXPECT_EQ(Find(HelpKind::Lives, true).Amount, 5);
    EXPECT_NEAR(static_cast<double>(help->SecondsLeft(HelpKind::Lives)), 14400, 5);
    EXPECT_EQ(help->SecondsLeft(HelpKind::Boosters), 0);
    game.Play(
        "tap foot/choices/ask\nuntil RequestSelectorView\ntap RequestSelectorView(Clone)/dialog/lives/ask\nwait 1");
    ASSERT_TRUE(game.View<RequestSelectorView>()) << "it says how long he has to wait";
    EXPECT_EQ(game.View<RequestSelectorView>()->amount->text, "+5");
    EXPECT_EQ(game.Get<Chat>().LifeRequests().back().Amount, 5);
    game.Configure(R"({"Teams": {"Enabled": true, "Request Cooldown Duration": 600}})");
    help->LimitPauses();
    EXPECT_NEAR(static_cast<double>(help->SecondsLeft(HelpKind::Lives)), 600, 5) << "an operator has shortened it";
    game.Seconds(2);
    const std::string left = game.View<RequestSelectorView>()->askForLives->Title();
    EXPECT_TRUE(left.starts_with("09:5")) << left << " without hours";
    for (auto* noTime : {"9223372036854775807", "-9223372036854775807", "6 o'clock"}) {
        for (auto& [kind, end] : help->state->PauseEnds) end = noTime;
        EXPECT_EQ(help->SecondsLeft(HelpKind::Lives), 0) << noTime;
    }
}

TEST_F(HelpTest, WhoTriesAgainAsksForWhatThereIsByThen) {
    const auto answers = std::exchange(game.backend.otherwise, nullptr);  // no line just then
    Fiber asking{[](this auto, Help& help) -> Routine<> { co_await help.Ask(HelpKind::Boosters); }(*help)};
    game.Await<views::BasicDialogView>();
    game.Configure(R"({"Teams": {"Enabled": true, "BoosterTiers": [{"Helps": 2, "Duration": 7}],
                                 "HelpBoosters": [{"Type": "BoosterBomb_Unlimited", "Amount": 1}]}})");
    game.backend.otherwise = answers;
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 7");
    ASSERT_EQ(Find(HelpKind::Boosters, true).Tiers.size(), 1u);
    EXPECT_EQ(Find(HelpKind::Boosters, true).Tiers[0].Reward, 7);
    EXPECT_EQ(Find(HelpKind::Boosters, true).Items, std::vector<std::string>{"BoosterBomb_Unlimited"});
}

// The chat does not answer, so the request is still there.
TEST_F(HelpTest, WhoTakesHisBoostersTwiceIsToldThatHeHasThem) {
    GetBoosters();
    game.backend.answers[backend::GetTeamChat.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ValidationError)}});
    };
    game.Play(R"(tap MyBoosterRequestMessage(Clone)/claim
        until BasicRewardView
        dismiss BasicRewardView(Clone)/touch
        tap MyBoosterRequestMessage(Clone)/claim)");
    EXPECT_EQ(game.Await<views::BasicDialogView>().title->text, "Already claimed");
}

// He can't ask again yet, but something waits for him.
TEST_F(HelpTest, WhoAsksForBoostersThatHeHasGotSeesThem) {
    GetBoosters();
    for (int i = 0; i < 8; ++i) game.Get<Chat>().Say("Hello!");  // they stand further up now
    game.Seconds(3);
    game.Play(R"(tap foot/choices/ask
        tap RequestSelectorView(Clone)/dialog/boosters/ask
        gone RequestSelectorView
        wait 1)");
    EXPECT_FALSE(game.View<views::BasicDialogView>());
    game.Play("tap MyBoosterRequestMessage(Clone)/claim\nuntil BasicRewardView");
}

TEST_F(HelpTest, WhoLeavesIsToldOfBoostersThatHeHasNotTaken) {
    constexpr const char* warning = "Your gifts in the chat will be lost.";
    const auto question = [&] {
        game.Play(R"(tap TeamView(Clone)/safe/head
            tap AboutMyTeamView(Clone)/panel/info/member/leave
            until LeaveView
            wait 1)");
        const std::string words = game.View<LeaveView>()->words->text;
        game.Play("tap LeaveView(Clone)/dialog/stay\ngone LeaveView\nkey escape\ngone AboutMyTeamView");
        return words;
    };
    EXPECT_FALSE(question().contains(warning));
    GetBoosters();
    EXPECT_TRUE(question().contains(warning)) << question();
    game.Play(R"(tap MyBoosterRequestMessage(Clone)/claim
        until BasicRewardView
        dismiss BasicRewardView(Clone)/touch
        wait 1)");
    EXPECT_FALSE(question().contains(warning));
}

TEST_F(HelpTest, WhoComesAfterALongTalkSeesHisBoostersAtOnce) {
    GetBoosters();
    const auto talk = [&] {
        for (int i = 0; i < 5; ++i) game.Get<Chat>().Say("Hello!");
        game.Seconds(3);
    };
    const auto isLast = [&] {
        auto& list = *game.View<TeamView>()->GetObject().FindBelow<ChatTabContent>()->list;
        const int index = list.Find(Find(HelpKind::Boosters, true).Id)->SiblingIndex();
        return list.IsAtBottom() && index == std::ssize(list.Panel().ScrollRoot->Children()) - 1;
    };
    talk();
    EXPECT_FALSE(isLast()) << "nothing moves while he talks";
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil ChatTabContent\nwait 2");
    EXPECT_TRUE(isLast());
    talk();
    game.world->Travel(3600);  // with the phone in his pocket
    game.Seconds(7);
    game.Play("tap MyBoosterRequestMessage(Clone)/claim\nuntil BasicRewardView");
}

// The answer gets lost, and the game is closed before it could ask again.
TEST_F(HelpTest, BoostersThatTheServiceHasHandedOutArrive) {
    GetBoosters();
    game.own.losesAnswers = true;
    game.Play("tap MyBoosterRequestMessage(Clone)/claim\nwait 2");
    game.own.losesAnswers = false;
    auto seconds = [&] { return game.Get<economy::UnlimitedItemsService>().GetTimeLeft("BoosterRocket_Unlimited"); };
    EXPECT_EQ(seconds(), 0);
    game.Kill();
    Start();
    std::set<std::string> causes;
    const On added{game.Get<economy::InventoryService>().InventoryChanged,
                   [&](auto& change) { causes.insert(change.ProductOrCause.value_or("")); }};
    game.ShowMap();
    game.Play("tap TeamMapButton\nuntil TeamView");
    for (int i = 0; i < 60 && seconds() == 0; ++i) game.Seconds(1);
    EXPECT_GT(seconds(), 800);
    EXPECT_TRUE(causes.contains("UnclaimedTeamDonation")) << fmt::format("{}", fmt::join(causes, " "));
    EXPECT_TRUE(help->Unheard().empty());
}

}  // namespace features::teams
