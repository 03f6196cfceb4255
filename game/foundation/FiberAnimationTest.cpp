#include "game/foundation/FiberAnimation.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

using namespace foundation;

namespace {

std::vector<float> Play(Routine<> routine, std::vector<float>& values, int most = 1000) {
    values.clear();
    Fiber fiber(FiberBucket::Manual);
    fiber.Start(std::move(routine));
    while (most-- > 0 && fiber.Step()) Clock::Advance(0.1f);
    return values;
}

}  // namespace

TEST(FiberAnimationTest, ValuesOverTime) {
    Clock::MakeVirtual();
    Clock::Advance(0.1f);
    std::vector<float> values;
    const auto note = [&](float value) { values.push_back(value); };
    using namespace FiberAnimation;

    EXPECT_EQ(fmt::format("{:.1f}", fmt::join(Play(Animate(0, note), values), " ")), "0.0 0.4 0.8 1.0");
    const Curve two = Curve::Linear(0, 5, 2, 7);  // two seconds long
    Play(Animate(0, two, note), values);
    EXPECT_NEAR(static_cast<int>(values.size()), 22, 1);
    EXPECT_FLOAT_EQ(values.front(), 5);
    EXPECT_FLOAT_EQ(values.back(), 7);
    Play(Animate(1, two, note), values);
    EXPECT_NEAR(static_cast<int>(values.size()), 12, 1) << "the duration holds, over the whole curve";
    EXPECT_FLOAT_EQ(values.back(), 7);
    Play(Animate(0.1f, Curve(), note, true), values);
    EXPECT_EQ(values.size(), 5u) << "a long frame counts as a thirtieth of a second";

    for (float frame : {0.1f, 0.f}) {
        Clock::SetFixedStep(frame);
        FastForwardNextAnimation = true;
        Play(Animate(0.25f, note), values, 1);
        EXPECT_FLOAT_EQ(values.back(), 1) << "in one step, also while time stands still";
        EXPECT_FALSE(FastForwardNextAnimation);
    }
    Clock::SetFixedStep(std::nullopt);
}

TEST(FiberAnimationTest, FramesStepFibers) {
    Clock::MakeVirtual();
    float part = 0;
    Fiber fiber(FiberAnimation::Animate(0.2f, [&](float f) { part = f; }));
    Application::Step(0.1f);
    Application::Step(0.1f);
    EXPECT_FLOAT_EQ(part, 0.5f);
}

TEST(FiberAnimationTest, Objects) {
    Clock::MakeVirtual();
    Clock::Advance(0.1f);
    Handle<Object> coin = Object::Create("coin");
    Fiber fiber(FiberBucket::Manual);
    fiber.Start(FiberAnimation::MoveTransform(coin, {0, 0, 0}, {10, 0, 0}, {}, 0.5f));
    fiber.StepUntilTerminated();
    EXPECT_FLOAT_EQ(coin->transform.Position().x, 10);

    fiber.Start(FiberAnimation::ShakeDecreasingLocalPosition(coin, 1, 5, 3, 1));
    fiber.Step();
    EXPECT_NE(coin->transform.Position().x, 10);
    fiber.Terminate();
    EXPECT_FLOAT_EQ(coin->transform.Position().x, 10);

    fiber.Start(FiberAnimation::RotateTransform(coin, Vec3(0), Vec3(0, 0, 90), {}, 0.5f));
    fiber.Step();
    coin->DestroyNow();
    fiber.StepUntilTerminated();
    Scene::Clear();
}
