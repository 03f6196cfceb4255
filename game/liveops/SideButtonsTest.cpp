/*
 * Checks the column layout on bare objects, and the folding columns inside a running test game.
 * The first two tests call Layout directly and compare positions or events. The others register
 * buttons through ButtonAreaModel, let frames or seconds pass so that Update and the slides can
 * work, and then look at positions, parents and the arrow. Waits of a few frames catch a slide
 * midway, whereas a full second lets it finish. Buttons are held by handles, as some of them are
 * destroyed during a test.
 */
#include "game/liveops/SideButtons.h"

#include "engine/assets/Resources.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace liveops {
namespace {

// Lays out a column of 100x300 and returns the positions as "x,y " for each button, in order of
// creation. With 3 rows a cell is 100x100, and the padding puts a second column at 110.
std::string Places(int count, int rows, bool fromTop, bool toRight = true) {
    engine::Object& column = engine::Object::Create("Column");
    column.Add<ui::UIElement>().mSize = {100, 300};
    auto& layout = column.Add<SideButtonsLayoutWithDoubleColumns>();
    layout.maxNumberOfRows = rows;
    layout.paddingBetweenColumns = 10;
    layout.overFlowFromTop = fromTop;
    layout.secondColumnIsToRightOfTheFirst = toRight;
    // The width has no bound and the height is cut to 40, so each placed button must measure
    // 100x40.
    layout.maxElementSize = {0, 40};
    for (int i = 0; i < count; ++i) engine::Object::Create("Button", &column).Add<ui::UIElement>();
    layout.Layout();
    std::string places;
    for (auto& button : column.Children()) {
        auto& element = *ui::GetElement(*button);
        // Adding 0.f turns a negative zero, which a column to the left yields for its first
        // buttons, into a plain one; otherwise the text would read "-0".
        places += fmt::format("{:.0f},{:.0f} ", element.LocalPosition().x + 0.f, element.LocalPosition().y);
        // Without rows the layout sets no sizes, so there is nothing to compare.
        if (rows > 0) EXPECT_EQ(element.Size(), Vec2(100, 40));
    }
    column.DestroyNow();
    return places;
}

TEST(SideButtonsTest, ColumnsAreFilledOneAfterTheOther) {
    EXPECT_EQ(Places(5, 3, false), "0,100 0,0 0,-100 110,100 110,0 ");
    // Two are left over and fit into one column, so the first two buttons go there and the third
    // starts the first column.
    EXPECT_EQ(Places(5, 3, true), "110,100 110,0 0,100 0,0 0,-100 ");
    // Four are left over, more than one column holds, so filling from the top has no effect. The
    // seventh button opens a third column at -220.
    EXPECT_EQ(Places(7, 3, true, false), "0,100 0,0 0,-100 -110,100 -110,0 -110,-100 -220,100 ");
    // With zero rows nothing is moved and both buttons stay at the origin.
    EXPECT_EQ(Places(2, 0, false), "0,0 0,0 ");
}

TEST(SideButtonsTest, WhatAColumnHasNoPlaceForIsSwitchedOffAndToldOnce) {
    engine::Object& column = engine::Object::Create("Column");
    column.Add<ui::UIElement>();
    auto& layout = column.Add<SideButtonsLayoutWithDoubleColumns>();
    // The number of rows stays 0, so Layout places nothing here and only the trimming is tested.
    layout.maximumNumberOfVisibleElements = 4;
    column.Add<ButtonArea>().Category = "MapLeft";
    for (int i = 0; i < 6; ++i) engine::Object::Create("Button", &column).Add<ui::UIElement>();
    std::string told;
    On exceeded{layout.CapacityExceeded,
                [&](const std::string& category, int count) { told += fmt::format("{} {} ", category, count); }};
    layout.Layout();
    // The second pass finds just the four that are still active, which does not exceed the
    // maximum, so the text must hold a single report.
    layout.Layout();
    EXPECT_EQ(told, "MapLeft 6 ");
    EXPECT_TRUE(column.Children()[3]->IsActive() && !column.Children()[4]->IsActive());
    column.DestroyNow();
}

TEST(SideButtonsTest, TheHomeScreenHasAPlaceForThirtyButtons) {
    features::TestGame game;
    auto& areas = game.Get<ButtonAreaModel>();
    const auto look = engine::Resources::Load<Template>("Settings/SettingsButton");
    std::vector<Handle<ButtonAreaButton>> made;
    int clicks = 0;
    // The two areas take turns, so each side gets 15 buttons: five in the column and ten behind
    // the arrow.
    for (int i = 0; i < 30; ++i)
        areas.RegisterButton(i % 2 ? ButtonAreaCategory::MapLeft : ButtonAreaCategory::Features, look,
                             {.Created = [&](auto& button) { made.push_back(&button); }, .Clicked = [&] { ++clicks; }});
    auto& view = *game.ShowMap().UI.ButtonsView();
    const auto isVisible = [](auto& button) { return button && button->GetObject().IsActiveInHierarchy(); };
    const auto visible = [&] { return std::ranges::count_if(made, isVisible); };
    game.Seconds(1);
    ASSERT_EQ(made.size(), 30u);
    EXPECT_EQ(visible(), 10) << "five a side, and an arrow";

    auto& left = *view.GetObject().FindChild("Left")->Get<FoldingButtons>();
    EXPECT_EQ(left.moreAmount->text, "10");
    game.Play("tap Left/more\nwait 0.3");
    EXPECT_TRUE(left.IsOpen());
    // The ten of the left shelf join the ten in the columns; the right shelf stays closed.
    EXPECT_EQ(visible(), 20);
    Handle<ButtonAreaButton> last;
    std::set<std::pair<int, int>> places;
    for (auto& button : made)
        if (isVisible(button)) {
            // Ends up as the visible button that was made last. Number 29 is odd and thus belongs
            // to the left side, whose shelf is open.
            last = button;
            // Positions are cut to whole numbers, and the set drops equal pairs, so two buttons on
            // the same spot would make it smaller than 20.
            places.emplace(Vec2(button->GetTransform().Position()).x, Vec2(button->GetTransform().Position()).y);
        }
    EXPECT_EQ(places.size(), 20u) << "none lies on another";
    const auto bottomOf = [](Object& one) {
        auto& element = *ui::GetElement(one);
        return element.LocalPosition().y - element.Size().y / 2;
    };
    engine::Device::SetScreenSize({720, 1300});  // as many places, each a little higher
    game.Frames(3);
    // The shelf is arranged again when the column changes its height, and their lower edges have
    // to meet afterwards as well.
    EXPECT_NEAR(bottomOf(*left.shelf), bottomOf(left.GetObject()), 1);
    // The tap below divides by 1280, so this height has to be back before the position on the
    // screen is taken.
    engine::Device::SetScreenSize({720, 1280});
    game.Frames(3);
    const Vec2 place = ui::UICamera::FindCameraForLayer(view.GetObject().layer)
                           ->GetCamera()
                           .WorldToScreen(last->GetTransform().Position());
    game.Play(fmt::format("tap {} {}\nwait 0.3", place.x / 720, place.y / 1280));
    // The tap reaches the button although it also closes the shelf, because closing waits a few
    // frames. The earlier tap on the arrow is not counted, as only registered buttons raise this
    // number.
    EXPECT_EQ(clicks, 1);
    EXPECT_FALSE(left.IsOpen());

    areas.UnregisterButtons(ButtonAreaCategory::MapLeft);
    game.Seconds(1);
    EXPECT_FALSE(left.more->IsActive());
    // Only the five in the right column remain visible; its arrow is not among the buttons in
    // `made`.
    EXPECT_EQ(visible(), 5);
}

TEST(SideButtonsTest, OnATabletTheLowestMakeRoomForTheNextTask) {
    features::TestGame game;
    // Puts the former screen size back even if an assertion ends the test early, so that later
    // tests do not run at tablet size.
    const OnExit restore{[size = engine::Device::ScreenSize()] { engine::Device::SetScreenSize(size); }};
    engine::Device::SetScreenSize({768, 1024});
    auto& areas = game.Get<ButtonAreaModel>();
    const auto look = engine::Resources::Load<Template>("Settings/SettingsButton");
    std::vector<Handle<engine::Object>> made;
    for (int i = 0; i < 6; ++i)
        areas.RegisterButton(ButtonAreaCategory::MapLeft, look,
                             {.Created = [&](auto& button) { made.push_back(&button.GetObject()); }});
    auto& view = *game.ShowMap().UI.ButtonsView();
    game.Seconds(1);
    const auto places = [&] {
        std::string found;
        // A button in its place has x near 0 within the column, and one that has made room lies
        // beyond the edge.
        for (auto& button : made) found += std::abs(button->transform.LocalPosition().x) < 1 ? "in " : "out ";
        return found;
    };
    EXPECT_EQ(places(), "in in in in in in ");
    auto& hint = engine::Object::Create("Hint", view.GetObject().FindChild("NewTask"));
    // The collider is what counts: the column treats a place as taken once there is a box collider
    // below it.
    hint.Add<engine::BoxCollider>();
    game.Seconds(1);
    // Only the two lowest reach below the top of the guest. They are moved aside but remain in the
    // column, so they return as soon as the hint is gone.
    EXPECT_EQ(places(), "in in in in out out ");
    hint.DestroyNow();
    game.Seconds(1);
    EXPECT_EQ(places(), "in in in in in in ");

    const auto& right = *view.GetObject().FindChild("Right")->Get<FoldingButtons>();
    EXPECT_EQ(right.Places(), 6);
    // A collider here makes the column end above this element instead of at its usual lower
    // margin, which costs it one place.
    engine::Object::Create("Way home", view.GetObject().FindChild("Home")).Add<engine::BoxCollider>();
    game.Seconds(1);
    EXPECT_EQ(right.Places(), 5) << "away from the garden";
}

TEST(SideButtonsTest, WhatGoesSlidesOutAndThenTheOthersCloseUp) {
    features::TestGame game;
    auto& areas = game.Get<ButtonAreaModel>();
    game.ShowMap();
    std::vector<Handle<engine::Object>> made;
    // Two different templates, because the button to be removed is named by its template below.
    for (auto* look : {"LevelRushVistel/LevelRushInfoButton", "Settings/SettingsButton"})
        areas.RegisterButton(ButtonAreaCategory::MapLeft, engine::Resources::Load<engine::Template>(look),
                             {.Created = [&](auto& button) { made.push_back(&button.GetObject()); }});
    game.Seconds(1);
    const auto placeOf = [&](int button) { return Vec2(made[button]->transform.LocalPosition()); };
    const Vec2 first = placeOf(0), second = placeOf(1);

    areas.UnregisterButton(*engine::Resources::Load<engine::Template>("LevelRushVistel/LevelRushInfoButton"));
    game.Frames(12);
    // Midway the object still exists and has moved outwards, while the second button has not
    // closed up yet.
    ASSERT_TRUE(made[0]);
    EXPECT_LT(placeOf(0).x, first.x - 10);
    EXPECT_EQ(placeOf(1), second);
    game.Seconds(1);
    // The handle is empty once the object is destroyed, and only then does the other button move
    // up.
    EXPECT_FALSE(made[0]);
    EXPECT_EQ(placeOf(1), first);
}

TEST(SideButtonsTest, WhatComesToAnEmptyColumnSlidesInToo) {
    features::TestGame game;
    game.ShowMap();
    // Lets the empty column gather once. What its first pass finds gets no slide, so a button
    // registered earlier could simply stand there.
    game.Seconds(1);
    Handle<engine::Object> made;
    game.Get<ButtonAreaModel>().RegisterButton(ButtonAreaCategory::MapLeft,
                                               engine::Resources::Load<engine::Template>("Settings/SettingsButton"),
                                               {.Created = [&](auto& button) { made = &button.GetObject(); }});
    game.Frames(8);
    const float onItsWay = made->transform.LocalPosition().x;
    game.Seconds(1);
    EXPECT_LT(onItsWay, made->transform.LocalPosition().x - 10);
}

TEST(SideButtonsTest, ThoseThatComeShortlyAfterEachOtherDisturbNoSlide) {
    features::TestGame game;
    auto& areas = game.Get<ButtonAreaModel>();
    game.ShowMap();
    std::vector<Handle<engine::Object>> made;
    const auto look = engine::Resources::Load<engine::Template>("Settings/SettingsButton");
    const auto add = [&] {
        areas.RegisterButton(ButtonAreaCategory::MapLeft, look,
                             {.Created = [&](auto& button) { made.push_back(&button.GetObject()); }});
    };
    add();
    game.Seconds(1);
    add();
    game.Frames(8);
    // Comes while the second is still sliding. It has to wait in its area, since taking it up now
    // would lay out the column anew and make the second one jump.
    add();
    // Minus infinity lets the first comparison of each button pass.
    float before[3]{-INFINITY, -INFINITY, -INFINITY};
    for (int frame = 0; frame < 60; ++frame) {
        game.Frames(1);
        for (const int i : {1, 2}) {
            // Skips a button that still waits in its area or is shrunk to nothing until the layout
            // has placed it; its position says nothing about the slide then.
            if (made[i]->transform.Scale().x == 0 || made[i]->Parent() != made[0]->Parent()) continue;
            const float place = made[i]->transform.LocalPosition().x;
            // On the left side coming in means growing x, so a smaller value than in the frame
            // before would be a jump back.
            EXPECT_GE(place, std::exchange(before[i], place)) << i << " in frame " << frame;
        }
    }
    EXPECT_EQ(before[2], made[0]->transform.LocalPosition().x);
}

TEST(SideButtonsTest, WhoComesAsAnotherGoesTakesThePlace) {
    features::TestGame game;
    auto& areas = game.Get<ButtonAreaModel>();
    auto& column = *game.ShowMap().UI.ButtonsView()->GetObject().FindChild("Left")->Get<FoldingButtons>();
    const auto going = engine::Resources::Load<Template>("LevelRushVistel/LevelRushInfoButton");
    const auto other = engine::Resources::Load<Template>("Settings/SettingsButton");
    areas.RegisterButton(ButtonAreaCategory::MapLeft, going, {});
    // Starts at 1 because the button that will go takes one place already; together they fill the
    // column exactly, without an arrow.
    for (int i = 1; i < column.Places(); ++i) areas.RegisterButton(ButtonAreaCategory::MapLeft, other, {});
    game.Seconds(1);
    ASSERT_FALSE(column.more->IsActive());
    areas.UnregisterButton(*going);
    // Both changes happen before the next frame. If the newcomer were gathered while the other
    // still leaves, a column of 6 places would count 7 buttons, keep 5 and show the arrow.
    areas.RegisterButton(ButtonAreaCategory::MapLeft, other, {});
    for (int frame = 0; frame < 60; ++frame) {
        game.Frames(1);
        // Looks at each frame, because an arrow that shows up only briefly would be gone by the
        // end.
        ASSERT_FALSE(column.more->IsActive()) << frame;
    }
}

TEST(SideButtonsTest, WhatComesLaterStandsAtOnceWhereTheConfigurationHasIt) {
    features::TestGame game;
    game.Configure(R"({"ButtonAreaCategoryConfig": {"buttonsPerAreaCategory": [
        {"category": "MapLeft", "buttons": ["LevelRushInfoButton", "SettingsButton"]}]}})");
    auto& areas = game.Get<ButtonAreaModel>();
    game.ShowMap();
    Handle<ButtonAreaButton> shown;
    const auto height = [&] {
        // Waits for the slide and the layout, so that the height is a resting one.
        game.Seconds(1);
        return shown->GetTransform().LocalPosition().y;
    };
    const auto heightOf = [&](const char* look) {
        // Each new button replaces the handle in `shown`, so the height returned is that of the
        // latest one.
        areas.RegisterButton(ButtonAreaCategory::MapLeft, engine::Resources::Load<engine::Template>(look),
                             {.Created = [&shown](ButtonAreaButton& made) { shown = &made; }});
        return height();
    };
    const float first = heightOf("Settings/SettingsButton");
    EXPECT_EQ(heightOf("LevelRushVistel/LevelRushInfoButton"), first) << "the other one has moved down";

    game.Configure(R"({"ButtonAreaCategoryConfig": {"buttonsPerAreaCategory": [
        {"category": "MapLeft", "buttons": ["SettingsButton"]}]}})");
    // Still the button registered last, which the new configuration no longer names. The column
    // reads each button's Place again whenever it gathers, so a changed Place would show up here
    // as another height.
    EXPECT_EQ(height(), first) << "another order moves nothing under the player's finger";
}

}  // namespace
}  // namespace liveops
