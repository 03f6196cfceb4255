#include "game/features/contests/hard-levels/spare/RewardsAroundChest.h"

namespace features::hard_levels {

TEST(RewardsAroundChestTest, TheyStandInARing) {
    struct Case {
        int index, count;
        Vec2 place;
    };
    const float side = std::sqrt(0.75f);
    for (auto& [index, count, place] : {Case{0, 1, {0, 0}},
                                        {1, 2, {-1, 0}},
                                        {0, 3, {0, -1}},
                                        {1, 3, {side, 0.5f}},
                                        {0, 4, {0, 0}},
                                        {3, 4, {0, -1}},
                                        {2, 5, {0, 1}}})
        EXPECT_LT(glm::distance(RewardsAroundChest::GetPositionOnCircle(index, count), place), 1e-5f)
            << index << " of " << count;
}

}  // namespace features::hard_levels
