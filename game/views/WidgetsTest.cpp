#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/views/SharedViews.h"
#include "game/views/Tooltips.h"

using namespace views;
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

    On fibers{Application::Fibers, [] { FiberCtrl::ForceUpdate(); }};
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
}

TEST_F(WidgetsTest, PartsOfAKindFollowTheSizeThatATemplateGivesIt) {
    auto& view = engine::Resources::Load<Template>("Devtools/WidgetsView")->Create<UIView>();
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
    auto& view = engine::Resources::Load<Template>("Devtools/WidgetsView")->Create<UIView>();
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
