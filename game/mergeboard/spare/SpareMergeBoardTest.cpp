#include <gtest/gtest.h>

#include "game/mergeboard/Content.h"
#include "game/mergeboard/spare/Attacks.h"
#include "game/mergeboard/spare/Eaters.h"
#include "game/mergeboard/spare/LevelAttempt.h"
#include "game/mergeboard/spare/SpawningSettings.h"
#include "game/mergeboard/spare/SwipeDetector.h"

namespace mergeboard {

static const MergeContent& Content() {
    static const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    return content;
}
static Board Drawn(std::vector<std::string> rows) {
    BoardData data = BoardPlan{"", std::move(rows)}.ToBoardData();
    for (Coord cell : GetSquare({0, 0}, {data.width - 1, data.height - 1}))  // a free one has the empty piece
        if (std::ranges::none_of(data.pieces, [&](auto& piece) { return Coord{piece.x, piece.y} == cell; }))
            data.pieces.push_back({cell.x, cell.y, PieceDefinition::EmptyPiece});
    return Board(Content().Pieces, data);
}

TEST(SpareMergeBoardTest, CellsMayBeClosedAndPiecesLieOnSeveral) {
    BoardData column{1, 5, {{0, 0}, {0, 3}, {0, 4}}, {}};
    const Board board(Content().Pieces, column);
    OpenCells cells(board);
    EXPECT_EQ(cells.FindNextCell({0, 0}, Up), (Coord{0, 3})) << "past the holes";
    cells.Close([](Coord at) { return at == Coord{0, 3}; });
    EXPECT_EQ(cells.FindNextCell({0, 0}, Up), std::nullopt);
    EXPECT_EQ(cells.FindNextCell({0, 0}, Up, CellsFilter::AllCells), (Coord{0, 3}));
    EXPECT_EQ(Rotate({1, 0}, CoordAngle::Angle90), (Coord{0, -1}));
    EXPECT_EQ(Rotate({0, 1}, CoordAngle::Angle270), (Coord{-1, 0}));
    EXPECT_EQ(Divide({7, 3}, {2, 0}), (Coord{3, 0}));
    for (auto [way, isNext] : {std::pair(Up, true), {Left, true}, {Coord{1, 1}, false}, {Coord{2, 0}, false}})
        EXPECT_EQ(AreAdjacent({4, 4}, Coord{4, 4} + way), isNext);

    const Board square(Content().Pieces, {3, 3, {}, {}});
    const OpenCells open(square);
    EXPECT_EQ(open.GetNeighbors({1, 1}), (std::vector<Coord>{{0, 1}, {1, 2}, {2, 1}, {1, 0}}));
    Footprints wide(open);
    const auto bench = std::make_shared<Piece>(), other = std::make_shared<Piece>();
    EXPECT_FALSE(wide.Place(bench, {2, 2}, {{0, 0}, {1, 0}})) << "it would lie beyond the board";
    EXPECT_TRUE(wide.Place(bench, {2, 2}, {{0, 0}, {1, 0}}, CoordAngle::Angle90));
    EXPECT_EQ(wide.At({2, 1}), bench);
    EXPECT_EQ(wide.BoundsOf(bench), std::pair(Coord{2, 1}, Coord{2, 2}));
    EXPECT_EQ(wide.CentroidOf(bench), Vec2(2, 1.5f));
    EXPECT_FALSE(wide.Place(other, {2, 1}, {{0, 0}}));
}

TEST(SpareMergeBoardTest, ABoardOfAnotherSizeKeepsWhatItHasRoomFor) {
    Board board(Content().Pieces, {3, 3, {}, {}});
    for (Coord at : {Coord{0, 0}, {1, 2}, {2, 1}}) board.Create("Rose1", at);
    const Board other(Content().Pieces, Resized(board, 2, 4));
    EXPECT_EQ(other.Cells(), (std::vector<Coord>{{0, 0}, {1, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2}}));
    EXPECT_EQ(other.Pieces().size(), 2u);
    EXPECT_EQ(BoundsOf(other), std::pair(Coord{0, 0}, Coord{1, 2}));
}

TEST(SpareMergeBoardTest, AFreeCellIsLookedForFromAGivenSquareOn) {
    const Board board = Drawn({". . .", ". . .", ". . ."});
    using Found = std::optional<Coord>;
    for (auto [radius, found] : {std::pair(-1, Found()), {0, Coord{1, 1}}, {1, Coord{2, 2}}, {2, Found()}})
        EXPECT_EQ(board.NearestEmptyCell({1, 1}, radius), found) << radius;
}

TEST(SpareMergeBoardTest, WhatACellHasIsSavedWithItsBoard) {
    struct Wet : CellTrait {};
    Board board(Content().Pieces, {2, 1, {}, {}});
    board.Traits[{1, 0}] = {std::make_shared<Wet>()};
    const Board reopened(Content().Pieces, board.Save());
    EXPECT_TRUE(FindTrait<Wet>(reopened, {1, 0}));
    EXPECT_FALSE(FindTrait<Wet>(reopened, {0, 0}));
}

TEST(SpareMergeBoardTest, APieceDiesOfItsLastHitAndOneBlowMeetsItOnce) {
    Board board(Content().Pieces, {2, 1, {}, {}});
    const auto health = std::make_shared<HealthState>();
    health->HitPoints = 2;
    const PiecePtr rose = board.Create("Rose1", {0, 0}, {health});
    board.Create("Web", {0, 0});
    PieceLife life(board);
    OpenCells cells(board);
    bool isClosed = false;
    cells.Close([&](Coord) { return isClosed; });
    bool isShielded = false;
    AttackSystem attacks(board, cells, life, [&](auto& piece) {
        return HitRules{.Accepts = piece.Role == PieceRole::Web ? Click : Click | Power,
                        .CanBeHit = [&](auto&) { return !isShielded; }};
    });
    int attacked = 0;
    On attacking{attacks.CellAttacked, [&] { ++attacked; }};
    attacks.CreateAttackScope()->DirectHitCell({5, 5}, Click);
    EXPECT_EQ(attacked, 1) << "also where nothing is";
    const auto blow = attacks.CreateAttackScope();
    for (int i = 0; i < 2; ++i) blow->AttackCell({0, 0}, Power);  // the web lets it through
    EXPECT_EQ(rose->FindState<HealthState>()->HitPoints, 2) << "it waits for the next tick";
    attacks.Tick();
    EXPECT_EQ(rose->FindState<HealthState>()->HitPoints, 1);

    const Board reopened(Content().Pieces, board.Save());
    EXPECT_EQ(reopened.Get({0, 0})->FindState<HealthState>()->HitPoints, 1);
    int changes = 0;
    On changed{life.BusynessChanged, [&] { ++changes; }};
    life.SetBusy(*rose, "Growing");
    EXPECT_THROW(life.SetBusy(*rose, "Eating"), std::logic_error);
    EXPECT_THROW(life.ClearBusy(*rose, "Eating"), std::logic_error);
    EXPECT_EQ(life.GetBusyReason(*rose), "BusyState:Growing");
    EXPECT_EQ(changes, 1);
    attacks.CreateAttackScope()->DirectHitCell({0, 0}, Power);
    EXPECT_EQ(board.Get({0, 0}), rose) << "it is busy";
    EXPECT_FALSE(life.Lock(*rose, &board));
    life.ClearBusy(*rose, "Growing");
    EXPECT_EQ(life.GetBusyReason(*rose), "");
    EXPECT_TRUE(life.Lock(*rose, &board));
    EXPECT_EQ(life.GetBusyReason(*rose), "Lock:mergeboard::Board");
    attacks.CreateAttackScope()->DirectHitCell({0, 0}, Power);
    EXPECT_EQ(board.Get({0, 0}), rose) << "it is somebody's";
    life.UnlockAll(&board);
    EXPECT_EQ(changes, 4);
    life.Lock(*rose, &board);
    life.UnlockAt({1, 0}, &board);
    EXPECT_TRUE(life.IsLocked(*rose)) << "it lies elsewhere";
    life.UnlockAt({0, 0}, &board);
    EXPECT_FALSE(life.IsLocked(*rose));
    isShielded = true;
    attacks.CreateAttackScope()->DirectHit(rose);
    EXPECT_EQ(board.Get({0, 0}), rose) << "it refuses";
    isShielded = false;
    isClosed = true;
    attacks.CreateAttackScope()->DirectHit(rose);
    EXPECT_EQ(board.Get({0, 0}), rose) << "nobody can get there";
    isClosed = false;
    attacks.CreateAttackScope()->DirectHitCell({0, 0}, Power);
    EXPECT_TRUE(board.Get({0, 0})->Is(PieceRole::Empty));
}

TEST(SpareMergeBoardTest, AKindOfPieceSaysHowManyHitsItTakes) {
    for (const int hitPoints : {0, 1, 2}) {  // without any it dies of its first one all the same
        Board board(Content().Pieces, {1, 1, {}, {}});
        PieceLife life(board);
        const OpenCells cells(board);
        AttackSystem attacks(board, cells, life,
                             [&](auto&) { return HitRules{.Accepts = Click, .HitPoints = hitPoints}; });
        const PiecePtr rose = board.Create("Rose1", {0, 0});
        int hits = 0;
        for (; board.Get({0, 0}) == rose && hits < 5; ++hits) attacks.CreateAttackScope()->DirectHitCell({0, 0}, Click);
        EXPECT_EQ(hits, std::max(hitPoints, 1));
    }
}

TEST(SpareMergeBoardTest, WhoEatsSomethingIsNamedOnce) {
    PieceChain chain{.Others = {{.Id = "Cow"}, {.Id = "Pig"}, {.Id = "Hay"}, {.Id = "Corn"}}};
    for (auto* needed : {PieceDefinition::EmptyPiece, PieceDefinition::BubblePiece, PieceDefinition::WebPiece,
                         PieceDefinition::CratePiece})
        chain.Others.push_back({.Id = needed});
    chain.Others[0].Eats = {{"Hay"}, {"Hay", 2}};
    chain.Others[1].Eats = {{"Corn"}, {"Hay"}};
    const PieceSet pieces({{"Farm", std::move(chain)}});
    std::string eaters;
    for (const char* food : {"Hay", "Corn", "Cow", "Moon"}) {
        for (auto* eater : WhoEats(pieces, food)) eaters += eater->Id + " ";
        eaters += "| ";
    }
    EXPECT_EQ(eaters, "Cow Pig | Pig | | | ");
}

TEST(SpareMergeBoardTest, ASpawnersStateIsFoundByItsExactType) {
    const auto hungry = std::make_shared<ConsumerRuntimeState>();
    const auto plain = std::make_shared<SpawnerRuntimeState>();
    const MergeBoardSpawner spawner{.PieceStates = {nullptr, hungry, plain}};
    EXPECT_EQ(FindState<SpawnerRuntimeState>(spawner), plain);
    EXPECT_EQ(FindState<ConsumerRuntimeState>(spawner), hungry);
    EXPECT_EQ(FindState<BubbleRuntimeState>(spawner), nullptr);
}

TEST(SpareMergeBoardTest, ABoardScrollsUntilItsTopIsReached) {
    Board board = Drawn({". .", ". .", ". .", "Rose1 ."});
    EXPECT_TRUE(Scroll(board));
    EXPECT_EQ(board.Get({0, 1})->Id(), "Rose1");
    EXPECT_FALSE(Scroll(board)) << "two more cells, and it is out";
}

TEST(SpareMergeBoardTest, WhoHasPlayedAllBoardsPlaysTheLaterOnesAgain) {
    const LevelDatabase boards{.Levels = {{"a", {}}, {"b", {}}, {"c", {}}}, .LoopingIndex = 1};
    std::string played;
    for (int i = 0; i < 6; ++i) played += boards.Find(i)->Guid;
    EXPECT_EQ(played, "abcbcb");
    EXPECT_EQ(LevelDatabase().Find(0), nullptr);
}

TEST(SpareMergeBoardTest, AnAttemptEndsWithoutEnergyOrWithItsGoals) {
    for (const bool hasGoals : {false, true}) {
        LevelAttempt attempt{.CurrentEnergy = [&] { return hasGoals ? 5 : 0; },
                             .CompletedAllGoals = [&] { return hasGoals; }};
        foundation::Fiber played([run = &attempt](this auto) -> foundation::Routine<> { co_await run->Run(); }());
        EXPECT_EQ(attempt.State, hasGoals ? MergeBoardState::CompletedGoals : MergeBoardState::OutOfEnergy);
        EXPECT_EQ(attempt.IsBlockingInput, hasGoals);
    }
}

TEST(SpareMergeBoardTest, ABoardIsJudgedOnlyOnceItRests) {
    Board board(Content().Pieces, {2, 1, {}, {}});
    PieceLife life(board);
    BoardStability stability(board, life);
    const auto stableAfter = [&](std::vector<float> ticks) {
        for (const float seconds : ticks) stability.Tick(seconds);
        return stability.IsBoardStable();
    };
    const PiecePtr rose = board.Create("Rose1", {0, 0});
    EXPECT_FALSE(stableAfter({0.6f, 0.6f})) << "the first one only lets it settle";
    EXPECT_TRUE(stableAfter({0.6f}));
    life.PieceCollectedForGoal.Raise(rose);
    EXPECT_FALSE(stableAfter({5}));
    EXPECT_TRUE(stableAfter({5}));
    stability.Tick(5, true);
    EXPECT_FALSE(stableAfter({}));
    EXPECT_TRUE(stableAfter({5, 5}));
    life.DeathSequence = [](this auto, PiecePtr) -> Routine<> { co_await foundation::Frame{}; };
    life.Die(rose);
    EXPECT_FALSE(stableAfter({5, 5})) << "it is dying";
}

TEST(SpareMergeBoardTest, AShortSwipeNamesTwoNeighbours) {
    SwipeDetector swipes;
    const auto swipe = [&](Coord to) {
        EXPECT_FALSE(swipes.Detect(true, {1, 1}));
        const auto found = swipes.Detect(true, to);
        EXPECT_FALSE(swipes.Detect(true, {1, 1})) << "one for each touch";
        swipes.Detect(false, {1, 1});
        return found && found->From == Coord{1, 1} && found->To == to;
    };
    EXPECT_TRUE(swipe({1, 2}));
    EXPECT_FALSE(swipe({2, 2}));
    EXPECT_FALSE(swipe({1, 3}));
    swipes.Detect(true, {1, 1});
    EXPECT_TRUE(swipes.Detect(false, {1, 1})->SingleCellClick());
}

TEST(SpareMergeBoardTest, WhatThisGameDoesNotPlayForStaysInTheBoardsFile) {
    const std::string text = R"({"_type_":"mGoals","gl":[{"id":"Rose5","pg":2,"ca":false,"ci":true}]})";
    const auto goals = foundation::JsonSerializer::Decode<std::shared_ptr<LevelFeatureData>>(text).value();
    EXPECT_EQ(foundation::JsonSerializer::Encode(goals), text);
}

TEST(SpareMergeBoardTest, ALevelOfItsOwnSaysThatItIsOne) {
    const MergeBoardDataDictionary saved{{"a"}, {LevelData()}};
    const auto begins = [](const auto& record, const char* type) {
        return foundation::JsonSerializer::Encode(record).starts_with(fmt::format(R"({{"_type_":"{}")", type));
    };
    EXPECT_TRUE(begins(LevelData(), "Lvl"));
    EXPECT_TRUE(begins(BoardData(), "BD"));
    EXPECT_FALSE(foundation::JsonSerializer::Encode(saved).contains("_type_"));
}

}  // namespace mergeboard
