#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Button.h"
#include "game/ui/Element.h"
#include "game/ui/Settings.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"
#include "game/views/ActionRecord.h"
#include "game/views/Buttons.h"
#include "game/views/LayerAnimations.h"
#include "game/views/LoadingView.h"
#include "game/views/StackAnimation.h"
#include "game/views/UIController.h"
#include "game/views/ViewAnimators.h"
#include "game/views/ViewTestTypes.h"
#include "game/views/spare/CameraShaker.h"
#include "game/views/spare/DipToBlack.h"
#include "game/views/spare/ShowingController.h"

using namespace testtypes;
using engine::Application;

namespace {

class ViewTest : public testing::Test {
protected:
    ViewTest() {
        engine::Clock::MakeVirtual();
        engine::Input::Reset();
        engine::Device::SetScreenSize({1080, 1920});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        calls.clear();
        manager.emplace();
        presentation.emplace(*manager);
    }
    ~ViewTest() override {
        manager.reset();
        UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }

    static TestView& Make(bool blocks = true) {
        Object& object = Object::Create("View");
        object.SetActive(false);
        object.Add<UIElement>().mSize = {540, 960};
        auto& view = object.Add<TestView>();
        view.BlockOtherViews = blocks;
        for (auto [name, x] : {std::pair("Yes", -100.f), std::pair("No", 100.f)}) {
            Object& button = Object::Create(name, &object);
            button.transform.SetLocalPosition({x, 0, 0});
            button.Add<UIElement>().mSize = {80, 40};
            auto& component = button.Add<UIButton>();
            component.receiver = object;
            component.methodName = std::string(name) + "Clicked";
            component.clickOnEscapeKey = std::string_view(name) == "No";
        }
        return view;
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) Application::Step(1 / 60.f);
    }
    static void Tap(float x, float y = 960) {
        engine::Input::PointerDown(engine::Input::Mouse, {x, y});
        Frames(2);
        engine::Input::PointerUp(engine::Input::Mouse, {x, y});
        Frames(2);
    }

    std::optional<UIViewManager> manager;
    std::optional<ViewPresentation> presentation;
};

}  // namespace

TEST_F(ViewTest, NobodySeesAViewWithoutItsPictures) {
    auto& view = Make();
    engine::Texture large(1024, 1024);
    Object& scene = Object::Create("scene", &view.GetObject());
    scene.Add<UIElement>();
    scene.Add<UITextureQuad>().SetTexture(&large);
    engine::PictureFile::All()[&large] = {.read = [] { return std::string(); }, .isAway = true};
    manager->ShowViewInstance(view);
    const auto& camera = *manager->Layers()[0]->ViewCamera;
    Frames(2);
    EXPECT_EQ(camera.cullingMask, 0);
    EXPECT_TRUE(large.isArriving) << "it is asked for";
    large.Uploaded();
    Frames(2);
    EXPECT_EQ(camera.cullingMask, 1 << 20);
    view.CloseImmediately();

    large.isArriving = true;  // for the first time
    auto& first = Make();
    Object::Create("scene", &first.GetObject()).Add<UITextureQuad>().SetTexture(&large);
    manager->ShowViewInstance(first);
    Frames(2);
    EXPECT_EQ(manager->Layers()[0]->ViewCamera->cullingMask, 0);
    first.CloseImmediately();
    large.Uploaded();

    engine::PictureFile::All()[&large].isAway = true;
    auto& brief = Make();
    Object::Create("scene", &brief.GetObject()).Add<UITextureQuad>().SetTexture(&large);
    manager->ShowViewInstance(brief);
    Frames(2);
    brief.Close();
    Frames(2);
    EXPECT_EQ(manager->Layers()[0]->ViewCamera->cullingMask, 0) << "it does not flash up as it goes";
    engine::PictureFile::All().erase(&large);
}

TEST_F(ViewTest, WhatLiesBelowGrowsBrightSlowlyAndNotBetweenTwoViews) {
    auto& device = static_cast<engine::RecordingDevice&>(*engine::Device::Current());
    const auto light = [&device] {
        device.records.clear();
        Frames(1);
        float left = 1;
        for (auto& record : device.records)
            for (size_t i = 0; i < record.vertices.size(); i += 4)
                left *= 1 - static_cast<float>(record.vertices[i].color.a) / 255;
        return left;
    };
    const auto brightest = [&light](int frames) {
        float most = 0;
        for (int i = 0; i < frames; ++i) most = std::max(most, light());
        return most;
    };
    auto& first = Make();
    manager->ShowViewInstance(first);
    Frames(30);
    EXPECT_NEAR(light(), 0.4f, 0.01f);
    first.Close();
    Frames(11);
    EXPECT_TRUE(manager->Layers().empty());
    EXPECT_NEAR(light(), 0.8f, 0.05f) << "after two thirds of 0.3 s";
    Handle<UIView> second = Make();
    manager->ShowViewInstance(*second);
    EXPECT_LT(brightest(30), 0.85f) << "it goes on from there";
    EXPECT_NEAR(light(), 0.4f, 0.01f);

    second->Close();
    manager->ShowViewInstance(Make());
    EXPECT_LT(brightest(30), 0.55f);
    EXPECT_NEAR(light(), 0.4f, 0.01f) << "not twice as dark";

    ViewAnimationAtStackChange animation(*manager);
    auto& above = Make();
    above.GetObject().Add<ViewStackAnimationTrigger>().disableOtherBackfillQuads = true;
    manager->ShowViewInstance(above);
    EXPECT_LT(brightest(30), 0.55f);
    EXPECT_NEAR(light(), 0.4f, 0.01f) << "it darkens in place of the one that makes room";
    above.Close();
    EXPECT_LT(brightest(30), 0.45f);
    EXPECT_NEAR(light(), 0.4f, 0.01f);

    std::vector<Handle<UIView>> both;
    for (int i = 0; i < 2; ++i) {
        both.emplace_back(Make());
        both.back()->GetObject().Add<ViewStackAnimationTrigger>().disableOtherBackfillQuads = true;
        manager->ShowViewInstance(*both.back());
        Frames(30);
    }
    for (auto& view : both) {
        view->Close();
        Frames(30);
        EXPECT_NEAR(light(), 0.4f, 0.01f) << "also when one goes that lies below another one";
    }

    auto& brief = Make();
    brief.UseDefaultViewAnimator = false;
    brief.GetObject().Add<ViewStackAnimationTrigger>().disableOtherBackfillQuads = true;
    manager->ShowViewInstance(brief);
    Frames(8);
    float largestStep = 0, before = light();
    brief.Close();
    for (int i = 0; i < 30; ++i) {
        const float now = light();
        largestStep = std::max(largestStep, now - std::exchange(before, now));
    }
    EXPECT_LT(largestStep, 0.1f) << "one that was there for a moment";
    manager->CloseAll();
    EXPECT_EQ(light(), 1);
}

TEST_F(ViewTest, AViewFadesFromHowItIsSeen) {
    auto& device = static_cast<engine::RecordingDevice&>(*engine::Device::Current());
    const auto seen = [&](int frames) {  // of the lowest view, in each frame: 0 to 10
        std::string all;
        for (int i = 0; i < frames; ++i) {
            device.records.clear();
            Frames(1);
            const auto picture = manager->Layers().empty() ? nullptr : manager->Layers()[0]->ViewCamera->target;
            float part = manager->Layers().empty() ? 0 : 1;
            for (auto& record : device.records)
                if (picture && !record.target.texture && record.calls[0].texture == picture.Get())
                    part = static_cast<float>(record.vertices[0].color.a) / 255;
            all += fmt::format("{:.0f} ", part * 10);
        }
        return all;
    };
    auto& view = Make();
    view.GetObject().Add<ViewAnimatorFade>();
    Frames(1);
    manager->ShowViewInstance(view);
    EXPECT_EQ(seen(8), "2 3 5 7 8 10 10 10 ");

    ViewAnimationAtStackChange animation(*manager);
    auto& above = Make();
    above.GetObject().Add<ViewStackAnimationTrigger>();
    manager->ShowViewInstance(above);
    EXPECT_EQ(seen(8), "8 7 5 3 2 0 0 0 ") << "with all that stands beside its panel";
    EXPECT_EQ(seen(3), "0 0 0 ") << "as long as it makes room";
    above.Close();
    Frames(30);
    EXPECT_EQ(seen(1), "10 ");
    view.Close();
    EXPECT_EQ(seen(12), "8 7 5 3 2 0 0 0 0 0 0 0 ") << "nothing flashes up before it has gone";

    auto& brief = Make();
    manager->ShowViewInstance(brief);
    EXPECT_EQ(seen(4), "2 3 5 7 ");
    brief.Close();
    EXPECT_EQ(seen(4), "6 4 3 2 ") << "closed while it comes";
    Frames(30);

    const auto open = [&]() -> UIView& {
        auto& dialog = Make();
        dialog.GetObject().Add<ViewAnimatorFade>().curve = engine::Resources::Load<ViewAnimatorCurve>("UI/PopCurves");
        dialog.GetObject().Add<ViewStackAnimationTrigger>();
        manager->ShowViewInstance(dialog);
        return dialog;
    };
    open();
    Frames(30);
    auto& upper = open();
    Frames(30);
    upper.Close();
    EXPECT_EQ(seen(12), "0 0 0 0 0 0 0 0 0 2 3 5 ");
    open();
    EXPECT_EQ(seen(6), "4 3 3 2 1 0 ") << "what just comes back does not flash up as the next one opens";
    manager->CloseAll();

    engine::Texture large(1024, 1024);
    for (const bool waitsForPictures : {false, true}) {
        engine::PictureFile::All()[&large] = {.read = [] { return std::string(); }, .isAway = waitsForPictures};
        auto& early = open();
        Object::Create("scene", &early.GetObject()).Add<UITextureQuad>().SetTexture(&large);
        Frames(2);
        auto& next = open();
        Frames(2);
        large.Uploaded();
        Frames(60);
        EXPECT_EQ(early.GetTransform().LocalScale(), Vec3(0)) << "it made room before it was there";
        next.Close();
        Frames(60);
        EXPECT_EQ(early.GetTransform().LocalScale(), Vec3(1));
        EXPECT_EQ(seen(1), "10 ");
        manager->CloseAll();
    }
    engine::PictureFile::All().erase(&large);
}

TEST_F(ViewTest, AViewIsShownAnsweredByATapAndGone) {
    auto& view = Make();
    Handle<UIView> handle = view;
    std::optional<bool> answer;
    Fiber fiber(
        [](this auto, IViewPresentation& presentation, TestView& view, std::optional<bool>& answer) -> Routine<> {
            answer = co_await Ask<bool>(presentation, view, {{view.OnYes, true}, {view.OnNo, false}});
        }(*presentation, view, answer));
    Frames(30);
    EXPECT_EQ(calls, "willAppear didAppear ");
    EXPECT_EQ(manager->Layers()[0]->CameraLayer, 20);
    EXPECT_EQ(GetElementSize(view.GetObject()), Vec2(540, 960));

    Tap(540 - 200);  // two pixels are a unit
    EXPECT_FALSE(answer) << "the view is still on its way out";
    Frames(30);
    EXPECT_EQ(answer, true);
    EXPECT_EQ(calls, "willAppear didAppear didDisappear ");
    EXPECT_FALSE(handle);
    EXPECT_TRUE(manager->Layers().empty());
}

TEST_F(ViewTest, AControllerShowsATemplateAndGivesWhatItWasClosedWith) {
    DipToBlackFullScreenTransition transition(*manager);
    FullScreenManager screens(transition);
    ShowingController controller(*manager, screens);
    const auto look = engine::Template::Make("Question");
    look->Root().Add<UIElement>().mSize = {540, 960};
    look->Root().Add<TestView>();
    std::any result;
    Handle<UIView> shown;
    Fiber fiber([](this auto, ShowingController& controller, Handle<engine::Template> look, Handle<UIView>& shown,
                   std::any& result) -> Routine<> {
        result = co_await controller.ShowAndWaitForView(look, [&](UIView& view) { shown = view; });
    }(controller, *look, shown, result));
    Frames(30);
    ASSERT_TRUE(shown);
    EXPECT_EQ(controller.TopView(), shown.Get());
    shown->CloseWith(5);
    Frames(30);
    EXPECT_EQ(std::any_cast<int>(result), 5);
    {
        const ScopedView closes{controller.ShowView(*look)};
        Frames(30);
        EXPECT_TRUE(controller.TopView());
    }
    Frames(30);
    EXPECT_FALSE(controller.TopView());
}

TEST_F(ViewTest, AViewOnItsWayOutTakesNoSecondAnswer) {
    auto& below = Make();
    auto& above = Make();
    int answers = 0, belowAnswers = 0;
    On yes{above.OnYes, [&] {
               ++answers;
               above.Close();
           }};
    On no{above.OnNo, [&] { ++answers; }}, other{below.OnNo, [&] { ++belowAnswers; }};
    manager->ShowViewInstance(below);
    manager->ShowViewInstance(above);
    Frames(30);
    Tap(540 - 200);
    ASSERT_EQ(manager->Layers().size(), 2u) << "still on its way";
    engine::Input::KeyChanged(Key::Escape, true);
    engine::Input::PointerDown(engine::Input::Mouse, {540 + 200, 960});
    Frames(1);
    engine::Input::KeyChanged(Key::Escape, false);
    engine::Input::PointerUp(engine::Input::Mouse, {540 + 200, 960});
    Frames(1);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(belowAnswers, 0);
    Frames(30);
    Tap(540 + 200);
    EXPECT_EQ(belowAnswers, 1);
}

TEST_F(ViewTest, WhatMustBeReadCountsNoTapThatWasMeantForSomethingElse) {
    auto& view = Make();
    auto& button = *view.GetObject().FindChild("Yes");
    auto& priced = button.Add<AnimatedButton>();
    button.Get<UIButton>()->mustBeRead = true;
    int answers = 0;
    On yes{view.OnYes, [&] { ++answers; }};
    const auto isTakenAfter = [&](float seconds) {
        Frames(static_cast<int>(60 * seconds));
        const int before = answers;
        Tap(540 - 200);
        return answers > before;
    };
    manager->ShowViewInstance(view);
    for (int i = 0; i < 5; ++i) EXPECT_FALSE(isTakenAfter(0.25f)) << "he taps on as it comes up";
    EXPECT_TRUE(isTakenAfter(0.45f)) << "he has paused";
    EXPECT_TRUE(isTakenAfter(0.05f)) << "and knows it now";

    auto& above = Make();
    manager->ShowViewInstance(above);
    Frames(60);
    above.Close();
    while (manager->Layers().size() > 1) Frames(1);
    EXPECT_FALSE(isTakenAfter(0.2f)) << "something lay over it";
    EXPECT_TRUE(isTakenAfter(0.7f));

    priced.SetPrice(60);
    EXPECT_FALSE(isTakenAfter(0.2f)) << "it costs something else now";
    EXPECT_TRUE(isTakenAfter(0.7f));
    priced.SetPrice(59);
    EXPECT_TRUE(isTakenAfter(0.05f)) << "it gets cheaper by itself";
    priced.SetPrice(0);
    EXPECT_TRUE(isTakenAfter(0.05f)) << "it is free";
}

TEST_F(ViewTest, TheTopViewTakesTapsAndTheBackKey) {
    auto& below = Make();
    auto& above = Make();
    int belowNo = 0, aboveNo = 0;
    On a{below.OnNo, [&] { ++belowNo; }}, b{above.OnNo, [&] { ++aboveNo; }};
    manager->ShowViewInstance(below);
    manager->ShowViewInstance(above);
    Frames(30);
    EXPECT_EQ(manager->GetTopLayerView(), &above);
    Tap(540 + 200);
    engine::Input::KeyChanged(Key::Escape, true);
    Frames(2);
    engine::Input::KeyChanged(Key::Escape, false);
    EXPECT_EQ(aboveNo, 2);
    EXPECT_EQ(belowNo, 0);
    manager->MoveViewToTop(below);
    Frames(1);
    Tap(540 + 200);
    EXPECT_EQ(belowNo, 1);
}

TEST_F(ViewTest, TwoViewsClosedInOneHandlerAndAViewClosedByOthersEndTheirWaits) {
    auto& first = Make();
    auto& second = Make();
    auto firstState = manager->ShowViewInstance(first), secondState = manager->ShowViewInstance(second);
    Frames(30);
    On both{second.OnYes, [&] {
                second.Close(3);
                first.Close();
            }};
    second.OnYes.Raise();
    Frames(30);
    EXPECT_EQ(secondState->Result<int>(), 3);
    EXPECT_TRUE(firstState->ClosingResult.has_value());

    auto& third = Make();
    auto state = manager->ShowViewInstance(third);
    manager->CloseAll();
    EXPECT_EQ(state->Result<int>(-1), 0);
    Frames(2);
    EXPECT_TRUE(manager->Layers().empty());
}

TEST_F(ViewTest, AllViewsCloseOnceAlsoIfWhoHearsOfItClosesThemAgain) {
    int released = 0;
    std::vector<On> heard;
    for (int i = 0; i < 3; ++i) {
        auto& view = Make();
        heard.emplace_back(view.OnReleased, [&] {
            ++released;
            manager->CloseAll();
        });
        manager->ShowViewInstance(view);
    }
    Frames(30);
    manager->CloseAll();
    EXPECT_EQ(released, 3);
    EXPECT_TRUE(manager->Layers().empty());
}

TEST_F(ViewTest, AViewThatIsDestroyedLeavesTheTapsToTheOthers) {
    auto& below = Make();
    auto& above = Make();
    int answers = 0;
    On no{below.OnNo, [&] { ++answers; }};
    manager->ShowViewInstance(below);
    auto state = manager->ShowViewInstance(above);
    Frames(30);
    above.GetObject().Destroy();
    Frames(3);
    EXPECT_TRUE(state->ClosingResult.has_value()) << "nor does anybody wait for it";
    Tap(540 + 200);
    EXPECT_EQ(answers, 1);
}

TEST_F(ViewTest, ViewsMakeRoomForOneThatAsksForItAndComeBack) {
    ViewAnimationAtStackChange animation(*manager);
    auto show = [&](const char* name, bool triggers) -> UIView& {
        auto& view = Make();
        view.GetObject().name = name;
        view.GetObject().Add<Mover>();
        if (triggers) view.GetObject().Add<ViewStackAnimationTrigger>();
        manager->ShowViewInstance(view);
        Frames(30);
        calls.clear();
        return view;
    };
    auto moves = [](std::string all) {
        for (auto* own : {"willAppear ", "didAppear ", "didDisappear "})
            if (const size_t at = all.find(own); at != all.npos) all.erase(at, strlen(own));
        return all;
    };
    show("a", false);
    auto& b = show("b", true);
    show("c", false);
    auto& d = Make();
    d.GetObject().name = "d";
    d.GetObject().Add<ViewStackAnimationTrigger>();
    manager->ShowViewInstance(d);
    Frames(30);
    EXPECT_EQ(moves(std::exchange(calls, {})), "c:out b:out ") << "a has made room for b";
    d.Close();
    Frames(30);
    EXPECT_EQ(moves(std::exchange(calls, {})), "c:in b:in ");
    b.GetObject().Get<ViewStackAnimationTrigger>()->ignoreOtherTriggers = true;
    show("e", true).CloseImmediately();
    Frames(30);
    EXPECT_EQ(moves(calls), "c:in ");

    auto& slow = show("slow", false);
    slow.GetObject().Get<Mover>()->seconds = 0.5f;
    show("above", true).Close();
    Frames(15);
    slow.Close();
    Frames(60);
    EXPECT_TRUE(calls.contains("slow:in ") && calls.contains("slow:out ")) << calls;
    EXPECT_FALSE(calls.contains("arrived")) << "it goes out from where it is";

    show("leaves", false).GetObject().Get<Mover>()->secondsOut = 0.2f;
    auto& brief = Make();
    brief.GetObject().Add<ViewStackAnimationTrigger>();
    manager->ShowViewInstance(brief);
    Frames(3);
    brief.Close();
    auto& next = Make();
    next.GetObject().Add<ViewStackAnimationTrigger>();
    manager->ShowViewInstance(next);
    Frames(30);
    EXPECT_TRUE(calls.contains("leaves:left")) << "also if the first one has gone before";
    next.Close();
    Frames(30);

    show("waits", false).GetObject().Get<Mover>()->seconds = 0.3f;
    auto &lower = show("lower", true), &upper = show("upper", true);
    upper.Close();
    Frames(3);
    lower.Close();
    Frames(60);
    EXPECT_TRUE(calls.contains("arrived")) << "also if two above it go one after the other";
}

TEST_F(ViewTest, SettingsNameTheTemplateOfAClassAndHowViewsCome) {
    const auto settings = UIProjectSettings::Get();
    auto& authored = *engine::Template::At(settings->ViewInfoByName.at("LoadingView").AssetPath).Root().Get<UIView>();
    authored.PoolingAmount = 1;
    const Handle<UIView> view = manager->ShowView<LoadingView>()->View;
    view->Close();
    Frames(60);
    EXPECT_TRUE(view) << "it waits for its next showing";
    EXPECT_EQ(manager->ShowView<LoadingView>()->View, view);
    manager->RemoveViewFromPooling(engine::TypeOf<LoadingView>);
    Frames(60);
    EXPECT_TRUE(view) << "somebody looks at it";
    view->Close();
    Frames(60);
    EXPECT_FALSE(view);
    authored.PoolingAmount = 0;

    auto& path = settings->ViewInfoByName.at("LoadingView").AssetPath;
    const std::string usual = std::exchange(path, "SharedViewControllers/SpinnerView");
    EXPECT_THROW(manager->ShowView<LoadingView>(), std::logic_error) << "a view of another class";
    path = usual;

    ViewLayerScaleAnimation own;
    settings->defaultLayerAnimation = &own;
    EXPECT_EQ(Make().GetViewLayerAnimation(), &own);
    settings->defaultLayerAnimation = nullptr;

    ViewLayerSlideInAnimation slide;
    slide.mode = ViewLayerSlideInAnimation::Mode::Left;
    slide.orgLocalPos = {0, 40, 0};
    TestView& low = Make();
    low.UseDefaultViewAnimator = false;
    low.OverrideLayerAnimation = &slide;
    manager->ShowViewInstance(low);
    EXPECT_EQ(low.GetTransform().LocalPosition(), Vec3(-1000, 0, 0));
    Frames(60);
    EXPECT_EQ(low.GetTransform().LocalPosition(), Vec3(0, 40, 0));
    low.CloseImmediately();
}

TEST_F(ViewTest, TheRecordHasWhatWasOpenAsEachThingWasDone) {
    ActionRecord record{{}, {*manager}};
    auto &shop = Make(), &offer = Make();
    shop.GetObject().name = "Shop";
    offer.GetObject().name = "Offer";
    manager->ShowViewInstance(shop);
    manager->ShowViewInstance(offer);
    offer.CloseImmediately();
    std::string told;
    for (auto& action : record.actions)
        told += fmt::format("{} [{}] ", action.action, fmt::join(action.viewStack, ","));
    EXPECT_EQ(told, "Obtain:Shop [] Obtain:Offer [Shop] Release:Offer [Shop,Offer] ");
}

TEST_F(ViewTest, AFadeLocksInputAndGivesItBackHoweverItEnds) {
    Fiber fiber(manager->FadeCameraFrontFill(1));
    Frames(5);
    EXPECT_TRUE(UICamera::InputDisabled());
    EXPECT_GT(manager->FrontFill(), 0);
    fiber.Terminate();
    EXPECT_FALSE(UICamera::InputDisabled());
    fiber.Start(manager->FadeCameraFrontFill(1));
    Frames(30);
    EXPECT_EQ(manager->FrontFill(), 1);
    EXPECT_FALSE(UICamera::InputDisabled());
}

TEST_F(ViewTest, TheFrontFillAlsoCoversWhatIsPinned) {
    auto& skip = Make();
    skip.GetObject().Add<ManualSortingViewComponent>();
    manager->ShowViewInstance(skip);
    manager->ShowViewInstance(Make());
    manager->SetFrontFill(1);
    const float fill = engine::Scene::Find("FadeObject")->Get<engine::Camera>()->depth;
    for (auto& layer : manager->Layers()) EXPECT_GT(fill, layer->ViewCamera->depth);
}

TEST_F(ViewTest, SizesFollowTheScreen) {
    auto& view = Make();
    manager->ShowViewInstance(view);
    struct Case {
        Vec2 screen;
        float bound;
        Vec2 size;
    };
    view.OriginalSize = {1000, 2000};
    for (auto& [screen, bound, size] : std::vector<Case>{{{1080, 1920}, 0, {1125, 2000}},
                                                         {{1080, 1920}, 1100, {1100, 1955.5555f}},
                                                         {{1080, 2400}, 0, {1000, 2222.2222f}}}) {
        view.maxAjustedWidth = bound;
        EXPECT_LT(glm::distance(view.CalculateViewSizeForScreen(screen), size), 0.01f);
    }
    auto isNow = [&](Vec2 size) {
        Frames(2);
        return glm::distance(GetElementSize(view.GetObject()), size) < 0.01f;
    };
    engine::Device::SetScreenSize({1080, 2400});
    EXPECT_TRUE(isNow({1000, 2222.2222f}));
    manager->SetBottomViewZoneHeight(240);
    EXPECT_TRUE(isNow({1000, 2000}));
    manager->SetBottomViewZoneHeight(0);
    SetNotch(true);
    const float covered = 2400 * 234.f / 2436;
    EXPECT_TRUE(isNow({1000, 1000 * (2400 - covered) / 1080})) << "it keeps clear of the notch";
    SetNotch(false);
    EXPECT_TRUE(isNow({1000, 2222.2222f}));
}
