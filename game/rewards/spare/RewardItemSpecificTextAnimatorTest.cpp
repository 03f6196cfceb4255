#include "game/rewards/spare/RewardItemSpecificTextAnimator.h"

#include "game/feature/testing/TestGame.h"
#include "game/ui/Label.h"

namespace rewards {

TEST(RewardItemSpecificTextAnimatorTest, FliesInAfterAWhile) {
    features::TestGame game;
    auto& object = Object::Create("text");
    auto& animator = object.Add<RewardItemSpecificTextAnimator>();
    const auto at = [&](float x) {
        Object& made = Object::Create("place", &object);
        made.transform.SetPosition({x, 0, 0});
        return Handle<Object>(&made);
    };
    animator.delayBeforeStartingAnimation = 1;
    animator.spawnPosition = at(0);
    animator.bezierPivot = at(50);
    animator.endPosition = at(100);
    auto& label = Object::Create("label", &object).Add<ui::UILabel>();
    Fiber flight(animator.Animate(&label));
    game.Seconds(0.5f);
    EXPECT_FALSE(label.GetObject().IsActive());
    game.Seconds(0.7f);
    EXPECT_NEAR(label.GetTransform().Position().x, 50, 10);
    EXPECT_NEAR(label.Alpha(), 0.5f, 0.1f);
    game.Seconds(1);
    EXPECT_TRUE(flight.IsTerminated());
    EXPECT_NEAR(label.GetTransform().Position().x, 100, 0.1f);
    object.Destroy();
}

}  // namespace rewards
