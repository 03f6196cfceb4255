#include "engine/base/Durations.h"
#include "game/features/gifts/reengagement-reward/ReengagementReward.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"

namespace features::reengagement_reward {

class ReengagementRewardTest : public testing::Test {
protected:
    ReengagementRewardTest() { Begin(); }
    // The game is started, and the player comes to the map.
    void Begin(float seconds = 6) {
        Configure();
        game.ShowMap();
        game.Seconds(seconds);
    }
    void Configure() {
        game.Configure(fmt::format(
            R"({{"ReengagementReward": {{"Enabled": true, "LevelRequiredToUnlock": 3, "ReengagementRewardTiers": [
            {{"SecondsAwayRequired": 259200, "Items": [{{"Type": "Coin", "Amount": 100}}, {{"Type": "UnlimitedLives", "Amount": 60}}]}},
            {{"SecondsAwayRequired": {}, "Items": [{{"Type": "Coin", "Amount": 10}}]}}]}}{}}})",
            shortest, lists));
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
        feature = &game.Get<ReengagementReward>();
    }
    int CoinsAfter(int secondsAway) {
        game.Away(secondsAway);
        Begin();
        return game.Get<InventoryService>().Coins();
    }
    void HearTime(int64_t serviceTime) {
        game.backend.answers.clear();  // they tell the phone's time
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(serviceTime));
        auto& features = game.Get<liveops::FeatureManager>();
        features.Save();
        features.OnFeatureListUpdated.Raise();
    }
    TestGame game;
    int level = 2, shortest = oneDay;
    std::string lists;  // of pop-ups, from the service
    ReengagementReward* feature;
};

TEST_F(ReengagementRewardTest, TheRewardGrowsWithTheAbsence) {
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 0) << "a new player was not away";
    EXPECT_EQ(CoinsAfter(oneDay - 60), 0);
    EXPECT_EQ(CoinsAfter(oneDay), 10);
    EXPECT_EQ(CoinsAfter(2 * oneDay), 20);
    EXPECT_EQ(CoinsAfter(500 * oneDay), 120);
    const auto* told = game.Get<analytics::Analytics>().Last("reengagementRewardClaimed");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["Rewards"].Text(), "100xCoin,60xUnlimitedLives");
    EXPECT_EQ((*told)["DaysAway"].Int(), 500);
    EXPECT_EQ(CoinsAfter(-40 * oneDay), 120) << "the clock was set back";
    level = 1;
    EXPECT_EQ(CoinsAfter(60 * oneDay), 120) << "too early in the game";
}

TEST_F(ReengagementRewardTest, WhoLearnsSomethingFirstIsWelcomedAfterIt) {
    game.Away(oneDay);
    bool isNew = true;
    const liveops::CanBreakPopUp lesson{game.Get<liveops::Placements>(), "Lesson", liveops::Turn::Lesson,
                                        [&isNew](this auto, auto&, bool& breakFlow) -> Routine<> {
                                            breakFlow = std::exchange(isNew, false);
                                            co_await Frame{};
                                        }};
    Begin();
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 10);
}

TEST_F(ReengagementRewardTest, WhatTheServiceLeavesOutIsNotAwaited) {
    game.Away(oneDay);
    lists = R"(, "Placements": {"MapIdle": {"Unskippable": [{"ID": "Lesson", "Enabled": true}]}})";
    Configure();
    int lessons = 0;
    const liveops::CanBreakPopUp lesson{game.Get<liveops::Placements>(), "Lesson", liveops::Turn::Lesson,
                                        [&lessons](this auto, auto&, bool& breakFlow) -> Routine<> {
                                            breakFlow = ++lessons > 0;
                                            co_await Frame{};
                                        }};
    game.ShowMap();
    game.Seconds(6);
    EXPECT_EQ(lessons, 1);
}

TEST_F(ReengagementRewardTest, WhoSetsHisClockForwardWasNotAway) {
    const int64_t start = game.Now();
    const auto coinsAt = [&](int64_t serviceTime) {
        Configure();
        HearTime(serviceTime);
        game.ShowMap();
        game.Seconds(6);
        return game.Get<InventoryService>().Coins();
    };
    EXPECT_EQ(coinsAt(start), 0);
    for (int tries = 0; tries < 2; ++tries) {
        game.Away(12 * oneDay);
        EXPECT_EQ(coinsAt(start + 60), 0);
        game.Away(-12 * oneDay);
        EXPECT_EQ(coinsAt(start + 120), 0);
    }
    game.Away(12 * oneDay);
    EXPECT_EQ(coinsAt(start + 12 * oneDay), 100);
}

TEST_F(ReengagementRewardTest, WhoPlaysWithoutALineIsNotAway) {
    HearTime(game.Now());
    for (int visits = 0; visits < 4; ++visits) {
        game.Away(oneDay / 2);
        Begin();
    }
    game.Away(oneDay / 2);
    Configure();
    HearTime(game.Now());
    Begin();
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 0);
}

TEST_F(ReengagementRewardTest, WhoHasPlayedYesterdayWasNotMissed) {
    game.Away(5 * oneDay);
    Configure();
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();  // and not the map
    EXPECT_EQ(CoinsAfter(oneDay - 60), 0);
}

TEST_F(ReengagementRewardTest, NotificationsTellOfEachTier) {
    auto& notifications = game.Get<platform::LocalNotifications>();
    EXPECT_TRUE(notifications.Contains("reengagementReward0"));
    EXPECT_TRUE(notifications.Contains("reengagementReward1"));
    game.Configure(R"({"ReengagementReward": {"Enabled": false}})");
    feature->NoteVisit();
    EXPECT_FALSE(notifications.Contains("reengagementReward0"));
}

TEST_F(ReengagementRewardTest, WhoStartsTheGameAgainAtOnceIsNotCalledForGiftsThatAreSwitchedOff) {
    game.Kill();
    const auto& notifications = game.Get<platform::LocalNotifications>();
    ASSERT_TRUE(notifications.Contains("reengagementReward0"));
    game.Configure(R"({"ReengagementReward": {"Enabled": false}})");
    game.Get<ReengagementReward>().NoteVisit();
    EXPECT_FALSE(notifications.Contains("reengagementReward0"));
}

TEST_F(ReengagementRewardTest, TheyArePlannedOnceAtEachReturn) {
    game.Away(3600);
    Configure();
    int planned = 0;
    On told{game.Get<platform::LocalNotifications>().NotificationScheduled, [&] { ++planned; }};
    game.ShowMap();
    game.Seconds(6);
    EXPECT_EQ(planned, 2);
    shortest = 2 * oneDay;  // says the service, after the start
    Configure();
    feature->NoteVisit();
    EXPECT_EQ(planned, 4) << "else they call him for a gift that he doesn't get";
}

TEST_F(ReengagementRewardTest, WhoeverClosesTheGameDuringTheGiftGetsItOnce) {
    game.Away(oneDay);
    Begin(0.5f);
    EXPECT_TRUE(game.View<views::UIView>());
    EXPECT_EQ(CoinsAfter(60), 10);
}

TEST_F(ReengagementRewardTest, ATierThatNamesNoTimeIsNotGivenAtEachReturn) {
    shortest = 0;
    EXPECT_EQ(CoinsAfter(oneDay), 0);
    EXPECT_EQ(CoinsAfter(3 * oneDay), 100);
}

TEST_F(ReengagementRewardTest, TheGreetingOfATierWithoutThingsCanBeRead) {
    game.Away(oneDay);
    game.Configure(
        R"({"ReengagementReward": {"Enabled": true, "ReengagementRewardTiers": [{"SecondsAwayRequired": 3600}]}})");
    game.Get<ReengagementReward>();
    game.ShowMap();
    game.Play("until ReengagementRewardView\nwait 1\nuntil ReengagementRewardView");
}

TEST_F(ReengagementRewardTest, ATierOfAFewHoursIsGivenAfterThem) {
    shortest = 4 * 3600;
    game.Away(3600);
    Begin();
    EXPECT_EQ(CoinsAfter(4 * 3600 - 60), 0);
    EXPECT_EQ(CoinsAfter(4 * 3600), 10);
}

}  // namespace features::reengagement_reward
