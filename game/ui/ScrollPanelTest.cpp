/*
 * Plays touches, wheel turns and frames against scrolling lists, a grid, a picker and a scroll
 * bar, and checks offsets, cell places and what the cells heard. The fixture builds and fills a
 * panel; a test then moves the finger, lets frames pass and reads the result. Offsets count from
 * the panel's middle: content of height h in a panel 400 high has its top edge in line at 200 - h
 * and its bottom edge at -200. Heard() empties the record it returns, so a reading covers what
 * came since the last one. The final test runs the overlap checkers without a panel.
 */
#include "game/ui/UITestTypes.h"
#include "game/ui/spare/PickerPanel.h"
#include "game/ui/spare/ScrollBar.h"
#include "game/ui/spare/VirtualList.h"

using namespace testtypes;

namespace {

class ScrollPanelTest : public Screen {
protected:
    // A panel of 300 x 400 in the middle, and cells below its surface.
    template <class T> static T& MakePanel(UIScrollablePanel::ScrollAxis axis, bool startFromTop = false) {
        auto& panel = Make("panel", {0, 0, 300, 400}, nullptr, -5).GetObject().Add<T>();
        panel.scrollAxis = axis;
        panel.startFromTop = startFromTop;
        return panel;
    }
    static UIElement& Cell(const std::string& name, Vec2 size) {
        auto& element = Make(name, {0, 0, size.x, size.y});
        element.GetObject().Add<Ear>();
        return element;
    }
    // Replaces the content, since BeginAdding drops the old cells: filling 3 and then 10 leaves
    // ten. At the end one frame passes and the record is emptied, so a test starts with silence.
    static void Fill(UIListPanelBase& list, int count, float height) {
        list.BeginAdding();
        for (int i = 0; i < count; ++i) list.AddToContent(Cell(std::to_string(i), {300, height}));
        list.EndAdding();
        // At z 10 the cells lie behind the panel's surface, so the panel has to hand taps on to
        // them.
        for (auto& cell : list.ScrollRoot->Children()) {
            auto place = cell->transform.LocalPosition();
            cell->transform.SetLocalPosition({place.x, place.y, 10});
        }
        Frames(1);
        Heard();
    }
    // Cells out of sight are inactive, so this lists what is in sight, in child order and with a
    // blank after each name.
    static std::string Shown(const UIScrollablePanel& panel) {
        std::string names;
        for (auto& cell : panel.ScrollRoot->Children())
            if (cell->IsActive()) names += cell->name + " ";
        return names;
    }
    using Axis = UIScrollablePanel::ScrollAxis;
};

}  // namespace

TEST_F(ScrollPanelTest, AVirtualListShowsAnyRowWithFewCells) {
    auto& list = MakePanel<UIVirtualListPanel>(Axis::Vertical);
    list.numberOfCellsInPool = 12;
    list.numberOfPreparedCells = 2;
    auto row = engine::Template::Make("row");
    row->Root().Add<UIElement>().mSize = {300, 100};
    // Twelve cells serve 5000 rows and take on new indices as they are reused. The name carries
    // the index, by which rows() can tell what a cell stands for.
    list.InitializeList(*row, 5000, [](int index, Object& cell) { cell.name = std::to_string(index); });
    auto rows = [&] {
        std::map<int, float> places;  // of the middles, from the top of the panel
        for (auto& cell : list.ScrollRoot->Children())
            if (cell->IsActive())
                places[std::stoi(cell->name)] =
                    200 - (cell->transform.LocalPosition().y + list.ScrollRoot->transform.LocalPosition().y);
        return places;
    };
    // A missing row would read as 0 here and fail as well. Rows 0 to 3 fill the 400 in sight; row
    // 5 lies below them, the second of the two prepared ones.
    EXPECT_EQ(rows()[0], 50);
    EXPECT_EQ(rows()[5], 550);
    for (int at : {3000, 2995, 4990, 0}) {
        // Brings the upper edge of this row to the panel's top. Content is measured from its
        // bottom, so for row 3000 that edge is at 100 * 2000 = 200000 and the offset is 200 -
        // 200000 = -199800.
        list.JumpToTarget({0, -(100 * (5000.f - static_cast<float>(at)) - 200)});
        Frames(2);
        const auto shown = rows();
        for (int i = at; i < at + 4; ++i) {
            ASSERT_TRUE(shown.contains(i)) << at << " " << i;
            EXPECT_EQ(shown.at(i), 50 + 100 * static_cast<float>(i - at));
        }
    }
    const auto before = rows();
    list.GetObject().SetActive(false);
    list.GetObject().SetActive(true);
    Frames(2);
    EXPECT_EQ(rows(), before) << "it comes back with what it showed";
    // Initializing anew with no rows must leave no cell of the first filling active.
    list.InitializeList(*row, 0, [](int, Object&) {});
    Frames(2);
    EXPECT_TRUE(rows().empty());
}

TEST_F(ScrollPanelTest, AListFillsFromTheTopAndStaysWithinItsEnds) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    list.paddingAmount = 10;
    Fill(list, 3, 100);
    // The padding lies between cells only: 3 * 100 + 2 * 10 = 320. The first cell is the highest,
    // with its middle at 320 - 50 = 270, and each next one is 110 lower.
    EXPECT_EQ(list.TotalContentSize, Vec2(300, 320));
    std::vector<float> centres;
    for (auto& cell : list.ScrollRoot->Children()) centres.push_back(cell->transform.LocalPosition().y);
    EXPECT_EQ(centres, (std::vector<float>{270, 160, 50}));
    EXPECT_EQ(list.ActualScrollOffset().y, 200 - 320) << "short content rests at the top";

    Fill(list, 10, 100);
    EXPECT_EQ(list.TotalContentSize.y, 1090);
    EXPECT_EQ(Shown(list), "0 1 2 3 ");
    struct Case {
        float target, y;
    };
    // Targets are held between 200 - 1090 = -890, the top, and -200, the bottom; -500 lies inside
    // and is taken as it is. The -150 in x centres the 300 wide content.
    for (auto [target, y] : std::vector<Case>{{0, -200}, {-2000, 200 - 1090}, {-500, -500}}) {
        list.SetScroll({0, target});
        EXPECT_EQ(list.ActualScrollOffset(), Vec2(-150, y));
    }
    // The last item cannot come to the top, as the list stops at its lower end. There the 400 in
    // sight hold cells 7 to 9, two gaps, one more gap and 70 of cell 6.
    list.SetScrollToItem(9);
    EXPECT_EQ(Shown(list), "6 7 8 9 ");
    EXPECT_THROW(list.SetScrollToItem(-1), std::out_of_range);
    EXPECT_THROW(list.SetScrollToItem(10), std::out_of_range);
}

TEST_F(ScrollPanelTest, CellsOfATemplateAreCutAtTheEdgesAlsoForTouch) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    list.cellZPosition = 10;
    // These cells are hung on the panel itself instead of being added, and after one frame they
    // are found under ScrollRoot. Their heights add up to 4 * 110 + 3 * 70 = 650.
    for (int i = 0; i < 7; ++i)
        Cell(std::to_string(i), {300, i % 2 ? 70.f : 110.f})
            .GetObject()
            .SetParent(&list.GetObject(), engine::Keep::World);
    Frames(1);
    EXPECT_EQ(Shown(list), "0 1 2 3 4 ") << "of 360 and 110 units, 400 are in sight";
    // Cell 4 reaches from -160 down to -270, but the panel ends at -200: both taps lie on the
    // cell, and only the first within the panel.
    Tap({0, -195});
    EXPECT_TRUE(Heard().starts_with("4:press"));
    Tap({0, -205});
    EXPECT_EQ(Heard(), "") << "it goes on below the edge, but nobody sees it there";

    list.SetScroll({0, 0});
    // At the lower end 650 - 400 = 250 units are hidden above. Keeping them hidden at the new
    // height gives 150 + 250 - 650 = -250, and the stretch from 250 to 550 touches cells 2 to 6.
    list.SetSize({200, 300});  // on another phone
    EXPECT_EQ(Shown(list), "2 3 4 5 6 ") << "as far from the top as before";
    EXPECT_EQ(GetElementSize(*list.ScrollRoot->Children()[6]), Vec2(200, 110));
    EXPECT_EQ(list.ActualScrollOffset(), Vec2(-100, -250));
    // A round of adding without any cell empties the list.
    list.BeginAdding();
    list.EndAdding();
    Frames(1);
    EXPECT_EQ(Shown(list), "");
}

TEST_F(ScrollPanelTest, TapsGoThroughAndDragsScroll) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 10, 100);
    Object* clicked = nullptr;
    On click{list.OnContentClicked, [&](Object& object) { clicked = &object; }};

    Down({0, 150});
    EXPECT_EQ(Heard(), "0:press ");
    Move({0, 165});  // 15 pixels are still a tap
    Up({0, 165});
    EXPECT_EQ(Heard(), "0:release 0:click ");
    EXPECT_EQ(clicked, list.ScrollRoot->Children()[0].get());

    const float start = list.ActualScrollOffset().y;
    // The press lands on cell 2, which spans 0 to -100. Moving 40 turns it into a drag, so the
    // cell is told of a release but not of a click.
    Down({0, -20});
    Move({0, 20});
    EXPECT_TRUE(list.IsDragging());
    EXPECT_EQ(Heard(), "2:press 2:release ");
    // Only the 50 from 20 to 70 move the content; the 40 that began the drag do not.
    Move({0, 70});
    EXPECT_FLOAT_EQ(list.ActualScrollOffset().y, start + 50) << "it follows the finger";
    Up({0, 70});
    EXPECT_EQ(Heard(), "") << "a drag clicks nothing";
    Frames(1);
    EXPECT_GT(list.ActualScrollOffset().y, start + 60) << "and glides on";
    // This tap is spent on halting the glide. The next one finds the list at rest and clicks
    // again.
    Tap({0, 0});
    const float stopped = list.ActualScrollOffset().y;
    Frames(5);
    EXPECT_FLOAT_EQ(list.ActualScrollOffset().y, stopped) << "a touch stops it";
    EXPECT_EQ(Heard(), "") << "and means no cell";
    Tap({0, 0});
    EXPECT_TRUE(Heard().contains("click"));

    list.isMouseScrollable = true;
    engine::Input::WheelMoved(-1);
    Frames(5);
    EXPECT_NE(list.ActualScrollOffset().y, stopped);
    // After the wheel the very first tap clicks, unlike the one after a drag.
    Tap({0, 0});
    EXPECT_TRUE(Heard().contains("click")) << "who turns the wheel looks where he clicks";
}

TEST_F(ScrollPanelTest, AListGlidesAsFarOnASlowPhone) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    list.damping = 0.95f;
    Fill(list, 100, 100);
    const Vec2 top = list.ActualScrollOffset();
    const auto touch = [](float y) { return Pixel({0, y}); };
    // The same stroke, 180 units in 0.3 seconds, is played at 60, 30 and 15 frames a second, so
    // the glide has to go by time and not by the number of frames.
    for (const float frame : {1 / 60.f, 1 / 30.f, 1 / 15.f}) {
        list.SetScroll(top);
        constexpr float seconds = 0.3f, way = 180;
        engine::Input::PointerDown(engine::Input::Mouse, touch(-90));
        Frames(1, frame);
        // At 1/15 this makes four moves, and the last one gets to 160 of the 180 units; the
        // release brings the rest.
        for (float time = frame; time < seconds; time += frame) {
            engine::Input::PointerMoved(engine::Input::Mouse, touch(-90 + way * time / seconds));
            Frames(1, frame);
        }
        engine::Input::PointerUp(engine::Input::Mouse, touch(-90 + way));
        Frames(static_cast<int>(4 / frame), frame);
        // The finger's own way is 180, so the glide has to add about as much again. With 10000
        // units of content no end cuts it short.
        EXPECT_NEAR(list.ActualScrollOffset().y - top.y, 360, 90) << frame;
    }
}

TEST_F(ScrollPanelTest, NoTapReachesThroughAViewThatHasOpenedMeanwhile) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 10, 100);
    Down({0, 150});
    auto& above = Object::Create("Above").Add<engine::Camera>();
    above.depth = 5;
    above.cullingMask = 1 << 7;
    // The blocking camera comes up between press and release. Cell 0 has heard the press, so it
    // must still hear the release, but no click.
    above.GetObject().Add<UICamera>().BlockOtherCameras = true;
    Frames(1);
    Up({0, 150});
    EXPECT_EQ(Heard(), "0:press 0:release ");
}

TEST_F(ScrollPanelTest, BeyondItsEndsItGivesWayAndComesBack) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 10, 100);
    const float top = list.ActualScrollOffset().y;
    // The list rests at its top end, so pulling down opens a gap above cell 0. Once released it
    // has to close the gap by itself.
    Down({0, 0});
    Move({0, -20});
    Move({0, -40});
    Move({0, -140});
    EXPECT_NEAR(list.ActualScrollOffset().y, top - 70, 1) << "at half the finger's way";
    Up({0, -140});
    Frames(200);
    EXPECT_NEAR(list.ActualScrollOffset().y, top, 0.5f);
}

TEST_F(ScrollPanelTest, ABarShowsHowFarItIsAndScrollsIt) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical);
    Fill(list, 20, 100);
    auto& bar = Make("bar", {180, 0, 20, 400}).GetObject().Add<ScrollBar>();
    auto& thumb = Make("thumb", {0, 0, 20, 20}, &bar.GetObject()).GetObject().Add<ScrollThumb>();
    bar.listPanel = &list;
    bar.scrollThumb = &thumb;
    const auto height = [&] { return thumb.GetTransform().LocalPosition().y; };
    // The thumb shows which part of the content is in the panel's middle: -500 of 2000 is a
    // quarter, which on a bar of 400 gives 400 * (0.25 - 0.5) = -100.
    for (const float part : {0.25f, 0.5f}) {
        list.SetScroll({0, -2000 * part});
        Frames(1);
        EXPECT_NEAR(height(), 400 * (part - 0.5f), 1);
    }
    // The loop left the thumb at 0, so this press lands on it. At 100 it stands three quarters up
    // the bar, and the list follows to -0.75 * 2000 = -1500.
    Down({180, 0});
    Move({180, 100});
    EXPECT_NEAR(height(), 100, 1);
    EXPECT_NEAR(list.ActualScrollOffset().y, -1500, 1);
    // The finger goes past the bar, but the thumb stops at the bar's end.
    Move({180, 290});
    EXPECT_NEAR(height(), 200, 1);
    EXPECT_NEAR(list.ActualScrollOffset().y, 200 - 2000, 1) << "no further than its end";
    Up({180, 290});
}

TEST_F(ScrollPanelTest, ADragEndsWhenItsReleaseIsNeverTold) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 10, 100);
    Down({0, 0});
    Move({0, 40});
    ASSERT_TRUE(list.IsDragging());
    {
        // The lock lasts for this block and keeps the release from the panel, which has to find
        // out in the next frame that the finger is gone.
        InputLock dialogOpens;
        Up({0, 40});
    }
    Frames(1);
    EXPECT_FALSE(list.IsDragging());
    const float resting = list.ActualScrollOffset().y;
    // A drag still held would follow the finger by 200 - 40 = 160, more than the 120 allowed
    // below.
    Move({0, 200});
    Frames(3);
    EXPECT_NEAR(list.ActualScrollOffset().y, resting, 120) << "it only glides out";
}

TEST_F(ScrollPanelTest, ACellMovesToAnotherPlace) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 4, 50);
    // All cells are 50 high, so cell 0 must end exactly where the last one stood before the others
    // moved up.
    const Vec3 last = list.ScrollRoot->Children()[3]->transform.Position();
    Fiber fiber(list.AnimateCellToPosition(0, 3));
    Frames(200);
    EXPECT_TRUE(fiber.IsTerminated());
    auto& cells = list.ScrollRoot->Children();
    std::string order;
    for (auto& cell : cells) order += cell->name;
    EXPECT_EQ(order, "1230");
    EXPECT_LT(glm::distance(cells[3]->transform.Position(), last), 0.01f);
    EXPECT_EQ(cells[3]->transform.LocalScale(), Vec3(1));

    // Filled anew in the middle of it: the routine ends, and nothing is left hanging over the list.
    fiber.Start(list.AnimateCellToPosition(0, 2));
    Frames(10);
    Fill(list, 2, 50);
    Frames(10);
    EXPECT_TRUE(fiber.IsTerminated());
    fiber.Start(list.AnimateCellToPosition(0, 1));
    Frames(10);
    fiber.Terminate();
    EXPECT_EQ(cells.size(), 2u) << "cut short, the lifted cell is back among the others";
    fiber.Start(list.AnimateCellToPosition(0, 1));
    // The routine has to notice that its list is gone and end. This step must stay the last,
    // because list and cells refer to what is destroyed here.
    list.GetObject().Destroy();
    Frames(10);
    EXPECT_TRUE(fiber.IsTerminated());
}

TEST_F(ScrollPanelTest, AGridFillsRowsOrColumns) {
    auto& grid = MakePanel<UIGridPanel>(Axis::Vertical);
    grid.SetSize({400, 300});
    grid.showNumColumns = 2;
    grid.paddingX = 20;
    for (int i = 0; i < 5; ++i) grid.AddToContent(Cell(std::to_string(i), {100, 50}));
    grid.ArrangeItems();
    auto& cells = grid.ScrollRoot->Children();
    // Two columns share 400 - 20, which makes each 190 wide; the height grows by the same 1.9,
    // from 50 to 95.
    EXPECT_EQ(GetElementSize(*cells[4]), Vec2(190, 95));
    // Cell 1 has its middle at 190 + 20 + 95 = 305. Rows go upward without startFromTop, so cell 4
    // in the third row is at 2 * 95 + 47.5 = 237.5.
    EXPECT_EQ(Vec2(cells[1]->transform.LocalPosition()), Vec2(305, 47.5f));
    EXPECT_EQ(Vec2(cells[4]->transform.LocalPosition()), Vec2(95, 237.5f));
}

TEST_F(ScrollPanelTest, APickerSettlesOnTheCellInTheMiddle) {
    auto& picker = MakePanel<UIPickerPanel>(Axis::Horizontal);
    picker.snapSize = 100;
    picker.cellZPosition = 10;  // behind the panel's collider
    picker.SetSnapIndex(7, false);
    EXPECT_EQ(picker.SnapIndex(), 0) << "empty";
    picker.BeginAdding();
    for (int i = 0; i < 5; ++i) picker.AddToContent(Cell(std::to_string(i), {100, 400}));
    picker.EndAdding();
    picker.SetSnapIndex(7, false);
    EXPECT_EQ(picker.SnapIndex(), 4);
    // Cell 4 spans 400 to 500, and -450 brings its middle to the panel's middle.
    EXPECT_EQ(picker.ActualScrollOffset().x, -450);
    picker.SetSnapIndex(-3, false);
    EXPECT_EQ(picker.SnapIndex(), 0);

    std::vector<int> told;
    On changed{picker.IndexChanged, [&](int index) { told.push_back(index); }};
    Down({0, 0});
    for (int x = -20; x >= -260; x -= 8) Move({static_cast<float>(x), 0});
    for (int i = 0; i < 30; ++i) Frames(1);  // held still
    Up({-260, 0});
    Frames(60);
    // Each index is told once as it is passed. Cell 3 would need an offset beyond -300; from cell
    // 2 the picker settles on -(2 * 100 + 50) = -250.
    EXPECT_EQ(told, (std::vector<int>{1, 2}));
    EXPECT_EQ(picker.ActualScrollOffset().x, -250);
}

TEST_F(ScrollPanelTest, AFarJumpTouchesOnlyWhatComesAndGoes) {
    auto& list = MakePanel<UIListPanel>(Axis::Vertical, true);
    Fill(list, 100, 110);
    list.PrepareOptimization();
    // A jump to the present place settles which cells are in sight before the counting starts.
    list.JumpToTarget(list.ActualScrollOffset());
    int told = 0;
    On changed{list.OnCellVisibilityChanged, [&](UIElement&, bool) { ++told; }};
    list.JumpToTarget({0, -200});
    // Four cells go and four come; the 92 others are not told.
    EXPECT_EQ(told, 8);
    EXPECT_EQ(Shown(list), "96 97 98 99 ");
    list.InvalidateOptimization();
    list.JumpToTarget({0, -100000});
    EXPECT_EQ(Shown(list), "0 1 2 3 ") << "unprepared, it is a plain scroll";
}

TEST(OverlapCheckerTest, ToldIsWhatCrossesTheWindow) {
    std::vector<Rect> rects{{0, 0, 10, 10}, {10, 0, 10, 10}, {20, 0, 10, 10}, {0, 50, 10, 10}};
    Overlap2DChecker<int> checker({0, 1, 2, 3}, [&](const int& i) { return rects[i]; });
    std::map<int, bool> inside;
    int calls = 0;
    auto note = [&](const int& i, bool isInside) {
        ++calls;
        inside[i] = isInside;
    };
    auto all = [&] {
        std::string text;
        for (auto& [i, isInside] : inside)
            if (isInside) text += std::to_string(i);
        return text;
    };
    // The window reaches from 2 to 10 in x and so shares just an edge with rect 1.
    checker.Check({2, 2, 8, 5}, note);
    EXPECT_EQ(all(), "0") << "what only touches the window is outside";
    calls = 0;
    checker.Check({2, 2, 8, 5}, note);
    EXPECT_EQ(calls, 0);
    checker.Check({15, 2, 10, 5}, note);
    EXPECT_EQ(all(), "12");
    calls = 0;
    // Until EndJump nothing is told, and then only the difference between the first and the last
    // window. Rect 3 came and went, rect 1 went and came back, so the one call is for rect 2.
    checker.StartJump();
    checker.Check({2, 40, 8, 15}, note);
    checker.Check({15, 2, 2, 5}, note);
    EXPECT_EQ(calls, 0);
    checker.EndJump(note);
    EXPECT_EQ(calls, 1) << "left and came back: not told";
    EXPECT_EQ(all(), "1");

    Overlap1DChecker<int> spans({0, 1, 2}, [](const int& i) { return Vec2(i * 10, i * 10 + 10); });
    // Both checkers write into this map, so it is emptied first. Check is then repeated until it
    // returns false, and only after that is the result read.
    inside.clear();
    while (spans.Check({12, 25}, note));
    EXPECT_EQ(all(), "12");
}
