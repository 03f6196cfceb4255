#include "engine/base/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/match3/visual/VisualSimulation.h"
#include "game/match3/visual/spare/EdgeCells.h"
#include "game/match3/visual/spare/Foreground.h"
#include "game/match3/visual/spare/OpenCells.h"
#include "game/match3/visual/spare/Selection.h"

namespace match3 {
namespace {

// A board of two cells in a world of its own, with one visual system on it.
class OtherBoards : public testing::Test {
protected:
    OtherBoards() {
        engine::Clock::MakeVirtual();
        logic.AddSystem<System>();
    }
    ~OtherBoards() override { engine::Scene::Clear(); }

    Entity& AddCell(Point place) {
        Entity& cell = logic.CreateEntity();
        cell.AddComponent<BoardPosition>()->SetPosition(place);
        cell.AddComponent<Cell>();
        return cell;
    }
    template <class T> T& Add() {
        auto& system = Object::Create("System", &board).Add<T>();
        system.Connect(logic, visual, runner);
        return system;
    }
    void Frame() {
        logic.Update(0);
        visual.Update(1 / 60.f);
        runner.Update(1 / 60.f);
    }

    Object& board = Object::Create("Board");
    World logic, visual;
    EventRunner runner;
};

TEST_F(OtherBoards, AFrameOfObjectsKnowsItsNeighbours) {
    const auto look = engine::Template::Read(Json::Parse(R"({"name": "Edge", "components": [
        {"class": "VisualEdge", "parts": ["/0", "/1", "/2", "/3", "/4", "/5", "/6", "/7"],
         "joints": ["/a", "/b", "/c", "/d"]}], "children": [
        {"name": "0"}, {"name": "1"}, {"name": "2"}, {"name": "3"}, {"name": "4"}, {"name": "5"}, {"name": "6"},
        {"name": "7"}, {"name": "a"}, {"name": "b"}, {"name": "c"}, {"name": "d"}]})"),
                                             "Edge");
    auto& edges = Add<BoardEdgeCellSystem>();
    edges.edge = *look;
    for (const Point cell : {Point(0, 0), Point(1, 0), Point(0, 1)}) AddCell(cell);
    Frame();
    std::map<std::pair<int, int>, std::string> shown;
    for (auto* edge : board.FindAllBelow<VisualEdge>()) {
        std::string& parts = shown[{static_cast<int>(edge->GetTransform().LocalPosition().x / cellSize),
                                    static_cast<int>(edge->GetTransform().LocalPosition().y / cellSize)}];
        for (auto& part : edge->GetObject().Children())
            if (part->IsActive()) parts += part->name;
    }
    EXPECT_EQ(shown.size(), 12u);
    EXPECT_EQ((shown[{2, 0}]), "4") << "a cell to its left";
    EXPECT_EQ((shown[{0, -1}]), "6") << "the frame runs straight on below the next cell";
    EXPECT_EQ((shown[{2, 1}]), "3") << "a corner";
    EXPECT_EQ((shown[{1, 1}]), "24b") << "two strips meet";
}

TEST_F(OtherBoards, AnEditorSeesWhereCellsAndRegionsDisagree) {
    Add<OpenCellsSystem>();
    AddCell({0, 0});
    Cell& closed = *AddCell({1, 0}).GetComponent<Cell>();
    const auto colors = [this] {
        Frame();
        std::string colors;
        const auto& vertices = board.FindBelow<engine::MeshRenderer>()->mesh.vertices;
        for (size_t i = 0; i < vertices.size(); i += 4) {
            const auto& color = vertices[i].color;
            colors += color.r > 0 ? "red " : color.g > 0 ? "green " : "black ";
        }
        return colors;
    };
    EXPECT_EQ(colors(), "green green ");
    closed.SetIsInActiveRegion(false);
    EXPECT_EQ(colors(), "green red ");
    logic.AddSystem<RegionSystem>();  // none is chosen, so all are open
    EXPECT_EQ(colors(), "green black ");
}

TEST_F(OtherBoards, ABoardWhoseCellsChangeMovesToItsNewPlace) {
    auto& camera = logic.AddSystem<CameraSystem>(board, Vec2(400, 400));
    std::vector<Vec3> moves;
    camera.ScrollTo = [&](Vec3 place) { moves.push_back(place); };
    AddCell({0, 0});
    AddCell({1, 0});
    Frame();
    const Vec3 first = board.transform.LocalPosition();
    EXPECT_LT(first.x, 0) << "at once, before anybody sees it";
    EXPECT_TRUE(moves.empty());
    AddCell({3, 0});
    Frame();
    ASSERT_EQ(moves.size(), 1u);
    EXPECT_EQ(board.transform.LocalPosition(), first) << "whoever scrolls takes his time";
    camera.SetMinMax({0, 0}, {1, 0});
    Frame();
    EXPECT_EQ(moves.back(), first) << "a part that is framed whatever the cells cover";
}

TEST_F(OtherBoards, ACursorLiesOverWhoIsChosen) {
    const auto look = engine::Template::Read(Json::Parse(R"({"name": "Cursor"})"), "Cursor");
    auto& selection = Add<SelectionVisualSystem>();
    selection.cursorTemplate = *look;
    Entity& piece = logic.CreateEntity();
    piece.AddComponent<BoardPosition>()->SetPosition({3, 2});
    auto& swappable = *piece.AddComponent<Swappable>();
    Frame();
    EXPECT_FALSE(selection.Cursor());
    swappable.Select();
    Frame();
    ASSERT_TRUE(selection.Cursor() && selection.Cursor()->IsActive());
    EXPECT_EQ(Vec2(selection.Cursor()->transform.LocalPosition()), Vec2(300, 200));
    swappable.Deselect();
    Frame();
    EXPECT_FALSE(selection.Cursor()->IsActive());
}

TEST_F(OtherBoards, ThoseInOneCellStandSideBySide) {
    Entity& cell = AddCell({0, 0});
    const auto enter = [&](const std::string& id) -> Entity& {
        Entity& piece = logic.CreateEntity();
        piece.AddComponent<Identifiable>()->Id = id;
        piece.AddComponent<CellElement>()->SetCell(cell.GetComponent<Cell>());
        return piece;
    };
    const std::array pieces{&enter("Cookie"), &enter("Cookie"), &enter("Cookie")};
    std::vector<Object*> seen;
    for (Entity* piece : pieces) {
        Entity& twin = visual.CreateEntity();
        twin.AddComponent<Renderable>();
        auto& object = Object::Create("Piece");
        auto& aligner = object.Add<VisualCellElementAligner>();
        aligner.area = &Object::Create("Area").Add<ui::UIElement>();
        aligner.area->SetSize({90, 90});
        aligner.alignArea = &object;
        aligner.Bind(runner, twin, *piece);
        EXPECT_EQ(twin.GetComponent<Renderable>()->SortingOrder, std::ssize(seen));
        seen.push_back(&object);
    }
    const auto places = [&] {
        std::vector<float> found;
        for (auto* object : seen) found.push_back(object->transform.Position().x);
        return found;
    };
    EXPECT_EQ(places(), (std::vector<float>{-30, 0, 30}));
    enter("Cookie");
    EXPECT_EQ(places(), (std::vector<float>{-30, 0, 30})) << "who comes later finds room elsewhere";
    enter("MegaMultiColorPiece");
    EXPECT_EQ(places(), (std::vector<float>{-36, -18, 0}));
}

TEST_F(OtherBoards, APartComesToTheFrontWhenTheRulesAskForIt) {
    Entity &piece = logic.CreateEntity(), &twin = visual.CreateEntity();
    auto& modifier = *piece.AddComponent<ZModifier>();
    auto& front = Object::Create("Piece").Add<VisualZModifier>();
    front.ZPivot = &front.GetObject();
    front.ForegroundOffset = 40;
    front.Bind(runner, twin, piece);
    modifier.Foreground();
    EXPECT_EQ(front.GetTransform().Position().z, -40);
}

}  // namespace
}  // namespace match3
