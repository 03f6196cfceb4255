#include "game/levelplay/Aftermath.h"

#include "game/feature/testing/TestGame.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/levelplay/spare/FixedAftermath.h"
#include "game/match3/Boosters.h"
#include "game/match3/Goals.h"
#include "game/ui/Label.h"

namespace levelplay {

TEST(AftermathTest, EveryKindOfHardLevelSaysSoAndPaysMore) {
    features::TestGame game;
    game.Configure(R"({"CoinAftermathConfig": {"RegularLevelSettings": {"BaseCoinsAmount": 1},
                                               "HardLevelSettings": {"BaseCoinsAmount": 1000}}})");
    int settled = 0;
    On won{game.Get<LevelResults>().LevelDecided, [&](const LevelResult& level) { settled = level.Coins; }};
    for (auto [file, kind, coins] :
         {std::tuple("026", "Level", 1), {"027", "Super Hard Level", 1000}, {"031", "Hard Level", 1000}}) {
        game.ReachLevel(file);
        const std::string title = fmt::format("{} {}", kind, game.IndexOfLevel(file) + 1);
        game.Get<LevelFlows>().StartNextLevelFlow();
        auto& view = game.Await<LevelStartView>();
        EXPECT_TRUE(view.GetObject().FindAnywhereBelow("title")->Get<ui::UILabel>()->text == title) << title;
        game.Seconds(1);
        view.PlayButtonClicked.Raise();
        game.Await<GameView>();
        game.Seconds(3);
        game.Play("win");
        game.Seconds(1);
        EXPECT_EQ(settled, coins) << title;
        game.Get<FlowStack>().TerminateAll();
        game.Seconds(1);
    }
}

static GameBoard& OpenLevel(features::TestGame& game) {
    game.ReachLevel("039");  // without a lesson
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>().PlayButtonClicked.Raise();
    auto& board = *game.Await<GameView>().board;
    game.Seconds(3);
    return board;
}

TEST(AftermathTest, TheLastGoalIsTickedOffBeforeCoinsTakeItsPlace) {
    for (bool skips : {false, true}) {
        features::TestGame game;
        const Object& goals = *OpenLevel(game).goals;
        game.Play("win");
        auto& view = game.Await<AftermathView>();
        game.Seconds(0.35f);
        EXPECT_TRUE(goals.IsActive() && !view.counter->IsActive());
        if (skips) view.SkipClicked.Raise();
        game.Seconds(skips ? 0.1f : 0.5f);
        EXPECT_TRUE(!goals.IsActive() && view.counter->IsActive());
    }
}

TEST(AftermathTest, CoinsFlyInPairs) {
    features::TestGame game;
    OpenLevel(game);
    game.Play("win");
    const auto& view = game.Await<AftermathView>();
    std::string counted;
    for (int last = 0; last < 6; game.Frames(1))
        if (std::exchange(last, view.Amount()) != view.Amount()) counted += std::to_string(view.Amount());
    EXPECT_EQ(counted, "246");
}

TEST(AftermathTest, TheWordsBecomeCoinsFromLeftToRight) {
    features::TestGame game;
    OpenLevel(game);
    game.Play("win");
    const auto& view = game.Await<AftermathView>();
    const float middle = view.GetObject().transform.Position().x;
    std::set<const Object*> flying;
    std::string sides;
    for (; view.banner->IsActive(); game.Frames(1))
        for (auto& child : view.GetObject().Children())
            if (child->IsActive() && child->name.starts_with("coin") && flying.insert(child.get()).second)
                sides += child->transform.Position().x < middle ? "left " : "right ";
    EXPECT_EQ(sides, "left left left left right right right right ");
}

TEST(AftermathTest, TheWordsHaveDissolvedBeforeTheyLeave) {
    features::TestGame game;
    OpenLevel(game);
    game.Play("win");
    const auto& view = game.Await<AftermathView>();
    float strongest = 1;  // of letters in the middle of their label
    for (; view.banner->IsActive(); game.Frames(1)) {
        ui::MeshData letters;
        letters.AddCorners({{{60, 0}, {420, 0}, {420, -40}, {60, -40}}}, {}, {1, 1, 1, 1});
        view.words->Get<ui::UIWidget>()->OnPostFill.Raise(letters);
        strongest = std::ranges::max(letters.colors, {}, &Color::a).a;
    }
    EXPECT_EQ(strongest, 0);
}

TEST(AftermathTest, WhoHasWonIsNotHurriedAnyMore) {
    features::TestGame game;
    auto& board = OpenLevel(game);
    board.Session().MovesLeft = 3;
    board.Session().MovesChanged.Raise();
    const auto size = [&board] { return board.movesCounter->movesLabel->GetTransform().LocalScale().x; };
    game.Frames(6);
    EXPECT_GT(size(), 1);
    game.Play("win");
    game.Seconds(1);
    for (int frame = 0; frame < 60; ++frame, game.Frames(1)) ASSERT_FLOAT_EQ(size(), 1) << frame;
}

TEST(AftermathTest, SpareMovesAreCountedDownAndGoneAfterASkip) {
    for (bool skips : {false, true}) {
        features::TestGame game;
        auto& board = OpenLevel(game);
        board.Session().MovesLeft = 7;
        game.Play("win");
        std::string shown;
        float smallest = 1;
        for (std::string last = board.movesCounter->movesLabel->text; !game.View<LevelCompletedView>();
             game.Frames(1)) {
            const std::string now = board.movesCounter->movesLabel->text;
            if (std::exchange(last, now) != now) shown += now;
            smallest = std::min(smallest, board.animator->scaleTransform->transform.LocalScale().x);
            if (skips && now == "4") game.Await<AftermathView>().SkipClicked.Raise();
        }
        EXPECT_EQ(shown, skips ? "6540" : "6543210");
        EXPECT_EQ(smallest, 0) << "the board comes back upside down";
        auto& result = *game.View<LevelCompletedView>();
        const auto size = [&result] { return result.starPivot->transform.LocalScale().x; };
        EXPECT_LT(size(), 0.5f) << "the star grows from nothing";
        result.StarClicked();
        EXPECT_EQ(size(), 1) << "or is there at once for who is quick";
    }
}

TEST(AftermathTest, NoMoreThanThirtyMovesBecomePieces) {
    features::TestGame game;
    auto& board = OpenLevel(game);
    board.Session().MovesLeft = 40;
    const auto plan = CoinAftermath::MakePlan(board, fixedAftermath);
    const auto bombs = std::ranges::count(plan.powerPieces, "Bomb");
    EXPECT_EQ(plan.replacements.size(), 30u);
    EXPECT_EQ(std::ranges::count(plan.powerPieces, "Rocket"), 30 - bombs) << "the others have no weight";
    EXPECT_EQ(plan.coins, 30 + bombs);
}

TEST(AftermathTest, WhatGoesWithTheSpareMovesIsKnownAtOnce) {
    for (int moves : {0, 3, 12}) {
        features::TestGame game;
        auto& board = OpenLevel(game);
        board.Session().MovesLeft = moves;
        int foreseen = 0, seen = 0;
        On planned{game.Get<CoinAftermath>().Planned,
                   [&](auto& plan) { CoinAftermath::Rehearse(board, plan, [&](auto&) { ++foreseen; }); }};
        game.Play("win");
        On gone{board.Simulation().System<match3::CollectSlotCollectSystem>().EntityCollected, [&](auto&) { ++seen; }};
        game.Await<LevelCompletedView>();
        EXPECT_EQ(foreseen, seen) << moves;
        EXPECT_EQ(foreseen > 0, moves > 0);
    }
}

TEST(AftermathTest, TheResultFollowsAsSoonAsTheBoardHasGone) {
    for (const char* end : {"win", "lose"}) {
        features::TestGame game;
        const Handle place = OpenLevel(game).animator->scaleTransform;
        game.Play(end);
        int empty = 0;  // frames
        for (; !game.View<LevelCompletedView>() && !game.View<OutOfMovesView>(); game.Frames(1))
            empty += place->transform.LocalScale().x == 0;
        EXPECT_LT(empty, 15) << end;
    }
}

TEST(AftermathTest, PiecesMayHaveGoneBeforeTheyAreChanged) {
    features::TestGame game;
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>().PlayButtonClicked.Raise();
    const auto& board = *game.Await<GameView>().board;
    game.Seconds(3);
    game.Play("win");
    for (auto* piece : match3::LevelSimulationBoosterModifer(board.Simulation()).FindReplacableEntities())
        piece->Remove();
    game.Await<LevelCompletedView>();
}

// The board is cleared for each level: who has planned for pieces of another one reads what has gone.
TEST(AftermathTest, AWinThatComesAfterAllMovesIsPaidAsWell) {
    features::TestGame game;
    int settled = 0;
    On won{game.Get<LevelResults>().LevelDecided, [&](const LevelResult& level) { settled = level.Coins; }};
    game.Play("item Coin 900");
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>().PlayButtonClicked.Raise();
    game.Await<GameView>();
    game.Seconds(3);
    game.Play("lose");
    auto& offer = game.Await<OutOfMovesView>();
    game.Play("win");
    offer.ContinueClicked.Raise();
    game.Await<LevelCompletedView>();
    EXPECT_GT(settled, 0);
}

}  // namespace levelplay
