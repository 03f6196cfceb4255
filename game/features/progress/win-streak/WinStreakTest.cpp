#include "game/features/progress/win-streak/WinStreak.h"

#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/match3/Boosters.h"
#include "game/reports/LevelReports.h"
#include "game/ui/Sprite.h"

namespace features::win_streak {
namespace {

using levelplay::LevelEndState;

class WinStreakTest : public testing::Test {
protected:
    WinStreakTest() { Start(); }
    void Start() {
        streak = &game.Get<WinStreak>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(11);
        game.Frames(1);
    }
    void Decide(LevelEndState end) { game.Get<levelplay::LevelResults>().LevelDecided.Raise({.EndState = end}); }
    std::string Told(const char* event) {
        const Json* told = game.Get<analytics::Analytics>().Last(event);
        return told ? fmt::format("{} {}", (*told)["LevelNumber"].Int(), (*told)["TierReached"].Int()) : "";
    }

    TestGame game;
    WinStreak* streak = nullptr;
};

TEST_F(WinStreakTest, WinsInARowCountOnceThePlayerKnowsThem) {
    Decide(LevelEndState::Completed);
    EXPECT_EQ(streak->state->CurrentTier, 0);
    streak->state->HasSeenInfoView = true;
    struct Case {
        LevelEndState end;
        int tier;
        const char *reached, *lost;
    };
    for (auto& [end, tier, reached, lost] : {Case{LevelEndState::Completed, 1, "12 1", ""},
                                             {LevelEndState::Completed, 2, "12 2", ""},
                                             {LevelEndState::Abandoned, 0, "12 2", "12 2"},
                                             {LevelEndState::Failed, 0, "12 2", "12 0"},
                                             {LevelEndState::Completed, 1, "12 1", "12 0"}}) {
        Decide(end);
        EXPECT_EQ(streak->state->CurrentTier, tier);
        EXPECT_EQ(Told("winStreakTierReached"), reached);
        EXPECT_EQ(Told("winStreakLost"), lost);
    }
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
    Decide(LevelEndState::Failed);
    EXPECT_EQ(streak->state->CurrentTier, 1) << "below its level nothing is lost";
}

TEST(WinStreakMergeTest, WhatIsLostOnOnePhoneIsLostOnBoth) {
    for (auto [here, there, last, both] :
         {std::array{0, 5, 5, 0}, {5, 0, 5, 0}, {2, 5, 5, 2}, {6, 5, 5, 6}, {3, 4, 0, 4}}) {
        WinStreakPersistableState state{.CurrentTier = here};
        const WinStreakPersistableState before{.CurrentTier = last};
        state.MergeFromOther({.CurrentTier = there}, &before);
        EXPECT_EQ(state.CurrentTier, both) << here << there << last;
    }
}

TEST_F(WinStreakTest, EachTierAddsToThoseBelow) {
    const WinStreakConfig config{.Tiers = {{{{"A", 1}}}, {{{"B", 1}}}, {{{"A", 1}, {"C", 2}}}}};
    const auto at = [&](int tier) {
        std::string text;
        for (auto& item : config.RewardsAtTier(tier)) text += fmt::format("{}{} ", item.Amount, item.ItemId);
        return text;
    };
    EXPECT_EQ(at(0), "");
    EXPECT_EQ(at(2), "1A 1B ");
    EXPECT_EQ(at(5), "2A 1B 2C ");
}

TEST_F(WinStreakTest, EachRingOnItsBarShowsAllThatItsTierAdds) {
    auto& widget = engine::Create<WinStreakProgressWidget>("WinStreak/WinStreakProgressWidget");
    const std::string bomb = "BoosterBomb", rocket = "BoosterRocket";
    widget.Show(0, 0, {{bomb}, {}, {bomb, rocket}, {bomb, bomb, rocket, rocket}});
    std::string shown;
    for (auto* ring : widget.GetObject().FindAllBelow<WinStreakTierDivider>())
        shown +=
            std::to_string(std::ranges::count_if(ring->icons, [](auto& icon) { return icon->GetObject().IsActive(); }));
    EXPECT_EQ(shown, "1023") << "there is room for three";
}

TEST_F(WinStreakTest, ItPutsBoostersOnTheBoardAndIsWhatOneLosesByLeaving) {
    game.Configure(R"({"WinStreak": {"Enabled": true, "LevelRequired": 5, "Tiers": [
        {"Boosters": [{"Type": "BoosterRocket", "Amount": 1}]}, {"Boosters": [{"Type": "BoosterBomb", "Amount": 1}]}]}})");
    game.ReachLevel("005");  // without a lesson
    streak->state->HasSeenInfoView = true;
    streak->state->CurrentTier = 2;
    game.Get<reports::LevelReports>();
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("until WinStreakProgressWidget\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 5");
    const auto& board = *game.Await<levelplay::GameView>().board;
    std::string pieces;
    for (auto* piece : board.Simulation().World().Entities())
        if (piece->Id() == "Rocket" || piece->Id() == "Bomb") pieces += std::string(piece->Id()) + " ";
    EXPECT_TRUE(pieces == "Rocket Bomb " || pieces == "Bomb Rocket ") << pieces;
    EXPECT_EQ(game.Get<InventoryService>().GetAmount(InventoryItem::BoosterRocket), 0);
    game.Play(
        "move\nwait 2\ntap pause\ntap LevelPauseView(Clone)/panel/leave\nuntil WinStreakConsequenceDisplay\n"
        "tap AbandonLevelView(Clone)/panel/leave\ngone GameView");
    EXPECT_EQ(streak->state->CurrentTier, 0);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("reactOnConsequenceView"))["ConsequenceInfo"].Text(),
              "Current Tier: 2 | Items: 0: BoosterRocket (Amount = 1),  1: BoosterBomb (Amount = 1)");
}

TEST_F(WinStreakTest, ItIntroducesItselfOnce) {
    game.Configure(R"({"NewToday": {"Things": [{"Feature": "win-streak", "Day": 1, "Level": 12}]}})");
    game.ShowMap();
    game.Await<WinStreakInfoView>();
    EXPECT_TRUE(streak->IsActive());
    game.Play("tap ok\ngone WinStreakInfoView\nwait 2");
    EXPECT_FALSE(game.View<WinStreakInfoView>());
    game.Configure(R"({"WinStreak": {"Enabled": true}})");
    EXPECT_FALSE(streak->IsActive()) << "it gives nothing";
    game.Configure(
        R"({"WinStreak": {"Enabled": true, "Tiers": [{"Boosters": [{"Type": "BoosterRocket", "Amount": 1}]}]}})");
    streak->state->CurrentTier = 99;
    game.Play("tap WinStreakInfoButton\nuntil WinStreakInfoView");
    EXPECT_TRUE(game.View<WinStreakInfoView>()
                    ->rewardTiersParent->GetObject()
                    .FindAllBelow<WinStreakRewardTier>()
                    .back()
                    ->current->IsActive())
        << "he is beyond the last tier, and has what it gives";
}

TEST_F(WinStreakTest, ItsLevelIsPromisedOnlyToWhoHasItThere) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
    game.ShowMap();
    for (const int day : {1, 400}) {
        game.Configure(
            fmt::format(R"({{"NewToday": {{"Things": [{{"Feature": "win-streak", "Day": {}, "Level": 12}}]}}}})", day));
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Await<levelplay::LevelStartView>();
        game.Seconds(1);
        const auto rows = engine::Scene::FindAll<WinStreakProgressWidget>();
        EXPECT_EQ(rows.size(), day == 1 ? 1u : 0u);
        game.Play("leave LevelStartView\nwait 1");
    }
}

TEST_F(WinStreakTest, WinsCountAlsoWhereTheServiceLeavesItsIntroductionOut) {
    game.Away(1);
    game.Configure(R"({"Placements": {"MapIdle": {"Unskippable": [{"ID": "Lesson", "Enabled": true}]}}})");
    Start();
    Decide(LevelEndState::Completed);
    EXPECT_EQ(streak->state->CurrentTier, 1);
}

}  // namespace
}  // namespace features::win_streak
