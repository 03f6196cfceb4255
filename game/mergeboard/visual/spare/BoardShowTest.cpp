/*
 * Checks the opening of a board, the highlight of a selected piece, the tutorial arrow and the
 * side masks. The tests with a real board step the application frame by frame and read the
 * resulting transforms or components; the first one needs no board and drives the fibers directly.
 * Where a board shows a local game, the test destroys it before that game goes out of scope.
 */
#include <gtest/gtest.h>

#include "engine/assets/Resources.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Application.h"
#include "game/mergeboard/Headless.h"
#include "game/mergeboard/visual/spare/BoardShow.h"
#include "game/mergeboard/visual/spare/MergeTutorialArrow.h"
#include "game/ui/Element.h"

namespace mergeboard {

// The participant that comes after the pieces is added first, so the expected text can't come from
// the order of adding. The board is null, which leaves out the pieces between the two phases.
TEST(BoardShowTest, OthersOpenBeforeThePiecesOrAfterThem) {
    std::string order;
    const auto shows = [&](const char* name) {
        // Taking the closure by value as its own parameter copies it into the coroutine, so the
        // captures live as long as the routine does, even if the function object that made it has
        // gone.
        return [&order, name](this auto, float) -> Routine<> {
            order += name;
            co_return;
        };
    };
    BoardReveal reveal;
    reveal.Add({.AnimateReveal = shows("after "), .RevealsAfterPieces = true});
    reveal.Add({.PostReveal = [&] { order += "end"; }, .AnimateReveal = shows("before ")});
    On complete{reveal.OnRevealComplete, [&] { order += "!"; }};
    Fiber open(reveal.Play(nullptr, 1));
    for (int i = 0; i < 5; ++i) foundation::FiberCtrl::ForceUpdate();
    EXPECT_EQ(order, "before after end!");
}

// Measures in frames how long the rose takes to appear, once at speed 1 and once at speed 2, while
// the tea is kept out by PopsUp.
TEST(BoardShowTest, ABoardOpensAsFastAsIsWantedAndSomePiecesStayOutOfIt) {
    engine::Clock::MakeVirtual();
    const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    PlainWorld world;
    LevelData level;
    level.BoardData = BoardPlan{"", {"Rose1 . . . . . . . . . . .", ". Tea1 . . . . . . . . . ."}}.ToBoardData();
    MergeGame game(content.Pieces, content.Objectives, std::move(level), world, 7);
    auto& board = Object::Create("board").Add<VisualMergeBoard>();
    board.Initialize(game);
    const auto framesUntilRoseIsThere = [&](float speed) {
        BoardReveal reveal;
        reveal.PopsUp = [](VisualMergePiece& piece) { return piece.Piece->Id() != "Tea1"; };
        // Shrinks the rose to 0.001 before the opening begins; the tea fails PopsUp and keeps its
        // size of 1.
        reveal.HidePieces(board);
        Fiber open(reveal.Play(&board, speed));
        int frames = 0;
        // Looks the visual up by id at each call, and gives 0 if no piece has that id.
        const auto sizeOf = [&](const char* id) {
            for (auto& piece : game.GetBoard().Pieces())
                if (piece->Id() == id) return board.Find(piece)->GetTransform().LocalScale().x;
            return 0.f;
        };
        while (sizeOf("Rose1") == 1) engine::Application::Step(0.01f);
        EXPECT_EQ(sizeOf("Tea1"), 1);
        // The limit of 1000 frames ends the wait if the rose never grows.
        for (; sizeOf("Rose1") < 0.1f && frames < 1000; ++frames) engine::Application::Step(0.01f);
        while (!open.IsTerminated() || sizeOf("Rose1") != 1) engine::Application::Step(0.01f);
        EXPECT_TRUE(reveal.HasRevealedOnce);
        return frames;
    };
    const int usual = framesUntilRoseIsThere(1);
    // With too few frames the halves compared below would lie within the tolerance of 2 whatever
    // the speed.
    EXPECT_GT(usual, 20);
    EXPECT_NEAR(framesUntilRoseIsThere(2), usual / 2, 2);
    board.GetObject().DestroyNow();  // its game is gone with the next frame
}

TEST(BoardShowTest, TheChosenPieceMayHaveAnythingRoundIt) {
    const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    PlainWorld world;
    LevelData level;
    level.BoardData = BoardPlan{"", {"Rose1 ."}}.ToBoardData();
    MergeGame game(content.Pieces, content.Objectives, std::move(level), world, 7);
    auto& board = Object::Create("board").Add<VisualMergeBoard>();
    board.highlightTemplate = engine::Resources::Load<engine::Template>("MergeBoard/ChestSparks");
    board.Initialize(game);
    // The first round, with nothing selected, shows that the particles come from the selection and
    // not from the board itself.
    for (const bool isChosen : {false, true}) {
        if (isChosen) game.Select(game.GetBoard().Get({0, 0}));
        engine::Application::Step(0.01f);
        EXPECT_EQ(board.GetObject().FindBelow<engine::ParticleSystem>() != nullptr, isChosen);
    }
    board.GetObject().DestroyNow();
}

TEST(BoardShowTest, AnArrowPointsWhereItIsMeantTo) {
    using Direction = MergeTutorialArrow::Direction;
    for (const auto& [direction, way] : {std::pair(Direction::Left, Vec3(-1, 0, 0)),
                                         {Direction::Right, {1, 0, 0}},
                                         {Direction::Up, {0, 1, 0}},
                                         {Direction::Down, {0, -1, 0}}}) {
        // The arrow stands at the origin, so a point one unit along the icon's own x axis lands on
        // the direction itself. For Up the icon is turned by 90 degrees and {1, 0, 0} becomes {0,
        // 1, 0}, but for rounding.
        Object& object = Object::Create("arrow");
        auto& arrow = object.Add<MergeTutorialArrow>();
        arrow.arrowIcon = &Object::Create("icon", &object).Add<ui::UISprite>();
        // Must be set before the first step, because the arrow reads its direction once, in
        // Started.
        arrow.direction = direction;
        engine::Application::Step(0.01f);
        EXPECT_NEAR(glm::distance(arrow.arrowIcon->GetTransform().PointToWorld({1, 0, 0}), way), 0, 0.001f);
        object.DestroyNow();
    }
}

TEST(BoardShowTest, MasksCoverTheirShareOfBothSides) {
    Object *left = &Object::Create("left"), *right = &Object::Create("right");
    // PlaceMasks uses the element of each mask without asking whether there is one.
    for (Object* mask : {left, right}) mask->Add<ui::UIElement>();
    PlaceMasks(*left, *right, {800, 600}, 0.1f);
    EXPECT_EQ(left->transform.LocalPosition().x, -360);
    EXPECT_EQ(right->transform.LocalPosition().x, 360);
    EXPECT_EQ(ui::GetElementSize(*left), Vec2(80, 600));
    // A share of 0 makes the width 0, which switches the masks off.
    PlaceMasks(*left, *right, {800, 600}, 0);
    EXPECT_FALSE(left->IsActive());
    for (Object* mask : {left, right}) mask->Destroy();
}

}  // namespace mergeboard
