#pragma once

// One place that flips from one reward to the next, endlessly.

#include "game/economy/RewardGrid.h"
#include "game/economy/VisualInventory.h"

namespace economy {

class COMPONENT() AnimatedInventoryItemsVisor : public engine::Component {
public:
    FIELD() Handle<engine::Template> extraMovesRewardItemTemplate;
    FIELD() Handle<engine::Template> genericRewardItemTemplate;
    FIELD() Handle<Object> inventoryItemsPivot;
    FIELD() Vec3 itemCustomScale{1, 1, 1};
    FIELD() engine::Curve scaleAnimationCurve;
    FIELD() float scaleAnimationDuration = 1.5f;

    void Initialize(const InventoryService& inventory, const std::vector<ItemAmount>& items);

protected:
    void Destroyed() override { animationFiber.Terminate(); }

private:
    Routine<> FlipForever();
    std::vector<Handle<RewardItem>> shownItems;
    Fiber animationFiber;
};

}  // namespace economy
