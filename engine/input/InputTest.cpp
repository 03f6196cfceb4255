/*
 * Plays the window's part: each test reports presses, moves and typed text, calls BeginFrame and
 * looks at what the frame shows. Input keeps one state for the whole program, so every test starts
 * with Reset, or fingers and queues of the test before would leak into it.
 */
#include "engine/input/Input.h"

#include "engine/base/Clock.h"
#include "engine/input/TextEntry.h"

using namespace engine;

TEST(InputTest, ATapShorterThanAFrameStillShows) {
    Input::Reset();
    Input::PointerDown(7, {10, 20});
    // Reported before any frame has begun, so press and release have to be spread over two.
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
    // The first frame shows the end of finger 0, the second one removes it.
    Input::BeginFrame();
    ASSERT_EQ(Input::Touches().size(), 1u);
    EXPECT_EQ(Input::Touches()[0].finger, 1);
    Input::PointerDown(300, {3, 3});
    Input::BeginFrame();
    // Touches stand in the order of their arrival, so the new one comes second although it takes
    // the free number 0.
    EXPECT_EQ(Input::Touches()[1].finger, 0);
    // Finger 1 didn't become the mouse when the first one left, so the place was free for this new
    // one.
    EXPECT_EQ(Input::MousePosition(), Vec2(3, 3));

    Input::ReleaseAll();
    Input::BeginFrame();
    EXPECT_EQ(Input::Touches()[0].phase, TouchPhase::Cancelled);
    Input::BeginFrame();
    EXPECT_FALSE(Input::MouseHeld());
}

TEST(InputTest, AThumbThatRestsLeavesTheMouseToTheOtherHand) {
    struct Case {
        float seconds, way;
        bool rests;
    };
    Clock::MakeVirtual();
    // Resting takes more than 0.3 seconds and at most 15 pixels: the first thumb has 0.62 seconds
    // and 10 pixels, the second only 0.12 seconds, and the third has gone 100 pixels.
    for (auto [seconds, way, rests] : {Case{0.6f, 10, true}, Case{0.1f, 0, false}, Case{0.6f, 100, false}}) {
        Input::Reset();
        auto frame = [](float time = 0.02f) {
            Clock::Advance(time);
            Input::BeginFrame();
        };
        Input::PointerDown(1, {10, 10});
        frame();
        Input::PointerMoved(1, {10 + way, 10});
        frame(seconds);
        Input::PointerDown(2, {90, 90});
        frame();
        EXPECT_EQ(Input::MouseWasCancelled(), rests) << "so it clicks nothing";
        frame();
        // A frame later than the cancelling, as the button shows one change per frame.
        EXPECT_EQ(Input::MouseWentDown(), rests);
        Input::PointerUp(2, {90, 90});
        frame();
        EXPECT_EQ(Input::MouseWentUp(), rests);
        EXPECT_EQ(Input::MousePosition().y, rests ? 90 : 10);
        Input::PointerUp(1, {10 + way, 10});
        frame();
        // A thumb that has lost the mouse can be lifted without the button noticing.
        EXPECT_EQ(Input::MouseWentUp(), !rests);
    }
}

TEST(InputTest, EveryTapOfAQuickRowIsAPressOfTheMouse) {
    for (bool inOneFrame : {false, true}) {
        Input::Reset();
        int presses = 0, releases = 0;
        auto frame = [&] {
            Input::BeginFrame();
            presses += Input::MouseWentDown();
            releases += Input::MouseWentUp();
        };
        for (int tap = 0; tap < 3; ++tap) {
            // The same id each time; in one frame it goes down again while its last tap is still
            // ending.
            Input::PointerDown(Input::Mouse, {5, 5});
            if (!inOneFrame) frame();
            Input::PointerUp(Input::Mouse, {5, 5});
            if (!inOneFrame) frame();
        }
        // Three taps in one frame leave six changes waiting, so eight frames are enough to show
        // them all.
        for (int i = 0; i < 8; ++i) frame();
        EXPECT_EQ(presses, 3);
        EXPECT_EQ(releases, 3);
    }
}

TEST(InputTest, InASlowFramePressesKeepTheirPlaces) {
    Input::Reset();
    for (Vec2 place : {Vec2(10, 10), Vec2(90, 90)}) {
        Input::PointerDown(Input::Mouse, place);
        Input::PointerUp(Input::Mouse, place);
    }
    // Both taps are over by now, so this is mere movement. It shows only once the four queued
    // changes have had their frames.
    Input::PointerMoved(Input::Mouse, {50, 50});
    std::string told;
    for (int frame = 0; frame < 5; ++frame) {
        Input::BeginFrame();
        told += fmt::format("{}{} ",
                            Input::MouseWentDown() ? "down"
                            : Input::MouseWentUp() ? "up"
                                                   : "",
                            Input::MousePosition().x);
    }
    EXPECT_EQ(told, "down10 up10 down90 up90 50 ");
}

TEST(InputTest, AnOpenTextEntryTakesTheKeys) {
    Input::Reset();
    auto type = [](std::string_view text) {
        Input::Typed(text);
        Input::BeginFrame();
    };
    auto entry = TextEntry::Open("Ä", {.characterLimit = 4});
    // The c is taken back, which leaves Äbde with four characters, and the limit cuts off the
    // rest.
    type("bc\bde😀f");
    EXPECT_EQ(entry->Text(), "Äbde");
    EXPECT_EQ(Input::TypedText(), "");
    Input::KeyChanged(Key::Return, true);
    // What follows the return is dropped, so the x is not in the text.
    type("\nx");
    EXPECT_EQ(entry->GetStatus(), TextEntry::Status::Done);
    EXPECT_EQ(entry->Text(), "Äbde");
    EXPECT_FALSE(Input::KeyWentDown(Key::Return)) << "no button is pressed by it";
    type("x");
    EXPECT_EQ(Input::TypedText(), "x") << "closed, it takes nothing";

    auto pictures = TextEntry::Open("é👍🏿🇫🇷🇩🇪👨‍👩‍👧", {});
    // One backspace removes a whole visible sign, such as a flag or a family made of several code
    // points. The last one finds an empty text and does no harm.
    for (auto* left : {"é👍🏿🇫🇷🇩🇪", "é👍🏿🇫🇷", "é👍🏿", "é", "", ""}) {
        type("\b");
        EXPECT_EQ(pictures->Text(), left);
    }

    auto several = TextEntry::Open("", {.multiLine = true}), other = TextEntry::Open("", {});
    // Opening the second entry has taken the focus from the first.
    EXPECT_EQ(several->GetStatus(), TextEntry::Status::LostFocus);
    Input::KeyChanged(Key::Escape, true);
    Input::BeginFrame();
    EXPECT_EQ(other->GetStatus(), TextEntry::Status::Cancelled);
    EXPECT_FALSE(Input::KeyWentDown(Key::Escape)) << "nor a view closed";
}
