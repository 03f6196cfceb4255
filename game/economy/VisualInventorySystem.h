#pragma once

// Gives the inventory that the player sees to all counters.

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/VisualInventory.h"

namespace economy {

struct VisualInventorySystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        views::UIController& views;
    } needs;
    RewardArea rewardArea{needs.views};
    PROVIDES VisualInventory visualInventory{needs.inventory, rewardArea};
    composition::OnComponent<InventoryLabel> labels{composition::Timing::Created,
                                                    [this](auto& label) { label.StartListen(visualInventory); }};
};

}  // namespace economy
