#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Label.h"
#include "game/views/spare/Animate.h"
#include "game/views/spare/BounceAnimation.h"
#include "game/views/spare/ButtonColor.h"
#include "game/views/spare/ButtonLayouts.h"
#include "game/views/spare/ColorPulsator.h"
#include "game/views/spare/DialogFrameInset.h"
#include "game/views/spare/FlickeringLight.h"
#include "game/views/spare/KeepAspectLayout.h"
#include "game/views/spare/LabelFade.h"
#include "game/views/spare/LanguagePivot.h"
#include "game/views/spare/SafeAreaPosition.h"
#include "game/views/spare/ScaleByParent.h"
#include "game/views/spare/TeamsDialogFrame.h"
#include "game/views/spare/TransformFollower.h"
#include "game/views/spare/WidgetFades.h"

namespace views {
namespace {

class SmallThingsTest : public testing::Test {
protected:
    SmallThingsTest() {
        engine::Clock::MakeVirtual();
        engine::GlobalRandom::Seed(1);
    }
    ~SmallThingsTest() override { engine::Scene::Clear(); }
    static void Seconds(float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60 + 0.5f); ++i) engine::Application::Step(1 / 60.0f);
    }
    static UIElement& Make(const std::string& name, Vec2 size, Object* parent = nullptr) {
        auto& element = Object::Create(name, parent).Add<UIElement>();
        element.SetSize(size);
        return element;
    }
};

TEST_F(SmallThingsTest, MovementsTakeTheirWayAndTheirTime) {
    Object& arrow = Object::Create("arrow");
    auto& flight = arrow.Add<AnimateToPosition>();
    flight.duration = 1;
    flight.useBezierCurve = true;
    flight.bezierWeight = 40;
    Fiber fiber(flight.Play({100, 0, 0}));
    Seconds(0.5f);
    EXPECT_NEAR(arrow.transform.Position().x, 50, 3);
    EXPECT_NEAR(arrow.transform.Position().y, -30, 1) << "it bends to the side";
    Seconds(0.6f);
    EXPECT_NEAR(glm::distance(arrow.transform.Position(), Vec3(100, 0, 0)), 0, 0.01f);

    flight.useBezierCurve = false;
    fiber.Start(flight.Play({0, 0, 0}));
    Seconds(0.25f);
    EXPECT_NEAR(arrow.transform.Position().x, 75, 3) << "a straight way is as even as its curve";
    Seconds(0.85f);
    arrow.transform.SetPosition({100, 0, 0});

    arrow.transform.SetLocalAngles({0, 0, 350});
    fiber.Start(AnimateRotationTo(&arrow, {0, 0, 10}, engine::Curve::Linear(), 1));
    Seconds(0.5f);
    const float angle = arrow.transform.LocalAngles().z;
    EXPECT_LT(std::min(std::abs(angle), std::abs(angle - 360)), 2) << "the shorter way round, not by 180";

    fiber.Start(AnimateMovement({.transformToMove = &arrow,
                                 .endPosition = {200, 80, 0},
                                 .duration = 1,
                                 .deviationDirection = BezierDeviationDirection::Vertical}));
    Seconds(0.5f);
    EXPECT_GT(arrow.transform.Position().y, 45) << "first up";
    EXPECT_LT(arrow.transform.Position().x, 145);
}

TEST_F(SmallThingsTest, WhatPulsesAndFadesComesBackToItsColour) {
    Object& lamp = Object::Create("lamp");
    auto& widget = lamp.Add<UILabel>();
    widget.SetColor({1, 1, 1, 1});
    auto& pulse = lamp.Add<ColorPulsator>();
    pulse.phase = 0.25f;
    Seconds(0.1f);
    EXPECT_LT(widget.Alpha(), 0.2f);
    Seconds(0.4f);
    EXPECT_GT(widget.Alpha(), 0.8f);
    pulse.SetEnabled(false);
    EXPECT_EQ(widget.Alpha(), 1);

    auto& fade = lamp.Add<LabelFadeAnimator>();
    fade.label = &widget;
    fade.duration = 0.5f;
    fade.StartFadeout();
    Seconds(0.25f);
    EXPECT_NEAR(widget.Alpha(), 0.5f, 0.05f);
    Seconds(0.3f);
    EXPECT_EQ(widget.Alpha(), 0);
    fade.StartFadeIn();
    Seconds(0.6f);
    EXPECT_EQ(widget.Alpha(), 1);

    auto& flicker = lamp.Add<FlickeringLight>();
    flicker.widgets = {&widget};
    flicker.min = 0.4f;
    flicker.max = 0.6f;
    float low = 1, high = 0;
    for (int i = 0; i < 300; ++i) {
        Seconds(1 / 60.f);
        low = std::min(low, widget.Alpha());
        high = std::max(high, widget.Alpha());
    }
    EXPECT_NEAR(low, 0.4f, 0.02f);
    EXPECT_NEAR(high, 0.6f, 0.02f);
}

TEST_F(SmallThingsTest, ColoursStayBetweenTheirEndsAndWhatIsRepeatedEndsWithItsOwner) {
    Object& lamp = Object::Create("lamp");
    auto& widget = lamp.Add<UILabel>();
    Fiber fiber(FadeAlpha(&widget, 0, 0.5f, 1, engine::Curve({{0, 0}, {0.5f, 2}, {1, 1}})));
    Seconds(0.5f);
    EXPECT_EQ(widget.Alpha(), 0.5f);
    fiber.Start(AnimateColor(&widget, {1, 0, 0, 1}, {0, 0, 1, 1}, 1));
    Seconds(0.5f);
    EXPECT_NEAR(widget.color.r, 0.5f, 0.05f);
    EXPECT_NEAR(widget.color.b, 0.5f, 0.05f);

    int times = 0;
    Repeat(&lamp, [&] { ++times; }, 0.5f);
    EXPECT_EQ(times, 0);
    Seconds(1.2f);
    EXPECT_EQ(times, 3);
    Repeat(&lamp, [&] { times += 100; }, 0);
    engine::Application::Step(0.02f);
    engine::Application::Step(0.02f);
    EXPECT_EQ(times, 203) << "once a frame";
    lamp.Destroy();
    Seconds(1);
    EXPECT_EQ(times, 303) << "it is there until the end of the frame";
}

TEST_F(SmallThingsTest, ABounceEndsWhereItBegan) {
    Object& ball = Object::Create("ball");
    ball.transform.SetLocalPosition({5, 7, 0});
    auto& bounce = ball.Add<BounceAnimation>();
    bounce.endless = false;
    bounce.axis = {0, 10, 0};
    float top = 0;
    for (int i = 0; i < 110; ++i) {
        Seconds(1 / 60.f);
        top = std::max(top, ball.transform.LocalPosition().y);
    }
    EXPECT_NEAR(top, 17, 0.1f);
    Seconds(0.5f);
    EXPECT_EQ(ball.transform.LocalPosition(), Vec3(5, 7, 0));
}

TEST_F(SmallThingsTest, ElementsFitWhatIsAroundThem) {
    auto& row = Make("row", {300, 60});
    auto& photo = Make("photo", {40, 20}, &row.GetObject());
    row.GetObject().Add<UIKeepAspectLayout>().Layout();
    EXPECT_EQ(photo.Size(), Vec2(120, 60));

    auto& box = Make("box", {200, 400});
    auto& frame = box.GetObject().Add<DialogFrameInset>();
    frame.insetContainer = &box;
    frame.inset = &Make("inset", {10, 10}, &box.GetObject());
    frame.SetInsetSize(0.25f);
    EXPECT_EQ(frame.inset->Size(), Vec2(200, 100));
    EXPECT_EQ(frame.inset->LocalPosition().y, 150) << "it hangs from above";

    auto& dialog = box.GetObject().Add<TeamsDialogFrame>();
    dialog.bottomBarReference = &Make("foot", {200, 100}, &box.GetObject());
    dialog.bottomBar = &Make("bar", {180, 10}, &box.GetObject());
    dialog.SetBottomSizeMultiplier(1.5f);
    EXPECT_EQ(dialog.bottomBar->Size(), Vec2(180, 150));
    EXPECT_EQ(dialog.bottomBar->LocalPosition().y, 25) << "the lower edges meet";
    dialog.SetBottomSizeMultiplier(0.39f);
    EXPECT_EQ(dialog.BottomSizeMultiplier(), 0) << "too low to be shown";

    auto& high = Make("high", {200, 500}, &box.GetObject());
    high.GetObject().Add<SafeAreaPositionHandler>();
    auto& drawing = Object::Create("drawing", &box.GetObject());
    drawing.Add<ScaleTransformByParentUISize>();
    auto& follower = box.GetObject().Add<UIElementTransformFollower>();
    follower.Target = &Object::Create("light");
    follower.Target->transform.SetPosition({0, 0, -9});
    box.GetTransform().SetPosition({30, 40, 1});
    Seconds(0.1f);
    EXPECT_EQ(high.LocalPosition().y, 50) << "the lower edges meet";
    EXPECT_EQ(drawing.transform.LocalScale().x, 2) << "200 of 100 wide, though higher";
    EXPECT_EQ(follower.Target->transform.Position(), Vec3(30, 40, -9));
}

TEST_F(SmallThingsTest, ButtonsShareTheRoomThatThereIs) {
    auto& row = Make("row", {600, 60});
    auto& spread = row.GetObject().Add<ButtonRowLayout>();
    spread.maxElementWidth = 150;
    spread.elementSpacing = 20;
    std::vector<UIElement*> buttons;
    const auto places = [&] {
        std::string text;
        for (auto* button : buttons)
            text += fmt::format("{:.0f},{:.0f} {:.0f}x{:.0f} ", button->LocalPosition().x, button->LocalPosition().y,
                                button->Size().x, button->Size().y);
        return text;
    };
    for (auto* name : {"3", "1", "2"}) {
        buttons.push_back(&Make(name, {10, 10}, &row.GetObject()));
        if (buttons.size() > 1) continue;
        spread.Layout();
        EXPECT_EQ(places(), "0,0 150x60 ");
    }
    spread.Layout();
    EXPECT_EQ(places(), "-225,0 150x60 0,0 150x60 225,0 150x60 ");
    spread.elementSpacing = 90;
    spread.Layout();
    EXPECT_EQ(places(), "-230,0 140x60 0,0 140x60 230,0 140x60 ");

    auto& column = row.GetObject().Add<ButtonColumnLayout>();
    column.maxElementSize = {100, 0};
    column.minElementSize = {200, 30};
    column.horizontalOffset = engine::Curve::Linear(0, 0, 1, 60);
    column.Layout();
    EXPECT_EQ(places(), "50,-20 100x30 10,20 100x30 30,0 100x30 ") << "by name";
}

TEST_F(SmallThingsTest, LooksGoByTheNameOfAColourAndByLanguage) {
    Object& object = Object::Create("button");
    auto& sprite = object.Add<UISprite>();
    auto& button = object.Add<ButtonColor>();
    button.sprite = &sprite;
    button.colorInfos = {{ButtonColor::ColorType::Red, "ButtonRed", nullptr}};
    button.defaultState = {{ButtonColor::ColorType::Green, "ButtonPlain", nullptr}};
    button.SetColor(ButtonColor::ColorType::Red);
    EXPECT_EQ(sprite.SpriteName, "ButtonRed");
    button.SetColor(ButtonColor::ColorType::Blue);
    EXPECT_EQ(sprite.SpriteName, "ButtonPlain");

    for (const auto language : {LanguageCode::EN, LanguageCode::JA}) {
        auto& sign = Object::Create("sign").Add<LocalizationPivotChanger>();
        sign.languageCode = language;
        sign.onPivot = &Object::Create("on");
        sign.offPivot = &Object::Create("off");
        Seconds(0.05f);
        EXPECT_EQ(sign.onPivot->IsActive(), language == L::CurrentLanguageCode());
        EXPECT_NE(sign.offPivot->IsActive(), sign.onPivot->IsActive());
    }
}

}  // namespace
}  // namespace views
