/*
 * Checks levels in two forms: short JSON texts written here, which must yield a certain fault or
 * content hash, and the game's own level files, which are played through in simulations. The texts
 * with faults go through FaultsOf, which turns either a parse error or the list of found faults
 * into one string to search. The played levels run with fixed seeds, and boards are compared as
 * text or by the pieces collected from them. The simulations made here share the one piece
 * database of Pieces(). Paths are relative, so the tests must run from the directory that holds
 * assets.
 */
#include "game/match3/Level.h"

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "game/match3/Boosters.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"

using namespace match3;

namespace {

const EntityTemplateDatabase& Pieces() {
    // Read on the first call and kept until the process ends. A LevelSimulation holds only a
    // reference to its database, so this one has to outlive every simulation made here.
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    return pieces;
}

// Reads the file anew on each call, so a test may change the level it gets, as those below do with
// Moves and a goal, without another test seeing it.
auto AuthoredLevel(const std::string& name) {
    return Level::FromJson(engine::Files::Read("assets/resources/Levels/" + name + ".json").value());
}

// What is wrong with it, in one text; empty for a good level.
std::string FaultsOf(std::string_view text) {
    // A text can fail at two stages: FromJson throws for what can't be read, while CheckAuthored
    // returns a list for a level that could be read. Both end as plain text, so a row of the table
    // need not say which stage finds its fault. Exceptions other than JsonError pass through and
    // fail the test.
    try {
        // These names show up in an expected text: for the character 'Odrin' the fault lists "A,
        // B".
        const std::vector<std::string> characters{"A", "B"};
        // Several faults are joined by "; " in the order found: a level with only a board gives
        // "there is no goal; no colour can spawn". fmt::join merely refers to the list, so the
        // formatting has to be done in the same statement.
        return fmt::format("{}", fmt::join(Level::FromJson(text)->CheckAuthored(Pieces(), characters), "; "));
    } catch (const JsonError& error) {
        return error.what();
    }
}

}  // namespace

// Each row pairs a level text with a part of the fault it must yield; an empty second string means
// that the level must have no fault at all. A new row should be wrong in one respect only, or
// another fault may hide that the wanted one is worded differently.
TEST(LevelTest, FaultsAreNamedWithTheirPlace) {
    // The part a level needs besides its board: one colour, and a goal of one red Cookie. It has
    // neither the opening nor the closing brace, so rows append their own keys. As it already has
    // "colors", a row that adds them again gets the fault about the second time.
    const std::string rest = R"("colors": ["Red"], "goals": [{"piece": "Cookie", "color": "Red", "count": 1}])";
    // Puts the piece under test at the left of a board of one row, which is why the expected texts
    // speak of column 1, row 1 from below. The piece is raw JSON: a quoted id, an object or an
    // array of several for the same cell.
    const auto with = [&](const std::string& piece) {
        return "{" + rest + R"(, "board": ["X.."], "legend": {"X": )" + piece + "}}";
    };
    // Like the one above, but the row chooses the goal too. The goal is pasted between one pair of
    // braces, so a text with "}, {" in it makes two goals; the row with Box twice does so.
    const auto wants = [](const std::string& goal, const std::string& piece) {
        return R"({"colors": ["Red"], "board": ["X.."], "goals": [{)" + goal + R"(}], "legend": {"X": )" + piece + "}}";
    };
    for (auto& [text, fault] : std::vector<std::pair<std::string, std::string>>{
             {"{" + rest + R"(, "board": [".r "]})", ""},
             {"{" + rest + ",\n\"board\": [\".r\",\n \".Q\"]}", "level:3: 'Q' in column 2 stands for nothing"},
             {"{" + rest + "}", "a 'board' has 1 to 64 rows"},
             {"{" + rest + R"(, "board": ["."], "move": 3})", "level:1: 'move' means nothing here"},
             {"{" + rest + R"(, "board": ["."], "moves": "many"})", "'moves' must be a whole number"},
             {"{" + rest + R"(, "board": ["."], "moves": 0})", "there are no moves"},
             {"{" + rest + R"(, "board": ["."], "moves": 2})", "nobody wins with 2 moves: it needs 5 at least"},
             {"{" + rest + R"(, "board": ["."], "moves": 5})", ""},
             {"{" + rest + R"(, "board": ["."], "colors": []})", "'colors' stands here for the second time"},
             {R"({"board": ["."], "colors": ["Mauve"]})", "'Mauve' is none of Red, Green"},
             {R"({"board": ["."], "colors": ["Random"]})", "'Random' is none of Red, Green"},
             {R"({"board": ["."]})", "there is no goal; no colour can spawn"},
             {"{" + rest + R"(, "board": ["Z"], "legend": {"Z": "Zebra"}})",
              "column 1, row 1 from below: there is no piece 'Zebra'"},
             {"{" + rest + R"(, "board": ["F"], "legend": {"F": {"piece": "FlowerBed",
                "HittableSpawner": {"pieceToSpawn": {"id": "Zebra"}}}}})",
              "there is no piece 'Zebra'"},
             {"{" + rest +
                  R"(, "board": ["B"], "legend": {"B": {"piece": "Box", "CellElement": {"size": {"x": 1000000000}}}}})",
              "Box has no such size"},
             {"{" + rest + R"(, "board": ["B"], "legend": {"B": {"piece": "Box", "Helth": {}}}})",
              "'Helth' of Box means nothing"},
             {"{" + rest + R"(, "board": ["B"], "legend": {"B": {"piece": "Box", "Health": {"hp": 2}}}})",
              "'Health.hp' of Box"},
             {"{" + rest +
                  R"(, "board": ["B."], "legend": {"B": {"piece": "Box", "CellElement": {"size": {"x": 2, "y": 1}}}}})",
              "column 2, row 1 from below: Cookie lies in the same place as Box"},
             {"{" + rest +
                  R"(, "board": ["B "], "legend": {"B": {"piece": "Box", "CellElement": {"size": {"x": 2, "y": 1}}}}})",
              "column 1, row 1 from below: Box reaches out of the board"},
             {"{" + rest + R"(, "board": [".", "T", "."], "legend": {"T": {"piece": "Teleport",
                "Teleport": {"target": {"x": 0, "y": 2}}}}})",
              "what falls from here comes back"},
             {"{" + rest + R"(, "board": ["C", "T", "."], "legend": {"C": "LayerCake", "T": {"piece": "Teleport",
                "Teleport": {"target": {"x": 0, "y": 2}}}}})",
              "what falls from here comes back"},  // once the cake has gone
             {"{" + rest + R"(, "board": ["A.", "CB"], "legend": {
                "A": {"piece": "Cell", "Gravitation": {"Direction": "Right"}},
                "B": {"piece": "Cell", "Gravitation": {"Direction": "Left"}},
                "C": {"piece": "Cell", "Gravitation": {"Direction": "Up"}}}})",
              "what falls from here comes back"},
             {"{" + rest + R"(, "board": ["KK", "K."], "legend": {"K": ["Cookie", "Lock"]}})",
              "the lock with the 'gid' 0 covers no rectangle"},
             {R"({"board": ["."], "colors": ["Red"], "goals": [{"piece": "Box", "count": 2}]})",
              "2 Box are wanted, but there are 0"},
             {R"({"board": ["WW."], "colors": ["Red"], "goals": [{"piece": "Weed", "count": 1}],
                "legend": {"W": "Weed"}})",
              "1 Weed are wanted, but there are 2"},  // all have to go, and the player is told so
             {wants(R"("piece": "Weed")", R"("Box")"), "goals: there is no Weed on the board"},
             {R"({"board": ["."], "colors": ["Red"], "goals": [{"piece": "Cookie", "color": "Blue", "count": 2}]})",
              "no Cookie comes in the colour"},
             {R"({"board": ["b"], "colors": ["Red"], "goals": [{"piece": "Cookie", "color": "Blue", "count": 1}]})",
              ""},
             {R"({"board": ["."], "colors": {"Red": 2, "Blue": -1}, "goals": [{"piece": "Cookie", "count": 1}]})",
              "the weight of Cookie is below 0"},
             {"{" + rest + R"(, "board": ["B"], "legend": {"B": {"piece": "Box", "Health": {"Hitpoints": 0}}}})",
              "Box has no hit points"},
             // Values of the wrong kind.
             {with(R"({"piece": "Box", "Health": {"Hitpoints": "two"}})"),
              "column 1, row 1 from below: 'Health.Hitpoints' of Box must be a whole number, not \"two\""},
             {with(R"({"piece": "Cell", "Gravitation": {"Direction": "Sideways"}})"),
              "'Gravitation.Direction' of Cell must be one of Down, Up, Left, Right, not \"Sideways\""},
             {with(R"({"piece": "MultiColorBlocker", "MultiColorable": {"colors": ["Red", "Mauve"]}})"),
              "'MultiColorable.colors' of MultiColorBlocker must be one of Red, Green"},
             {with(R"({"piece": "Teleport", "Teleport": {"target": {"z": 1}}})"),
              "'Teleport.target.z' of Teleport means"},
             {with(R"({"piece": "Box", "Health": 2})"), "'Health' of Box must be an object, not 2"},
             // Goals that nothing can count, and those that can be reached.
             {wants(R"("piece": "Hedge", "count": 1)", R"("Hedge")"), "Hedge has no hit points, and never counts"},
             {wants(R"("piece": "PaintMixer", "count": 1)", R"("PaintMixer")"), "PaintMixer has no hit points"},
             {wants(R"("piece": "ColoredBlockerWithGravity", "color": "Blue", "count": 1)",
                    R"({"piece": "ColoredBlockerWithGravity", "color": "Red"})"),
              "no ColoredBlockerWithGravity comes in the colour that is wanted"},
             {wants(R"("piece": "Rocket", "count": 5)", R"("Box")"), ""},
             {wants(R"("piece": "Bomb2Bomb", "count": 5)", R"("Box")"), ""},
             {wants(R"("piece": "PopCorn", "count": 5)", R"("FlowerBed")"), ""},
             {wants(R"("piece": "Cookie", "color": "Blue", "count": 5)",
                    R"({"piece": "PaintBucket", "color": "Blue"})"),
              ""},
             // Sizes, streams and strings.
             {with(R"({"piece": "MultiColorBlocker", "CellElement": {"size": {"x": 2, "y": 1}}})"),
              "MultiColorBlocker is always drawn as 1 x 1"},
             {with(R"(["Stream", {"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Cookie"])"),
              "Stream points Left, but what floats there goes Right"},
             {with(R"([{"piece": "Stream", "Rotatable": {"Direction": "Right"}},
                       {"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Cookie"])"),
              ""},
             {"{" + rest + R"(, "board": ["LL.L"], "legend": {"L": "ContiguousBlocker"}})",
              "the string with the 'gid' 0 is in several parts"},
             {"{" + rest + R"(, "board": ["L..L", ".LL."], "legend": {"L": "ContiguousBlocker"}})", ""},
             // What never comes, nor goes anywhere.
             {with(R"({"piece": "SpaceRocket"})"), "column 1, row 1 from below: 4 PopCorn are wanted, but there are 0"},
             {"{" + rest + R"(, "board": ["KK", "KK"], "legend": {"K": ["Cookie", {"piece": "Lock",
                "Gatherer": {"gathererGoalType": {"id": "Rock"}}}]}})",
              "column 1, row 1 from below: 20 Rock are wanted, but there are 0"},
             {"{" + rest + R"(, "board": ["."], "spawn": [{"piece": "Rock"}]})", "spawn: Rock doesn't fall"},
             {with(R"(["Cookie", {"piece": "Teleport", "Teleport": {"target": {"x": 7, "y": 0}}}])"),
              "column 1, row 1 from below: Teleport leads out of the board"},
             {"{" + rest + R"(, "board": ["  "]})", "the board has no cell"},
             {"{" + rest + R"(, "board": ["."], "character": "Odrin"})", "there is no character 'Odrin', but: A, B"},
             {R"({"board": ["."], "colors": ["Red"], "spawn": [{"piece": "Milk"}],
                "goals": [{"piece": "Milk", "count": 9}]})",
              ""},  // one without a weight has that of a colour
             {R"({"board": ["."], "colors": {"Red": "2"}})", "the weight of Red must be a number"},
             {"{" + rest + R"(, "board": ["."], "stars": [1000, 3000, 2000]})", "each higher than the one before"},
             {"{" + rest + R"(, "board": ["B."], "legend": {"B": "Box", "B": "Rock"}})",
              "'B' stands here for the second"},
             {wants(R"("piece": "Apple", "count": 1)", R"(["Apple", "FruitBasket"])"), ""},
             {wants(R"("piece": "FruitBasket", "count": 1)", R"("FruitBasket")"),
              "column 1, row 1 from below: FruitBasket is empty, and nothing can remove it: put Apple in the same"},
             {wants(R"("piece": "Apple", "count": 1)", R"("Apple")"),
              "column 1, row 1 from below: nothing can hit Apple"},
             {with(R"([{"piece": "Cell", "Health": {"Hitpoints": 2}}, "FlowerBed"])"),
              "column 1, row 1 from below: nothing can hit Cell"},  // and what lies on it has its cell
             {wants(R"("piece": "Box", "count": 1}, {"piece": "Box", "count": 1)", R"("Box")"),
              "Box stands there twice"},
             {with(R"([{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 4}}, "Cookie"])"),
              "Fence stands on side 4, and not below"},
             {"{\"board\": [", "expected a value"},
         }) {
        const std::string found = FaultsOf(text);
        // Every string contains the empty one, so a row without a fault needs its own test for an
        // empty result; contains alone would let any fault pass. Otherwise a part is enough, and
        // the rest of the wording may change freely.
        EXPECT_TRUE(fault.empty() ? found.empty() : found.contains(fault)) << text << "\n" << found;
    }
}

// The hash must stay the same when only the name, the difficulty or the line breaks differ, and
// must change with the moves: 20 against 21 here.
TEST(LevelTest, StatisticsKnowALevelByWhatIsPlayed) {
    // Returned by value, since the level it is taken from is gone when the statement ends.
    const auto hashOf = [](const char* text) { return Level::FromJson(text)->contentHash; };
    const std::string first = hashOf(R"({"moves": 20, "board": ["rr"]})");
    EXPECT_EQ(first, hashOf(R"({"name": "Roses", "difficulty": "Hard", "moves": 20,
                                "board": ["rr"]})"));
    EXPECT_NE(first, hashOf(R"({"moves": 21, "board": ["rr"]})"));
}

TEST(LevelTest, AuthoredLevelsAreSoundAndCanBeWon) {
    // The templates come first, as a fault in them could show up in any level. Joining the list
    // makes a failure print each fault on its own line.
    EXPECT_EQ(fmt::format("{}", fmt::join(Pieces().Check(), "\n")), "");
    // Goes by what is in the folder, so a new level is tested without being named here. Whatever
    // else is put there would be read as a level as well.
    for (auto& entry : std::filesystem::directory_iterator("assets/resources/Levels")) {
        const auto level = Level::FromJson(engine::Files::Read(entry.path()).value());
        const std::vector<std::string> characters{"A", "B"};
        // Comparing with an empty list, instead of asking whether it is empty, makes a failure
        // print the faults. ASSERT ends the test at the first bad level.
        ASSERT_EQ(CheckByPlaying(*level, Pieces(), characters), std::vector<std::string>()) << entry.path();
        LevelSimulation shown(Pieces(), nullptr, LevelSimulation::Mode::Show);
        shown.LoadLevel(*level, 1);
        const std::string picture = ToText(shown);
        // No tap, just a run until the board is at rest. In Mode::Play pieces could fall or spawn
        // here; in Mode::Show the text taken before must still fit.
        shown.Simulate(std::nullopt);
        EXPECT_EQ(ToText(shown), picture) << "a board that is only shown stays as it is";
    }
    // The counterpart to the loop above: a level with ten times the goal must be reported, which
    // proves that CheckByPlaying can find fault at all. Calling at(0) throws on an empty list, so
    // a missing report fails the test too.
    const auto slip = AuthoredLevel("001");
    slip->collectGoals[0].goal *= 10;  // a 0 too many
    EXPECT_TRUE(CheckByPlaying(*slip, Pieces(), {}).at(0).contains("none was won"));
}

// A machine may blow a bubble where another bursts: then the fruit in it gets free, and falls out. A weed may grow while the
// fruit above it is still to fall.
TEST(LevelTest, NothingHangsOverWhatOthersFallPast) {
    for (const std::string name : {"042", "045", "057", "085"}) {
        const auto level = AuthoredLevel(name);
        // One simulation serves all seeds of a level; LoadLevel has to start each game afresh.
        LevelSimulation simulation(Pieces());
        for (int seed = 0; seed < 20; ++seed) {
            simulation.LoadLevel(*level, seed);
            simulation.ComeToRest();
            // Taps are drawn from a generator of their own, not from the simulation's Random, so
            // choosing them doesn't shift what the board draws. With the same seed for both, the
            // level name and seed in the failure message are enough to repeat a game.
            Random choice(seed);
            for (int taps = 0; taps < 40; ++taps) {
                const auto tap = ChooseRandomTap(simulation, choice);
                // The tap is tested first, because Simulate would take an empty one as a run
                // without a tap. The game also ends here when the goals are complete or no match
                // is left.
                if (!tap || simulation.Simulate(tap) != LevelSimulation::SimulationResult::Running) break;
                const std::string seen = ToText(simulation);
                simulation.World().Find<CellNeighborSystem>().MakeDirty();
                // After a tap the board claims to be at rest. A further run without a tap, with
                // the neighbours marked dirty, must therefore change nothing; a piece left hanging
                // that falls now would make the two texts differ.
                simulation.Simulate(std::nullopt);
                ASSERT_EQ(ToText(simulation), seen) << name << " " << seed;
            }
        }
    }
}

// Their machine blows only where no bubble is, and goes after some hits.
TEST(LevelTest, BubblesNeverRunOut) {
    for (const std::string name : {"042", "045"}) {
        const auto level = AuthoredLevel(name);
        // Plenty of moves, so that a game isn't lost merely because they ran out. Only the level
        // in memory changes.
        level->Moves = 300;
        LevelSimulation simulation(Pieces());
        // EXPECT lets the loop go on after a lost game, so all seeds that lose are listed, not
        // just the first.
        for (int seed = 0; seed < 100; ++seed)
            EXPECT_TRUE(PlayGame(simulation, *level, seed).won) << name << " " << seed;
    }
}

// What a win still brings is known at once, from a copy of the board.
TEST(LevelTest, ACopyOfAWonBoardGoesOnAsItDoes) {
    for (const std::string name : {"007", "042"}) {
        const auto level = AuthoredLevel(name);
        for (int seed = 1; seed <= 20; ++seed) {
            // Both are new for each seed, so nothing of an earlier game can make them alike or
            // different.
            LevelSimulation played(Pieces()), copy(Pieces());
            // Only boards of won games are compared; a seed that loses is passed over.
            if (!PlayGame(played, *level, seed, ChooseTap).won) continue;
            // Has to come after the game and before any booster: CopyFrom wants a board at rest,
            // and the run below changes whichever board it is given.
            copy.CopyFrom(played);
            // Sets off all power pieces on a board and returns what is collected, one line for
            // each piece in the order it goes. Comparing the order as well as the pieces shows a
            // difference in chance that equal totals would hide.
            const auto goesWhenAllGoOff = [](LevelSimulation& board) {
                std::string gone;
                // The subscription lasts as long as this object, so it has to be made before the
                // booster runs and kept until it is done. It writes to gone, which is declared
                // earlier and therefore outlives it.
                const On collected(board.System<CollectSlotCollectSystem>().EntityCollected, [&](Entity& piece) {
                    // Pieces without a Colorable are written with -1, so they still count in the
                    // comparison.
                    auto* color = piece.GetComponent<Colorable>();
                    gone += fmt::format("{} {}\n", piece.Id(), color ? static_cast<int>(color->Color()) : -1);
                });
                LevelSimulationBoosterModifer modifier(board);
                for (const char* power : {"HelperMissile", "Rocket", "HelperMissile", "Bomb"})
                    modifier.PlacePowerPiece(power);
                auto blow = modifier.CreateBooster({4, 4});
                // Takes in the power pieces just placed and those the game left over. Their order
                // in Entities() is the order in which locations are added, so the copy should list
                // its pieces as the played board does. A piece with Power must also have a
                // BoardPosition, as it is used unchecked.
                for (Entity* piece : board.World().Entities())
                    if (piece->HasComponent<Power>())
                        blow.AddLocation(piece->GetComponent<BoardPosition>()->Position(), 0);
                blow.Execute();
                return gone;
            };
            // C++ doesn't fix which argument is evaluated first, so the two runs must not depend
            // on each other: each changes only its own board.
            EXPECT_EQ(goesWhenAllGoOff(copy), goesWhenAllGoOff(played)) << name << " " << seed;
        }
    }
}
