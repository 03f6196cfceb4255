#include "engine/input/Input.h"

using namespace engine;

TEST(InputTest, ATapShorterThanAFrameStillShows) {
    Input::Reset();
    Input::PointerDown(7, {10, 20});
    Input::PointerUp(7, {12, 20});
    Input::BeginFrame();
    ASSERT_EQ(Input::Touches().size(), 1u);
    EXPECT_EQ(Input::Touches()[0].phase, TouchPhase::Began);
    EXPECT_TRUE(Input::MouseWentDown() && Input::MouseHeld() && Input::AnythingWentDown());
    Input::BeginFrame();
    EXPECT_EQ(Input::Touches()[0].phase, TouchPhase::Ended);
    EXPECT_TRUE(Input::MouseWentUp() && !Input::MouseHeld());
    Input::BeginFrame();
    EXPECT_TRUE(Input::Touches().empty());
    EXPECT_FALSE(Input::MouseWentUp());
}

TEST(InputTest, FingersTakeTheLowestFreeNumberAndTheFirstIsTheMouse) {
    Input::Reset();
    Input::PointerDown(100, {1, 1});
    Input::PointerDown(200, {2, 2});
    Input::BeginFrame();
    Input::PointerUp(100, {1, 1});
    Input::BeginFrame();
    Input::BeginFrame();
    ASSERT_EQ(Input::Touches().size(), 1u);
    EXPECT_EQ(Input::Touches()[0].finger, 1);
    Input::PointerDown(300, {3, 3});
    Input::BeginFrame();
    EXPECT_EQ(Input::Touches()[1].finger, 0);
    EXPECT_EQ(Input::MousePosition(), Vec2(3, 3));

    Input::ReleaseAll();
    Input::BeginFrame();
    EXPECT_EQ(Input::Touches()[0].phase, TouchPhase::Cancelled);
    Input::BeginFrame();
    EXPECT_FALSE(Input::MouseHeld());
}
