#pragma once

// Transactions that give at once, or not at all, for who takes a factory.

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

}  // namespace economy
