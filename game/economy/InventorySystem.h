#pragma once

// What the player owns, with what refills and runs out by itself.

#include "game/composition/SystemComposer.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/TimedItems.h"

namespace economy {

// In the order in which they hear of changes.
struct InventorySystem : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        persistence::TimeTracker& timers;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    PROVIDES InventoryItemsDefinitions definitions;
    PROVIDES InventoryService inventoryService{definitions, needs.settings};
    PROVIDES UnlimitedItemsService unlimitedItemsService{inventoryService, needs.timers};
    PROVIDES RegenerationItemService regenerationItemService{inventoryService, needs.timers, needs.settings,
                                                             needs.life};
};

}  // namespace economy
