#pragma once

// What the last chest of the trail holds, in a ring around it. Today it comes through the rewards' own window (game/rewards).
//
//     around.InitializeRewards(inventory, last.Items);
//     co_await around.ScaleRewardsIn();

#include "game/economy/RewardGrid.h"

namespace features::hard_levels {

class COMPONENT() RewardsAroundChest : public engine::Component {
public:
    FIELD() Handle<ui::UIElement> rewardsParent;  // as large as the ring
    FIELD() Handle<engine::Template> rewardItemTemplate;
    FIELD() engine::Curve scaleCurve;
    void InitializeRewards(const economy::InventoryService& inventory, const std::vector<economy::ItemAmount>& items);
    Routine<> ScaleRewardsIn();
    static Vec2 GetPositionOnCircle(int index,
                                    int count);  // one alone, and the first of four or more, is in the middle

private:
    Vec3 fullScale{1, 1, 1};
};

}  // namespace features::hard_levels
