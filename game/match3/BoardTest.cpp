#include "game/match3/Board.h"

#include "game/match3/Goals.h"
#include "game/match3/Headless.h"
#include "game/match3/Score.h"
#include "game/match3/Shuffle.h"

using namespace match3;

namespace {

const EntityTemplateDatabase& Pieces() {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    return pieces;
}

// A board in play, from the picture that a level shows.
struct Board {
    std::unique_ptr<Level> level;
    LevelSimulation simulation{Pieces()};

    explicit Board(std::string_view members, int seed = 1, int maxMatchGroupSize = 0) {
        level = Level::FromJson(
            fmt::format(R"({{"goals": [{{"piece": "Cookie", "color": "Purple", "count": 99}}], {}}})", members));
        simulation.LoadLevel(*level, seed, maxMatchGroupSize);
    }
    Cell& At(int x, int y) { return *simulation.FindCellFromPosition({x, y}); }
    Entity& PieceAt(int x, int y) { return *At(x, y).Elements().front()->entity; }
    Matchable& MatchAt(int x, int y) { return *PieceAt(x, y).GetComponent<Matchable>(); }
    std::string Text() { return "\n" + ToText(simulation); }
    std::string State() {
        std::string text;
        for (const EntityType& piece : simulation.GetState()) text += piece.id + " " + piece.data + "\n";
        return text;
    }
};

// The position that the cell is linked to, or (-1, -1).
Point Linked(Cell& cell, bool up) {
    Entity* linked = cell.GetGravityNeighbor(up);
    return linked ? linked->GetComponent<BoardPosition>()->Position() : Point(-1);
}

// The first line that differs, so that a failure can be read.
std::string Difference(const std::vector<std::string>& one, const std::vector<std::string>& two) {
    if (one.size() != two.size()) return "not as many taps";
    for (size_t tap = 0; tap < one.size(); ++tap) {
        std::istringstream a(one[tap]), b(two[tap]);
        for (std::string left, right; std::getline(a, left) && std::getline(b, right);)
            if (left != right) return fmt::format("tap {}:\n{}\n{}", tap + 1, left, right);
    }
    return one == two ? "" : "more lines";
}

constexpr auto noSpawn = R"("colors": {"Red": 0})";

}  // namespace

TEST(BoardTest, Points) {
    EXPECT_FALSE(Point::AreAdjacent({2, 3}, {3, 4}));
    EXPECT_TRUE(Point::AreAdjacent({2, 3}, {2, 2}));
    EXPECT_EQ(Point(7, -7) / Point(2, 0), Point(3, 0));
    EXPECT_EQ(Point(1, 0).Rotate(), Point(0, -1));
    EXPECT_THROW(Cell::PointToIndex({2, 0}), std::out_of_range);
}

TEST(BoardTest, OnlyRealMovesAreReported) {
    BoardPosition position;
    std::vector<int> reported;
    On changed{position.PositionChanged,
               [&](BoardPosition&, BoardPosition::PositionChangedType type) { reported.push_back(type); }};
    position.SetPositionChangedType(BoardPosition::eTeleport);
    position.SetX(0);
    EXPECT_TRUE(reported.empty());
    position.SetX(1);
    position.SetY(1);
    EXPECT_EQ(reported, (std::vector<int>{BoardPosition::eTeleport, BoardPosition::eGravity}));
}

TEST(BoardTest, PiecesFallAcrossHolesAndThroughTeleports) {
    Board hole(fmt::format(R"({}, "board": ["r", " ", " ", "_"])", noSpawn));
    EXPECT_EQ(Linked(hole.At(0, 0), true), Point(0, 3));
    EXPECT_EQ(Linked(hole.At(0, 3), false), Point(0, 0));
    hole.simulation.Simulate(std::nullopt);
    EXPECT_EQ(hole.Text(), "\n_\nr\n");

    Board teleport(
        fmt::format(R"({}, "legend": {{"T": {{"piece": "Teleport", "Teleport": {{"target": {{"x": 2, "y": 1}}}}}}}},
        "board": ["r__", "T__", "___"])",
                    noSpawn));
    EXPECT_EQ(Linked(teleport.At(2, 1), true), Point(0, 1));
    EXPECT_EQ(Linked(teleport.At(0, 0), true), Point(-1)) << "nothing leaves the entry downwards";
    teleport.simulation.Simulate(std::nullopt);
    EXPECT_EQ(teleport.Text(), "\n___\nT__\n__r\n");
}

// A stream and a fence send on what comes from above.
TEST(BoardTest, NewPiecesFillWhatNothingFallsInto) {
    Board board(R"("colors": ["Red"], "legend": {"H": "Hedge",
        ">": [{"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Stream"],
        "=": {"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}}}, "board": [">=_", "H__", "__="])");
    board.simulation.Simulate(std::nullopt);
    EXPECT_EQ(board.Text(), "\nrrr\nHrr\nrrr\n");
}

// Below a cake new pieces appear, until it has gone.
TEST(BoardTest, WhereACakeStoodPiecesFallAgain) {
    Board board(R"("colors": ["Red"], "legend": {"C": {"piece": "LayerCake", "Health": {"Hitpoints": 1}}},
        "board": ["rrr", "CrC", "rrr", "rrC"])");
    board.simulation.Simulate(Point(1, 1));
    for (int x = 0; x < 3; ++x)
        for (int y = 0; y < 4; ++y) {
            auto* spawner = board.At(x, y).entity->GetComponent<Spawner>();
            EXPECT_EQ(spawner && spawner->IsActive, y == 3) << x << ", " << y;
        }
}

TEST(BoardTest, LargePiecesCoverCellsAndFallAsAWhole) {
    Board board(fmt::format(R"({}, "legend": {{"B": {{"piece": "Box", "CellElement": {{"size": {{"x": 2, "y": 2}}}}}}}},
        "board": ["__", "B_", "__", "r_"])",
                            noSpawn));
    board.simulation.Simulate(std::nullopt);
    EXPECT_EQ(board.Text(), "\n__\nBB\nBB\nr_\n") << "one free cell below is not enough";
    EXPECT_EQ(board.At(0, 2).Elements(), board.At(1, 1).Elements());
    board.PieceAt(0, 0).GetComponent<Health>()->SetHitpoints(0);
    board.simulation.Simulate(std::nullopt);
    EXPECT_EQ(board.Text(), "\n__\n__\nBB\nBB\n");
}

TEST(BoardTest, AnEditorSeesTheColoursOfABlockerToo) {
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": ["Blue", "Red"],
        "legend": {"M": "MultiColorBlocker"}, "board": ["M"]})");
    LevelSimulation shown(Pieces(), nullptr, LevelSimulation::Mode::Show);
    shown.LoadLevel(*level, 1);
    EXPECT_EQ(shown.FindCellFromPosition({0, 0})->FindComponentInCell<MultiColorable>()->GetColors(),
              (std::vector{ColorType::Blue, ColorType::Red}));
}

TEST(MatchingTest, ClustersOfTouchingPieces) {
    Board board(fmt::format(R"({}, "board": ["rrbr"])", noSpawn));
    std::vector<int> groups, sizes;
    for (int x = 0; x < 4; ++x) {
        groups.push_back(board.MatchAt(x, 0).MatchGroup());
        sizes.push_back(board.MatchAt(x, 0).GroupSize());
    }
    EXPECT_EQ(groups, (std::vector{1, 1, 3, 4}));
    EXPECT_EQ(sizes, (std::vector{2, 2, 1, 1}));

    Board capped(fmt::format(R"({}, "board": ["rrrrrr vv", "bgbgbg"])", noSpawn), 1, 2);
    EXPECT_EQ(capped.MatchAt(0, 1).GroupSize(), 2);
    capped.simulation.Simulate(Point{0, 1});
    EXPECT_EQ(capped.Text(), "\n______ vv\nbgbgbg\n");
}

// The pair at the right keeps the board from being shuffled.
TEST(MergingTest, ATapMakesPowerPieces) {
    struct Case {
        const char* rows;
        Point tap;
        const char* after;
        int moves;
    };
    for (auto& [rows, tap, after, moves] : {
             Case{R"(["gb vv", "bg"])", {0, 0}, "\ngb vv\nbg\n", 0},
             Case{R"(["rrb vv", "gbg"])", {0, 1}, "\n__b vv\ngbg\n", 1},
             Case{R"(["rrrrrb vv", "gbgbgy"])", {2, 1}, "\n__R__b vv\ngbgbgy\n", 1},
             Case{R"(["rrrrrrrb vv", "gbgbgbgy"])", {2, 1}, "\n__o____b vv\ngbgbgbgy\n", 1},
             Case{R"(["rrrrrrrrr vv", "gbgbgbgyb"])", {2, 1}, "\n__*______ vv\ngbgbgbgyb\n", 1},
         }) {
        Board board(fmt::format(R"({}, "board": {})", noSpawn, rows));
        int reported = 0;
        board.simulation.Simulate(tap, [&] { ++reported; });
        std::string text = board.Text();
        for (char& c : text)
            if (c == '-' || c == '|') c = 'R';
        EXPECT_EQ(text, after);
        EXPECT_EQ(reported, moves);
        EXPECT_EQ(board.simulation.TurnCounter(), moves);
    }
}

TEST(MergingTest, TheLargestFittingPowerOfTheCharacterCounts) {
    const std::vector<ClusterPower> powers{{10, {}, {"Rocket", ""}},
                                           {10, {}, {"Bomb", ""}},
                                           {12, {}, {"Magic", ""}},
                                           {4, {ColorType::Red}, {"HelperMissile", ""}}};
    for (auto& [size, color, expected] : std::vector<std::tuple<int, char, std::string>>{
             {3, 'r', ""}, {4, 'r', "HelperMissile"}, {9, 'y', ""}, {10, 'y', "Rocket"}, {12, 'r', "Magic"}}) {
        Board board(fmt::format(R"({}, "board": ["{}"])", noSpawn, std::string(size, color)));
        board.simulation.ClusterPowers = powers;
        std::string made;
        On merged{board.simulation.System<ClickPieceMergerSystem>().EntityCreatedFromMerge,
                  [&](Entity& piece) { made = piece.Id(); }};
        board.simulation.Simulate(Point{0, 0});
        EXPECT_EQ(made, expected) << size << color;
        auto& stats = board.simulation.LevelSimulationStats();
        EXPECT_EQ(stats.RocketsCreatedFromMerge, made == "Rocket");
        EXPECT_EQ(stats.MagicsCreatedFromMerge, made == "Magic");
    }
}

TEST(MergingTest, PowerPiecesActAloneAndTogether) {
    const std::string legend = R"("legend": {"-": "Rocket", "|": {"piece": "Rocket", "Rotatable": {"Direction": "Up"}},
        "o": "Bomb", "M": {"piece": "Magic", "color": "Blue"}})";
    struct Case {
        std::array<std::string_view, 5> rows;
        Point tap;
        const char* after;
    };
    for (auto& [rows, tap, after] : {
             Case{{"gbgbg vv", "bgbgb", "gb-bg", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ vv\ngbgbg\nbgbgb\nbgbgb\ngbgbg\n"},
             Case{{"gbgbg vv", "bgbgb", "gb|bg", "bgbgb", "gbgbg"}, {2, 2}, "\ngb_bg vv\nbg_gb\ngb_bg\nbg_gb\ngb_bg\n"},
             // The second rocket lies in the line of the first and turns across it.
             Case{{"gbgbg vv", "bgbgb", "g-b-g", "bgbgb", "gbgbg"}, {1, 2}, "\n_____ vv\ngbg_g\nbgb_b\nbgb_b\ngbg_g\n"},
             Case{{"gbgbg vv", "bgbgb", "gbobg", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ vv\ng___g\nb___b\nbb_bb\ngb_bg\n"},
             Case{{"gbgbg vv", "bgbgb", "gbMbg", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ vv\n_____\ng___g\nggggg\nggggg\n"},
             Case{{"gbgbg vv", "bgbgb", "gb--g", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ vv\ngb_bg\nbg_gb\nbg_gb\ngb_bg\n"},
             Case{{"gbgbg vv", "bgbgb", "gbo-g", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ vv\n_____\n_____\ngbgbg\ngbgbg\n"},
             Case{{"gbgbg vv", "bgbgb", "gbMMg", "bgbgb", "gbgbg"}, {2, 2}, "\n_____ __\n_____\n_____\n_____\n_____\n"},
         }) {
        Board board(fmt::format(R"({}, {}, "board": ["{}"])", noSpawn, legend, fmt::join(rows, "\", \"")));
        board.simulation.Simulate(tap);
        EXPECT_EQ(board.Text(), after);
    }
}

TEST(SimulationTest, ATapRunsUntilTheBoardIsAtRest) {
    Board board(R"("colors": ["Red", "Blue"], "board": ["rb", "br"])");
    struct Restless : System {
        int updates = 0;
        bool keepsRunning = false;
        void Update(float) override {
            ++updates;
            if (keepsRunning) GetWorld().ScheduleAction([] {});
        }
    };
    auto& counter = board.simulation.World().AddSystem<Restless>();
    board.simulation.Simulate(Point{9, 9});
    EXPECT_EQ(counter.updates, 1);
    counter.updates = 0;
    counter.keepsRunning = true;
    board.simulation.Simulate(Point{9, 9});
    EXPECT_EQ(counter.updates, 1001);
}

TEST(SimulationTest, PointsGrowWithTheTappedCluster) {
    Board board(fmt::format(R"({}, "board": ["rrrrrb vv", "gggggb"])", noSpawn));
    board.simulation.ClusterPowers.clear();
    std::vector<std::pair<int, bool>> scored;
    On points{board.simulation.System<ScoreSystem>().PointsScored,
              [&](Point, int value, bool merge) { scored.emplace_back(value, merge); }};
    board.simulation.Simulate(Point{0, 0});
    EXPECT_EQ(scored, (std::vector<std::pair<int, bool>>(5, {100, false})));
}

TEST(SimulationTest, SameSeedAndTapsGiveTheSameBoard) {
    const char* members =
        R"("moves": 30, "colors": ["Red", "Blue", "Green", "Yellow"], "legend": {"B": "Box", "R": "Rock",
        "Q": ["Cookie", "Bubble"], "M": "MultiColorBlocker"}, "board": ["........", "...QQ...", "..BBBB..", "........",
        "R..MM..R", "........", "........"])";
    auto play = [&](Board& board, int taps, std::vector<std::string>& texts) {
        Random choice(5);
        for (int i = 0; i < taps; ++i) {
            const auto tap = ChooseRandomTap(board.simulation, choice);
            ASSERT_TRUE(tap);
            board.simulation.Simulate(tap);
            texts.push_back(board.Text() + board.State());
        }
    };
    for (int seed = 0; seed < 20; ++seed) {
        Board first(members, seed), second(members, seed);
        std::vector<std::string> one, two;
        play(first, 15, one);
        play(second, 15, two);
        ASSERT_EQ(Difference(one, two), "");

        // A second attempt in the same simulation too.
        first.simulation.LoadLevel(*first.level, seed);
        one.clear();
        play(first, 15, one);
        ASSERT_EQ(Difference(one, two), "");

        // A restored board reads back as the same text, and plays on.
        const std::string state = first.State();
        first.simulation.SetState(first.simulation.GetState());
        ASSERT_EQ(Difference({state}, {first.State()}), "");
        play(first, 3, one);
    }
}
