#include "game/features/fair/album/spare/StagesSweep.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace features::album {

TEST(StagesSweepTest, ItComesBackFromTheLastStep) {
    engine::Clock::MakeVirtual();
    Object& object = Object::Create("stages");
    object.Add<ui::UIElement>().mSize = {300, 100};
    const Handle<ui::UIListPanel> stages = object.Add<ui::UIListPanel>();
    stages->BeginAdding();
    for (int i = 0; i < 12; ++i) {
        auto& element = Object::Create("stage").Add<ui::UIElement>();
        element.mSize = {100, 100};
        stages->AddToContent(element);
    }
    stages->EndAdding();
    stages->SetScrollToItem(4);
    const float here = stages->ActualScrollOffset().x;
    const Fiber sweep(ShowcaseStages(stages));
    const auto goOn = [](float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) engine::Application::Step(1 / 60.0f);
    };
    goOn(0.1f);
    EXPECT_LT(stages->ActualScrollOffset().x, here - 300);
    goOn(1);
    EXPECT_FALSE(sweep.IsTerminated());
    goOn(0.2f);
    EXPECT_TRUE(sweep.IsTerminated());
    EXPECT_NEAR(stages->ActualScrollOffset().x, here, 0.01f);
    engine::Scene::Clear();
}

}  // namespace features::album
