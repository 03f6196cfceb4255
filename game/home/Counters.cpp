#include "game/home/Counters.h"

#include "game/foundation/Localization.h"

namespace home {

void InventoryLabel::StartListen(IVisualInventory& inventory) {
    visualInventory = &inventory;
    if (!label) label = GetObject().FindBelow<ui::UILabel>(engine::Inactive::Include);
    changed = On(inventory.VisualInventoryChanged, [this](const std::string& item) {
        if (item == inventoryType) UpdateLabel();
    });
    UpdateLabel();
}

void InventoryLabel::SetBaseValueToCurrent() {
    if (visualInventory) BaseValue = visualInventory->GetVisualAmount(inventoryType);
    UpdateLabel();
}

void InventoryLabel::UpdateLabel() {
    if (label && visualInventory)
        label->SetText(L::FormatNumber(visualInventory->GetVisualAmount(inventoryType) - BaseValue));
    if (AmountChanged) AmountChanged();
}

}  // namespace home
