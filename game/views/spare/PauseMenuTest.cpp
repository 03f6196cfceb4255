#include "game/views/spare/PauseMenu.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Button.h"
#include "game/ui/Sprite.h"

namespace views {

TEST(PauseMenuTest, TheSkinShowsWhatIsOnAndButtonsRideOnTheBones) {
    engine::Clock::MakeVirtual();
    engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
    auto data = engine::SkeletonData::Parse(
        "bone Root; bone Left at -40 10; bone Right at 40 10; slot L on Left; slot R on Right; skin 0, 1, 4, 5; Toggle "
        "1 { }",
        "Menu.skeleton");
    Object& menu = Object::Create("Menu");
    menu.SetActive(false);
    Object& figure = Object::Create("Figure", &menu);
    figure.transform.SetLocalPosition({0, 100, 0});
    auto& skeleton = figure.Add<engine::SkeletalAnimation>();
    skeleton.data = data.get();
    auto& pause = menu.Add<PauseMenu>();
    pause.skeletonAnimation = &skeleton;
    std::vector<Object*> spots;
    for (auto [bone, slot, mask] : {std::tuple("Left", "L", 1), std::tuple("Right", "R", 4)}) {
        Object& spot = Object::Create(bone, &menu);
        Object& on = Object::Create("on", &spot);
        on.Add<ui::UISprite>();
        on.Add<ui::UIButton>();
        spots.push_back(&spot);
        pause.pivots.push_back({bone, slot, &spot, "Toggle", "on", mask});
    }
    menu.SetActive(true);
    const auto skin = [&] {
        engine::Application::Step(1 / 60.f);
        return skeleton.GetSkeleton().SkinName();
    };
    EXPECT_EQ(skin(), "5");
    EXPECT_EQ(spots[1]->transform.Position(), Vec3(40, 110, 0));
    spots[1]->Children().front()->SetActive(false);
    EXPECT_EQ(skin(), "1");
    spots[0]->Children().front()->Get<ui::UIButton>()->FireEvent();
    EXPECT_EQ(skeleton.AnimationName(), "Toggle");
    engine::Scene::Clear();
    engine::Device::SetCurrent(nullptr);
}

}  // namespace views
