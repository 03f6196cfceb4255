#include "game/features/contests/battle-royale/BattleRoyaleSystem.h"

#include "game/feature/testing/TestGame.h"
#include "game/features/contests/battle-royale/Elimination.h"
#include "game/features/contests/battle-royale/Opponents.h"
#include "game/liveops/FeatureManager.h"

namespace features::battle_royale {
namespace {

using Counts = std::vector<int>;

TEST(EliminationTest, EachLevelPutsOutItsShareAndTheLastOneLeavesTheFinalists) {
    EXPECT_EQ(DistributePlayers(100, 10, {2, 1, 1}), (Counts{55, 33, 10}));
    EXPECT_EQ(DistributePlayers(100, 6, {1, 2, 2, 3, 3, 4, 5}), (Counts{95, 86, 77, 63, 49, 30, 6}));
    EXPECT_EQ(DistributePlayers(100, 10, {1, 1, 1, 1}), (Counts{78, 56, 34, 10})) << "halves go to the even number";
    EXPECT_EQ(DistributePlayers(100, 10, {0, 0, 0}), (Counts{100, 100, 10}));
    EXPECT_EQ(DistributePlayers(100, 10, {}), Counts{});
}

TEST(EliminationTest, HardAndLateLevelsCountForMoreAndWithoutFinalistsAllArrive) {
    BattleRoyaleMetaData meta{.StartingNumberOfPlayers = 100};
    auto& settings = meta.EliminationAlgorithmPrecalculatedSettings;
    foundation::SeededRandom random(1);
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal", "hard"}, random), (Counts{100, 100}));
    settings.FinalPlayersAmounts = {{50, 0}, {10, 1}};
    settings.LevelTypeEliminationWeights = {{"normal", {1, 2}}, {"hard", {4, 5}}};
    settings.ProgressEliminationWeightMultipliers.WeightMultipliers = {1, 1, 4};
    EXPECT_EQ(DrawPlayersLeft(meta, {"normal", "hard", "normal", "unknown"}, random), (Counts{91, 55, 19, 10}));
}

class BattleRoyaleTest : public testing::Test {
protected:
    BattleRoyaleTest() {
        game.Configure(R"({"BattleRoyale": {"UnlocksAtLevel": 3}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(2);
        Begin();
        game.Schedule(
            {{.Id = "r1", .Type = "battle-royale", .EndAt = end, .Meta = Json::Parse(meta), .MetaVersion = 11}});
        system->event.EndOrBegin();
    }
    void Begin() {
        system = &game.Get<BattleRoyaleSystem>();
        race = &system->race;
        game.Frames(1);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
    }
    void Away(int64_t seconds) {
        game.Away(seconds);
        Begin();
    }
    void Decide(levelplay::LevelEndState end, std::string type = "Default", std::string context = "Main") {
        game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = end,
                                                                .LevelSessionId = "session",
                                                                .PlayFlowContextIdentifier = std::move(context),
                                                                .LevelType = std::move(type)});
    }
    void Win(int times = 1) {
        for (int i = 0; i < times; ++i) Decide(levelplay::LevelEndState::Completed);
    }
    void Lose() { Decide(levelplay::LevelEndState::Failed); }
    void WinSprint() {
        ASSERT_TRUE(race->StartSprint());
        Win(3);
        ASSERT_TRUE(race->Data().IsPrizeWaiting());
    }
    int Has(const char* item) { return game.Get<InventoryService>().GetAmount(item); }

    const std::string meta = R"({
        "progressRequiredForCompletion": 3, "startingNumberOfPlayers": 100,
        "cooldownTimerEnabled": true, "cooldownTimeDuration": 600,
        "rewards": {"items": [{"id": "Inventory|Coin", "amount": 700}, {"id": "Inventory|BoosterBomb", "amount": 2}]},
        "precalculatedSettings": {"finalPlayersAmount": [{"amountOfPlayers": 6, "weight": 1}]},
        "customSettings": {
            "stagesRewards": [{"stage": 2, "rewards": {"items": [{"id": "Inventory|BoosterRocket", "amount": 1}]}}],
            "continuePurchaseTypesSettings": {
                "cancelCooldown": {"enabled": true, "coinPrice": 150},
                "replaySprint": {"enabled": true, "coinPrice": 150, "purchaseCount": 1}}}})";
    TestGame game;
    const int64_t end = game.Now() + 2 * 86'400;
    BattleRoyaleSystem* system = nullptr;
    BattleRoyale* race = nullptr;
};

TEST_F(BattleRoyaleTest, ThreeWinsInARowBringAShareOfTheChestAndAGiftOnTheWay) {
    Win();
    EXPECT_EQ(race->Data().Progress, 0) << "no sprint is under way";
    ASSERT_TRUE(race->StartSprint());
    EXPECT_FALSE(race->StartSprint()) << "one at a time";
    Decide(levelplay::LevelEndState::Completed, "Bonus");
    Decide(levelplay::LevelEndState::Failed, "Default", "Event");
    EXPECT_EQ(race->Data().Progress, 0) << "these do not count";
    Win(2);
    EXPECT_EQ(race->Data().NumberOfPlayersInCurrentRun, 38);
    EXPECT_EQ(Has("BoosterRocket"), 1);
    EXPECT_FALSE(race->TryToClaimRewards());
    Win();
    EXPECT_EQ(race->GetState(), State::Completed);
    EXPECT_EQ(race->Data().NumberOfPlayersInCurrentRun, 6);
    EXPECT_TRUE(race->TryToClaimRewards());
    EXPECT_FALSE(race->TryToClaimRewards());
    EXPECT_EQ(Has("Coin"), 116);
    EXPECT_EQ(Has("BoosterBomb"), 2);
    EXPECT_EQ(Has("BoosterRocket"), 1);
}

TEST_F(BattleRoyaleTest, WhoLosesRestsByTheClockOfTheService) {
    ASSERT_TRUE(race->StartSprint());
    Win();
    Lose();
    EXPECT_EQ(race->GetState(), State::Failed);
    EXPECT_EQ(race->GetCooldownSecondsLeft(), 600);
    Win();
    EXPECT_EQ(race->Data().Progress, 1) << "he is out";
    Away(400);
    EXPECT_NEAR(race->GetCooldownSecondsLeft(), 200, 2);
    Away(200);
    EXPECT_EQ(race->GetState(), State::Ready);
    EXPECT_TRUE(race->StartSprint());
    EXPECT_EQ(race->Data().Progress, 0);
}

TEST_F(BattleRoyaleTest, TheChestWaitsOverAKillAndTheEndOfTheEvent) {
    WinSprint();
    game.Frames(1);
    game.Kill();
    Begin();
    EXPECT_TRUE(race->Data().IsPrizeWaiting());
    EXPECT_EQ(Has("Coin"), 0);
    Away(3 * 86'400);
    system->event.EndOrBegin();
    EXPECT_FALSE(race->IsOn());
    EXPECT_EQ(Has("Coin"), 116);
    EXPECT_EQ(Has("BoosterBomb"), 2);
}

}  // namespace
}  // namespace features::battle_royale
