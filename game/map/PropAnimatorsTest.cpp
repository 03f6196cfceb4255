#include "game/map/PropAnimators.h"

#include "game/map/MapTestTypes.h"

using namespace map;

TEST(PropAnimatorsTest, PiecesComeOneAfterTheOtherAndAreWholeAgainWhenCutShort) {
    TestMap world;
    Object& fence = world.AddArea("Fence", R"(object area
    object Near 100,0,0
    object Middle 300,0,0
    object Far 500,0,0)");
    auto& bounce = fence.Add<PropBounceAnimation>();
    bounce.Duration = 1;
    bounce.SquashAmount = {1, 0.5f, 1};
    bounce.BounceOffset = {0, 10, 0};
    auto& animator = fence.Add<PropChildrenAnimator>();
    animator.buildDelayCalculator = fence.Add<DistanceDelayCalculator>();
    auto seen = [&] {
        std::string names;
        for (auto& child : fence.Children())
            if (child->IsActive()) names += child->name + " ";
        return names;
    };

    Fiber building{FiberBucket::Update};
    building.Start(animator.Build(false));
    world.Pass(0.5f);
    EXPECT_EQ(seen(), "Near ");
    EXPECT_NEAR(fence.FindChild("Near")->transform.LocalScale().y, 0.75f, 0.05f);
    world.Pass(0.6f);
    EXPECT_EQ(seen(), "Near Middle ");
    building.Terminate();
    EXPECT_EQ(seen(), "Near Middle Far ");
    for (auto& child : fence.Children()) {
        EXPECT_EQ(child->transform.LocalScale(), Vec3(1));
        EXPECT_EQ(child->transform.LocalPosition().y, 0);
    }
}
