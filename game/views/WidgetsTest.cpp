#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/platform/DeviceUtils.h"
#include "game/ui/Button.h"
#include "game/ui/InputFields.h"
#include "game/ui/ListPanels.h"
#include "game/ui/UICamera.h"
#include "game/views/Buttons.h"
#include "game/views/InternetRequired.h"
#include "game/views/MaskOverlay.h"
#include "game/views/Overlays.h"
#include "game/views/Progress.h"
#include "game/views/SharedViews.h"
#include "game/views/SkeletalRoutines.h"
#include "game/views/Splines.h"
#include "game/views/TimerLabel.h"
#include "game/views/Tooltips.h"
#include "game/views/UIController.h"
#include "game/views/ViewAnimators.h"
#include "game/views/ViewTestTypes.h"
#include "game/views/spare/CameraShaker.h"
#include "game/views/spare/DizzyStars.h"
#include "game/views/spare/EventAnimator.h"
#include "game/views/spare/MaterialUVModifier.h"
#include "game/views/spare/SkeletalAnimator.h"
#include "game/views/spare/TaggedText.h"
#include "game/views/spare/ToggleVisibility.h"
#include "game/views/spare/ViewSwitching.h"

using namespace testtypes;
using engine::Application;
using engine::Template;

namespace {

// The templates that players see, on a phone of 720 x 1080 pixels.
class WidgetsTest : public testing::Test {
protected:
    WidgetsTest() {
        engine::Clock::MakeVirtual();
        engine::Input::Reset();
        engine::Device::SetScreenSize({720, 1080});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        manager.emplace();
        presentation.emplace(*manager);
    }
    ~WidgetsTest() override {
        manager.reset();
        UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }

    static void Frames(int count) {
        for (int i = 0; i < count; ++i) Application::Step(1 / 60.f);
    }
    // In the middle of what has this name.
    void Down(const std::string& name) {
        auto* view = manager->GetTopLayerView();
        Object* object = view ? view->GetObject().FindAnywhereBelow(name) : nullptr;
        ASSERT_TRUE(object) << name;
        auto& camera = manager->FindCameraFromObjectLayer(object->layer)->GetCamera();
        at = Vec2(camera.WorldToScreen(object->transform.Position()));
        engine::Input::PointerDown(engine::Input::Mouse, at);
        Frames(2);
    }
    void Up() {
        engine::Input::PointerUp(engine::Input::Mouse, at);
        Frames(2);
    }
    void Tap(const std::string& name) {
        Down(name);
        Up();
    }

    std::optional<UIViewManager> manager;
    std::optional<ViewPresentation> presentation;
    Vec2 at{0, 0};
};

Routine<> Listen(BasicDialogViewController& dialog, std::vector<BasicDialogResult>& answers) {
    answers.push_back(co_await dialog.WaitForResultAndClose());
}

}  // namespace

TEST_F(WidgetsTest, TheSharedDialogAnswersAndIsFreeAgainHoweverItWent) {
    using enum BasicDialogResult;
    BasicDialogViewController dialog(*presentation);
    std::vector<BasicDialogResult> answers;
    Fiber fiber(Listen(dialog, answers));
    EXPECT_EQ(answers, std::vector{Undefined}) << "nothing is open";

    dialog.ShowView("First", "{0} %s [FF0000] <b>", "Yes", "No");
    dialog.ShowView("Second", "not shown");
    fiber.Start(Listen(dialog, answers));
    Frames(30);
    EXPECT_EQ(manager->Layers().size(), 1u);
    EXPECT_EQ(manager->FindView<BasicDialogView>()->title->text, "First");
    Tap("second");
    Frames(30);
    EXPECT_EQ(answers.back(), SecondButtonClicked);
    EXPECT_TRUE(manager->Layers().empty());

    dialog.ShowView("Oh no!", "One button");
    Frames(30);
    EXPECT_EQ(manager->FindView<BasicDialogView>()->button0->GetTransform().LocalPosition().x, 0);
    EXPECT_EQ(manager->FindView<BasicDialogView>()->button0->Title(), "Okay");
    Tap("first");  // before anybody waits for it
    fiber.Start(Listen(dialog, answers));
    Frames(30);
    EXPECT_EQ(answers.back(), FirstButtonClicked);

    dialog.ShowView("Gone", "with a change of the screen");
    fiber.Start(Listen(dialog, answers));
    Frames(30);
    manager->CloseAll();
    Frames(2);
    EXPECT_EQ(answers.back(), Undefined);
    EXPECT_EQ(answers.size(), 4u);
    dialog.ShowView("Again", "there");
    Frames(30);
    EXPECT_EQ(manager->Layers().size(), 1u);

    fiber.Start(Listen(dialog, answers));
    fiber.Terminate();  // nobody would answer its buttons any more
    dialog.ShowView("Anew", "while the other one goes");
    Frames(30);
    ASSERT_EQ(manager->Layers().size(), 1u);
    EXPECT_EQ(manager->FindView<BasicDialogView>()->title->text, "Anew");

    answers.clear();
    fiber.Start(Listen(dialog, answers));
    manager->FindView<BasicDialogView>()->Close();
    dialog.ShowView("Next", "while somebody still waits for the last one", "Yes", "No");
    Fiber next(Listen(dialog, answers));
    manager->FindView<BasicDialogView>()->Button1Clicked();
    Frames(30);
    EXPECT_EQ(answers, (std::vector{SecondButtonClicked, Undefined}));
}

TEST_F(WidgetsTest, AQuestionCountsNoYesBeforeItCanHaveBeenRead) {
    BasicDialogViewController dialog(*presentation);
    std::vector<BasicDialogResult> answers;
    Fiber fiber;
    dialog.ShowView("Remove member?", "There is no way back", "Yes", "No");
    fiber.Start(Listen(dialog, answers));
    for (const bool isRead : {false, true}) {
        Frames(30);
        Tap("first");
        Frames(30);
        EXPECT_EQ(answers.size(), isRead ? 1u : 0u);
    }
    dialog.ShowView("Oh no!", "One button");
    fiber.Start(Listen(dialog, answers));
    Frames(30);
    Tap("first");
    Frames(30);
    EXPECT_EQ(answers.size(), 2u) << "it only tells him something";
}

TEST_F(WidgetsTest, WhatNeedsTheInternetSaysSoAndCanBeGivenUp) {
    platform::InternetConnectionStatus status;
    BasicDialogViewController dialog(*presentation);
    InternetRequiredCommandFlow flow(status, dialog, *presentation);
    std::optional<int> result;
    auto run = [&](float seconds) {
        result.reset();
        return Fiber([](this auto, auto& flow, float seconds, auto& result) -> Routine<> {
            result = co_await flow.Run([](this auto, float seconds) -> Routine<int> {
                co_await Wait{seconds};
                co_return 7;
            }(seconds));
        }(flow, seconds, result));
    };
    auto told = [&] {
        auto* view = manager->FindView<BasicDialogView>();
        return view ? view->title->text : "";
    };
    Fiber fiber = run(0);
    Frames(30);
    EXPECT_EQ(result, 7);
    EXPECT_TRUE(manager->Layers().empty());

    fiber = run(50);
    Frames(60);
    auto* spinner = manager->FindView<CancelableSpinnerView>();
    ASSERT_TRUE(spinner);
    EXPECT_FALSE(spinner->closeButtonPivot->IsActiveInHierarchy());
    Frames(90);
    Tap("close");
    Frames(30);
    EXPECT_EQ(told(), "Lost connection");
    Tap("first");
    Frames(30);
    EXPECT_TRUE(fiber.IsTerminated() && !result);

    fiber = run(300);
    Frames(6030);
    EXPECT_EQ(told(), "Lost connection");
    manager->CloseAll();
    Frames(2);

    auto& reachability = engine::Phone::Get().reachability;
    reachability = 0;
    fiber = run(0);
    Frames(30);
    EXPECT_EQ(told(), "No internet connection");
    reachability = 2;

    fiber = run(50);
    fiber.Terminate();
    Frames(30);
    EXPECT_FALSE(manager->FindView<CancelableSpinnerView>()) << "who gives up the whole takes the spinner along";
}

TEST_F(WidgetsTest, PartsOfAKindFollowTheSizeThatATemplateGivesIt) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto size = [&](const char* path) { return GetElementSize(*view.GetObject().FindChild(path)); };
    auto place = [&](const char* path) { return Vec2(view.GetObject().FindChild(path)->transform.LocalPosition()); };
    EXPECT_EQ(size("dialog"), Vec2(600, 880));
    EXPECT_EQ(place("dialog/close"), Vec2(300 - 22, 440 - 20));
    EXPECT_EQ(size("dialog/button/label").x, 260 - 56) << "as far from the edges as in the kind";
    EXPECT_EQ(place("dialog/button"), Vec2(-135, -240)) << "what the template adds stays where it is";
    manager->ShowViewInstance(view);
    Frames(30);
    EXPECT_EQ(place("dialog/close"), Vec2(300 - 22, 440 - 20)) << "and only once";
}

TEST_F(WidgetsTest, NoButtonSticksWhenItsFingerIsLiftedUnseen) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    manager->ShowViewInstance(view);
    Frames(30);
    Object& button = *view.GetObject().FindAnywhereBelow("wood");
    int clicks = 0;
    On clicked{button.Get<UIButton>()->Clicked, [&] { ++clicks; }};
    Down("wood");
    Frames(10);
    EXPECT_LT(button.transform.LocalScale().x, 0.95f) << "it gives way";
    {
        InputLock fading;
        Up();
    }
    Frames(60);
    EXPECT_EQ(button.transform.LocalScale(), Vec3(1));
    EXPECT_EQ(clicks, 0);
    Tap("wood");
    EXPECT_EQ(clicks, 1) << "and takes the next press";

    auto& wood = *button.Get<AnimatedButton>();
    auto look = [&] { return button.Get<UISprite>()->SpriteName; };
    wood.SetGrayed(true);
    EXPECT_EQ(look(), "ButtonGrey");
    Tap("wood");
    EXPECT_EQ(clicks, 2) << "it can still say why";
    wood.SetDisabled(true);
    Tap("wood");
    EXPECT_EQ(clicks, 2);
    wood.SetGrayed(false);
    EXPECT_EQ(look(), "ButtonGrey");
    wood.PlayAppearAnim(0.5f);
    wood.SetDisabled(false);
    EXPECT_EQ(look(), "ButtonWood");
    EXPECT_EQ(button.transform.LocalScale().x, 0) << "not seen before its turn";
    Frames(60);
    EXPECT_NEAR(button.transform.LocalScale().x, 1, 0.02f);

    auto& toggle = *view.GetObject().FindAnywhereBelow("toggle")->Get<AnimatedButton>();
    std::vector<bool> told;
    On switched{toggle.Switched, [&](bool on) { told.push_back(on); }};
    Tap("toggle");
    Tap("toggle");
    EXPECT_EQ(told, (std::vector{false, true}));
    Tap("tab1");
    EXPECT_TRUE(view.GetObject().FindAnywhereBelow("tab1")->Get<AnimatedButton>()->isOn) << "stays on";

    Down("close");
    view.Close();  // under the finger
    Frames(30);
    Up();
    EXPECT_TRUE(manager->Layers().empty());
    EXPECT_FALSE(UICamera::InputDisabled());
}

TEST_F(WidgetsTest, TheMaskOverlayIsDarkWhileAnybodyWantsIt) {
    engine::Device::SetScreenSize({500, 1000});
    auto& camera = Object::Create("Camera").Add<engine::Camera>();
    camera.orthographicSize = 500;
    camera.cullingMask = 1 << 5;
    Object& thing = Object::Create("Thing");
    thing.layer = 5;
    thing.transform.SetLocalPosition({125, 0, 0});
    auto& element = thing.Add<UIElement>();
    element.mSize = {200, 100};
    MaskOverlay overlay;
    overlay.AddUIElements("", {&element});
    auto& hole = overlay.AddCutout("other");
    hole.SetOvalFromSceneObject(thing, {200, 100});
    EXPECT_LT(glm::distance(hole.ViewportSize(), Vec2(0.8f, 0.2f)), 0.001f);
    EXPECT_LT(glm::distance(hole.ViewportPosition(), Vec2(0.75f, 0.5f)), 0.001f);

    auto isDrawn = [] {
        auto& device = static_cast<engine::RecordingDevice&>(*engine::Device::Current());
        device.records.clear();
        Frames(1);
        return std::ranges::any_of(device.records, [](auto& record) { return !record.calls.empty(); });
    };
    EXPECT_FALSE(isDrawn());
    overlay.Enable("a");
    overlay.Enable("b");
    Frames(40);
    thing.transform.SetLocalPosition({-125, 0, 0});
    overlay.Refresh();  // as the window changes
    Frames(2);
    EXPECT_LT(glm::distance(hole.ViewportPosition(), Vec2(0.25f, 0.5f)), 0.001f);
    overlay.Disable("a");
    Frames(40);
    EXPECT_TRUE(isDrawn());
    EXPECT_EQ(overlay.Darkness({0.25f, 0.5f}), 0);
    overlay.Disable("b");
    Frames(1);
    EXPECT_EQ(overlay.Darkness({0.25f, 0.5f}), 0);
    thing.SetActive(false);
    EXPECT_EQ(overlay.Darkness({0.25f, 0.5f}), 1) << "no empty light stays in its place";
    thing.SetActive(true);
    Frames(40);
    EXPECT_FALSE(isDrawn());
    auto& closing = overlay.AddCutout();
    Fiber highlight(closing.AnimateHighlightUIElement(&element, 1));
    Frames(3);
    overlay.RemoveCutout(closing);  // under way
    Frames(3);
    overlay.Enable();
    overlay.Clear();
    EXPECT_FALSE(overlay.HasAnyCutouts());
    EXPECT_FALSE(overlay.Enabled());
}

// Such as the one that the lit button opens.
TEST_F(WidgetsTest, NothingShinesThroughBehindAWindowThatOpensAsTheMaskOverlayFades) {
    for (const bool opens : {false, true}) {
        MaskOverlay overlay;
        overlay.SetDepth(0);
        auto& hole = overlay.AddCutout();
        hole.SetViewportPosition({0.5f, 0.5f});
        hole.SetViewportSize({1, 1});
        overlay.Enable();
        Frames(40);
        if (opens) manager->ShowViewInstance(Create<BasicDialogView>("SharedViewControllers/BasicDialogView"));
        Frames(3);
        EXPECT_EQ(overlay.Darkness({0.5f, 0.5f}), 0);
        overlay.Disable();
        Frames(10);
        EXPECT_EQ(overlay.Darkness({0.5f, 0.5f}), opens);
        overlay.Enable();
        EXPECT_EQ(overlay.Darkness({0.5f, 0.5f}), 0);
    }
}

namespace {
Routine<> ShowInfo(int& infos, int& ended) {
    ++infos;
    OnExit end{[&] { ++ended; }};
    while (true) co_await Frame{};
}
}  // namespace

TEST_F(WidgetsTest, ASimpleViewEndsWithWhoeverClosesIt) {
    Handle<Greeting> shown;
    int infos = 0, infosEnded = 0;
    ViewDisplayer<std::string> displayer{*presentation,
                                         [&]() -> SimpleView<std::string>& {
                                             Object& object = Object::Create("Greeting");
                                             object.Add<UIElement>().mSize = {640, 960};
                                             return *(shown = &object.Add<Greeting>());
                                         },
                                         [] { return std::string("Hello"); },
                                         [&] { return ShowInfo(infos, infosEnded); }};
    for (auto close :
         std::vector<std::function<void()>>{[&] { shown->CloseViewTriggered.Raise(); }, [&] { shown->Close(); },
                                            [&] { manager->CloseAll(); }, [&] { shown->GetObject().Destroy(); }}) {
        Fiber fiber(displayer.Display());
        Frames(20);
        EXPECT_EQ(shown->text, "Hello");
        EXPECT_FALSE(fiber.IsTerminated());
        shown->InfoPressed.Raise();
        shown->InfoPressed.Raise();
        close();
        Frames(2);
        EXPECT_TRUE(fiber.IsTerminated());
    }
    EXPECT_EQ(infos, 8);
    EXPECT_EQ(infosEnded, 8);
    Fiber cut(displayer.Display());
    cut.Terminate();
    EXPECT_TRUE(shown->IsClosing());
}

TEST_F(WidgetsTest, ASlowTapOnWhatHasOpenedATooltipClosesIt) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto& tooltip = Create<HideableTooltip>("Kinds/tooltip", &view.GetObject());
    Object& info = engine::Resources::Load<Template>("Kinds/button")->Create(&view.GetObject());
    info.name = "info";
    info.transform.SetLocalPosition({0, 0, -50});
    info.Get<UIButton>()->receiver = tooltip.GetObject();
    info.Get<UIButton>()->methodName = "OnClicked";
    manager->ShowViewInstance(view);
    Frames(30);
    for (const bool isOpen : {true, false, true}) {
        Down("info");
        Frames(30);
        Up();
        Frames(30);
        EXPECT_EQ(tooltip.IsOpen(), isOpen);
    }
}

TEST_F(WidgetsTest, ABubbleForManyThingsGoesOnToTheNextThatIsTapped) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto& bubble = Create<RewardTooltip>("Kinds/bubble", &view.GetObject());
    std::vector<On> taps;
    for (auto& [name, x] : {std::pair("one", -150.f), {"other", 150.f}}) {
        Object& thing = engine::Resources::Load<Template>("Kinds/button")->Create(&view.GetObject());
        thing.name = name;
        thing.transform.SetLocalPosition({x, 0, -50});
        taps.emplace_back(thing.Get<UIButton>()->Clicked, [&bubble, &thing] {
            if (!bubble.MoveTo(thing.transform.Position())) return;
            bubble.Initialize(thing.name);
            bubble.Show();
        });
    }
    manager->ShowViewInstance(view);
    Frames(30);
    for (const int frames : {1, 30})  // a quick tap, and a slow one
        for (auto& [name, isOpen] : {std::pair("one", true),
                                     {"other", true},
                                     {"other", false},
                                     {"other", true},
                                     {"one", true},
                                     {"one", false}}) {
            Down(name);
            Frames(frames);
            Up();
            Frames(30);
            EXPECT_EQ(bubble.IsOpen(), isOpen) << name << frames;
            EXPECT_EQ(bubble.tooltipLabel->text, name);
        }
}

TEST_F(WidgetsTest, ATooltipGoesWithTheNextTapAndATimerEndsOnce) {
    auto& tooltip = Create<HideableTooltip>("Kinds/tooltip");
    std::string told;
    On shown{tooltip.Shown, [&] { told += "shown "; }}, hidden{tooltip.Hidden, [&] { told += "hidden "; }};
    tooltip.Show();
    tooltip.Show();
    EXPECT_EQ(told, "shown ");
    Frames(20);
    EXPECT_TRUE(tooltip.IsOpen());
    engine::Input::PointerDown(engine::Input::Mouse, {5, 5});
    Frames(1);
    engine::Input::PointerUp(engine::Input::Mouse, {5, 5});
    Frames(20);
    EXPECT_EQ(told, "shown hidden ");
    tooltip.Show();
    Frames(3);
    tooltip.GetObject().SetActive(false);
    EXPECT_EQ(told, "shown hidden shown hidden ") << "its view was closed meanwhile";

    Object& clock = Object::Create("clock");
    clock.Add<UIElement>();
    auto& timer = clock.Add<TimerWithLabel>();
    timer.timeLeftLabel = &clock.Add<UILabel>();
    int ended = 0;
    On over{timer.TimerExpired, [&] { ++ended; }};
    timer.Setup(1.4f, {.TimesUpLocalizedString = "Over"});
    Frames(40);
    EXPECT_NE(timer.timeLeftLabel->text, "Over");
    Frames(60);
    EXPECT_EQ(timer.timeLeftLabel->text, "Over");
    EXPECT_EQ(ended, 1);
    timer.Setup(0.2f);
    EXPECT_EQ(timer.timeLeftLabel->text, "Ended");
    On late{timer.TimerExpired, [&] { ended += 10; }};
    Frames(60);
    EXPECT_EQ(ended, 12) << "also by who came after a time that was up at once";

    timer.Setup(2e9f);
    EXPECT_FALSE(clock.IsActive()) << "it has no end";
    timer.Setup(60);
    EXPECT_TRUE(clock.IsActive());

    timer.timeLeftLabel->textHeight = 28;
    constexpr int detailed = DetailedDaysFormatting, unified = UnifiedTimerFormatting, hour = 3600;
    for (auto& [width, seconds, format, text] :
         std::vector<std::tuple<float, int, int, std::string>>{{400, 47 * hour, unified, "1d 23h"},
                                                               {60, 47 * hour, unified, "47h"},
                                                               {60, 70 * hour, unified, "2d"},
                                                               {40, 3900, unified, "65m"},
                                                               {60, 59, unified, "00:59"},
                                                               {400, 100 * hour, detailed, "4d 4h"},
                                                               {50, 100 * hour, detailed, "4 days"},
                                                               {400, 5 * hour, detailed, "05:00:00"},
                                                               {50, 5 * hour, detailed, "5h"}}) {
        timer.timeLeftLabel->Element()->SetSize({width, 40});
        timer.Setup(static_cast<float>(seconds), {.TimeFormatOptions = format});
        EXPECT_EQ(timer.timeLeftLabel->text, text) << "with a room of " << width;
    }
}

TEST_F(WidgetsTest, WhatSlidesInRestsWhereItWasAndShowsItsButtons) {
    ViewAnimatorCurve curves;
    curves.In = engine::Curve::Linear(0, 0, 0.3f, 1);
    curves.Out = curves.In;
    curves.InScale = curves.OutScale = engine::Curve::Constant(0);
    auto show = [&](bool postponed) -> ViewAnimatorSlideIn& {
        auto& view = Create<UIView>("Devtools/WidgetsView");
        auto& slide = view.GetObject().FindChild("dialog")->Add<ViewAnimatorSlideIn>();
        slide.curve = &curves;
        slide.delay = 0.1f;
        slide.isPostponed = postponed;
        manager->ShowViewInstance(view);
        return slide;
    };
    auto& slide = show(false);
    const Object& button = *slide.GetObject().FindChild("button");
    Frames(3);
    EXPECT_GT(slide.GetTransform().LocalPosition().y, 500);
    EXPECT_EQ(button.transform.LocalScale().x, 0);
    for (int frame = 0; frame < 120; ++frame) {
        const float before = button.transform.LocalScale().x;
        Frames(1);
        EXPECT_LT(button.transform.LocalScale().x - before, 0.5f) << "it grows";
    }
    EXPECT_EQ(slide.GetTransform().LocalPosition().y, 20);
    EXPECT_NEAR(button.transform.LocalScale().x, 1, 0.02f);

    GetElement(slide.GetObject())->autoSizing = UIAutoSizing::TopAnchor;
    engine::Device::SetScreenSize({720, 1600});
    Frames(2);
    const float higher = slide.GetTransform().LocalPosition().y;
    EXPECT_GT(higher, 100);
    Fiber moving(slide.AnimateOut());
    Frames(60);
    moving.Start(slide.AnimateIn());
    Frames(60);
    EXPECT_NEAR(slide.GetTransform().LocalPosition().y, higher, 0.01f) << "in a window that has grown meanwhile";
    engine::Device::SetScreenSize({720, 1080});
    manager->CloseAll();
    Frames(2);

    auto& brief = show(false);
    Frames(15);
    const float place = brief.GetTransform().LocalPosition().y;
    brief.GetObject().FindAbove<UIView>()->Close();
    Frames(1);
    EXPECT_NEAR(brief.GetTransform().LocalPosition().y, place, 100) << "closed while it comes";
    Frames(60);

    auto& waiting = show(true);
    Frames(60);
    EXPECT_GT(waiting.GetTransform().LocalPosition().y, 500);
    waiting.Activate();
    Frames(120);
    EXPECT_EQ(waiting.GetTransform().LocalPosition().y, 20);
}

TEST_F(WidgetsTest, AnOverlayLiesOnTheLatestViewThatWantsIt) {
    ViewOverlays overlays(*manager);
    int heardOf = 0;
    const On comes{manager->OnViewWillAppear, [&](auto&) { ++heardOf; }},
        goes{manager->OnViewWillRelease, [&](auto&) { --heardOf; }};
    auto show = [&](float size) -> UIView& {
        Object& object = Object::Create("View");
        object.SetActive(false);
        object.Add<UIElement>().mSize = {size, size * 1.5f};
        auto& view = object.Add<UIView>();
        manager->ShowViewInstance(view);
        return view;
    };
    auto &below = show(640), &above = show(320);
    auto* shared = overlays.Obtain<SpinnerView>(below);
    ASSERT_TRUE(shared);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(overlays.Obtain<SpinnerView>(above), shared);
    EXPECT_EQ(shared->GetObject().layer, above.GetObject().layer);
    EXPECT_EQ(shared->GetTransform().LocalScale().x, 0.5f) << "as large as on the first";
    EXPECT_EQ(GetElementSize(shared->GetObject()), GetElementSize(below.GetObject()));
    above.CloseImmediately();
    EXPECT_EQ(shared->GetObject().layer, below.GetObject().layer);
    below.CloseImmediately();
    EXPECT_FALSE(overlays.Find<SpinnerView>());
    EXPECT_EQ(heardOf, 0) << "whoever hears that a view goes has heard that it came";
}

TEST_F(WidgetsTest, AShakeEndsWhereItBegan) {
    manager->ShowViewInstance(engine::Resources::Load<Template>("Devtools/WidgetsView")->Create<UIView>());
    Frames(30);
    const auto& place = manager->Layers()[0]->ViewCamera->GetTransform();
    const Vec3 home = place.LocalPosition();
    Fiber first(CameraShaker::ShakeDecreasing(0.5f, 40, 60)), second;
    Frames(3);
    EXPECT_NE(place.LocalPosition(), home);
    second.Start(CameraShaker::ShakeDecreasing(0.5f, 40, 60));
    Frames(3);
    first.Terminate();
    second.Terminate();
    EXPECT_EQ(place.LocalPosition(), home);

    Object& dizzy = Object::Create("dizzy");
    dizzy.Add<UIElement>().mSize = {200, 100};
    auto& stars = dizzy.Add<DizzyStars>();
    stars.numStars = 4;
    stars.speed = 0;
    stars.Initialize();
    Frames(1);
    EXPECT_LT(glm::distance(Vec2(dizzy.Children()[1]->transform.LocalPosition()), Vec2(100, 0)), 0.01f);
}

TEST_F(WidgetsTest, GoalsBounceOnceAsTheProgressReachesThem) {
    auto& bar = Create<AnimatedProgressBar>("Kinds/progress");
    std::vector<ProgressBarGoal*> goals;
    for (int amount : {3, 7, 12}) {
        auto& goal = Object::Create("goal").Add<ProgressBarGoal>();
        goal.bounceItemAnimationCurve = engine::Curve::Constant(2);
        goal.bounceTime = 10;
        bar.PlaceGoal(amount, 12, goal, 0);
        goals.push_back(&goal);
    }
    EXPECT_EQ(goals[0]->GetTransform().LocalPosition().x, -105) << "a quarter of 420";
    Fiber fiber(bar.Animate(5, 20, 12, 0.5f));
    Frames(60);
    EXPECT_EQ(bar.progressLabel->text, "12/12");
    EXPECT_EQ(bar.fillElement->Size(), Vec2(410, 34));
    const auto sparksAt = [&] { return bar.GetObject().FindChild("Filling(Clone)")->transform.LocalPosition().x; };
    EXPECT_FLOAT_EQ(sparksAt(), 205) << "at its end, and not where 20 would be";
    EXPECT_EQ(goals[0]->GetTransform().LocalScale().x, 1) << "was passed before";
    EXPECT_EQ(goals[1]->GetTransform().LocalScale().x, 2);
    EXPECT_EQ(goals[2]->GetTransform().LocalScale().x, 2);
    bar.GetObject().SetActive(false);
    bar.GetObject().SetActive(true);
    Frames(10);
    EXPECT_FALSE(bar.GetObject().FindBelow<engine::ParticleSystem>()->IsPlaying()) << "nothing fills any more";
    bar.SetValue(7.2f, 10);
    EXPECT_EQ(bar.progressLabel->text, "8/10");
    bar.SetValue(0, 0);
    EXPECT_FALSE(bar.fillElement->GetObject().IsActive());
}

TEST_F(WidgetsTest, NoTextFromOutsideLeavesItsPlace) {
    std::string lines, words, word(5000, 'W');
    for (int i = 0; i < 200; ++i) lines += "line\n", words += "many words ";
    const std::string texts[] = {"",
                                 "Odrin",
                                 lines,
                                 words,
                                 word,
                                 "\n\n\n",
                                 "[",
                                 "[FF00",
                                 "[FF0000]red",
                                 "[-][-][/]",
                                 "{0} {} %s %n",
                                 "\\n\\n",
                                 "\xff\xfe\xc3",
                                 "\xf0\x9f\x8c\xb9",
                                 "a\tb\r\nc",
                                 std::string("nul\0byte", 8),
                                 "庭のバラがきれいに咲きました、庭のバラが"};
    for (auto* kind : {"text", "title", "button", "wood", "row", "tooltip", "badge", "progress", "field"}) {
        Object& made = Create(std::string("Kinds/") + kind);
        for (auto* label : made.FindAllBelow<UILabel>(Inactive::Include)) {
            for (Object* above = &label->GetObject(); above; above = above->Parent()) above->SetActive(true);
            UIBounds drawn;
            On filled{label->OnPostFill, [&](MeshData& mesh) {
                          drawn = {};
                          for (auto& vertex : mesh.verts) drawn.Encapsulate(Vec2(vertex));
                      }};
            for (auto& text : texts) {
                label->SetText(text);
                label->UpdateGeometry();
                const float rim = 12;  // outline and shadow
                const Vec2 size = label->Size();
                if (drawn.min.x > drawn.max.x) {
                    EXPECT_NE(text, "Odrin") << kind << " shows nothing";
                    continue;
                }
                EXPECT_GE(drawn.min.x, -rim) << kind << ": " << text.substr(0, 30);
                EXPECT_LE(drawn.max.x, size.x + rim) << kind << ": " << text.substr(0, 30);
                EXPECT_GE(drawn.min.y, -size.y - rim) << kind << ": " << text.substr(0, 30);
                EXPECT_LE(drawn.max.y, rim) << kind << ": " << text.substr(0, 30);
            }
        }
        made.Destroy();
    }
}

TEST_F(WidgetsTest, SplinesPassTheirNodesSmoothly) {
    Spline2 way{{{0, 0}, {10, 0}, {10, 10}}};
    auto near = [](Vec2 a, Vec2 b) { return glm::distance(a, b) < 0.002f; };
    EXPECT_TRUE(near(way.Curves()[0].EndTangent, {7.643f, -2.357f}));
    EXPECT_TRUE(near(way.Evaluate(5), {5.366f, -0.884f}));
    EXPECT_TRUE(near(way.Evaluate(-3), {0, 0}));
    EXPECT_TRUE(near(way.Evaluate(10), {10, 0}));
    EXPECT_TRUE(near(way.Evaluate(99), {10, 10}));
    EXPECT_TRUE(near(way.GetLinearPosition(way.RealLength()), {10, 10}));
    way.Cyclic = true;
    way.MakeDirty();
    EXPECT_NEAR(way.FullLength(), 20 + std::sqrt(200.f), 0.001f);
    way.Nodes = {{3, 3}, {3, 3}};
    way.MakeDirty();
    EXPECT_TRUE(near(way.Evaluate(1), {3, 3}));
    way.Nodes.clear();
    way.MakeDirty();
    EXPECT_TRUE(near(way.Evaluate(1), {0, 0}));

    auto& ribbon = Object::Create("ribbon").Add<CurvedMesh>();
    int removed = 0;
    On told{ribbon.MeshUpdated, [&](const CurvedMesh::MeshInfo& info) { removed += info.PointsRemoved; }};
    ribbon.DrawMesh({{0, 0}, {10, 0}, {20, 0}, {30, 0}, {40, 0}});
    std::vector<engine::Submesh> drawn;
    ribbon.Collect(drawn);
    EXPECT_TRUE(near(ribbon.PointAt(1), {10, 0}) && near(ribbon.DirectionAt(1), {1, 0}));
    EXPECT_TRUE(near(ribbon.PointAt(5), {0, 0}) && near(ribbon.DirectionAt(1, 2), {0, 0})) << "not so far";
    EXPECT_EQ(drawn[0].mesh->vertices.size(), 10u);
    EXPECT_EQ(drawn[0].mesh->indices.size(), 24u);
    Fiber fiber(ribbon.ReverseAnimateMesh(3, 0.5f));
    Frames(60);
    EXPECT_TRUE(fiber.IsTerminated());
    EXPECT_EQ(drawn[0].mesh->vertices.size(), 4u);
    EXPECT_EQ(removed, 3);
    for (const bool isThere : {false, true}) ribbon.GetObject().SetActive(isThere);
    EXPECT_TRUE(drawn[0].mesh->vertices.empty()) << "nothing old comes back";
}

TEST_F(WidgetsTest, EachTaggedTextBeginsWithTheSizesOfItsTemplate) {
    Object& object = Object::Create("text");
    object.Add<UIElement>().mSize = {300, 60};
    auto& label = object.Add<UIMultiLabel>();
    label.SetTextSize(30);
    auto& setter = object.Add<TaggedTextSetter>();
    setter.managedTextStyles = {{.Tag = "big", .Size = 40}};
    setter.SetTaggedText("A <big>big</big> text");
    label.SetTextSize(14);
    label.tagStyles[0].Size = 12;
    setter.SetTaggedText("<big>short</big>");
    EXPECT_EQ(label.textSize, 30);
    EXPECT_EQ(label.tagStyles.size(), 1u);
    EXPECT_EQ(label.tagStyles[0].Size, 40);
}

TEST_F(WidgetsTest, FiguresIdleAfterWhatTheyPlayOnce) {
    auto data = engine::SkeletonData::Parse("Idle 1; Wave 0.5; Ready 2; bone Lamp", "test");
    auto& figure = Object::Create("figure").Add<engine::SkeletalAnimation>();
    figure.data = *data;
    figure.Initialize(true);
    auto& animator = figure.GetObject().Add<SkeletalAnimator>();
    animator.idleAnimation = "Idle";
    animator.animationToPlay = "Wave";
    Frames(2);
    EXPECT_EQ(figure.AnimationName(), "Idle");
    animator.StartAnimation();
    EXPECT_EQ(figure.AnimationName(), "Wave");
    Frames(200);
    EXPECT_EQ(figure.AnimationName(), "Idle");
    animator.startTime = 0.5f;
    figure.GetObject().SetActive(false);
    figure.GetObject().SetActive(true);
    EXPECT_NEAR(figure.GetTracks().Current(0)->Time(), 0.5f, 0.01f) << "as often as it is shown";
    EXPECT_TRUE(FinishAnimations(&figure));
    figure.GetTracks().ClearAll();
    EXPECT_FALSE(FinishAnimations(&figure));
    figure.GetObject().Destroy();
    Frames(1);
}

TEST_F(WidgetsTest, ATextFieldTakesWhatIsTyped) {
    auto& view = Create<UIView>("Devtools/WidgetsView");
    auto& field = *view.GetObject().FindBelow<InputField>();
    field.Id = "name";
    field.characterLimit = 8;
    auto& form = view.GetObject().Add<InputFieldsForm>();
    form.fields = {&field};
    manager->ShowViewInstance(view);
    Frames(30);
    Tap("field");
    engine::Input::Typed("Rosa [F");
    Frames(2);
    EXPECT_EQ(form.GetValues()["name"], "Rosa [F");
    const Object &caret = *field.caret, &focus = *field.focus;
    const float before = caret.transform.LocalPosition().x;
    engine::Input::Typed(" ");
    Frames(2);
    EXPECT_GT(caret.transform.LocalPosition().x, before + 2) << "behind what is written, also a blank";
    engine::Input::Typed(std::string(8, '\b'));
    Frames(2);
    const float start = caret.transform.LocalPosition().x;
    engine::Input::Typed("\u05D3\u05E0\u05D4");
    Frames(2);
    EXPECT_NEAR(caret.transform.LocalPosition().x, start, 1) << "Hebrew goes on at the left";
    EXPECT_TRUE(focus.IsActive());
    engine::Input::Typed("\n");
    Frames(2);
    EXPECT_FALSE(focus.IsActive() || caret.IsActive());
}

TEST_F(WidgetsTest, APressThatBecomesAScrollLetsItsButtonGo) {
    auto& view = Create("Kinds/view").Add<UIView>();
    Object& window = Object::Create("list", &view.GetObject());
    window.transform.SetLocalPosition({0, 0, -20});
    window.Add<UIElement>().mSize = {400, 500};
    auto& list = window.Add<UIListPanel>();
    list.scrollAxis = UIScrollablePanel::ScrollAxis::Vertical;
    list.startFromTop = true;
    list.cellZPosition = 10;
    int clicks = 0;
    std::vector<On> clicked;
    list.BeginAdding();
    for (int i = 0; i < 20; ++i) {
        Object& button = Create("Kinds/button");
        button.name = fmt::format("cell{}", i);
        clicked.emplace_back(button.Get<UIButton>()->Clicked, [&] { ++clicks; });
        list.AddToContent(*GetElement(button));
    }
    list.EndAdding();
    manager->ShowViewInstance(view);
    Frames(30);

    Object& cell = *view.GetObject().FindAnywhereBelow("cell2");
    Down("cell2");
    Frames(20);
    EXPECT_LT(cell.transform.LocalScale().x, 0.95f);
    const float before = list.ActualScrollOffset().y;
    for (int i = 0; i < 10; ++i) {
        engine::Input::PointerMoved(engine::Input::Mouse, at += Vec2(0, 12));
        Frames(1);
    }
    Up();
    Frames(60);
    EXPECT_GT(list.ActualScrollOffset().y, before + 50);
    EXPECT_NEAR(cell.transform.LocalScale().x, 1, 0.02f);
    EXPECT_EQ(clicks, 0);
    Frames(120);
    list.SetScrollToItem(4);
    Frames(2);
    Tap("cell4");
    EXPECT_EQ(clicks, 1);
}

TEST_F(WidgetsTest, OneViewTakesThePlaceOfAllOthersBehindBlack) {
    const auto MakeView = []() -> UIView& {
        Object& object = Object::Create("View");
        object.SetActive(false);
        object.Add<UIElement>().mSize = {640, 960};
        return object.Add<UIView>();
    };
    manager->ShowViewInstance(MakeView());
    manager->ShowViewInstance(MakeView());
    Frames(30);
    ViewSwitching switching(*manager);
    std::string told;
    const On switches{switching.OnSwitchView, [&] { told += "switch "; }},
        black{switching.OnFadedToBlack, [&] { told += fmt::format("black over {} ", manager->Layers().size()); }};
    UIView& next = MakeView();
    switching.FadeAndSwitchView(next);
    Frames(10);
    EXPECT_TRUE(switching.IsFading());
    EXPECT_EQ(manager->Layers().size(), 2u) << "until nobody sees it";
    bool hasAppearedUnseen = false;
    for (int i = 0; i < 60; ++i) {
        Frames(1);
        const bool isThere = manager->GetTopLayerView() == &next && !manager->AnyViewsAnimating();
        hasAppearedUnseen |= isThere && manager->FrontFill() > 0;
    }
    EXPECT_FALSE(hasAppearedUnseen);
    EXPECT_FALSE(switching.IsFading());
    EXPECT_EQ(told, "switch black over 2 ");
    EXPECT_EQ(manager->Layers().size(), 1u);
    EXPECT_EQ(manager->GetTopLayerView(), &next);
    EXPECT_EQ(manager->FrontFill(), 0);
    EXPECT_TRUE(next.UseDefaultViewAnimator) << "for when it goes";
}

TEST_F(WidgetsTest, WhatMakesRoomAtOnceComesBack) {
    auto& view = Object::Create("View").Add<UIView>();
    Object& part = Object::Create("part", &view.GetObject());
    part.transform.SetLocalScale(2);
    part.Add<ViewAnimatorToggleVisibility>();
    for (const float size : {0.f, 0.f, 2.f}) {
        Fiber fiber(size > 0 ? view.AnimateIn() : view.AnimateOut());
        Frames(1);
        EXPECT_EQ(part.transform.LocalScale().x, size);
    }
}

TEST_F(WidgetsTest, WhatIsNoButtonMovesWhileItIsTouched) {
    Object& gnome = Object::Create("gnome");
    auto& smaller = gnome.Add<UIScaleAnimation>();
    smaller.scaleCurve = engine::Curve({{0, 1}, {0.1f, 0.5f}});
    smaller.clampForever = true;
    auto& animator = gnome.Add<UIEventAnimator>();
    animator.onDown = &smaller;
    animator.OnPress(true);
    Frames(30);
    EXPECT_NEAR(gnome.transform.LocalScale().x, 0.5f, 0.01f);
    animator.OnPress(false);  // nothing is said about that
    EXPECT_NEAR(gnome.transform.LocalScale().x, 0.5f, 0.01f);
}

TEST_F(WidgetsTest, APictureMovesOnItsMaterial) {
    engine::Material water("Unlit/Transparent Colored");
    Object& pond = Object::Create("pond");
    auto& flow = pond.Add<MaterialUVModifier>();
    flow.targetRenderer = &pond.Add<engine::MeshRenderer>();
    flow.targetRenderer->material = &water;
    water.textureOffset = {0.25f, 0};
    Frames(2);
    EXPECT_EQ(water.textureOffset, Vec2(0.25f, 0)) << "as it was until something moves it";
    flow.textureOffset = {0, 0.5f};
    Frames(2);
    EXPECT_EQ(water.textureOffset, Vec2(0, 0.5f));
    flow.texturePropertyName = "_Ripples";
    flow.textureOffset = {0, 0.75f};
    Frames(2);
    EXPECT_EQ(water.vectors["_Ripples_Offset"].y, 0.75f);
    EXPECT_EQ(water.textureOffset, Vec2(0, 0.5f)) << "only the ripples move";
}
