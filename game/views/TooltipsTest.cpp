/*
 * Checks where bubbles stand, how wide they are and when they open and close, with real templates
 * and time that moves only by steps. Cases about places use ShowInstantly, which puts the box in
 * place at once, while those about opening and closing let frames pass. Expected places are worked
 * out from the view's or list's size.
 */
#include "game/views/Tooltips.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/ui/Label.h"
#include "game/ui/ListPanels.h"
#include "game/views/spare/AlignedTooltip.h"

namespace views {

namespace {

// Gives each test a virtual clock, a fixed screen and a device that records, so that results don't
// depend on the machine. The scene is cleared while that device is still there.
class TooltipsTest : public testing::Test {
protected:
    TooltipsTest() {
        engine::Clock::MakeVirtual();
        engine::Device::SetScreenSize({720, 1080});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
    }
    ~TooltipsTest() override {
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }
    // Steps of a sixtieth of a second: 30 frames are half a second.
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(1 / 60.f);
    }
};

}  // namespace

// It keeps within the view, and its arrow points to what it explains all the same.
TEST_F(TooltipsTest, ABubbleAtTheEdgePointsToWhatItExplains) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto& tooltip = Create<RewardTooltip>("Kinds/goodstip", &view.GetObject());
    tooltip.Initialize({{"Coin", "5"}, {"Coin", "5"}});
    // Read from the box rather than written down, as the template may set its own widths.
    const float width = tooltip.boxSprite->Size().x;
    struct Case {
        float view, place, box;
    };
    // The limit is half the view less 8, so 312 for 640 and 842 for 1700. Places 0 and 600 leave
    // the box where it is; the others push its middle back by half its width from the limit.
    for (auto& [size, place, box] : {Case{640, 0, 0},
                                     {640, 300, 312 - width / 2},
                                     {640, -300, width / 2 - 312},
                                     {1700, 600, 600},
                                     {1700, 840, 842 - width / 2}}) {
        GetElement(view.GetObject())->SetSize({size, 960});
        tooltip.GetTransform().SetLocalPosition({place, 0, 0});
        tooltip.ShowInstantly();
        const auto inView = [&](const Object& part) {
            return view.GetTransform().PointFromWorld(part.transform.Position()).x;
        };
        EXPECT_NEAR(inView(tooltip.boxSprite->GetObject()), box, 0.1f) << place;
        // The arrow has to stay at the place itself, also when the box has moved away from it.
        EXPECT_NEAR(inView(*tooltip.boxSprite->GetObject().FindChild("arrow")), place, 0.1f);
        tooltip.HideInstantly();
    }
}

TEST_F(TooltipsTest, ABubbleShowsAlsoManyThingsWhole) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    for (const char* kind : {"Kinds/goodstip", "Kinds/contents", "Kinds/bubble"}) {
        auto& tooltip = Create<RewardTooltip>(kind, &view.GetObject());
        tooltip.Initialize(std::vector<RewardTooltip::Item>(9, {"Coin", "5"}));
        tooltip.ShowInstantly();
        // Gives the layout time to put the items in their places before they are measured.
        Frames(2);
        const float width = tooltip.boxSprite->Size().x;
        EXPECT_LE(width, 640) << kind;
        for (auto& item : tooltip.rewardLayout->GetObject().Children()) {
            // The distance between the middles of item and box, plus half the item's scaled width,
            // must not go beyond half the box; then the item is whole inside it.
            const float side = std::abs(tooltip.boxSprite->GetTransform().PointFromWorld(item->transform.Position()).x);
            EXPECT_LE(side + GetElementSize(*item).x * item->transform.LocalScale().x / 2, width / 2) << kind;
        }
    }
}

// Above the first row the list would cut it off.
TEST_F(TooltipsTest, ABubbleInAListOpensWhereThereIsRoom) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    Object& list = Object::Create("list", &view.GetObject());
    // The list reaches from -230 to 230, so a box 106 above the row at 188 would have its middle
    // at 294, outside.
    list.Add<UIElement>().mSize = {584, 460};
    list.Add<ui::UIListPanel>();
    Object& present = Object::Create("present", &list);
    auto& tooltip = Create<RewardTooltip>("Kinds/goodstip", &present);
    tooltip.GetTransform().SetLocalPosition({0, 30, 0});
    tooltip.Initialize({{"Coin", "5"}});
    // The row at 188 comes twice, with others after it, to see that a turned bubble goes back
    // above when there is room again.
    for (auto [row, isAbove] : {std::pair(188.f, false), {20.f, true}, {188.f, false}, {-188.f, true}}) {
        present.transform.SetLocalPosition({0, row, 0});
        tooltip.ShowInstantly();
        // Measured from the row's object, so the same 106 holds for each row, with the sign
        // telling the side.
        const Vec3 box = present.transform.PointFromWorld(tooltip.boxSprite->GetTransform().Position());
        EXPECT_NEAR(box.y, isAbove ? 106 : -106, 0.1f) << row;
        tooltip.HideInstantly();
    }
}

TEST_F(TooltipsTest, ABubbleStandsBesideWhatItExplainsAndGoesByItself) {
    Object& object = Object::Create("bubble");
    auto& tooltip = object.Add<AlignedTooltip>();
    // Each of these handles gets an object of its own, all of them children of the bubble.
    for (auto* part : {&tooltip.tooltipPivot, &tooltip.boxSpriteMultipleRewardsWithLabel, &tooltip.leftAlignmentPivot,
                       &tooltip.centerAlignmentPivot, &tooltip.rightAlignmentPivot, &tooltip.bubbleParentToAlign})
        *part = &Object::Create("part", &object);
    tooltip.tooltipCurve = engine::Curve::Linear(0, 0, 1, 1);
    tooltip.tooltipLabelWithMultipleRewards = &object.Add<UILabel>();
    tooltip.leftAlignmentPivot->transform.SetLocalPosition({-40, 0, 0});
    tooltip.rightAlignmentPivot->transform.SetLocalPosition({40, 0, 0});
    for (auto& [alignment, place] :
         {std::pair{TooltipAlignment::left, -40.f}, {TooltipAlignment::right, 40.f}, {TooltipAlignment::center, 0.f}}) {
        tooltip.SetTooltipAlignment(alignment);
        EXPECT_EQ(tooltip.bubbleParentToAlign->transform.LocalPosition().x, place);
    }
    auto& box = tooltip.boxSpriteMultipleRewardsWithLabel->Add<UIElement>();
    // The label sits on the same object, so this is the size that the words are taken to have.
    object.Add<UIElement>().SetSize({90, 30});  // the words
    tooltip.Initialize({{"Coin", "5"}, {"Life", "1"}}, "For you");
    EXPECT_EQ(box.Size().x, 2 * tooltip.tooltipWidthPerItem + tooltip.tooltipWidthBase);
    // Without items the width comes from the words: 90 and the base.
    tooltip.Initialize({}, "For you");
    EXPECT_EQ(box.Size().x, 90 + tooltip.tooltipWidthBase) << "wide enough for the words";
    EXPECT_EQ(tooltip.tooltipLabelWithMultipleRewards->text, "For you");
    EXPECT_TRUE(tooltip.boxSpriteMultipleRewardsWithLabel->IsActive());
    // The first round waits for the time to run out. The second asks for 9 seconds, far more than
    // the frames last, so only the tap can have closed it.
    for (const bool isTapped : {false, true}) {  // or with the next tap
        tooltip.ShowForDuration(isTapped ? 9 : 0.5f);
        // About 0.42 seconds: past an opening of 0.18, but before the half second after it is
        // over. The 40 frames below bring it to 1.08, enough for the closing as well.
        Frames(25);
        EXPECT_TRUE(tooltip.IsOpen());
        if (isTapped) engine::Input::PointerDown(engine::Input::Mouse, {5, 5});
        Frames(40);
        EXPECT_FALSE(tooltip.IsOpen());
    }
    // Input is shared by the whole program, so the pointer must not stay down for the next test.
    engine::Input::PointerUp(engine::Input::Mouse, {5, 5});
}

// As when what it tells changes just then.
TEST_F(TooltipsTest, ABubbleThatIsFilledAnewWhileItComesOpensWithTheNextTap) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto& tooltip = Create<RewardTooltip>("Kinds/goodstip", &view.GetObject());
    // The second round fills the bubble after 5 frames, when it is still opening. That has to end
    // the first opening, so that the second Show is not refused.
    for (const char* amount : {"5", "6"}) {
        tooltip.Initialize({{"Coin", amount}});
        tooltip.Show();
        Frames(5);
    }
    EXPECT_TRUE(tooltip.tooltipPivot->IsActive());
    Frames(30);
    // Open and visible have to agree: a first opening that was not ended properly could leave one
    // without the other.
    EXPECT_TRUE(tooltip.IsOpen());
    EXPECT_TRUE(tooltip.tooltipPivot->IsActive());
}

}  // namespace views
