#include "game/features/progress/double-stars/DoubleStars.h"

#include "game/economy/VisualInventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelPlaying.h"
#include "game/levelplay/StartView.h"
#include "game/ui/Label.h"
#include "game/views/TimerLabel.h"

namespace features::double_stars {
namespace {

class DoubleStarsTest : public testing::Test {
protected:
    DoubleStarsTest() { game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4); }
    int Amount(const char* item) { return game.Get<InventoryService>().GetAmount(item); }
    void StartLevel() {
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nmove\nwait 2");
    }

    TestGame game;
    DoubleStars* stars = &game.Get<DoubleStars>();
};

TEST_F(DoubleStarsTest, ItsTimeAddsUpAndAnnouncesItselfOnce) {
    EXPECT_FALSE(stars->IsActive());
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    ItemChangeInfo told;
    On added{game.Get<UnlimitedItemsService>().UnlimitedItemAdded, [&](auto& change, int) { told = change; }};
    game.Get<InventoryService>().Add("DoubleStars", 1800, "Shop", "session", "transaction");
    EXPECT_EQ(told.ProductOrCause, "Shop");
    EXPECT_EQ(told.PurchaseSessionId, "session");
    EXPECT_NEAR(stars->SecondsLeft(), 5400, 2);
    EXPECT_EQ(Amount("DoubleStars"), 0);
    game.ShowMap();
    game.Play("until DoubleStarsView\ntap continue\ngone DoubleStarsView\nwait 3");
    EXPECT_FALSE(game.View<DoubleStarsView>());
    const auto* timer = stars->button.Live()->GetObject().FindBelow<views::TimerWithLabel>();
    EXPECT_EQ(timer->timeLeftLabel->text, "1h 29m") << "as in its window";
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    game.Seconds(1);
    EXPECT_EQ(timer->timeLeftLabel->text, "2h 29m");
    game.Play("tap DoubleStarsCounterButton\nuntil DoubleStarsView\nleave DoubleStarsView");
    game.Play("tap DoubleStarsMapButton\nuntil DoubleStarsView\ntap play\nuntil LevelStartView");
}

TEST_F(DoubleStarsTest, WhoIsPlayingAtItsEndHasALastChance) {
    game.ShowMap();
    game.Get<InventoryService>().Add("DoubleStars", 8, {});
    StartLevel();
    game.Seconds(8);
    EXPECT_EQ(stars->SecondsLeft(), 0);
    game.Play(
        "tap pause\ntap LevelPauseView(Clone)/panel/leave\nuntil DoubleStarsConsequenceDisplay\ntap stay\n"
        "wait 1\nwin\nuntil LevelCompletedView\nwait 2\ntap LevelCompletedView(Clone)/touch\ngone GameView\nwait 0.2");
    EXPECT_EQ(Amount("star"), 2);
    EXPECT_FALSE(stars->IsActive());
    StartLevel();
    game.Play("win\nstep 2");
    EXPECT_EQ(Amount("star"), 3);
}

TEST_F(DoubleStarsTest, ItMayBeGivenWhileAnotherScreenHidesTheMap) {
    game.Get<levelplay::RoomForStartSystem>();  // takes the map's buttons away
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Await<levelplay::LevelStartView>();
    game.Seconds(1);
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    game.Seconds(2);
    ASSERT_TRUE(stars->button.Live());
    const auto* timer = stars->button.Live()->GetObject().FindBelow<views::TimerWithLabel>(engine::Inactive::Include);
    EXPECT_TRUE(timer->timeLeftLabel->text.starts_with("59:5")) << timer->timeLeftLabel->text;
}

TEST_F(DoubleStarsTest, WhatFliesToHimIsOnTheMapOnceItHasLanded) {
    game.Get<Placements>().only = "none";
    game.ShowMap();
    auto gift =
        std::make_optional<VisualInventoryTransaction>(game.Get<InventoryService>(), game.Get<VisualInventory>());
    gift->Add({"DoubleStars", 3600}, "Gift");
    game.Seconds(2);
    EXPECT_FALSE(stars->button.Live());
    gift.reset();
    game.Seconds(2);
    EXPECT_TRUE(stars->button.Live());
    game.Kill();
    game.Get<DoubleStars>();
    game.ShowMap();
    game.Await<DoubleStarsView>();  // he hears of it after each start
}

TEST_F(DoubleStarsTest, NobodyIsPromisedStarsThatNoLevelBrings) {
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<DoubleStarsView>());
    EXPECT_FALSE(stars->button.Live());
}

TEST_F(DoubleStarsTest, WhoHasNoMainLevelsGetsLives) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(levels.NumberOfAvailableLevels());
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    EXPECT_FALSE(stars->IsActive());
    EXPECT_NEAR(game.Get<LivesManager>().GetTimeLeftForInfiniteLives(), 3600, 2);
}

}  // namespace
}  // namespace features::double_stars
