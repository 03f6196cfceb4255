#pragma once

// Ways to give and to show rewards that work, and that nobody needs yet.

#include "game/economy/RewardGrid.h"
#include "game/economy/VisualInventory.h"

namespace economy {

class InventoryItemTransactionFactory final : public IInventoryTransactionFactory {
public:
    InventoryItemTransactionFactory() = default;
    std::shared_ptr<InventoryItemTransaction> CreateTransaction() override {
        return std::make_shared<InventoryItemTransaction>();
    }
};

class InventoryTransactionFactory final : public IInventoryTransactionFactory {
public:
    explicit InventoryTransactionFactory(InventoryService& inventory) : inventory(inventory) {}
    std::shared_ptr<InventoryItemTransaction> CreateTransaction() override {
        return std::make_shared<InventoryTransaction>(inventory);
    }

private:
    InventoryService& inventory;
};

// Flips from one reward to the next, endlessly.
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
