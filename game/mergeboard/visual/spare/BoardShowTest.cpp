#include <gtest/gtest.h>

#include "game/mergeboard/visual/spare/BoardShow.h"
#include "game/ui/Element.h"

namespace mergeboard {

TEST(BoardShowTest, OthersOpenBeforeThePiecesOrAfterThem) {
    std::string order;
    const auto shows = [&](const char* name) {
        return [&order, name](this auto, float) -> Routine<> {
            order += name;
            co_return;
        };
    };
    BoardReveal reveal;
    reveal.Add({.AnimateReveal = shows("after "), .RevealsAfterPieces = true});
    reveal.Add({.PostReveal = [&] { order += "end"; }, .AnimateReveal = shows("before ")});
    On complete{reveal.OnRevealComplete, [&] { order += "!"; }};
    Fiber open(reveal.Play(nullptr, 1));
    for (int i = 0; i < 5; ++i) foundation::FiberCtrl::ForceUpdate();
    EXPECT_EQ(order, "before after end!");
}

TEST(BoardShowTest, MasksCoverTheirShareOfBothSides) {
    Object *left = &Object::Create("left"), *right = &Object::Create("right");
    for (Object* mask : {left, right}) mask->Add<ui::UIElement>();
    PlaceMasks(*left, *right, {800, 600}, 0.1f);
    EXPECT_EQ(left->transform.LocalPosition().x, -360);
    EXPECT_EQ(right->transform.LocalPosition().x, 360);
    EXPECT_EQ(ui::GetElementSize(*left), Vec2(80, 600));
    PlaceMasks(*left, *right, {800, 600}, 0);
    EXPECT_FALSE(left->IsActive());
    for (Object* mask : {left, right}) mask->Destroy();
}

}  // namespace mergeboard
