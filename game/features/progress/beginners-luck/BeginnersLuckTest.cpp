#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "game/backend/LiveContent.h"
#include "game/composition/LifeCycle.h"
#include "game/content/BundleDatabases.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/progress/beginners-luck/BeginnersLuckSystem.h"
#include "game/levelplay/EndOfContent.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/StartView.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"

namespace features::beginners_luck {
namespace {

using levelplay::LevelEndState;

class BeginnersLuckTest : public testing::Test {
protected:
    BeginnersLuckTest() { Begin("luck-1"); }
    void Begin(const char* event, const char* popUps = "") {
        game.Configure(R"({"BeginnersLuck": {"Enabled": true, "showMapButton": true, "LevelRequired": 4,
            "MedalsRequiredPerTier": [3, 5, 7],
            "Rewards": [{"ProgressionTier": 0, "Items": [{"Type": "Coin", "Amount": 30}]},
                        {"ProgressionTier": 1, "Items": [{"Type": "Coin", "Amount": 50}]}],
            "ConsolationPrize": [{"ProgressionTier": 0, "Items": [{"Type": "Coin", "Amount": 7}]}]},
            "NewToday": {"Things": []}})");
        Build();
        game.Get<Placements>().only = popUps;
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);
        game.Schedule({{.Id = event, .Type = "beginners-luck", .EndAt = game.Now() + oneDay}});
        game.ShowMap();
        game.Seconds(1);
    }
    void Build() {
        feature = &game.Get<BeginnersLuckSystem>();
        luck = &feature->luck;
    }
    void CloseCabinet() {  // the first time it has come by itself
        game.Await<BeginnersLuckMainMapView>().OnCloseClicked.Raise();
        game.Seconds(1);
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    TestGame game;
    BeginnersLuckSystem* feature = nullptr;
    BeginnersLuck* luck = nullptr;
};

TEST_F(BeginnersLuckTest, OnlyTheFirstTryBringsAMedal) {
    ASSERT_TRUE(luck->event.IsOn());
    struct Case {
        int level;
        LevelEndState end;
        const char* difficulty;
        int medals, coins;
    };
    int row = 0;
    for (auto& [level, end, difficulty, medals, coins] : {Case{5, LevelEndState::Completed, "Normal", 1, 0},
                                                          {6, LevelEndState::Failed, "Normal", 1, 0},
                                                          {6, LevelEndState::Completed, "Normal", 1, 0},
                                                          {7, LevelEndState::Completed, "Hard", 3, 30},
                                                          {8, LevelEndState::Abandoned, "Hard", 3, 30},
                                                          {8, LevelEndState::Completed, "Hard", 3, 30},
                                                          {9, LevelEndState::Completed, "SuperHard", 4, 30},
                                                          {10, LevelEndState::Completed, "Hard", 6, 30},
                                                          {11, LevelEndState::Completed, "Hard", 8, 80},
                                                          {12, LevelEndState::Completed, "Normal", 9, 80}}) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = end, .LevelHumanNumber = level, .LevelDifficulty = difficulty});
        EXPECT_EQ(luck->Medals(), medals) << ++row;
        EXPECT_EQ(Coins(), coins) << row;
    }
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("beginnersLuckProgressed"))["Tier"].Int(), 3);
    const auto [tier, shown, required] = luck->CurrentShelf();
    EXPECT_EQ(std::tuple(tier, shown, required), std::tuple(2, 1, 7));
    EXPECT_FALSE(luck->HasReachedEnd());

    luck->event.Data()->Progress = 14;
    std::string cause;
    On given{game.Get<InventoryService>().InventoryChanged,
             [&](const ItemChangeInfo& change) { cause = change.ProductOrCause.value_or(""); }};
    game.Get<levelplay::LevelResults>().LevelDecided.Raise(
        {.EndState = LevelEndState::Completed, .LevelHumanNumber = 13});
    EXPECT_EQ(Coins(), 130) << "the third shelf has no reward of its own: the last one comes again";
    EXPECT_EQ(cause, "BeginnersLuckReward_11") << "and is told of as what it is";
}

TEST_F(BeginnersLuckTest, WhatTwoPhonesHaveWonAddsUp) {
    const BeginnersLuckInstanceCustomData last{.LastAttemptedLevel = 2, .Progress = 2, .LatestTier = -1};
    BeginnersLuckInstanceCustomData here{.LastAttemptedLevel = 7, .Progress = 4, .LatestTier = 0};
    here.MergeFromOther({.LastAttemptedLevel = 5, .Progress = 3, .LatestTier = 0}, &last);
    EXPECT_EQ(here.Progress, 5);
    EXPECT_EQ(here.LastAttemptedLevel, 7);
    EXPECT_EQ(here.LatestTier, 0);
}

TEST_F(BeginnersLuckTest, AShelfThatTwoPhonesHaveFilledPaysOnceAlsoIfItIsOverWhenTheyMeet) {
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings before, there;
    settings.UserSettingsToHashTable(before.Private, before.Public);
    for (int level : {5, 6, 7})
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = LevelEndState::Completed, .LevelHumanNumber = level});
    luck->event.End();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);  // the other phone did the same
    EXPECT_EQ(Coins(), 30);
}

TEST_F(BeginnersLuckTest, EachShelfThatTwoPhonesHaveFilledPaysOnce) {
    struct Case {
        int here, there, last, tierHere, tierThere, tierOfLast, coins;
    };
    auto& data = *luck->event.Data();
    for (auto& [here, there, last, tierHere, tierThere, tierOfLast, coins] :
         {Case{2, 1, 0, -1, -1, -1, 100 + 30}, {3, 3, 0, 0, 0, -1, 100 - 30}, {14, 13, 12, 1, 1, 1, 100 + 50}}) {
        game.Get<InventoryService>().Set(InventoryItem::Coin, 100, {});
        const BeginnersLuckInstanceCustomData both{.Progress = last, .LatestTier = tierOfLast};
        data = {.Progress = here, .LatestTier = tierHere};
        data.MergeFromOther({.Progress = there, .LatestTier = tierThere}, &both);
        for (int again = 0; again < 2; ++again) luck->event.manager.OnFeaturesMerged.Raise();
        EXPECT_EQ(Coins(), coins) << here << " and " << there;
    }
    game.Get<home::MapIdleHandler>().MapReturned.Raise();
    EXPECT_FALSE(luck->event.Data()) << "all are full";
}

TEST_F(BeginnersLuckTest, AFullShelfOpensItsChestAfterTheLevel) {
    CloseCabinet();
    luck->event.Data()->Progress = 2;
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play(
        "until BeginnersLuckProgressAndInfo\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\n"
        "until BeginnersLuckTokensGameBoard\nwin\nuntil LevelCompletedView");
    const int coins = Coins();
    EXPECT_GE(coins, 30) << "his before it is shown";
    game.Play(
        "until BeginnersLuckProgressAndTokenAnimator\nwait 2\ntap LevelCompletedView(Clone)/touch\n"
        "until BeginnersLuckRewardView\ntap BasicRewardView(Clone)/touch\ngone GameView");
    EXPECT_EQ(Coins(), coins);
}

TEST_F(BeginnersLuckTest, WithoutShelvesThereIsNoCabinet) {
    game.Configure(R"({"BeginnersLuck": {"Enabled": true, "showMapButton": true}})");
    EXPECT_FALSE(luck->event.IsOn());
}

TEST_F(BeginnersLuckTest, AShelfWithoutARewardOpensNoEmptyChest) {
    for (const char* rewards :
         {"", R"({"ProgressionTier": 0, "Items": [{"Type": "of a later version", "Amount": 1}]})"}) {
        game.Configure(fmt::format(
            R"({{"BeginnersLuck": {{"Enabled": true, "MedalsRequiredPerTier": [3, 5], "Rewards": [{}]}}}})", rewards));
        *luck->event.Data() = {.Progress = 2};
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = LevelEndState::Completed, .LevelHumanNumber = 5});
        EXPECT_EQ(luck->CurrentShelf().tier, 1) << rewards;
        EXPECT_TRUE(feature->opened.empty()) << rewards;
    }
}

TEST_F(BeginnersLuckTest, AChestThatCouldNotBeShownOpensAfterTheNextWin) {
    CloseCabinet();
    luck->event.Data()->Progress = 2;
    game.Get<levelplay::LevelResults>().LevelDecided.Raise(
        {.EndState = LevelEndState::Completed, .LevelHumanNumber = 5});
    game.Get<home::MapIdleHandler>().MapReturned.Raise();
    game.Get<InventoryService>().Add(InventoryItem::Coin, 5, {});
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 5) << "the counter doesn't wait for it";
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play(
        "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin\nuntil LevelCompletedView\nwait 2\n"
        "tap LevelCompletedView(Clone)/touch\nuntil BeginnersLuckRewardView");
}

TEST_F(BeginnersLuckTest, AChestThatWaitedWhenTheGameWasClosedIsSeenOnTheMap) {
    CloseCabinet();
    luck->event.Data()->Progress = 2;
    game.Get<levelplay::LevelResults>().LevelDecided.Raise(
        {.EndState = LevelEndState::Completed, .LevelHumanNumber = 5});
    game.Frames(2);
    game.Kill();
    Begin("luck-1");
    EXPECT_EQ(Coins(), 30);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 0) << "they have yet to fly there";
    game.Play("until BasicRewardView\ndismiss BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 30);
    EXPECT_TRUE(luck->event.Always().NotSeen.empty());
}

TEST_F(BeginnersLuckTest, ALevelThatHasBegunInTimeBringsItsMedal) {
    CloseCabinet();
    game.Play("popups none");
    luck->event.End();
    game.Schedule({{.Id = "brief", .Type = "beginners-luck", .EndAt = game.Now() + 30}});
    luck->event.EndOrBegin();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play(
        "until BeginnersLuckProgressAndInfo\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 40\nwin\n"
        "until BeginnersLuckProgressAndTokenAnimator");
    EXPECT_FALSE(luck->event.IsOn());
    EXPECT_EQ(luck->Medals(), 1);
}

TEST_F(BeginnersLuckTest, TheShadeOverHisShelfFadesAsItsLockFliesOff) {
    CloseCabinet();
    game.Play("popups none");
    luck->event.Data()->LastAttemptedLevel = 4;
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play(
        "until BeginnersLuckProgressAndInfo\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 3\nwin\n"
        "until BeginnersLuckProgressAndTokenAnimator");
    const auto& shelf = *engine::Scene::FindAll<BeginnersLuckProgressWidget>().at(0);
    const auto& words = *shelf.unavailable->FindBelow<ui::UILabel>();
    EXPECT_EQ(words.Alpha(), 1);
    game.Seconds(1);
    EXPECT_GT(words.Alpha(), 0);
    EXPECT_LT(words.Alpha(), 1);
}

TEST_F(BeginnersLuckTest, WhoHasNotHeardOfMedalsLosesNone) {
    game.Kill();  // while the cabinet is open for the first time
    Begin("luck-1", "none");
    ASSERT_TRUE(luck->event.IsOn());
    EXPECT_EQ(game.LeaveLevel(), "");
    EXPECT_EQ(luck->event.Data()->LastAttemptedLevel, -1) << "it still brings one";

    game.Seconds(2);
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 5\nmove\nwait 1");
    game.Kill();
    Build();
    game.Seconds(1);
    EXPECT_EQ(luck->event.Data()->LastAttemptedLevel, -1) << "also after the game was closed in the middle of it";
}

TEST_F(BeginnersLuckTest, ReportsTellWhatHisShelfHeldAsHeLeft) {
    CloseCabinet();
    luck->event.Data()->Progress = 4;
    EXPECT_EQ(game.LeaveLevel(), "Beginners Luck progress in current tier: 1");
}

TEST_F(BeginnersLuckTest, WhoRunsOutOfLevelsHasAConsolationOnce) {
    const int last = game.Get<levelplay::MainLevelsManager>().NumberOfAvailableLevels();
    const auto win = [&](int level, const char* context) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = LevelEndState::Completed, .PlayFlowContextIdentifier = context, .LevelHumanNumber = level});
    };
    win(last - 1, "Main");
    win(last, "EOC");
    EXPECT_EQ(Coins(), 0);
    win(last, "Main");
    EXPECT_EQ(Coins(), 30) << "its third medal has filled the shelf";
    luck->event.Data()->HasClaimedConsolationPrize = false;
    luck->event.Data()->Progress = 1;
    for (int i = 0; i < 2; ++i) win(last, "Main");
    EXPECT_EQ(Coins(), 37);
    game.Get<home::MapIdleHandler>().MapReturned.Raise();
    EXPECT_FALSE(luck->event.IsOn());
}

TEST_F(BeginnersLuckTest, EachVisitToALevelThatComesAgainHasAFirstTry) {
    CloseCabinet();
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    const int next = game.Get<levelplay::EndOfContentLevelsSystem>().selector.GetLevelProxy().HumanNumber();
    for (auto [end, medals, offer] : {std::tuple(LevelEndState::Failed, 0, "OK"),
                                      {LevelEndState::Completed, 0, "Play"},
                                      {LevelEndState::Completed, 1, "Play"}}) {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise(
            {.EndState = end, .PlayFlowContextIdentifier = "EOC", .LevelHumanNumber = next});
        EXPECT_EQ(luck->Medals(), medals);
        game.Play("calm\ntap BeginnersLuckMapButton");
        EXPECT_EQ(game.Await<BeginnersLuckMainMapView>().playLabel->text, offer);
        CloseCabinet();
    }
}

TEST_F(BeginnersLuckTest, WhoHasFoundItHimselfIsNotInvited) {
    CloseCabinet();
    game.Play("popups none");
    luck->event.End();
    game.Schedule({{.Id = "luck-2", .Type = "beginners-luck", .EndAt = game.Now() + oneDay}});
    luck->event.EndOrBegin();
    ASSERT_TRUE(luck->event.IsOn());
    game.Play("tap BeginnersLuckMapButton");
    CloseCabinet();
    game.Kill();
    Begin("luck-2");
    ASSERT_TRUE(luck->event.IsOn());
    EXPECT_FALSE(game.View<BeginnersLuckMainMapView>());
}

TEST_F(BeginnersLuckTest, WhoClosesTheGameInTheMiddleOfTheInvitationIsInvitedAgain) {
    game.Await<BeginnersLuckMainMapView>();
    game.Kill();
    Begin("luck-1");
    game.Await<BeginnersLuckMainMapView>();
}

TEST_F(BeginnersLuckTest, WhoComesBackAfterItsTimeIsNotSentToWinMedals) {
    game.Await<BeginnersLuckMainMapView>();
    game.Seconds(1);
    engine::HideFor(2 * oneDay);
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(1);
    EXPECT_FALSE(game.View<BeginnersLuckMainMapView>());
}

TEST_F(BeginnersLuckTest, TheCabinetHasAsManyShelvesAsCanBeFilled) {
    CloseCabinet();
    game.Configure(R"({"BeginnersLuck": {"Enabled": true, "showMapButton": true, "MedalsRequiredPerTier": [3, 5]}})");
    game.Play("calm\ntap BeginnersLuckMapButton\nuntil BeginnersLuckMainMapView");
    std::string shown;
    for (auto& shelf : game.View<BeginnersLuckMainMapView>()->shelves)
        if (shelf->GetObject().IsActive()) shown += shelf->count->text + " ";
    EXPECT_EQ(shown, "0/3 0/5 ");
}

TEST_F(BeginnersLuckTest, AHandPointsAtTheChestsOfWhoHasAMedalUntilHeLooksIntoOne) {
    const auto& empty = game.Await<BeginnersLuckMainMapView>();
    EXPECT_FALSE(empty.shelves[0]->hand->IsActive());
    CloseCabinet();
    luck->event.Data()->Progress = 1;
    game.Play("calm\ntap BeginnersLuckMapButton");
    const auto& cabinet = game.Await<BeginnersLuckMainMapView>();
    EXPECT_TRUE(cabinet.shelves[0]->hand->IsActive());
    cabinet.shelves[1]->rewards->OnClicked({});
    EXPECT_FALSE(cabinet.shelves[0]->hand->IsActive());
}

TEST_F(BeginnersLuckTest, WhoAsksIsToldWhatOpensEachChestAndWhatIsInIt) {
    game.Await<BeginnersLuckMainMapView>().InfoClicked.Raise();
    std::string shown;
    for (auto& chest : game.Await<BeginnersLuckInfoView>().chests) {
        shown += chest->medals->text;
        for (auto& slot : chest->items->GetSlotItems()) shown += fmt::format(" {}", slot.Item.Amount);
        shown += ", ";
    }
    EXPECT_EQ(shown, "x3 30, x5 50, x7 50, ");
}

TEST_F(BeginnersLuckTest, ItsPicturesComeWithAnEventThatIsEarly) {
    game.Kill();
    Build();
    game.Get<content::AssetIdentifierUrlGetter>().PlayersDay = [] { return -1; };  // no bundle is due
    game.ShowMap();
    game.Seconds(1);
    EXPECT_TRUE(feature->assets.AreAssetsReady());
}

TEST_F(BeginnersLuckTest, ItEndsWhenTheCabinetIsFull) {
    luck->event.Data()->Progress = 15;
    game.Get<home::MapIdleHandler>().MapReturned.Raise();
    EXPECT_FALSE(luck->event.IsOn());
}

}  // namespace
}  // namespace features::beginners_luck
