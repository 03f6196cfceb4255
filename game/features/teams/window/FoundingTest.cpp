#include "game/features/teams/window/Founding.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/teams/window/TeamTabs.h"
#include "game/features/teams/window/spare/TeamSettings.h"

namespace features::teams {

TEST(LevelStepsTest, ATeamAsksForNoMoreThanItsFounderHasWon) {
    const LevelSteps steps{.least = 74, .step = 50, .won = 120};  // 49, 99, 149 …: shown as 50, 100, 150
    EXPECT_EQ(steps.Closest(120), 99);
    EXPECT_EQ(steps.Next(99), 99);
    EXPECT_EQ(steps.Previous(99), 74);
    EXPECT_EQ(steps.Previous(74), 74);
    EXPECT_EQ((LevelSteps{74, 50, 149}.Closest(149)), 149);
    EXPECT_EQ((LevelSteps{14, 10, 14}.Next(14)), 14) << "there is nothing between";
    // Who has got it from a better player.
    EXPECT_EQ(steps.Next(299), 299);
    EXPECT_EQ(steps.Previous(299), 199);
}

namespace {

class FoundingTest : public testing::Test {
protected:
    FoundingTest() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        inventory.Add(economy::InventoryItem::Coin, 700, "Test");
        founding = &game.Get<TeamWindow>().founding;
        game.Seconds(1);
        game.ShowMap();
        game.Play(
            "tap TeamMapButton\ntap ProfileEditView(Clone)/dialog/save\nuntil TeamView\nwait 1\n"
            "tap TeamCreationTabButton(Clone)\nwait 1");
    }
    void FillForm() {
        game.Play(R"(tap form/name
            type Busy Bees!
            key return
            tap form/change
            tap BannerSelectView(Clone)/dialog/choose
            wait 1)");
    }
    void EditNewTeam() {
        game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Description = "We hum.", .Banner = "Moon"}});
        game.Play(R"(tap TeamView(Clone)/safe/close
            gone TeamView
            tap TeamMapButton
            until TeamView
            wait 1
            tap TeamView(Clone)/safe/head
            wait 1
            tap AboutMyTeamView(Clone)/panel/info/owner/edit
            wait 1)");
    }

    WorldGame game;
    economy::InventoryService& inventory = game.Get<economy::InventoryService>();
    MyTeam& mine = game.Get<MyTeam>();
    Founding* founding;
};

}  // namespace

TEST_F(FoundingTest, ATeamIsPaidForOnceThereIsOne) {
    game.Play("tap form/create\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    FillForm();
    game.backend.answers[backend::CreateTeam.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ValidationError)}});
    };
    game.Play(
        "tap form/create\ntap BasicDialogView(Clone)/panel/first\ntap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_EQ(inventory.Coins(), 700) << "it was refused";
    game.backend.answers.erase(backend::CreateTeam.path);
    // The window may close meanwhile.
    game.Play("tap form/create\ntap BasicDialogView(Clone)/panel/first");
    game.View<TeamView>()->Close();
    game.Seconds(3);
    EXPECT_EQ(inventory.Coins(), 200);
    EXPECT_TRUE(mine.IsOwner());
    EXPECT_EQ(mine.Get().Name, "Busy Bees!");
    EXPECT_EQ(mine.Get().Banner, BannersOf(game.Get<TeamAssets>()).banners.front().id);
    const auto told = *game.Get<analytics::Analytics>().Last("teamCreated");
    EXPECT_EQ(told["TeamName"].Text(), "Busy Bees!");
    EXPECT_EQ(told["LevelRequirement"].Int(), 20) << "as the player counts";
}

// The service has founded it, and he gives up before he hears of that.
TEST_F(FoundingTest, ATeamThatHeNeverHeardOfIsPaidForOnceItIsHis) {
    FillForm();
    game.own.losesAnswers = true;
    game.Play(R"(tap form/create
        tap BasicDialogView(Clone)/panel/first
        wait 1
        tap BasicDialogView(Clone)/panel/second
        gone TeamView)");
    game.own.losesAnswers = false;
    EXPECT_EQ(inventory.Coins(), 700);
    EXPECT_FALSE(mine.IsMember());
    game.Play("tap TeamMapButton\nuntil TeamView\nwait 1");
    EXPECT_TRUE(mine.IsOwner());
    EXPECT_EQ(inventory.Coins(), 200);
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil TeamView\nwait 1");
    EXPECT_EQ(inventory.Coins(), 200) << "once";
}

TEST_F(FoundingTest, WhoIsInATeamAlreadySeesIt) {
    FillForm();
    game.own.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}});  // on his other phone
    game.Play(R"(tap form/create
        tap BasicDialogView(Clone)/panel/first
        wait 1
        tap BasicDialogView(Clone)/panel/first
        wait 2)");
    EXPECT_EQ(mine.Get().Name, "Night Owls");
    EXPECT_EQ(inventory.Coins(), 700);
}

TEST_F(FoundingTest, ATeamWhoseAnswerDoesNotNameItIsPaidForAtTheNextLook) {
    game.backend.answers[backend::CreateTeam.path] = [&](const Json&) {
        game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Moon"}});
        return Json(Json::Object{{"returnCode", 0}});
    };
    Fiber founded{founding->Found({.Name = "Busy Bees", .Banner = "Moon"})};
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_EQ(inventory.Coins(), 700);
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil TeamView\nwait 1");
    EXPECT_TRUE(mine.IsOwner());
    EXPECT_EQ(inventory.Coins(), 200);
}

TEST_F(FoundingTest, WhoHasSpentHisCoinsMeanwhileKeepsTheRest) {
    const backend::TeamSettingsDTO team{.Name = "Busy Bees", .Banner = "Moon"};
    founding->order.Keep({team, 500});
    inventory.Consume(economy::InventoryItem::Coin, 201, "Test");
    game.own.Ask(backend::CreateTeam, {team});
    game.Wait(mine.Synchronize());
    founding->PayForUnheard();
    EXPECT_TRUE(mine.IsOwner());
    EXPECT_EQ(inventory.Coins(), 499);
}

// He had no line here, and has founded it on the other one, whose progress has arrived.
TEST_F(FoundingTest, ATeamIsPaidForOnOneOfHisPhones) {
    const backend::TeamSettingsDTO team{.Name = "Busy Bees", .Banner = "Moon"};
    founding->order.Keep({team, 500});
    founding->record->Paid = game.own.Ask(backend::CreateTeam, {team}).Team->Id;
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView\ntap TeamMapButton\nuntil OverviewTabContent");
    EXPECT_TRUE(mine.IsOwner());
    EXPECT_EQ(inventory.Coins(), 700);
}

TEST_F(FoundingTest, WhatWasChangedIsSeenThoughTheLineBreaksThen) {
    EditNewTeam();
    game.Play("tap EditView(Clone)/dialog/type/left");
    game.backend.answers[backend::UpdateTeam.path] = [&](const Json& wanted) {
        game.backend.answers[backend::GetTeam.path] = [](const Json&) {
            return Json(Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ValidationError)}});
        };
        return game.own.Ask(backend::UpdateTeam.path, wanted);
    };
    game.Play("tap EditView(Clone)/dialog/save\ngone EditView");
    EXPECT_EQ(mine.Get().Type, backend::TeamType::closed);
    EXPECT_EQ(mine.Get().Name, "Busy Bees");
    EXPECT_EQ(mine.Get().Description, "We hum.");
}

// Her other phone has closed it meanwhile.
TEST_F(FoundingTest, AFormChangesOnlyWhatWasChangedInIt) {
    EditNewTeam();
    game.Play(R"(tap EditView(Clone)/dialog/change
        tap BannerSelectorWidget(Clone)
        tap BannerSelectView(Clone)/dialog/choose
        wait 1)");
    game.own.Ask(backend::UpdateTeam,
                 {{.Name = "Busy Bees", .Description = "We hum softly.", .Type = "closed", .Banner = "Moon"}});
    game.Play("tap EditView(Clone)/dialog/save\ngone EditView");
    for (const TeamDTO& team : {*game.own.Ask(backend::GetTeam).Team, mine.Get()}) {
        EXPECT_EQ(team.Type, backend::TeamType::closed);
        EXPECT_EQ(team.Description, "We hum softly.");
        EXPECT_EQ(team.Name, "Busy Bees");
        EXPECT_EQ(team.Banner, BannersOf(game.Get<TeamAssets>()).banners.front().id);
    }
}

TEST_F(FoundingTest, ATeamKeepsSettingsForOthers) {
    auto& calls = game.Get<TeamCalls>();
    EXPECT_TRUE(game.Wait(PatchSettings(calls, Json::Object{{"cake", 3}})).IsNull()) << "he leads none";
    game.own.Ask(backend::CreateTeam, {{.Name = "Busy Bees", .Banner = "Moon"}});
    game.Wait(PatchSettings(calls, Json::Object{{"cake", 3}, {"bread", 1}}));
    EXPECT_EQ(game.Wait(PatchSettings(calls, Json::Object{{"tea", 2}}, Json::Object{{"bread", true}})).Write(),
              R"({"cake":3,"tea":2})");
}

TEST_F(FoundingTest, ItSaysWhyNot) {
    EXPECT_EQ(founding->WhyNot({.Name = "  "}), "You need to choose a name for your team.");
    EXPECT_EQ(founding->WhyNot({.Name = " ab "}), "Your team's name needs to be at least 3 characters long.");
    EXPECT_EQ(founding->WhyNot({.Name = " abc "}), "You need to choose a banner for your team.");
    EXPECT_EQ(founding->WhyNot({.Name = "abc", .Banner = "Bee"}), "");
    inventory.Consume(economy::InventoryItem::Coin, 201, "Test");
    EXPECT_EQ(founding->WhyNot({.Name = "abc", .Banner = "Bee"}), "You need 500 coins to create a team.");
}

}  // namespace features::teams
