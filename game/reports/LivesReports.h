#pragma once

// The player looks after his lives.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/VisualInventory.h"
#include "game/home/MapButtons.h"

namespace reports {

// Logged when the user clicks the lives inventory button.
struct EVENT("livesInventoryButtonClicked", "Inventory") LivesInventoryButtonClickedEvent : analytics::BasicEvent {
    int ItemAmount = 0;  // How many lives does the user currently have?
};

struct LivesReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        home::LivesButton& button;
        economy::VisualInventory& inventory;
    } needs;
    On clicked{needs.button.Clicked, [this] {
                   needs.analytics.LogEvent(LivesInventoryButtonClickedEvent{
                       .ItemAmount = needs.inventory.GetVisualAmount(economy::InventoryItem::Life)});
               }};
};

}  // namespace reports
