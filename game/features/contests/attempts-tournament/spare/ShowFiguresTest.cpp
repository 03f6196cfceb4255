/*
 * Checks that a figure plays the opening made for its points and difficulty, settles into its idle
 * loop, and keeps that loop when no entry fits.
 */
#include "game/features/contests/attempts-tournament/spare/ShowFigures.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace features::contests {

TEST(ShowFiguresTest, OneComesInAsItsPointsSayAndRestsThen) {
    engine::Clock::MakeVirtual();
    const auto skeleton = engine::SkeletonData::Parse("Jump 0.5 { }; Smile 1 { }; Walk 0.5 { }; bone B", "Figure");
    auto& object = engine::Object::Create("figure");
    auto& figure = object.Add<engine::SkeletalAnimation>();
    figure.data = *skeleton;
    figure.Initialize(true);
    auto& shown = object.Add<AttemptsTournamentProgressionSkeleton>();
    shown.skeletonAnimation = figure;
    // Both entries have 10 points, so only the hard flag leads to Jump and Smile.
    shown.animations = {{"Walk", "Walk", false, 10}, {"Jump", "Smile", true, 10}};
    const auto after = [&](float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) engine::Application::Step(1 / 60.0f);
        return figure.AnimationName();
    };
    shown.Initialize(10, true);
    EXPECT_EQ(after(0.3f), "Jump");
    // 18 frames and then 24 make 0.7 s, past the 0.5 s of Jump, so the queued Smile plays.
    EXPECT_EQ(after(0.4f), "Smile");
    shown.Initialize(4, true);
    EXPECT_EQ(after(0.3f), "Smile") << "nothing is meant for these points";
    engine::Scene::Clear();
}

}  // namespace features::contests
