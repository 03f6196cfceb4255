#pragma once

// For a view that hands its rewards on to the next one: the pictures leave the grid, and stay where they are on the screen.

#include "game/economy/RewardGrid.h"

namespace economy {

inline std::vector<Handle<RewardItem>> EmptySlots(RewardGrid& grid) {
    std::vector<Handle<RewardItem>> taken;
    for (auto& slot : grid.GetSlotItems()) {
        if (!slot.RewardItem) continue;
        slot.RewardItem->GetObject().SetParent(nullptr, engine::Keep::World);
        taken.push_back(slot.RewardItem);
    }
    grid.Clear();
    return taken;
}

}  // namespace economy
