#include "game/features/offers/coins-multiplier/spare/MultiplierFigures.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace features::coins_multiplier {

TEST(MultiplierFiguresTest, TheyMoveAfterTheirTime) {
    engine::Clock::MakeVirtual();
    const auto skeleton = engine::SkeletonData::Parse("Appear 0.5 { }; Idle 1 { }; bone B", "Figure");
    Object& object = Object::Create("figure");
    auto& figure = object.Add<engine::SkeletalAnimation>();
    figure.data = *skeleton;
    figure.Initialize(true);
    const auto afterwards = [&](float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) engine::Application::Step(1 / 60.0f);
        return figure.AnimationName();
    };

    auto& ribbon = object.Add<ShopCoinsMultiplierAnimatedRibbon>();
    ribbon.ribbon = figure;
    ribbon.appearAnimation = "Appear";
    ribbon.idleAnimation = "Idle";
    ribbon.Animate();
    EXPECT_EQ(afterwards(0.1f), "");
    EXPECT_EQ(afterwards(0.3f), "Appear");
    EXPECT_EQ(afterwards(0.6f), "Idle");

    auto& coin = object.Add<ShopCoinsMultiplierAnimatedCoin>();
    coin.coin = figure;
    coin.shimmerAnimation = "Appear";
    coin.PauseAnimation();
    coin.PlayCoinShimmerWithDelay(1);
    EXPECT_EQ(afterwards(0.5f), "Idle");
    EXPECT_EQ(figure.timeScale, 0);
    EXPECT_EQ(afterwards(0.6f), "Appear");
    EXPECT_EQ(figure.timeScale, 1);
    engine::Scene::Clear();
}

}  // namespace features::coins_multiplier
