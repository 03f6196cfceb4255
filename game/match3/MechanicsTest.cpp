// One small board for each kind of piece, and what becomes of it. The pair at the right keeps the board from being
// shuffled; nothing spawns.

#include "game/match3/Blockers.h"
#include "game/match3/Boosters.h"
#include "game/match3/Collectables.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/Explosives.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"
#include "game/match3/LevelAnalytics.h"
#include "game/match3/Retractables.h"
#include "game/match3/SwitchCollectables.h"
#include "game/match3/TargetEvaluation.h"

using namespace match3;

namespace {

struct Case {
    const char* name;
    const char* legend;
    std::vector<const char*> rows;
    std::vector<Point> taps;
    const char* after;
};

std::string Play(const Case& test) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(fmt::format(
        R"({{"goals": [{{"piece": "Cookie", "color": "Purple", "count": 99}}], "colors": {{"Red": 0}}, "legend": {{{}}},
            "board": ["{}"]}})",
        test.legend, fmt::join(test.rows, R"(", ")")));
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    for (Point tap : test.taps) simulation.Simulate(tap);
    return "\n" + ToText(simulation);
}

}  // namespace

TEST(MechanicsTest, EachKindOfPiece) {
    for (const Case& test : std::vector<Case>{
             {"a box is broken from beside", R"("B": "Box")", {"gBrrb vv"}, {{2, 0}}, "\ng___b vv\n"},
             {"a rock of two hit points",
              R"("R": {"piece": "Rock", "Health": {"Hitpoints": 2}})",
              {"yyRrr vv"},
              {{3, 0}},
              "\nyyR__ vv\n"},
             {"and again",
              R"("R": {"piece": "Rock", "Health": {"Hitpoints": 2}})",
              {"yyRrr vv"},
              {{3, 0}, {0, 0}},
              "\n_____ vv\n"},
             {"a bubble locks the piece under it",
              R"("Q": [{"piece": "Cookie", "color": "Red"}, "Bubble"])",
              {"rQrr vv"},
              {{0, 0}},
              "\nrQrr vv\n"},
             {"until it bursts",
              R"("Q": [{"piece": "Cookie", "color": "Red"}, "Bubble"])",
              {"rQrr vv"},
              {{2, 0}},
              "\nrr__ vv\n"},
             {"milk goes at the bottom", R"("M": "Milk")", {"M vv", "r", "r"}, {{0, 0}}, "\n_ vv\n_\n_\n"},
             {"a healing blocker",
              R"("C": "ConsecutiveBlocker")",
              {"bbCrr vvyy"},
              {{3, 0}, {8, 0}, {0, 0}},
              "\n__C__ vv__\n"},
             {"hit twice in a row", R"("C": "ConsecutiveBlocker")", {"bbCrr vvyy"}, {{3, 0}, {0, 0}}, "\n_____ vvyy\n"},
             {"fruit falls past a gold nugget",
              R"("N": "GoldNugget")",
              {"y vv", "N", "g", "rr"},
              {{0, 0}},
              "\n_ vv\nN\ny\ng_\n"},
             {"weeds spread after a turn without a hit",
              R"("W": "Weed")",
              {"Wgbg vvrr", "    yypp"},
              {{7, 1}, {4, 0}},
              "\nWWbg _v__\n    _vpp\n"},
             {"a lantern explodes", R"("L": "Lantern")", {"gbg vv", "bLrr", "gbg"}, {{2, 1}}, "\n___ vv\n____\n___\n"},
             {"a paint bucket",
              R"("P": {"piece": "PaintBucket", "color": "Blue"})",
              {"yPrr vv", "ggyg"},
              {{2, 1}},
              "\nb___ vv\nbbbb\n"},
             {"a paint mixer at its third hit",
              R"("P": {"piece": "PaintMixer", "color": "Blue"})",
              {"ggPrr vv", "  yy"},
              {{3, 1}, {2, 0}, {0, 1}},
              "\n__P__ bb\n  __\n"},
             {"a blocker of several colours",
              R"("M": {"piece": "MultiColorBlocker", "MultiColorable": {"colors": ["Red", "Green"]},
              "Health": {"Hitpoints": 2}})",
              {"bbMrr vv", "  gg"},
              {{0, 1}, {3, 1}, {2, 0}},
              "\n_____ vv\n  __\n"},
             {"as many hits as the level names colours",
              R"("M": {"piece": "MultiColorBlocker", "MultiColorable": {"colors": ["Red", "Green"]}})",
              {"bbMrr vv", "  gg"},
              {{3, 1}},
              "\nbbM__ vv\n  gg\n"},
             {"linked blockers go together", R"("L": "ContiguousBlocker")", {"rrLLyy vv"}, {{0, 0}}, "\n__LLyy vv\n"},
             {"both broken", R"("L": "ContiguousBlocker")", {"rrLLyy vv"}, {{0, 0}, {4, 0}}, "\n______ vv\n"},
             {"a flower bed", R"("F": "FlowerBed")", {"gbFrr vv"}, {{3, 0}}, "\ngbF__ v?\n"},
             {"a rocket that gathers",
              R"("S": {"piece": "SpaceRocket", "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 2}})",
              {"gbg vv", "bgb", "gSg", "bgb rr"},
              {{4, 0}},
              "\ng_g __\nb_b\ng_g\nb_b vv\n"},
             {"a lock",
              R"("K": [{"piece": "Cookie", "color": "Green"}, {"piece": "Lock", "Gatherer": {"gathererGoal": 2}}])",
              {"KK vv", "KK rr"},
              {{3, 0}},
              "\ngg __\ngg vv\n"},
             {"a lock that waits",
              R"("K": [{"piece": "Cookie", "color": "Green"}, {"piece": "Lock", "Gatherer": {"gathererGoal": 3}}])",
              {"KK vv", "KK rr"},
              {{3, 0}},
              "\nKK __\nKK vv\n"},
             {"a lock without a placeholder",
              R"("K": [{"piece": "Cookie", "color": "Green"},
                       {"piece": "Lock", "LockAndKey": {"pts": {"id": "Nothing"}}, "Gatherer": {"gathererGoal": 2}}])",
              {"bb vv", "KK vv", "KK rr"},
              {{3, 0}},
              "\nbb __\ngg vv\ngg vv\n"},
             {"a lock over a large piece",
              R"("Y": [{"piece": "Rock", "CellElement": {"size": {"x": 2, "y": 2}}},
                       {"piece": "Lock", "Gatherer": {"gathererGoal": 2}}],
                 "K": {"piece": "Lock", "Gatherer": {"gathererGoal": 2}})",
              {"gb vv", "KK rr", "YK"},
              {{3, 1}},
              "\ngb __\n?? vv\n??\n"},
             {"butterflies", R"("B": "Butterfly")", {"BrrBvv", "B  B"}, {{1, 1}}, "\nB___vv\nB  B\n"},
             {"a missile",
              R"("H": "HelperMissile", "B": "Box")",
              {"gHg yy", "bgb", "gBg"},
              {{1, 2}},
              "\ng_g yy\nb_b\nggg\n"},
             {"a missile rather fetches what a rocket waits for",
              R"("H": "HelperMissile", "S": "SpaceRocket", "P": "PopCorn", "B": "Box")",
              {"gHg yy P", "bgb", "gBg S"},
              {{1, 2}},
              "\ng_g yy _\nbgb\ngBg S\n"},
             {"or has a flower bed give it",
              R"("H": "HelperMissile", "S": "SpaceRocket", "F": "FlowerBed")",
              {"gHg yy F", "bgb", "gSg"},
              {{1, 2}},
              "\ng_g yy F\nbgb\n?Sg\n"},
             {"a basket gives one apple for each hit",
              R"("F": ["Apple", "Apple", "FruitBasket"])",
              {"yyFrr vv"},
              {{3, 0}},
              "\nyyF__ vv\n"},
             {"until it is empty",
              R"("F": ["Apple", "Apple", "FruitBasket"])",
              {"yyFrr vv"},
              {{3, 0}, {0, 0}},
              "\n_____ vv\n"},
             {"a gem breaks beside its own colour only",
              R"("G": {"piece": "ColoredBlockerWithGravity", "color": "Red"})",
              {"yyGrr vv"},
              {{0, 0}},
              "\n__Grr vv\n"},
             {"as here",
              R"("G": {"piece": "ColoredBlockerWithGravity", "color": "Red"})",
              {"yyGrr vv"},
              {{3, 0}},
              "\nyy___ vv\n"},
             {"a machine blows bubbles round itself, and fruit falls past an empty one",
              R"("D": "BubbleDispenser3x3", "Q": ["Cookie", "Bubble"])",
              {"gbgbg vv", "b___g", "g___b", "rD__g", "rgbgb"},
              {{0, 0}},
              "\ngbQbg vv\nQDDDQ\n_DDDb\nQDDDQ\nggQgb\n"},
             {"a cluster ends at a fence",
              R"("]": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 3}}, {"piece": "Cookie", "color": "Red"}])",
              {"r]rr vv"},
              {{0, 0}},
              "\n__rr vv\n"},
             {"and breaks no box behind it",
              R"("]": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 3}}, {"piece": "Cookie", "color": "Red"}],
                 "B": "Box")",
              {"r]B vv"},
              {{0, 0}},
              "\n__B vv\n"},
             {"pieces rest on a fence",
              R"("=": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}}, {"piece": "Cookie", "color": "Green"}])",
              {"bg vv", "p=", "rr"},
              {{0, 0}},
              "\n_g vv\nbg\np_\n"},
             {"and milk stays on it",
              R"("M": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}}, "Milk"], "H": "Hedge")",
              {"M vv", "H", "_", "b"},
              {{2, 3}},
              "\nM __\nH\n_\nb\n"},
             {"nor does it go on its way down, where a blocker has left",
              R"("M": "Milk", "C": {"piece": "LayerCake", "Health": {"Hitpoints": 1}}, "H": "Hedge")",
              {"M   vv", "Crr", "Hbg", "b", "g"},
              {{1, 3}},
              "\n_   vv\nM__\nHbg\nb\ng\n"},
             {"a rocket flies over it",
              R"("]": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 3}}, {"piece": "Rocket",
                 "Rotatable": {"Direction": "Right"}}])",
              {"gb]bg"},
              {{2, 0}},
              "\n_____\n"},
             {"a large piece rests on what small ones fall past",
              R"("Y": {"piece": "Rock", "CellElement": {"size": {"x": 2, "y": 2}}, "Gravity": {}}, "H": "Hedge")",
              {"__ vv", "Y_", "HH", "__", "rr"},
              {{0, 0}},
              "\nYY vv\nYY\nHH\n__\n__\n"},
             {"but falls across a hole as they do",
              R"("Y": {"piece": "Rock", "CellElement": {"size": {"x": 2, "y": 2}}, "Gravity": {}})",
              {"__ vv", "Y_", "   b", "__", "__"},
              {{0, 0}},
              "\n__ vv\n__\n   b\nYY\nYY\n"},
             {"and through teleports side by side",
              R"("Y": {"piece": "Rock", "CellElement": {"size": {"x": 2, "y": 2}}, "Gravity": {}},
                 "A": {"piece": "Teleport", "Teleport": {"target": {"x": 3, "y": 2}}},
                 "B": {"piece": "Teleport", "Teleport": {"target": {"x": 4, "y": 2}}})",
              {"__ __ vv", "__ __", "Y_ __", "AB __"},
              {{0, 0}},
              "\n__ __ vv\n__ __\n__ YY\nAA YY\n"},
             {"magic and a rocket",
              R"("M": {"piece": "Magic", "color": "Blue"}, "R": "Rocket")",
              {"gMRg vv", "bggb", "gbgg"},
              {{1, 2}},
              "\n____ vv\n____\n___g\n"},
         }) {
        EXPECT_EQ(Play(test), test.after) << test.name;
    }
}

TEST(ButterfliesTest, OnARestoredBoardTheSameAreOpen) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "color": "Purple", "count": 99}],
        "colors": {"Red": 0}, "legend": {"B": "Butterfly"}, "board": ["BBBBBBBB vv"]})");
    for (int seed = 0; seed < 9; ++seed) {
        LevelSimulation simulation(pieces);
        simulation.LoadLevel(*level, seed);
        simulation.SetState(simulation.GetState());
        Point open;
        while (simulation.FindCellFromPosition(open)->FindComponentInCell<DamageBlocker>()->IsBlockingDamage) ++open.x;
        auto hammer = LevelSimulationBoosterModifer(simulation).CreateBooster(open);
        hammer.AddLocation(open, 0);
        hammer.Execute();
        EXPECT_TRUE(simulation.FindCellFromPosition(open)->Elements().empty()) << "it has closed before the hit";
    }
}

TEST(ButterfliesTest, TheLastOnesStayOpenAndDoNotThreatenToClose) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "color": "Purple", "count": 99}],
        "colors": {"Red": 0}, "legend": {"B": "Butterfly"}, "board": ["B B B rr gg bb vv"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    auto& butterflies = simulation.System<SwitchCollectablePrioritySystem>().Entities();
    const auto open = std::ranges::find_if(
        butterflies, [](Entity* piece) { return !piece->GetComponent<DamageBlocker>()->IsBlockingDamage; });
    ASSERT_NE(open, butterflies.end());
    const Point place = (*open)->GetComponent<BoardPosition>()->Position();
    auto hammer = LevelSimulationBoosterModifer(simulation).CreateBooster(place);
    hammer.AddLocation(place, 0);
    hammer.Execute();
    ASSERT_EQ(butterflies.size(), 2u) << "no more than may be open at once";

    std::vector<On> told;
    for (Entity* piece : butterflies) {
        auto& butterfly = *piece->GetComponent<SwitchCollectable>();
        told.emplace_back(butterfly.IsLastActivesLeft, [](bool isLast) { EXPECT_TRUE(isLast); });
        told.emplace_back(butterfly.TurnsLeftToSwitch, [](int turns) { ADD_FAILURE() << turns << " turns left"; });
    }
    for (int x : {6, 9, 12}) simulation.Simulate(Point(x, 0));
    EXPECT_EQ(simulation.TurnCounter(), 3);
}

TEST(WeedsTest, ThoseUnderALockHaveToGoToo) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Weed", "count": 5}], "colors": {"Red": 0},
        "legend": {"W": "Weed", "K": ["Weed", "Lock"]}, "board": ["KK rrW", "KK vv"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    EXPECT_EQ(simulation.Simulate(Point{3, 1}), LevelSimulation::SimulationResult::Running);
    EXPECT_EQ(simulation.System<CollectSlotAssignSystem>().Goals().at(0)->AmountLeft(), 4);
}

// One attack may break the last of them first, and hit the others after that.
TEST(ContiguousBlockersTest, EachLeavesOnce) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"L": "ContiguousBlocker"}, "board": ["LLL vv"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    int left = 0;
    std::vector<On> told;
    for (int x = 0; x < 3; ++x)
        told.emplace_back(
            simulation.FindCellFromPosition({x, 0})->FindComponentInCell<ContiguousBlocker>()->OnRemovedAsChain,
            [&] { ++left; });
    for (const std::vector<int>& hits : {std::vector{0, 1}, {2, 1, 0}}) {
        EXPECT_EQ(left, 0);
        auto sweep = LevelSimulationBoosterModifer(simulation).CreateBooster({0, 0});
        for (float time = 0; const int x : hits) sweep.AddLocation({x, 0}, time += 0.1f);
        sweep.Execute();
    }
    EXPECT_EQ(left, 3);
}

TEST(BoostersTest, AHammerAndASweep) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "color": "Purple", "count": 99}],
        "colors": {"Red": 0}, "board": ["gbg vv", "bgb", "gbg"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    LevelSimulationBoosterModifer board(simulation);

    auto hammer = board.CreateBooster({1, 2});
    hammer.AddLocation({1, 2}, 0.5f);
    hammer.Execute();
    EXPECT_EQ(ToText(simulation), "g_g vv\nbgb\ngbg\n");

    std::vector<float> times;
    On hit{simulation.System<AttackSystem>().EntityHitTimeChanged, [&](float step) { times.push_back(step); }};
    auto sweep = board.CreateBooster({0, 0});
    sweep.AddLocations(1, std::array<Point, 3>{{{0, 0}, {1, 0}, {2, 0}}}, 2, {0, 0}, {2, 0}, Curve::Linear());
    sweep.Execute();
    EXPECT_EQ(ToText(simulation), "___ vv\ng_g\nbgb\n");
    EXPECT_EQ(times, (std::vector<float>{1, 1, 1}));
    EXPECT_EQ(simulation.TurnCounter(), 0);

    EXPECT_EQ(board.FindReplacableEntities().size(), 7u);
    board.ReplaceEntity(*board.FindReplacableEntities().front(), "Bomb");
    EXPECT_EQ(ToText(simulation), "___ vv\ng_g\nogb\n");

    auto* bomb = board.GetComponentAtLocation<Power>({0, 0});
    ASSERT_TRUE(bomb);
    EXPECT_EQ(board.FindRandomEntityFromList(std::array{bomb->entity}), bomb->entity);
    EXPECT_FALSE(board.FindRandomEntityFromList({}));
    EXPECT_FALSE(board.GetComponentAtLocation<Power>({1, 0}));
    EXPECT_FALSE(board.GetComponentAtLocation<Power>({9, 9})) << "no cell is there";
}

TEST(AnalyticsTest, GoalsAreMeasuredByWhatTheyCost) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    struct Estimate {
        const char* goal;
        const char* colors;
        float remaining;
    };
    for (auto& [goal, colors, remaining] : {
             Estimate{R"({"piece": "Cookie", "color": "Red", "count": 5})", R"(["Red", "Blue"])", 5},
             Estimate{R"({"piece": "Cookie", "color": "Red", "count": 5})", R"(["Green", "Blue"])", 7},
             Estimate{R"({"piece": "Cookie", "count": 9})", R"(["Green", "Blue"])", 9},  // of any colour
             Estimate{R"({"piece": "Rock", "count": 2})", R"(["Red"])", 3},
             Estimate{R"({"piece": "Rock", "count": 4})", R"(["Red"])", 6},
             Estimate{R"({"piece": "LayerCake", "count": 2})", R"(["Red"])", 2},
             Estimate{R"({"piece": "ConsecutiveBlocker", "count": 2})", R"(["Red"])", 4},
             Estimate{R"({"piece": "PopCorn", "count": 3})", R"(["Red"])", 6},
             Estimate{R"({"piece": "Milk", "count": 3})", R"(["Red"])", 1},
         }) {
        const auto level = Level::FromJson(fmt::format(R"({{"goals": [{}], "colors": {}, "board": ["rrrvv", "123vv"],
            "legend": {{"1": {{"piece": "Rock", "Health": {{"Hitpoints": 3}}}}, "2": "Rock",
            "3": {{"piece": "Rock", "Health": {{"Hitpoints": 2}}}}}}}})",
                                                       goal, colors));
        LevelSimulation simulation(pieces);
        std::vector<float> reported;
        On updated{simulation.System<LevelAnalyticsDataGatherSystem>().RemainingGoalsUpdated,
                   [&](const std::vector<RemainingGoal>& goals) { reported.push_back(goals.at(0).remaining); }};
        simulation.LoadLevel(*level, 1);
        EXPECT_EQ(reported, std::vector{remaining}) << goal;
        simulation.Simulate(Point{9, 9});
        EXPECT_EQ(reported.size(), 1u) << "no turn";
        simulation.Simulate(Point{4, 0});
        EXPECT_EQ(reported.size(), 2u);
    }
}

TEST(AnalyticsTest, WhatALockHidesCostsAsMuchAsBefore) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Rock", "count": 2}], "colors": {"Red": 0},
        "legend": {"K": [{"piece": "Rock", "Health": {"Hitpoints": 3}}, "Lock"]}, "board": ["KK vv", "KK rr"]})");
    LevelSimulation simulation(pieces);
    std::vector<float> reported;
    On updated{simulation.System<LevelAnalyticsDataGatherSystem>().RemainingGoalsUpdated,
               [&](const std::vector<RemainingGoal>& goals) { reported.push_back(goals.at(0).remaining); }};
    simulation.LoadLevel(*level, 1);
    simulation.Simulate(Point{3, 0});
    EXPECT_EQ(reported, (std::vector<float>{6, 6}));
}

TEST(AnalyticsTest, MovesThatBringNothingAreCounted) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Rock", "count": 1}, {"piece": "Milk", "count": 1}],
        "colors": {"Red": 0}, "legend": {"R": {"piece": "Rock", "Health": {"Hitpoints": 2}}, "M": "Milk"},
        "board": ["M        ", "b  rrrrrR", "bgg    vv", "bvv      ", "brr      "]})");
    LevelSimulation simulation(pieces);
    const TurnsWorth turns(simulation);
    simulation.LoadLevel(*level, 1);
    std::vector<std::string> told;
    // Two that bring nothing, one that makes a power piece and hits the rock, one for nothing, and the milk falls out.
    for (const Point tap : {Point{1, 1}, Point{1, 1}, Point{4, 3}, Point{1, 0}, Point{0, 2}}) {
        simulation.Simulate(tap);
        told.push_back(fmt::format("{} {}", turns.TotalUselessMoves, turns.BiggestStreakOfUselessMoves));
    }
    EXPECT_EQ(told, (std::vector<std::string>{"1 1", "2 2", "2 2", "3 2", "3 2"})) << ToText(simulation);
    EXPECT_EQ(turns.GoalsDistancePerMove, (std::vector{3, 3, 2, 2, 1}));
}

TEST(AttackTest, RaysTravelOutwardAndPassHoles) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    for (auto& [row, expected] : std::vector<std::pair<const char*, const char*>>{
             {"gbgRgbg", "3@0 4@1 5@2 6@3 2@1 1@2 0@3 "},
             {"gbgRg g", "3@0 4@1 6@2 2@1 1@2 0@3 "},
             {"gbgRsbg", "3@0 4@1 2@1 1@2 0@3 "},  // a stopper ends the ray after its cell
         }) {
        const auto level =
            Level::FromJson(fmt::format(R"({{"goals": [{{"piece": "Cookie", "count": 9}}], "colors": ["Red"],
            "board": ["{}"], "legend": {{"R": {{"piece": "Rocket", "Rotatable": {{"Direction": "Right"}}}},
            "s": {{"piece": "Rock", "AttackStopper": {{"As2S": ["Rocket"]}}}}}}}})",
                                        row));
        LevelSimulation simulation(pieces);
        simulation.LoadLevel(*level, 1);
        Entity& rocket = *simulation.FindCellFromPosition({3, 0})->Elements().front()->entity;
        std::string targets;
        RayMovementTimings steady;  // a cell in each second
        steady.rayMovementCurve = Curve::Linear(0, 0, 12, 1);
        steady.AfterLoad();
        for (auto& target : LineTargetGroup().GetTargets({rocket, simulation.System<CellLookupSystem>(), steady})) {
            targets += fmt::format("{}@{:.0f} ", target.targetCell->Position().x, target.attackTime);
        }
        EXPECT_EQ(targets, expected);
    }
}

TEST(TargetEvaluationTest, ASetupMayFavourOneKindOfPiece) {
    auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    pieces.AddEvaluators("Rocks", R"({"evaluators": [
        {"type": "TargetEvaluatorPerPiece", "perPiece": [{"id": "Rock", "value": 500}]}]})");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"R": {"piece": "Rock", "Health": {"Hitpoints": 2}}}, "board": ["gbgbRg vv"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    EvaluatedTargetGroup group;
    group.EvaluatorName = "Rocks";
    group.TargetCount = 3;
    std::vector<int> chosen;
    Entity& attacker = *simulation.FindCellFromPosition({0, 0})->Elements().front()->entity;
    for (auto& target : simulation.System<AttackSystem>().Evaluated->GetTargets(attacker, group))
        chosen.push_back(target.targetCell->Position().x);
    ASSERT_EQ(chosen.size(), 3u);
    EXPECT_EQ(chosen[0], 4);
    EXPECT_EQ(chosen[1], 4);
    EXPECT_NE(chosen[2], 4) << "two hits are enough";
}

// A machine may have laid a bubble over it before it goes off: nothing hits it there, not even itself.
TEST(AutoAttackTest, WhatHasFiredGoesEvenUnderABubble) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "board": ["_gb vv"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    simulation.Step(0);
    LevelSimulationBoosterModifer modifier(simulation);
    Entity& rocket = *modifier.SpawnAtPoint({0, 0}, "Rocket");
    modifier.SpawnAtPoint({0, 0}, "Bubble");
    for (int i = 0; i < 3; ++i) simulation.Step(0);
    rocket.AddComponent<AutoAttacker>();
    simulation.Simulate(std::nullopt);
    EXPECT_TRUE(rocket.IsRemoved());
    EXPECT_TRUE(simulation.System<AutoAttackSystem>().Entities().empty());
}

// As other boards want it.
TEST(AutoAttackTest, WhatAnAttackLeavesMayGoOffAtOnceAndInCagesToo) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "board": ["_rgrr vv"]})");
    for (const bool isOther : {false, true}) {
        LevelSimulation simulation(pieces);
        simulation.LoadLevel(*level, 1);
        simulation.Step(0);
        auto& creator = simulation.System<TargetAttackedPieceCreatorSystem>();
        creator.GroupPriorityByAttacker = creator.IncludeCages = isOther;
        simulation.FindCellFromPosition({1, 0})->Elements().front()->entity->AddComponent<Cage>()->AllowAttackHit =
            true;
        std::string left;
        On created{
            creator.PiecesCreatedFromAttackHit, [&] {
                for (const int x : {4, 3, 1})
                    if (auto* rocket = simulation.FindCellFromPosition({x, 0})->FindComponentInCell<AutoAttacker>())
                        left += std::to_string(rocket->WaitForGravity);
            }};
        Entity& magic = *LevelSimulationBoosterModifer(simulation).SpawnAtPoint({0, 0}, "Magic2Rocket");
        magic.GetComponent<Colorable>()->SetColor(ColorType::Red);
        simulation.Step(0);
        magic.GetComponent<Attacker>()->Attack(0);
        simulation.Simulate(std::nullopt);
        EXPECT_EQ(left, isOther ? "111" : "01");
    }
}

TEST(GathererTest, CountsEveryPieceAndAttacksOnce) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "SpaceRocket", "count": 1}], "colors": {"Red": 0},
        "board": ["S rrrr", "   r vv"], "legend": {"S": {"piece": "SpaceRocket",
        "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 3}}}})");
    LevelSimulation simulation(pieces);
    simulation.ClusterPowers.clear();
    simulation.LoadLevel(*level, 1);
    Entity& rocket = *simulation.FindCellFromPosition({0, 1})->Elements().front()->entity;
    auto& gatherer = *rocket.GetComponent<Gatherer>();
    int gathered = 0, attacks = 0;
    On count{gatherer.GatheredEntity, [&] { ++gathered; }};
    On attack{rocket.GetComponent<Attacker>()->Attacked, [&] { ++attacks; }};
    EXPECT_EQ(simulation.Simulate(Point{3, 1}), LevelSimulation::SimulationResult::GoalComplete);
    EXPECT_EQ(gatherer.Amount(), 5);
    EXPECT_EQ(gathered, 3);
    EXPECT_EQ(attacks, 1);
}

// The blast board does not run the system, so it is added here.
TEST(RetractablesTest, HitsPullTheChainInUntilTheStartAttacksItselfToo) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"S": {"piece": "RetractableBlocker", "RetractableBlocker": {"gid": 1, "sp": true}},
                   "s": {"piece": "RetractableBlocker", "RetractableBlocker": {"gid": 1}}},
        "board": ["SS vv", " s", " s"]})");  // the first of two starts is one
    LevelSimulation simulation(pieces);
    simulation.World().AddSystem<RetractableBlockerSystem>();
    simulation.LoadLevel(*level, 1);
    Entity& start = *simulation.FindCellFromPosition({0, 2})->Elements().front()->entity;
    int attacks = 0;
    On attacked{start.GetComponent<Attacker>()->Attacked, [&] { ++attacks; }};
    for (auto& [after, attacksBefore] :
         {std::pair("SS vv\n S\n _\n", 0), std::pair("SS vv\n _\n _\n", 0), std::pair("__ vv\n _\n _\n", 1)}) {
        start.GetComponent<Hittable>()->InvokeHit(nullptr, HitType::Power, 0);
        start.GetComponent<Hittable>()->InvokeHit(nullptr, HitType::Power, 0);  // counts once
        simulation.Step(0);
        EXPECT_EQ(attacks, attacksBefore);
        simulation.Simulate(std::nullopt);
        EXPECT_EQ(ToText(simulation), after);
    }
}

TEST(RetractablesTest, SeveralChainsMayEndAtOnce) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"1": {"piece": "RetractableBlocker", "RetractableBlocker": {"gid": 1, "sp": true}},
                   "2": {"piece": "RetractableBlocker", "RetractableBlocker": {"gid": 2, "sp": true}}},
        "board": ["1  2 vv"]})");
    LevelSimulation simulation(pieces);
    simulation.World().AddSystem<RetractableBlockerSystem>();
    simulation.LoadLevel(*level, 1);
    for (const Point place : {Point{0, 0}, Point{3, 0}})
        simulation.FindCellFromPosition(place)->FindComponentInCell<Hittable>()->InvokeHit(nullptr, HitType::Power, 0);
    simulation.Step(0);
    simulation.Simulate(std::nullopt);
    EXPECT_EQ(ToText(simulation), "_  _ vv\n");
}

// On a board whose cages have rules of their own.
TEST(CageTest, WhatLiesUnderABreakingCageTakesOneHit) {
    auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    pieces.AddPiece("Cage", R"({"BoardPosition": {}, "CellElement": {}, "CellLayer": {"Layer": 1}, "Cage": {},
                                "Health": {"Hitpoints": 1}, "Hittable": {}})");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"-": "Rocket", "C": [{"piece": "Rock", "Health": {"Hitpoints": 3}, "Hittable": {"HitTypes": []}},
                                        "Cage"]},
        "board": ["-gC vv"]})");
    LevelSimulation simulation(pieces);
    simulation.World().AddSystem<CageSystem>();
    simulation.LoadLevel(*level, 1);
    const auto& elements = simulation.FindCellFromPosition({2, 0})->Elements();
    const auto& rock = *elements.front()->entity->GetComponent<Health>();
    simulation.Simulate(Point{0, 0});
    EXPECT_EQ(elements.size(), 1u) << "the cage is open";
    EXPECT_EQ(rock.Hitpoints(), 2);
}

TEST(BubblesTest, ALockedPieceShowsNoPower) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 99}], "colors": {"Red": 0},
        "board": ["rrrrrr"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    const auto powerAt = [&](int x) {
        return simulation.FindCellFromPosition({x, 0})->FindComponentInCell<ClusterMergeInfo>()->groupMergeType.id;
    };
    EXPECT_EQ(powerAt(0), "Rocket");
    LevelSimulationBoosterModifer(simulation).SpawnAtPoint({0, 0}, "Bubble");
    simulation.Simulate(std::nullopt);
    EXPECT_EQ(powerAt(0), "");
    EXPECT_EQ(powerAt(1), "Rocket");
}

TEST(WeedsTest, ThoseBelowABubbleHaveToGoAsWell) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Weed", "count": 2}], "colors": {"Red": 0},
        "legend": {"W": "Weed", "Q": ["Weed", "Bubble"]}, "board": ["Wrr Q bb gg"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    EXPECT_EQ(simulation.Simulate(Point{1, 0}), LevelSimulation::SimulationResult::Running);
    EXPECT_EQ(simulation.System<CollectSlotAssignSystem>().Goals().front()->AmountLeft(), 1);
}

TEST(SpawnerTest, ALevelMayGiveACellItsOwn) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 99}], "colors": {"Red": 0},
        "legend": {"S": {"piece": "Cell", "Spawner": {"types": [{"type": {"id": "Milk"}}]}}}, "board": ["S vv", "r"]})");
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    simulation.ComeToRest();
    EXPECT_TRUE(simulation.FindCellFromPosition({0, 1})->FindComponentInCell<Collectable>());
}

TEST(GravityTest, WhatHangsOverRoomHasLandedBeforeTheFirstTap) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "color": "Red", "count": 2}], "moves": 1,
        "colors": {"Green": 0}, "board": ["rr", "__", "__", "__", "__"]})");
    LevelSimulation simulation(pieces);
    EXPECT_TRUE(PlayGame(simulation, *level, 1).won);
}
