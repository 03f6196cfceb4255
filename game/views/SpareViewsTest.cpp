#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Element.h"
#include "game/ui/UICamera.h"
#include "game/views/spare/EventAnimator.h"
#include "game/views/spare/MaterialUVModifier.h"
#include "game/views/spare/ViewSwitching.h"

namespace views {
namespace {

class SpareViewsTest : public testing::Test {
protected:
    SpareViewsTest() {
        engine::Clock::MakeVirtual();
        engine::Input::Reset();
        engine::Device::SetScreenSize({720, 1080});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        manager.emplace();
    }
    ~SpareViewsTest() override {
        manager.reset();
        ui::UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(1 / 60.f);
    }
    static UIView& MakeView() {
        Object& object = Object::Create("View");
        object.SetActive(false);
        object.Add<ui::UIElement>().mSize = {640, 960};
        return object.Add<UIView>();
    }
    std::optional<UIViewManager> manager;
};

}  // namespace

TEST_F(SpareViewsTest, OneViewTakesThePlaceOfAllOthersBehindBlack) {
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
    Frames(60);
    EXPECT_FALSE(switching.IsFading());
    EXPECT_EQ(told, "switch black over 2 ");
    EXPECT_EQ(manager->Layers().size(), 1u);
    EXPECT_EQ(manager->GetTopLayerView(), &next);
    EXPECT_EQ(manager->FrontFill(), 0);
}

TEST_F(SpareViewsTest, WhatIsNoButtonMovesWhileItIsTouched) {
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

TEST_F(SpareViewsTest, APictureMovesOnItsMaterial) {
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
}

}  // namespace views
