#include "game/ui/UICamera.h"

#include "engine/base/Log.h"
#include "engine/scene/Clip.h"
#include "game/ui/FallThrough.h"
#include "game/ui/UITestTypes.h"

using namespace testtypes;

namespace {

class UICameraTest : public Screen {
protected:
    UICameraTest() {
        for (auto [name, x] : {std::pair("a", -100.f), std::pair("b", 100.f)})
            Make(name, {x, 0, 80, 80}).GetObject().Add<Ear>();
        Frames(1);
    }
};

}  // namespace

TEST_F(UICameraTest, ThePressedObjectHearsItsPointerToTheEnd) {
    Tap({-100, 0});
    EXPECT_EQ(Heard(), "a:press a:release a:at a:select a:click ");
    Frames(5);
    Tap({-100, 0});
    EXPECT_EQ(Heard(), "a:press a:release a:at a:click a:double ");
    Frames(20);
    Tap({-100, 0});
    EXPECT_EQ(Heard(), "a:press a:release a:at a:click ");

    Down({-100, 0});
    Move({-90, 0});
    Move({-90, 0});
    Move({100, 0});
    Up({100, 0});
    EXPECT_EQ(Heard(), "a:press a:drag a:held a:drag a:off a:release a:at b:drop(a) ");
    Tap({0, 200});
    EXPECT_EQ(Heard(), "a:deselect ") << "a press on nothing";
    FallThrough() = engine::Scene::Find("b");
    Tap({0, 200});
    EXPECT_EQ(Heard(), "b:press b:release b:at b:select b:click ") << "which means something now";
}

TEST_F(UICameraTest, ADragCancelsTheClickOfThoseWhoAskForIt) {
    struct Case {
        ClickNotification wanted;
        float way;
        bool clicks;
    };
    for (auto [wanted, way, clicks] : std::vector<Case>{{ClickNotification::Always, 30, true},
                                                        {ClickNotification::BasedOnDelta, 10, true},
                                                        {ClickNotification::BasedOnDelta, 11, false},
                                                        {ClickNotification::None, 1, false}}) {
        Down({-100, 0});
        Ear::clickPolicy = wanted;
        Move({-100 + way, 0});
        Up({-100 + way, 0});
        EXPECT_EQ(Heard().contains("click"), clicks) << static_cast<int>(wanted) << " " << way;
        Ear::clickPolicy = ClickNotification::Always;
        Frames(20);
    }
}

TEST_F(UICameraTest, ATooltipComesToWhoRestsAndGoesWhenHeTypes) {
    engine::Scene::Find("a")->Add<Reader>();
    Tap({-100, 0});
    Frames(45);
    EXPECT_FALSE(Heard().contains("tip")) << "not yet a second";
    Frames(10);
    EXPECT_EQ(Heard(), "tip ");
    engine::Input::Typed("x");
    Frames(2);
    EXPECT_EQ(Heard(), "tip gone 'x' ");
}

TEST_F(UICameraTest, LocksAreCounted) {
    engine::EngineLog::SetTerminal(false);
    int warnings = 0;
    On written{engine::EngineLog::Written, [&] { ++warnings; }};
    {
        InputLock first;
        {
            InputLock second;
            InputLock moved = std::move(second);
        }
        Tap({-100, 0});
        EXPECT_EQ(Heard(), "");
        EXPECT_TRUE(UICamera::InputDisabled());
    }
    Tap({-100, 0});
    EXPECT_EQ(Heard(), "a:press a:release a:at a:select a:click ");
    UICamera::EnableInput();
    EXPECT_EQ(warnings, 1);
    EXPECT_FALSE(UICamera::InputDisabled());
    engine::EngineLog::SetTerminal(true);
}

TEST_F(UICameraTest, AFingerLiftedWhileInputIsLockedDragsNothingAfterwards) {
    Down({-100, 0});
    {
        InputLock viewOpens;
        Up({-100, 0});
    }
    Move({-90, 0});
    Move({100, 0});
    EXPECT_EQ(Heard(), "a:press a:release ");
    Tap({100, 0});
    EXPECT_EQ(Heard(), "b:press b:release b:at b:select b:click ");
}

TEST_F(UICameraTest, WhoSwitchesToAnotherWindowClicksNothing) {
    Down({-100, 0});
    engine::Input::ReleaseAll();
    Frames(2);
    EXPECT_EQ(Heard(), "a:press a:release ");
    Tap({100, 0});
    EXPECT_EQ(Heard(), "b:press b:release b:at b:select b:click ");
}

TEST_F(UICameraTest, TapsOfOneSlowFrameFindWhatTheyMeant) {
    for (float x : {-100.f, 100.f}) {
        engine::Input::PointerDown(engine::Input::Mouse, Pixel({x, 0}));
        engine::Input::PointerUp(engine::Input::Mouse, Pixel({x, 0}));
    }
    Frames(4);
    EXPECT_EQ(Heard(), "a:press a:release a:at a:select a:click b:press a:deselect b:release b:at b:select b:click ");
}

TEST_F(UICameraTest, HigherCamerasComeFirstAndMayBlock) {
    auto& above = Object::Create("above").Add<engine::Camera>();
    above.depth = 5;
    above.orthographicSize = 300;
    above.cullingMask = 1 << 7;
    auto& ui = above.GetObject().Add<UICamera>();
    Object& cover = Make("cover", {-100, 0, 50, 50}).GetObject();
    cover.layer = 7;
    cover.Add<Ear>();
    Frames(1);
    Tap({-100, 0});
    EXPECT_TRUE(Heard().starts_with("cover:press"));
    Tap({100, 0});
    EXPECT_TRUE(Heard().contains("b:press")) << "past it to the lower camera";
    ui.BlockOtherCameras = true;
    Tap({100, 0});
    EXPECT_FALSE(Heard().contains("b:press"));
    cover.Destroy();
    above.GetObject().Destroy();
    Frames(1);
    Tap({-100, 0});
    EXPECT_TRUE(Heard().contains("a:press"));
}

TEST_F(UICameraTest, ButtonsFireAsTheirKindSays) {
    auto& receiver = Object::Create("receiver").Add<Receiver>();
    auto& button = Make("button", {0, -150, 80, 80}).GetObject().Add<UIButton>();
    button.receiver = receiver.GetObject();
    button.methodName = "Chosen";
    button.payload = "gold";
    std::string looks;
    On pressed{button.PressedDown, [&] { looks += "down "; }}, released{button.ButtonReleased, [&] { looks += "up "; }};
    Frames(1);
    const Vec2 on{0, -150}, off{0, 150};

    Tap(on);
    EXPECT_EQ(Heard(), "chosen(-1,gold) ");
    EXPECT_EQ(std::exchange(looks, {}), "down up down up ") << "the press, and the click itself";
    Down(on);
    Move(off);
    Move(on);
    Move(off);
    Up(off);
    EXPECT_EQ(Heard(), "");
    EXPECT_EQ(std::exchange(looks, {}), "down up down up ");

    button.clickType = UIButton::ClickType::Hold;
    button.pressSpeedCurve = engine::Curve::Constant(4);
    button.ID = 7;
    Down(on);
    EXPECT_EQ(Heard(), "chosen(7,gold) ");
    Frames(50);
    EXPECT_EQ(Heard(), "chosen(7,gold) chosen(7,gold) chosen(7,gold) ");
    {
        InputLock viewOpens;  // the release is never told
        Up(on);
    }
    Frames(60);
    EXPECT_EQ(Heard(), "");

    button.SetEnabled(false);
    Tap(on);
    EXPECT_EQ(Heard(), "");
    button.SetEnabled(true);
    button.methodName = "NoSuchHandler";
    engine::EngineLog::SetTerminal(false);
    std::string told;
    On written{engine::EngineLog::Written, [&](const engine::LogEntry& entry) { told += entry.text; }};
    Tap(on);
    EXPECT_EQ(told, "Nothing on 'receiver' handles 'NoSuchHandler' of the button 'button'");
    engine::EngineLog::SetTerminal(true);
}

TEST_F(UICameraTest, ClipsMoveAMaterialOfTheirOwn) {
    engine::Material shared;
    shared.floats["_Alpha"] = 1;
    auto& renderer = Object::Create("quad").Add<engine::MeshRenderer>();
    renderer.material = shared;
    auto clip = std::make_unique<engine::Clip>();
    clip->length = 1;
    clip->tracks = {{"", "MeshRenderer", "material._Alpha", engine::Curve::Constant(0.5f)},
                    {"", "MeshRenderer", "material._Color.a", engine::Curve::Constant(0.25f)}};
    auto& player = renderer.GetObject().Add<engine::ClipPlayer>();
    player.AddClip(*clip, "fade");
    Frames(2);
    EXPECT_EQ(renderer.material->floats["_Alpha"], 0.5f);
    EXPECT_EQ(renderer.material->vectors["_Color"], Vec4(1, 1, 1, 0.25f));
    EXPECT_EQ(shared.floats["_Alpha"], 1);
}
