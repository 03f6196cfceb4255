/*
 * Takes one small game through feeding, selecting, restoring and removing a piece, and checks
 * which animation its figure shows after each step. The visual and its skeleton are put together
 * by hand, and BoardFigures then turns the game's events into rows of the figure's table. Every
 * step builds on the state that the earlier ones left, so their order matters.
 */
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/mergeboard/Headless.h"
#include "game/mergeboard/visual/spare/BoardFigures.h"

namespace mergeboard {

TEST(BoardFiguresTest, AFigureReactsRestsByWhatItHasEatenAndLeaves) {
    engine::Clock::MakeVirtual();
    const auto skeleton = engine::SkeletonData::Parse(
        "Chew 0.5 { }; Hungry 1 { }; Dance 1 { }; Jump 1 { }; Wave 1 { }; Fade 0.5 { }; bone B", "Sheep");
    const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    PlainWorld world;
    LevelData level;
    level.BoardData = BoardPlan{"", {"Rose2 #Sheep Fruit2"}}.ToBoardData();
    MergeGame game(content.Pieces, content.Objectives, std::move(level), world, 7);

    Object& board = Object::Create("Board");
    auto& visual = Object::Create("Sheep", &board).Add<VisualMergePiece>();
    visual.Piece = game.GetBoard().Get({1, 0});
    Object& body = Object::Create("body", &visual.GetObject());
    auto& figure = body.Add<engine::SkeletalAnimation>();
    figure.data = *skeleton;
    figure.Initialize(true);
    // The Rest rows go from nothing eaten to both foods, each with an animation of its own, so
    // that the name alone tells which row was chosen.
    body.Add<match3::FigureTable>().reactions = {{.to = "Eat", .animation = "Chew"},
                                                 {.to = "Rest", .amount = 0, .animation = "Hungry", .loops = true},
                                                 {.to = "Rest Rose2", .animation = "Dance", .loops = true},
                                                 {.to = "Rest Rose2+Fruit2", .animation = "Jump", .loops = true},
                                                 {.to = "Restored", .animation = "Wave"},
                                                 {.to = "Leave", .animation = "Fade"}};
    // The frame count is cut to a whole number: 0.3 seconds make 18 steps.
    const auto seconds = [](float time) {
        for (int i = 0; i < static_cast<int>(time * 60); ++i) engine::Application::Step(1 / 60.0f);
    };

    BoardFigures figures(board, game);
    EXPECT_EQ(figure.AnimationName(), "") << "nobody sees it yet";
    game.GetBoard().Remove(game.GetBoard().Get({1, 0}, Layer::Attachments));
    EXPECT_EQ(figure.AnimationName(), "Hungry");
    game.HandleInput({{0, 0}, {1, 0}, true});
    seconds(0.3f);
    EXPECT_EQ(figure.AnimationName(), "Chew");
    // With the 0.3 from before this makes 0.8 seconds. Chew takes 0.5 of them, so Dance has run
    // for about 0.3, which the check against 0.2 below relies on.
    seconds(0.5f);
    EXPECT_EQ(figure.AnimationName(), "Dance");
    game.HandleInput({{1, 0}, {1, 0}});  // nothing is meant for that
    EXPECT_GT(figure.GetTracks().Current(0)->Time(), 0.2f) << "it goes on, and does not begin anew";
    game.Select(visual.Piece);
    game.PieceRestored.Raise(visual.Piece);
    seconds(0.1f);
    EXPECT_EQ(figure.AnimationName(), "Wave");
    // Wave lasts a second and has had a tenth of it, so it is the new selection that ends it.
    game.Select(game.GetBoard().Get({2, 0}));
    EXPECT_EQ(figure.AnimationName(), "Dance");
    game.HandleInput({{2, 0}, {1, 0}, true});
    seconds(0.8f);
    EXPECT_EQ(figure.AnimationName(), "Jump") << "in whatever order it has eaten";

    // The body hangs below the visual that is destroyed next. If it is still there after 0.2
    // seconds, it was kept for Fade; after 0.7 that is over.
    const Handle<Object> left = &body;
    game.GetBoard().Remove(visual.Piece);
    visual.GetObject().Destroy();
    seconds(0.2f);
    ASSERT_TRUE(left) << "the piece has gone, and its figure shows how";
    EXPECT_EQ(figure.AnimationName(), "Fade");
    seconds(0.5f);
    EXPECT_FALSE(left);
    engine::Scene::Clear();
}

}  // namespace mergeboard
