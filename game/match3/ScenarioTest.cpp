#include "engine/base/Clock.h"
#include "game/match3/LevelSimulation.h"
#include "game/match3/Pieces.h"
#include "game/match3/spare/EditorGroups.h"
#include "game/match3/spare/LevelEditor.h"
#include "game/match3/spare/TestScenario.h"

namespace match3 {
namespace {

TEST(LevelTestScenario, TellsTheBoardThatCameOfIt) {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    LevelTestScenario scenario;
    scenario.initialState = {"gb vv", "rr"};
    scenario.finalState = {"__ vv", "gb"};
    scenario.inputs = {{0, 0}};
    EXPECT_EQ(scenario.Play(pieces), "");
    scenario.useGravity = false;
    EXPECT_NE(scenario.Play(pieces), "") << "nothing falls";
}

TEST(LevelEditorSettings, TheEditorsPiecesTakeThePlaceOfTheGames) {
    LevelEditorSettings settings;
    settings.substituteTemplates = {{"Box", R"({"Health": {"Hitpoints": 3}})"}, {"Box", "{}"}};
    const auto pieces = settings.PieceDatabase(EntityTemplateDatabase::FromFolder("assets/resources"));
    EXPECT_EQ(pieces.FindTemplate("Box")->GetLogicComponent<Health>()->Hitpoints(), 3);
    EXPECT_TRUE(pieces.FindTemplate("Cookie"));

    struct Fill : KeyActionCustomization {
        std::string GetActionName() const override { return "Fill"; }
    } first, second;
    LevelEditorKeys keys;
    keys.keyActionCustomizations = {nullptr, &first, &second};
    EXPECT_EQ(keys.GetKeyActionCustomization("Fill"), &first);
    EXPECT_FALSE(keys.GetKeyActionCustomization("Paint"));
}

TEST(EditorGroups, ANewChainHasOneOfItsOwnAndAChangeReachesAllOfIt) {
    engine::Clock::MakeVirtual();
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    const auto level = Level::FromJson(R"({"goals": [{"piece": "Cookie", "count": 9}], "colors": {"Red": 0},
        "legend": {"L": "ContiguousBlocker", "K": {"piece": "Lock", "Gatherer": {"gathererGoal": 2}}},
        "board": ["KK.......", "KK.......", ".........", "LL......."]})");
    LevelSimulation board(pieces, nullptr, LevelSimulation::Mode::Show);
    auto& chains = board.World().AddSystem<ContiguousBlockerEditorSystem>();
    board.World().AddSystem<LockAndKeyEditorSystem>();
    board.LoadLevel(*level, 1);
    board.World().Update(0);
    std::vector<Point> told;
    On changed{chains.SelectionChange, [&](Point place) { told.push_back(place); }};
    const auto place = [&](Point at) -> ContiguousBlocker& {
        Entity& piece = *board.CreatePieceAt("ContiguousBlocker", at);
        piece.GetComponent<CellElement>()->SetCell(board.FindCellFromPosition(at));
        board.World().Update(0);
        return *piece.GetComponent<ContiguousBlocker>();
    };
    engine::Clock::Advance(2);
    auto& third = place({2, 0});
    EXPECT_EQ(std::pair(third.GroupId(), third.GroupSize()), std::pair(0, 3)) << "it joins the level's own";
    auto& alone = place({4, 0});
    EXPECT_EQ(std::pair(alone.GroupId(), alone.GroupSize()), std::pair(1, 1));
    alone.SetGroupId(20);
    EXPECT_EQ(place({6, 0}).GroupId(), 1) << "there is none above 20";
    EXPECT_EQ(told, (std::vector<Point>{{4, 0}, {6, 0}}));
    third.SetGroupId(20);
    third.SetBroken(true);
    board.World().Update(0);
    EXPECT_EQ(std::pair(alone.GroupSize(), alone.BrokenBlockersInGroup()), std::pair(2, 1));

    const auto lock = [&](Point at) {
        return board.FindCellFromPosition(at)->FindComponentInCell<LockAndKey>()->entity;
    };
    int updated = 0;
    On shown{lock({1, 2})->GetComponent<LockAndKey>()->LockAndKeyUpdated, [&] { ++updated; }};
    auto& gatherer = *lock({0, 3})->GetComponent<Gatherer>();
    gatherer.SetGoal(7);
    gatherer.UpdatedGatherer.Raise(gatherer);
    EXPECT_EQ(std::pair(lock({1, 2})->GetComponent<Gatherer>()->Goal(), updated), std::pair(7, 1));
    lock({0, 3})->Remove();
    board.World().Update(0);
    EXPECT_EQ(board.System<LockAndKeySystem>().Groups().at(0)->Members.size(), 3u) << "the others stay one lock";
}

}  // namespace
}  // namespace match3
