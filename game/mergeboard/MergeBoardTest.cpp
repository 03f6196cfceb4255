#include <gtest/gtest.h>

#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "game/mergeboard/Headless.h"

namespace mergeboard {

using Type = MergeInputResultType;

static const MergeContent& Content() {
    static const auto content = MergeContent::FromFolder("assets/resources/MergeBoard");
    return content;
}

// A board drawn as in Board.json, and what the player does on it.
struct TestBoard {
    PlainWorld world;
    std::unique_ptr<MergeGame> game;

    explicit TestBoard(std::vector<std::string> rows) {
        LevelData level;
        level.BoardData = BoardPlan{"", std::move(rows)}.ToBoardData();
        Open(std::move(level));
    }
    void Open(LevelData level) {
        game = std::make_unique<MergeGame>(Content().Pieces, Content().Objectives, std::move(level), world, 7);
    }
    void Reopen() { Open(world.saved); }  // as after a kill
    Type Drag(Coord from, Coord to) { return game->HandleInput({from, to, true}).Type; }
    MergeInputResult Tap(Coord at) { return game->HandleInput({at, at}); }
    Type Spawn(Coord at) {
        game->Select(At(at));
        return Tap(at).Type;
    }
    PiecePtr At(Coord at) { return game->GetBoard().Get(at); }
    std::string Text() {
        std::string text;
        std::istringstream words(ToText(*game));
        for (std::string word; words >> word;) text += (text.empty() ? "" : " ") + word;
        return text;
    }
};

TEST(BoardRandomTest, DrawsTheSameEverywhere) {
    BoardRandom random(0);
    std::vector<int> drawn;
    for (int i = 0; i < 8; ++i) drawn.push_back(random.Range(0, 100));
    EXPECT_EQ(drawn, (std::vector{72, 81, 76, 55, 20, 55, 90, 44}));
    random.Seed(0);
    EXPECT_EQ(random.NextValue(), 1559595546);
    EXPECT_EQ(random.NextValue(), 1755192844);
}

TEST(MergeGameTest, ADragDoesWhatItsTargetAllows) {
    struct Case {
        const char *name, *board;
        Coord from, to;
        Type result;
        const char* after;
    };
    const Case cases[] = {
        {"two of a kind merge", "Rose1 . Rose1", {0, 0}, {2, 0}, Type::Merge, ". . Rose2"},
        {"others change places", "Rose1 Tea1 .", {0, 0}, {1, 0}, Type::Swap, "Tea1 Rose1 ."},
        {"a free cell takes it", "Rose1 . .", {0, 0}, {2, 0}, Type::Swap, ". . Rose1"},
        {"the last of a chain merges no further", "Rose8 Rose8", {0, 0}, {1, 0}, Type::Swap, "Rose8 Rose8"},
        {"a twin frees what is webbed", "Rose2 %Rose2", {0, 0}, {1, 0}, Type::Merge, ". Rose3"},
        {"nothing else can be laid on a web", "Tea1 %Rose2", {0, 0}, {1, 0}, Type::Invalid, "Tea1 %Rose2"},
        {"what is webbed stays where it is", "Rose2 %Rose2", {1, 0}, {0, 0}, Type::Return, "Rose2 %Rose2"},
        {"a merge opens the crates around it",
         "#Tea1 Rose1 Rose1 #%Tea2 #Tea3",
         {1, 0},
         {2, 0},
         Type::Merge,
         "#Tea1 . Rose2 %Tea2 #Tea3"},
        {"a crate takes nothing", "Tea1 #Tea1", {0, 0}, {1, 0}, Type::Invalid, "Tea1 #Tea1"},
        {"beyond the board", "Rose1 .", {0, 0}, {5, 0}, Type::OutOfBounds, "Rose1 ."},
        {"back to where it was", "Rose1 .", {0, 0}, {0, 0}, Type::Return, "Rose1 ."},
        {"from a free cell", ". Rose1", {0, 0}, {1, 0}, Type::None, ". Rose1"},
        {"a sheep eats sprouts", "Rose2 Sheep", {0, 0}, {1, 0}, Type::Consume, ". Sheep"},
        {"but no roses", "Rose4 Sheep", {0, 0}, {1, 0}, Type::Swap, "Sheep Rose4"},
    };
    for (auto& one : cases) {
        TestBoard board({one.board});
        EXPECT_EQ(board.Drag(one.from, one.to), one.result) << one.name;
        EXPECT_EQ(board.Text(), one.after) << one.name;
    }
}

TEST(MergeGameTest, ASelectedSpawnerFillsTheNearestCellsAndRests) {
    TestBoard board({". . .", ". Shed .", ". . ."});
    EXPECT_EQ(board.Tap({1, 1}).Type, Type::Select);
    std::vector<Coord> order;
    for (int i = 0; i < 8; ++i) order.push_back(board.Tap({1, 1}).Made->At);
    EXPECT_EQ(order, (std::vector<Coord>{{2, 2}, {2, 1}, {2, 0}, {1, 2}, {1, 0}, {0, 2}, {0, 1}, {0, 0}}));
    EXPECT_EQ(board.Tap({1, 1}).Type, Type::NoRoomForSpawn);
    EXPECT_EQ(board.world.energy, 42);

    const auto& shed = board.At({1, 1});
    const int rest = shed->Definition->DowntimeInSeconds;
    shed->Spawner->SpawnCount = shed->Definition->MaxSpawns - 1;
    board.game->Select(board.At({0, 0}));
    board.game->DestroySelectedPiece();
    EXPECT_EQ(board.Spawn({1, 1}), Type::Spawn);
    board.game->Select(board.At({0, 0}));
    board.game->DestroySelectedPiece();
    EXPECT_EQ(board.Spawn({1, 1}), Type::SpawnerCantSpawn);

    board.world.now = board.world.now.AddSeconds(-oneDay);  // the phone's clock was a day ahead
    board.game->Tick(1);
    EXPECT_EQ(board.game->GetRemainingWaitTime(*shed), rest);

    board.Reopen();  // the rest goes on while the game is closed
    board.world.now = board.world.now.AddSeconds(rest - 1);
    board.game->Tick(1);
    EXPECT_EQ(board.game->PriceOf(*board.At({1, 1})), 1);
    EXPECT_EQ(board.Spawn({1, 1}), Type::SpawnerCantSpawn);
    board.world.now = board.world.now.AddSeconds(0.6);
    EXPECT_EQ(board.game->PriceOf(*board.At({1, 1})), 0) << "half a second is worth nothing";
    board.world.now = board.world.now.AddSeconds(0.4);
    board.game->Tick(1);
    EXPECT_EQ(board.Spawn({1, 1}), Type::Spawn);

    board.world.energy = 0;
    board.game->Select(board.At({0, 0}));
    board.game->DestroySelectedPiece();
    EXPECT_EQ(board.Spawn({1, 1}), Type::NoEnergyForSpawn);
}

TEST(MergeGameTest, ABoardWithASeedGivesWhatItsNumbersSay) {
    TestBoard board({"."});
    LevelData level;
    level.BoardData = BoardPlan{"", {"Shed . . . . . ."}}.ToBoardData();
    level.Seed = 0;  // draws 0.73 0.82 0.77 0.56 0.21 0.56; up to 0.7 brings the first piece, up to 0.95 the second
    board.Open(std::move(level));
    board.Tap({0, 0});
    std::string given;
    for (int i = 0; i < 6; ++i) given += board.Tap({0, 0}).Made->Id() + " ";
    EXPECT_EQ(given, "Rose2 Rose2 Rose2 Rose1 Rose1 Rose1 ");
}

TEST(MergeGameTest, FreeCellsGetWhatTheLevelHasForTheirColumnTheLowestFirst) {
    LevelData level;
    level.BoardData = BoardPlan{"", {". .", ". .", ". ."}}.ToBoardData();
    auto planned = std::make_shared<MergeBoardSpawningConfiguration>();
    planned->PreDeterminedPieces = {{0, 5, "Rose2"}, {0, 2, "Nonsense"}, {0, 3, "Rose1"}};
    level.LevelSubDatas["MergeBoardSpawnC"] = planned;
    TestBoard board({"."});
    board.Open(level);
    std::vector<std::string> column;
    for (int y = 0; y < 3; ++y) column.push_back(board.At({0, y})->Id());
    EXPECT_EQ(column, (std::vector<std::string>{"Rose1", "Rose2", "Default"}));
    EXPECT_EQ(board.At({1, 0})->Id(), "Default");
}

TEST(MergeGameTest, AHungrySheepThatWantsLessSinceAnUpdateIsFull) {
    TestBoard board({"Sheep ."});
    auto& eaten = board.At({0, 0})->Consumer()->ConsumedPiecesIds;
    eaten.assign(static_cast<size_t>(board.At({0, 0})->Definition->GetTotalPieceCount()) - 1, "Rose2");
    const int most = board.At({0, 0})->Definition->MaxSpawns;
    board.At({0, 0})->Spawner->SpawnCount = most;  // after its last meal
    for (const bool isFull : {false, true}) {
        board.game->SaveImmediately();
        board.Reopen();
        EXPECT_EQ(board.game->CanSpawn(*board.At({0, 0})), isFull);
        EXPECT_EQ(board.At({0, 0})->Spawner->SpawnCount, isFull ? 0 : most);
        board.At({0, 0})->Consumer()->ConsumedPiecesIds.push_back("Rose2");
    }
}

TEST(MergeGameTest, AFedSheepDigestsGivesWoolAndIsHungryAgain) {
    TestBoard board({"Rose2 Rose2 Rose2 Sheep", "Fruit2 Fruit2 . .", ". . . ."});
    EXPECT_EQ(board.Spawn({3, 2}), Type::SpawnerCantSpawn);
    EXPECT_EQ(board.Drag({0, 2}, {3, 2}), Type::Consume);
    EXPECT_EQ(board.Drag({1, 2}, {3, 2}), Type::Consume);
    EXPECT_EQ(board.Drag({2, 2}, {3, 2}), Type::ConsumerCantConsume);
    board.Drag({0, 1}, {3, 2});
    board.Reopen();
    EXPECT_EQ(board.Drag({1, 1}, {3, 2}), Type::Consume);
    EXPECT_EQ(board.Spawn({3, 2}), Type::SpawnerCantSpawn);
    board.world.now = board.world.now.AddSeconds(120);
    board.game->Tick(1);
    const int wool = board.At({3, 2})->Definition->MaxSpawns;
    int made = 0;
    while (board.Spawn({3, 2}) == Type::Spawn) {
        ++made;
        for (auto& piece : std::vector(board.game->GetBoard().Pieces()))
            if (piece->Id().starts_with("Wool")) board.game->GetBoard().Remove(piece);
    }
    EXPECT_EQ(made, wool);
    EXPECT_TRUE(board.At({3, 2})->Consumer()->ConsumedPiecesIds.empty());
}

TEST(MergeGameTest, GiftsComeOutOfTheChestTheLastOneFirst) {
    TestBoard board({"RewardBox . .", ". . ."});
    board.world.rewarded = {"Rose1", "Gone", "Box1", "Crate"};
    board.Reopen();
    board.Open([] {
        LevelData level;
        level.BoardData = BoardPlan{"", {"RewardBox . .", ". . ."}}.ToBoardData();
        return level;
    }());
    board.Tap({0, 1});
    EXPECT_EQ(board.Tap({0, 1}).Made->Id(), "Box1");
    EXPECT_EQ(board.Tap({0, 1}).Made->Id(), "Rose1");
    EXPECT_EQ(board.Tap({0, 1}).Type, Type::SpawnerCantSpawn);
    EXPECT_EQ(board.world.energy, 50);
    EXPECT_EQ(board.world.rewarded, (std::vector<std::string>{"Gone", "Crate"}))
        << "another phone's newer game may know the one, and the other can't lie there alone";
}

TEST(MergeGameTest, ASoldPieceComesBackUntilAnotherIsSelected) {
    TestBoard board({"Rose3 Shed Tea1"});
    board.Tap({0, 0});
    EXPECT_TRUE(board.game->DestroySelectedPiece());
    EXPECT_EQ(board.world.coins, 1);
    EXPECT_EQ(board.Text(), ". Shed Tea1");
    EXPECT_EQ(board.game->RestoreDestroyedPiece()->Id(), "Rose3");
    EXPECT_EQ(board.world.coins, 0);
    board.game->DestroySelectedPiece();
    board.Tap({2, 0});
    EXPECT_EQ(board.game->RestoreDestroyedPiece(), nullptr);
    board.Tap({1, 0});
    EXPECT_FALSE(board.game->DestroySelectedPiece());  // a spawner is not for sale
}

TEST(MergeGameTest, ALessonLetsOnlyWhatItTeachesThrough) {
    TestBoard board({"Rose1 Rose1 . Tea1"});
    board.game->RestrictTo(Type::Merge);
    std::vector<Type> told;
    On handled{board.game->HandledInput, [&](auto& result) { told.push_back(result.Type); }};
    EXPECT_EQ(board.Drag({0, 0}, {2, 0}), Type::Return);
    EXPECT_TRUE(told.empty()) << "as if he had not touched it";
    EXPECT_EQ(board.Tap({3, 0}).Type, Type::Click);
    board.Drag({0, 0}, {0, 0});
    board.Drag({0, 0}, {1, 0});
    EXPECT_EQ(told, (std::vector{Type::Click, Type::Return, Type::Merge}));
}

TEST(MergeGameTest, PiecesWithSenselessNumbersStillWork) {
    auto chains = PieceSet::ReadFolder("assets/resources/MergeBoard/Pieces.list");
    auto& roses = chains.at("Rose");
    roses.Others[0].Cost = -3;
    roses.Others[0].MaxSpawns = 0;
    roses.Chain[0].WebCost = -1;
    chains.at("Wool").Others[0].Eats = {{"Rose2"}, {"Fruit2"}, {"Tea1"}};
    const PieceSet pieces(std::move(chains));
    EXPECT_EQ(pieces.Get("Sheep").GetTotalPieceCount(), 2) << "its bar has two parts";
    const auto& shed = pieces.Get("Shed");
    EXPECT_EQ(shed.Cost, 0);
    EXPECT_EQ(shed.MaxSpawns, 1);
    PlainWorld world;
    LevelData level;
    level.BoardData = BoardPlan{"", {"%Rose1 %Rose2"}}.ToBoardData();
    const MergeGame game(pieces, Content().Objectives, std::move(level), world, 1);
    EXPECT_EQ(game.PriceOf(*game.GetBoard().Get({0, 0})), std::nullopt);
    EXPECT_TRUE(game.PriceOf(*game.GetBoard().Get({1, 0})));
}

TEST(MergeGameTest, AFixedPieceStaysWhereItIsAndWorks) {
    auto chains = PieceSet::ReadFolder("assets/resources/MergeBoard/Pieces.list");
    chains.at("Rose").Others[0].IsFixed = true;
    const PieceSet pieces(std::move(chains));
    PlainWorld world;
    LevelData level;
    level.BoardData = BoardPlan{"", {"Shed . Tea1"}}.ToBoardData();
    MergeGame game(pieces, Content().Objectives, std::move(level), world, 1);
    EXPECT_EQ(game.HandleInput({{0, 0}, {1, 0}, true}).Type, Type::Return);
    EXPECT_EQ(game.HandleInput({{2, 0}, {0, 0}, true}).Type, Type::Invalid);
    EXPECT_EQ(game.HandleInput({{0, 0}, {0, 0}}).Type, Type::Select);
    EXPECT_EQ(game.HandleInput({{0, 0}, {0, 0}}).Type, Type::Spawn);
}

TEST(MergeGameTest, SceneryCanNotBeTouchedNorWhatItCovers) {
    for (const char* scenery : {"Rose1", "Crate"}) {
        auto chains = PieceSet::ReadFolder("assets/resources/MergeBoard/Pieces.list");
        for (auto& [_, chain] : chains)
            for (auto* pieces : {&chain.Chain, &chain.Others})
                for (auto& piece : *pieces) piece.IsScenery = piece.Id == scenery;
        const PieceSet pieces(std::move(chains));
        PlainWorld world;
        LevelData level;
        level.BoardData = BoardPlan{"", {"Rose1 #Rose2 Rose2"}}.ToBoardData();
        const MergeGame game(pieces, Content().Objectives, std::move(level), world, 1);
        const bool isRose = std::string_view(scenery) == "Rose1";
        EXPECT_EQ(game.CanBePickedUp({0, 0}), !isRose);
        EXPECT_EQ(game.CanMove(*game.GetBoard().Get({0, 0})), !isRose);
        EXPECT_EQ(game.CanBePickedUp({1, 0}), isRose);
        EXPECT_TRUE(game.CanBePickedUp({2, 0}));
    }
}

TEST(MergeGameTest, ABubbleIsBoughtOrBurstsWithWhatIsInside) {
    auto withBubble = [](TestBoard& board) {
        auto state = std::make_shared<BubbleRuntimeState>();
        state->CreationTime = SerializableDateTime::FromDateTime(board.world.now);
        state->LastWaitTimeDurationInSeconds = 60;
        board.game->GetBoard().Create("Bubble", {0, 0}, {state});
        board.game->SaveImmediately();
        board.Reopen();  // and keeps its price
    };
    TestBoard burst({"Rose5 ."});
    withBubble(burst);
    EXPECT_EQ(burst.Drag({0, 0}, {1, 0}), Type::Return);
    burst.game->Pause(burst.At({0, 0}));  // the player is in the shop
    burst.world.now = burst.world.now.AddSeconds(61);
    burst.game->Tick(1);
    EXPECT_EQ(burst.Text(), "oRose5 .");
    burst.game->Unpause(burst.At({0, 0}));
    burst.game->Tick(1);
    EXPECT_EQ(burst.Text(), ". .");

    TestBoard bought({"Rose5 ."});
    withBubble(bought);
    EXPECT_EQ(bought.game->PriceOf(*bought.At({0, 0})), bought.At({0, 0})->Definition->BubblePrice);
    EXPECT_TRUE(bought.game->GiveBought(bought.At({0, 0})));
    EXPECT_FALSE(bought.game->GiveBought(bought.At({0, 0})));
    EXPECT_EQ(bought.Text(), "Rose5 .");

    TestBoard laid({"Rose5 ."});
    laid.game->GetBoard().Create("Bubble", {0, 0});  // by the level, which knows no time
    laid.game->Tick(1);
    EXPECT_EQ(laid.Text(), "oRose5 .");
    laid.world.now = laid.world.now.AddSeconds(61);
    laid.game->Tick(1);
    EXPECT_EQ(laid.Text(), ". .");
}

TEST(MergeGameTest, GoalsTakeWhatLiesOpenAndPayOnce) {
    TestBoard board({"%Rose2 Rose2 Rose2 RewardBox"});
    auto& objectives = board.game->GetObjectives();
    const auto* first = objectives.Current()[0];
    ASSERT_EQ(first->Goals[0].Piece, "Rose2");
    const int energy = board.world.energy;
    EXPECT_TRUE(board.game->CompleteObjective(*first));
    EXPECT_FALSE(board.game->CompleteObjective(*first));
    EXPECT_EQ(board.Text(), "%Rose2 . Rose2 RewardBox");
    EXPECT_EQ(board.world.energy, energy + first->EnergyReward);
    board.Reopen();
    EXPECT_EQ(board.game->GetObjectives().CompletedCount(), 1);
    EXPECT_NE(board.game->GetObjectives().Current()[0], first);
}

TEST(MergeGameTest, WhoAsksIsNeverThereTwiceAndCanBeServed) {
    PlainWorld world;
    for (int seed = 0; seed < 3; ++seed) {
        world.saved = Content().Level;
        MergeGame game(Content().Pieces, Content().Objectives, world.saved, world, seed);
        auto& waiting = game.GetObjectives().Current();
        std::set<std::string> people;
        for (int idle = 0; game.GetObjectives().CompletedCount() < 80; idle = PlayStep(game) ? 0 : idle + 1) {
            ASSERT_LT(idle, 100) << ToText(game);
            world.energy = 50;
            world.now = world.now.AddSeconds(idle * 60);
            game.Tick(1);
            if (waiting.size() == 2) ASSERT_NE(waiting[0]->Person, waiting[1]->Person);
            for (auto* one : waiting) people.insert(one->Person);
        }
        EXPECT_EQ(people.size(), 6u);
    }
}

TEST(MergeGameTest, HintsPreferTheSelectedPieceAndLeaveGoalsAlone) {
    TestBoard board({"Tea1 Tea1 . Tea1 %Honey1 Honey1"});
    auto hint = board.game->FindHint();
    ASSERT_TRUE(hint);
    EXPECT_EQ(hint->OnePiece->At.x + hint->OtherPiece->At.x, 1);
    board.Tap({3, 0});
    hint = board.game->FindHint();
    EXPECT_EQ(hint->OtherPiece->At.x, 3);
    TestBoard webbed({"%Honey1 . Honey1"});
    EXPECT_EQ(webbed.game->FindHint()->OnePiece->At.x, 2) << "the other one can't be dragged";
    TestBoard wanted({"Rose2 Rose2"});
    EXPECT_FALSE(wanted.game->FindHint());
}

// Then he is told to sell something.
TEST(MergeGameTest, WhoeverCanMakeRoomIsNotStuck) {
    for (auto [row, isStuck] : {std::pair("Tea1 Honey1 Box1", true),
                                {"Tea1 Honey1 .", false},
                                {"Tea1 Honey1 %Tea1", false},
                                {"Tea1 Honey1 Rose2", false},  // somebody waits for this
                                {"Tea1 Fruit2 Sheep", false},  // it is hungry
                                {"Tea1 %Fruit2 Sheep", true},
                                {"Tea1 Fruit3 Sheep", true}})
        EXPECT_EQ(TestBoard({row}).game->IsStuck(), isStuck) << row;
}

// Any input at all, with kills between: nothing is doubled, nothing lost.
TEST(MergeGameTest, TenThousandSenselessMovesAndAHundredKillsKeepTheBoardWhole) {
    TestBoard board({"."});
    board.Open(Content().Level);
    BoardRandom random(3);
    auto value = [&] {  // merging keeps it; only spawning adds to it, and selling takes away
        int sum = 0;
        for (auto& piece : board.game->GetBoard().Pieces())
            if (const int level = Content().Pieces.PieceLevel(piece->Id())) sum += 1 << level;
        return sum;
    };
    int before = value();
    for (int i = 0; i < 10'000; ++i) {
        if (i % 500 == 0) board.world.energy = 50;
        const auto result = board.game->HandleInput(AnyInput(*board.game, random));
        const int now = value();
        int expected = before;
        if (result.Type == Type::Spawn) expected += 1 << Content().Pieces.PieceLevel(result.Made->Id());
        if (result.Type == Type::Consume) expected -= 1 << Content().Pieces.PieceLevel(result.FromPiece->Id());
        if (result.Bubble) expected += 1 << Content().Pieces.PieceLevel(result.Made->Id());
        ASSERT_EQ(now, expected) << i;
        for (Coord at : board.game->GetBoard().Cells()) ASSERT_TRUE(board.At(at)) << i;
        before = now;
        board.game->Tick(0.02f);
        if (i % 100 == 99) {
            board.game->SaveImmediately();
            const std::string text = board.Text();
            board.Reopen();
            ASSERT_EQ(board.Text(), text);
        }
    }
}

TEST(MergeGameTest, ADamagedBoardOpensAsFarAsItCanBeRead) {
    const std::string good = JsonSerializer::Encode(Content().Level);
    BoardRandom random(5);
    int read = 0;
    for (int i = 0; i < 300; ++i) {
        std::string text = good;
        if (i % 3 == 0) text.resize(static_cast<size_t>(random.Range(0, static_cast<int>(text.size()))));
        for (int change = 0; change < 40 && !text.empty(); ++change) {
            char& letter = text[static_cast<size_t>(random.Range(0, static_cast<int>(text.size())))];
            if (std::isdigit(letter)) letter = static_cast<char>('1' + random.Range(0, 9));
            if (std::islower(letter)) letter = static_cast<char>('a' + random.Range(0, 26));
        }
        std::optional<LevelData> level;
        try {
            level = JsonSerializer::Decode<LevelData>(text);
        } catch (const JsonException&) {
        }
        if (!level) continue;
        ++read;
        TestBoard board({"."});
        board.Open(std::move(*level));
        for (int move = 0; move < 20; ++move) board.game->HandleInput(AnyInput(*board.game, random));
        board.game->Tick(1);
    }
    EXPECT_GT(read, 50);
}

TEST(MergeGameTest, AFullBoardNeverEndsThePlay) {
    for (int seed = 0; seed < 8; ++seed) {
        const PlayerLife life = PlayLife(Content(), {}, seed);
        EXPECT_EQ(life.fullVisits, 0);
        EXPECT_LE(life.emptyVisits, 8) << "of 56: who comes wants to make somebody happy";
        EXPECT_GE(static_cast<int>(life.goals.size()), 50);
    }
}

// ---- What designers trip over ----

TEST(MergeContentTest, WhatIsShippedIsRight) {
    const auto files = MergeFiles::FromFolder("assets/resources/MergeBoard");
    EXPECT_EQ(MergeContent::Check(files, AuthoredPictures()), std::vector<std::string>());
}

TEST(MergeContentTest, ASlipIsNamedWithItsFileAndLine) {
    const std::string folder = "assets/resources/MergeBoard/";
    struct Case {
        const char *file, *from, *to, *told;
    };
    const char *rose = "Pieces.list/Rose.json", *sheep = "Pieces.list/Wool.json", *box = "Pieces.list/Others.json",
               *orders = "Objectives.json", *board = "Board.json";
    const Case cases[] = {
        {rose, R"("role": "Spawner")", R"("role": "Spawnr")", "12: 'Spawnr' is none of Empty, Item, Spawner, "},
        {rose, R"("charges")", R"("charge")", "12: PieceDefinition has no 'charge'; it has id, name, "},
        {rose, R"("rest": 300)", R"("rest": "long")", "12: 'long' is no number"},
        {rose, R"("skip": 0.04)", R"("skip": "0.04")", "12: skip: expected a number, found a text"},
        {rose, R"({"id": "Rose1", "name": "Rose seeds"})", R"("Rose1")", "3: chain: expected an object, found a text"},
        {rose, R"("id": "Rose8")", R"("id": "Rose7")", "10: there is another piece 'Rose7'"},
        {rose, R"("name": "Sprout")", R"("name": "Sprout", "icon": "Sprout")",
         "4: Rose2 has no picture 'Sprout' in Atlases/Merge.atlas"},
        {rose, R"("id": "Rose1", "chance")", R"("id": "Rose0", "chance")", "13: there is no piece 'Rose0'"},
        {box, R"("spawns": [{"id": "Rose4"})", R"("eats": [{"id": "Rose4"})", "12: Box2 gives nothing"},
        {sheep, R"({"id": "Fruit2", "amount": 2})", R"({"id": "Box1"})", "14: Sheep eats Box1, but nothing on the"},
        {sheep, R"("id": "Fruit2", "amount": 2)", R"("id": "Wool1")", "14: Sheep eats Wool1, but nothing on the board"},
        {rose, R"("role": "Spawner", )", "", "12: Shed gives nothing: it needs the 'role' Spawner or Consumer"},
        {rose, R"("charges": 30)", R"("charges": 0)", "12: Shed can't have 0 as its 'charges'"},
        {rose, R"({"id": "Rose1", "chance")", R"({"id": "Web", "chance")", "13: Web can't lie by itself"},
        {rose, R"("name": "Sprout")", R"("web": 5)", "4: 'web' stands here for the second time"},
        {orders, R"("Odrin", "wants": [{"id": "Rose2"}])", R"("Odrin", "wants": [{"id": "Rose2"}, {"id": "Rose2"}])",
         "3: Odrin wants Rose2 twice: use its 'amount'"},
        {orders, R"("wants": [{"id": "Rose2"}])", R"("wants": [{"id": "Rose2", "amount": 22}])",
         "3: Odrin wants 22 Rose2, and not 1 to 5"},
        {orders, R"("wants": [{"id": "Rose2"}])", R"("want": [{"id": "Rose2"}])", "3: ObjectiveDefinition has no"},
        {orders, R"("Odrin", "wants": [{"id": "Rose2"}])", R"("Odrin", "wants": [{"id": "Shed"}])",
         "3: Odrin wants Shed, but nothing on the board makes it again"},
        {orders, R"("person": "Pemmet")", R"("person": "Ada")",
         "4: there is no picture 'FaceAda' in Atlases/Merge.atlas; those who have one are"},
        {orders, R"([{"id": "Rose3"}])", R"([{"id": "Rose2"}])", "4: somebody wants the same already"},
        {orders, R"("energy": 5, "currency": 5, "album": 4})", R"("energy": 5000})",
         "3: Odrin pays 5000 'energy': 100 at most"},
        {orders, R"("currency": 5, "album": 4})", R"("currency": 50000})",
         "3: Odrin pays 50000 'currency': 50 at most"},
        {orders, R"("energy": 5, "currency": 5, "album": 4})", R"("album": 0})", "3: Odrin pays nothing"},
        {orders, R"("album": 4})", R"("album": 600})", "3: Odrin pays 600 'album': 300 at most"},
        {orders, R"("energy": 5, "currency": 5, "album": 4})", R"("season": 500})",
         "3: Odrin pays 500 'season': 50 at most"},
        {orders, nullptr, R"({"objectives": [{"person": "Odrin", "wants": [{"id": "Rose2"}], "energy": 5}]})",
         "1: who has served all would wait in vain"},
        {board, nullptr, "{}", "1: there is no board: it needs 'rows'"},
        {board, nullptr, "", "1: there is no such file, or nothing in it"},
        {board, nullptr, R"({"guid": "a", "rows": [".",
                                                   "Shed RewardBox"]})",
         "1: this row has 1 cells, another one 2"},
        {board, nullptr, R"({"guid": "a", "rows": ["#Shed #. #Rose1 #Rose1 #RewardBox"]})", "1: nobody can begin here"},
        {board, nullptr, R"({"guid": "a",
                             "rows": ["Shed . RewardBox %Hive"]})",
         "2: column 4: Hive doesn't merge, so that no twin"},
        {board, nullptr, R"({"guid": "a", "rows": ["Shed . %. RewardBox"]})", "1: column 3: there is nothing below"},
        {board, "RewardBox", ".", "2: there is no RewardBox"},
        {board, "#Sheep", "#Shep", "10: there is no piece 'Shep'"},
    };
    for (auto& one : cases) {
        auto files = MergeFiles::FromFolder("assets/resources/MergeBoard");
        std::string text = one.to;
        if (one.from) {
            text = *engine::Files::Read(folder + one.file);
            for (size_t at = 0; (at = text.find(one.from, at)) != text.npos; at += strlen(one.to))
                text.replace(at, strlen(one.from), one.to);
        }
        MergeFile* changed = one.file == orders ? &files.Objectives : &files.Board;
        for (auto& [_, chain] : files.Chains)
            if (chain.Path == folder + one.file) changed = &chain;
        changed->Content = text.empty() ? engine::Json() : engine::Json::Parse(text, one.file);
        const auto told = MergeContent::Check(files, AuthoredPictures());
        ASSERT_FALSE(told.empty()) << one.told;
        EXPECT_TRUE(told[0].starts_with(fmt::format("{}{}:{}", folder, one.file, one.told))) << told[0];
    }
}

TEST(LevelDataTest, AWaitWithADamagedDateIsOver) {
    for (auto& date : {SerializableDateTime{2026, 2, 31}, {2026, 13, 1}, {2026, 1, 1, 24}, {-5, 1, 1}, {}}) {
        LevelData level;
        level.BoardData = BoardPlan{"", {"Shed ."}}.ToBoardData();
        auto resting = std::make_shared<SpawnerRuntimeState>();
        resting->LastWaitStartDateTime = date;
        resting->LastWaitTimeDurationInSeconds = 600;
        resting->WasWaiting = true;
        level.BoardData.pieces.front().states = {resting};
        TestBoard board({"."});
        board.Open(std::move(level));
        board.game->Tick(1);
        EXPECT_EQ(board.Spawn({0, 0}), Type::Spawn) << date.Year << "-" << date.Month << "-" << date.Day;
    }
}

TEST(LevelDataTest, WhoOnlyLooksAtABoardElsewhereKeepsWhatHeHasPlayedHere) {
    TestBoard board({"Shed Rose1 Rose1 Rose5 ."});
    auto bubble = std::make_shared<BubbleRuntimeState>();
    bubble->CreationTime = SerializableDateTime::FromDateTime(board.world.now);
    bubble->LastWaitTimeDurationInSeconds = 60;
    board.game->GetBoard().Create("Bubble", {3, 0}, {bubble});
    auto& shed = *board.At({0, 0})->Spawner;
    shed.LastWaitStartDateTime = bubble->CreationTime;
    shed.LastWaitTimeDurationInSeconds = 60;
    shed.WasWaiting = true;
    const auto saved = [&] {
        board.game->SaveImmediately();
        MergeBoardDataPersistableState state;
        state.Boards.Update("a", board.world.saved);
        return state;
    };
    const auto last = saved();
    board.world.now = board.world.now.AddSeconds(61);
    board.game->Tick(1);
    ASSERT_EQ(board.Text(), "Shed Rose1 Rose1 . .");
    const auto there = saved();
    board.Open(*last.Boards.Find("a"));
    auto here = last;
    here.MergeFromOther(there, &last);
    EXPECT_EQ(here.TakenOver, 1) << "nobody has played, and it is newer";
    board.Drag({1, 0}, {2, 0});
    here = saved();
    here.MergeFromOther(there, &last);
    EXPECT_EQ(here.TakenOver, 0);
    here = last;
    here.MergeFromOther(saved(), &last);
    EXPECT_EQ(here.TakenOver, 1);
}

TEST(LevelDataTest, TheCloudBringsBoardsAndTakesNoneAway) {
    auto state = [](std::map<std::string, int> boards) {
        MergeBoardDataPersistableState made;
        for (auto& [guid, seed] : boards) made.Boards.Update(guid, LevelData{seed});
        return made;
    };
    auto own = state({{"a", 2}, {"b", 1}, {"own", 1}});
    const auto last = state({{"a", 1}, {"b", 1}, {"over", 1}});
    own.MergeFromOther(state({{"a", 1}, {"b", 3}, {"c", 1}, {"over", 1}}), &last);
    EXPECT_EQ(own.Boards.Find("a")->Seed, 2);  // played here since
    EXPECT_EQ(own.Boards.Find("b")->Seed, 3);  // played elsewhere
    EXPECT_TRUE(own.Boards.Find("c"));
    EXPECT_TRUE(own.Boards.Find("own"));
    EXPECT_FALSE(own.Boards.Find("over"));  // its fair has ended here
}

}  // namespace mergeboard
