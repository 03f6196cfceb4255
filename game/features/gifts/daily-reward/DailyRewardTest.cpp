#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "engine/particles/ParticleSystem.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/newtoday/NewTodaySystem.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/contests/hard-levels/HardLevelsSystem.h"
#include "game/features/gifts/daily-reward/DailyRewardSystem.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/views/Buttons.h"

namespace features::daily_reward {

constexpr int hour = 3600, day = 24 * hour;

class DailyRewardTest : public testing::Test {
protected:
    DailyRewardTest() { Begin(); }
    // The game is started, and the player comes to the map.
    void Begin() {
        game.Configure(R"({"DailyRewardConfig": {"Enabled": true, "LevelRequired": 2, "DailyRewardsList": {"Rewards": [
            {"Day": 1, "Items": [{"Type": "Coin", "Amount": 1}]}, {"Day": 2, "Items": [{"Type": "Coin", "Amount": 10}]},
            {"Day": 4, "Items": [{"Type": "Coin", "Amount": 1000}]}]}, "MilestoneRewards": [
            {"Day": 3, "RewardTier": "Silver", "Items": [{"Type": "star", "Amount": 1}]},
            {"Day": 6, "RewardTier": "Gold", "Items": [{"Type": "star", "Amount": 10}]}]},
          "ShopCatalogConfig": {"CatalogItems": [
            {"Identifier": "DailyRewardRestoreProgress2Days", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 7,
             "Rewards": [{"itemType": "Inventory", "itemId": "RestoreDailyProgress", "amount": 1}]}}]}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
        game.Get<DailyRewardSystem>();
        game.ShowMap();
        game.Seconds(1);
    }
    void ComeBack(int seconds) {
        game.Away(seconds);
        Begin();
    }
    bool IsShown() { return static_cast<bool>(game.View<DailyRewardView>()); }
    void Take() {
        game.Await<DailyRewardView>().OnClaimedClicked();
        game.Seconds(0.1f);
    }
    int Amount(const char* item) { return game.Get<InventoryService>().GetAmount(item); }

    TestGame game;
    int level = 1;
};

TEST_F(DailyRewardTest, EachDayBringsItsGiftAndTheLastOneANewRound) {
    std::vector<int> coins;
    for (int i = 0; i < 6; ++i) {
        Take();
        coins.push_back(Amount(InventoryItem::Coin));
        ComeBack(hour);
        EXPECT_FALSE(IsShown()) << "only one a day";
        ComeBack(day - hour);
    }
    EXPECT_EQ(coins, (std::vector{1, 11, 11, 1011, 1012, 1022})) << "the third day has none";
    EXPECT_EQ(Amount(InventoryItem::Star), 11) << "the third and the sixth";
    Take();
    ComeBack(-3 * day);
    EXPECT_FALSE(IsShown()) << "the clock was set back";
}

TEST_F(DailyRewardTest, ThePlayerSeesAllOfIt) {
    ComeBack(day);
    Take();
    game.Await<rewards::BasicRewardView>();
    game.Play("tap touch\nwait 4");
    EXPECT_FALSE(IsShown());
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 1);
    level = 0;
    ComeBack(day);
    EXPECT_FALSE(IsShown()) << "too early in the game";
}

TEST_F(DailyRewardTest, TheGiftSparklesForAsLongAsItWaits) {
    auto& view = game.Await<DailyRewardView>();
    game.Seconds(5);
    EXPECT_TRUE(view.days[0]->shimmer->FindBelow<engine::ParticleSystem>()->IsPlaying());
}

TEST_F(DailyRewardTest, WhoIsAtTheLastLevelThatThereIsNeedsNoLaterOne) {
    auto& daily = game.Get<DailyReward>();
    game.Configure(R"({"LevelReleaseConfig": {"ucv": true, "mahln": 49}, "DailyRewardConfig": {
        "Enabled": true, "LevelRequired": 50, "DailyRewardsList": {"Rewards": [{"Day": 1}]}}})");
    for (const int number : {48, 49}) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(number - 1);
        EXPECT_EQ(daily.IsThereOne(DateTime::UtcNow()), number == 49);
    }
}

TEST_F(DailyRewardTest, WhoHasFinishedARoundBeginsALongerOneFromItsStart) {
    auto& daily = game.Get<DailyReward>();
    daily.Claim({1, 2}, DateTime::UtcNow());
    daily.Claim({1, 4}, DateTime::UtcNow());
    game.Configure(R"({"DailyRewardConfig": {
        "DailyRewardsList": {"Rewards": [{"Day": 9}]}, "MilestoneRewards": [{"Day": 9}]}})");
    EXPECT_EQ(daily.NextDay(), 1);
    EXPECT_EQ(daily.MilestoneDay(), 0);
}

TEST_F(DailyRewardTest, NothingIsShownThatHeWillNotGet) {
    game.Away(day);
    game.Configure(R"({"DailyRewardConfig": {"Enabled": true, "DailyRewardsList": {"Rewards": [
            {"Day": 1, "Items": [{"Type": "Coin", "Amount": 1}, {"Type": "Unicorn", "Amount": 1}]}]},
          "MilestoneRewards": [{"Items": [{"Type": "star", "Amount": 1}]}]}})");
    game.Get<DailyRewardSystem>();
    game.ShowMap();
    auto& view = game.Await<DailyRewardView>();
    EXPECT_EQ(view.days[0]->rewardGrid->GetSlotItems().size(), 1u) << "what only a later version knows";
    EXPECT_TRUE(view.GetObject().FindAllBelow<MilestoneRewardIcon>().empty()) << "no day leads there";
}

TEST_F(DailyRewardTest, ManyThingsOfADayAreLargeEnoughToRead) {
    game.Away(day);
    game.Configure(R"({"DailyRewardConfig": {"Enabled": true, "DailyRewardsList": {"Rewards": [
            {"Day": 1, "Items": [{"Type": "Coin", "Amount": 12500}, {"Type": "star", "Amount": 1},
                                 {"Type": "BoosterBomb", "Amount": 1}]}]}}})");
    game.Get<DailyRewardSystem>();
    game.ShowMap();
    for (auto& slot : game.Await<DailyRewardView>().days[0]->rewardGrid->GetSlotItems())
        EXPECT_GE(ui::GetElementSize(slot.RewardItem->GetObject()).x, 70);
}

TEST_F(DailyRewardTest, LostDaysAreBoughtBackOnce) {
    Take();
    game.Get<InventoryService>().Add(InventoryItem::Coin, 99, {});
    ComeBack(2 * day + hour);
    ASSERT_TRUE(IsShown());
    auto view = game.View<DailyRewardView>();
    view->LostDaysClicked.Raise();
    game.Seconds(0.1f);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 100) << "first he decides";
    view->OnProgressRestore.Raise();
    view->OnProgressRestore.Raise();
    view->OnProgressReset.Raise();
    game.Seconds(0.1f);
    EXPECT_EQ(Amount(InventoryItem::Coin), 93);
    game.Kill();  // what he has paid for is still his
    ComeBack(6 * day);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 103) << "the second and the third day";
    EXPECT_EQ(Amount(InventoryItem::Star), 1);
    EXPECT_EQ(Amount(InventoryItem::RestoreDailyProgress), 0);
}

TEST_F(DailyRewardTest, WhatHeHasPaidForWaitsWhileNoDayIsLost) {
    Take();
    game.Get<InventoryService>().Add(InventoryItem::Coin, 99, {});
    ComeBack(2 * day + hour);
    game.View<DailyRewardView>()->LostDaysClicked.Raise();
    game.Seconds(0.1f);
    game.View<DailyRewardView>()->OnProgressRestore.Raise();
    game.Seconds(0.1f);
    const persistence::Saved<DailyRewardPersistableState> state{game.Get<persistence::UserSettings>()};
    const auto before = *state;
    state->MergeFromOther({.LastLoggedIn = engine::DateTime::UtcNow()}, &before);  // he goes on with his other phone
    game.Seconds(0.1f);
    ComeBack(day);
    Take();
    EXPECT_EQ(Amount(InventoryItem::RestoreDailyProgress), 1);
}

TEST_F(DailyRewardTest, AGiftTakenJustAfterMidnightBreaksNoRow) {
    const int untilMidnight = day - static_cast<int>(game.Now() % day);
    ComeBack(untilMidnight + day - 10);
    ASSERT_TRUE(IsShown());
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 20'000);
    game.Seconds(1);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 1);
    ComeBack(day);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 11);
}

TEST_F(DailyRewardTest, WhoeverWasAwayIsGreetedWithAGift) {
    Take();
    ComeBack(9 * day);
    game.Seconds(1);
    const auto view = game.View<DailyRewardView>();
    const auto isLatest = [&] { return view->days[0]->latestFrame->GetObject().IsActive(); };
    view->LostDaysClicked.Raise();  // he looks at them, and lets them be
    game.Seconds(1);
    EXPECT_TRUE(isLatest()) << "the one that he took before them shines";
    view->OnProgressReset.Raise();
    game.Seconds(0.1f);
    EXPECT_FALSE(isLatest());
    game.Seconds(1);
    engine::Input::KeyChanged(engine::Key::Escape, true);  // leads on, as everywhere, and costs nothing
    game.Seconds(0.1f);
    engine::Input::KeyChanged(engine::Key::Escape, false);
    game.Seconds(0.1f);
    EXPECT_EQ(Amount(InventoryItem::Coin), 2);
    ComeBack(day + 20 * hour);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 12) << "a late evening and an early morning are one day apart";
}

TEST_F(DailyRewardTest, OneLostDayIsNotCalledSeveral) {
    for (auto [last, today, words] :
         {std::tuple(4, 6, "Get it back"), {5, 5, "Get it back"}, {5, 6, "Get them back"}, {6, 6, "Get them back"}}) {
        game.View<DailyRewardView>()->ShowLostDays({4, last}, today, "7");
        EXPECT_EQ(game.View<DailyRewardView>()->restoreProgressButton->Title(), words);
    }
}

TEST_F(DailyRewardTest, WhoeverLetsANewWeeksLostDaysBeSeesNoneOfThemCrossedOut) {
    for (int i = 0; i < 4; ++i) {
        Take();
        ComeBack(i < 3 ? day : 2 * day + hour);
    }
    const auto view = game.View<DailyRewardView>();
    const auto isCrossedOut = [&](size_t tile) { return view->days[tile]->crossOutMark->GetObject().IsActive(); };
    view->LostDaysClicked.Raise();
    game.Seconds(2);
    EXPECT_TRUE(isCrossedOut(0));
    EXPECT_TRUE(view->days[1]->shimmer->IsActive() && !isCrossedOut(1)) << "that is today's";
    view->OnProgressReset.Raise();
    game.Seconds(2);
    EXPECT_FALSE(isCrossedOut(0) || isCrossedOut(1));
}

TEST_F(DailyRewardTest, WhoComesBackAfterTheRoundsEndHasLostAllThatWasLeftOfIt) {
    Take();
    ComeBack(day);
    Take();
    ComeBack(5 * day);
    const auto view = game.View<DailyRewardView>();
    view->LostDaysClicked.Raise();
    game.Seconds(2);
    EXPECT_TRUE(view->days[2]->crossOutMark->GetObject().IsActive());
    EXPECT_TRUE(view->days[3]->crossOutMark->GetObject().IsActive());
}

TEST_F(DailyRewardTest, TheGuestCrossesTheWholeViewAndStaysWithinItsHeight) {
    auto* guest = game.View<DailyRewardView>()->GetObject().FindBelow<FlyingThroughViewCurvedAnimator>();
    guest->viewSize->SetSize({800, 200});
    guest->iterations = 4;
    guest->randomWeight = 300;
    for (const float direction : {1.f, -1.f}) {
        std::vector<float> columns;
        for (const Vec2 point : guest->NewWay(direction)) {
            columns.push_back(direction * point.x);
            EXPECT_LE(std::abs(point.y), 100);
        }
        EXPECT_EQ(columns, (std::vector<float>{-400, -200, 0, 200, 400, 500}));
    }
}

TEST(MilestoneRewardsTest, TheBarEndsBehindWhatIsReachedAndBeforeTheNext) {
    const std::vector<int> days{7, 14, 28};
    constexpr float icon = 38 / 560.f;
    const std::pair<int, float> cases[] = {
        {0, 0}, {3, 3 / 28.f}, {7, 0.25f + 0.5f * icon}, {10, 10 / 28.f + (0.5f - 3 / 7.f) * icon}, {28, 1}};
    for (auto [progress, fill] : cases)
        EXPECT_FLOAT_EQ(MilestoneRewardsVisuals::FillOf(progress, days, icon), fill) << progress;
    EXPECT_EQ(MilestoneRewardsVisuals::FillOf(3, {}, icon), 0);
}

TEST_F(DailyRewardTest, AGiftThatHisOtherPhoneHasGivenMeanwhileIsNotGivenHereToo) {
    ASSERT_TRUE(IsShown());
    const persistence::Saved<DailyRewardPersistableState> state{game.Get<persistence::UserSettings>()};
    const auto before = *state;
    state->MergeFromOther({.LastLoggedIn = engine::DateTime::UtcNow()}, &before);
    Take();
    game.Seconds(1);
    EXPECT_EQ(Amount(InventoryItem::Coin), 0);
    EXPECT_FALSE(IsShown());
}

TEST_F(DailyRewardTest, WhoSeesTheGiftGetsItAlsoIfThereAreNoneFromNowOn) {
    ASSERT_TRUE(IsShown());
    game.Configure(R"({"DailyRewardConfig": {"Enabled": false, "DailyRewardsList": {"Rewards": [
        {"Day": 1, "Items": [{"Type": "Coin", "Amount": 1}]}]}}})");
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 1);
}

TEST_F(DailyRewardTest, TheOpenWindowGoesOnFromTheDayThatHisOtherPhoneHasReached) {
    Take();
    ComeBack(2 * day + hour);
    ASSERT_TRUE(IsShown());
    auto& settings = game.Get<persistence::UserSettings>();
    const persistence::Saved<DailyRewardPersistableState> state{settings};
    auto there = *state;
    there.Data["ShortTrackDailyReward"].CurrentDay = 3;
    there.LastLoggedIn = engine::DateTime::UtcNow().AddSeconds(-day);
    state->MergeFromOther(there, &there);
    settings.SettingsMerged.Raise();
    game.Seconds(1);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 1001) << "the fourth day's";
}

TEST_F(DailyRewardTest, TheGiftOfAFarDayGoesAsSoonAsHisClockIsRight) {
    Take();
    game.backend.answers.clear();  // without a line
    ComeBack(5 * day);
    ASSERT_TRUE(IsShown());
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() - 5000LL * day);
    game.Seconds(1);
    EXPECT_FALSE(IsShown());
    ComeBack(day);
    Take();
    EXPECT_EQ(Amount(InventoryItem::Coin), 11) << "the second day's";
}

// A question that nobody answers fails only after most of a minute, and by then he may have left.
TEST_F(DailyRewardTest, OnALineThatSaysNothingTheGiftComesSoon) {
    game.Get<NewTodaySystem>();
    game.Get<hard_levels::HardLevelsSystem>();  // asks the service what is on
    game.Schedule({});
    for (const bool hadClosedIt : {false, true}) {
        Take();
        game.Play("tap touch\nwait 4");
        ASSERT_FALSE(IsShown());
        if (hadClosedIt) {
            game.Away(day);
            game.backend.secondsToAnswer = 60;
            Begin();
        } else {
            game.backend.secondsToAnswer = 60;
            game.Play("phone.lock 86400");
        }
        game.Seconds(14);
        ASSERT_TRUE(IsShown()) << hadClosedIt;
    }
}

// Without a line, so that neither knew of the other.
TEST_F(DailyRewardTest, TheGiftThatBothPhonesHaveGivenIsTakenBackOnce) {
    auto& settings = game.Get<persistence::UserSettings>();
    const persistence::Saved<DailyRewardPersistableState> state{settings};
    const auto before = *state;
    Take();
    const auto there = *state;
    game.Get<InventoryService>().Add(InventoryItem::Coin, 1, {});  // from there
    state->MergeFromOther(there, &before);
    for (int again = 0; again < 2; ++again) {
        settings.SettingsSynced.Raise();
        EXPECT_EQ(Amount(InventoryItem::Coin), 1);
    }
    state->MergeFromOther(there, &there);
    settings.SettingsSynced.Raise();
    EXPECT_EQ(Amount(InventoryItem::Coin), 1) << "the other phone hears that it is settled";
}

}  // namespace features::daily_reward
