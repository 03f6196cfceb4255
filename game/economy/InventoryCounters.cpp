#include "game/economy/InventoryCounters.h"

#include "game/economy/VisualInventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/views/UIController.h"

namespace economy {

void InventoryLabel::StartListen(VisualInventory& inventory) {
    visualInventory = &inventory;
    if (!label) label = GetObject().FindBelow<ui::UILabel>(engine::Inactive::Include);
    changed = On(inventory.VisualInventoryChanged, [this](const std::string& item) {
        if (item == inventoryType) UpdateLabel();
    });
    landed = On(inventory.ItemLanded, [this](const std::string& item) {
        if (item == inventoryType && IsActiveAndEnabled()) pulse.Start(Pulse());
    });
    UpdateLabel();
}

Routine<> InventoryLabel::Pulse() {
    constexpr float larger = 0.35f;
    Handle<Object> icon = GetObject().FindChild("icon");
    co_await FiberAnimation::Animate(0.25f, [icon](float part) {
        if (icon) icon->transform.SetLocalScale(1 + larger * (1 - part) * (1 - part));
    });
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

const std::string& InventoryCollectTarget::TypeToCollect() const {
    auto* label = typeToCollect.empty() ? GetObject().FindAbove<InventoryLabel>() : nullptr;
    return label ? label->inventoryType : typeToCollect;
}

RewardArea::RewardArea(views::UIController& views) {
    created = On(views.ViewCreated, [this](views::UIView& view) { RegisterTarget(view.GetObject()); });
    destroyed = On(views.ViewDestroyed, [this](views::UIView& view) { UnregisterTarget(view.GetObject()); });
}

InventoryCollectTarget* RewardArea::GetTargetPosition(const std::string& item) const {
    InventoryCollectTarget* best = nullptr;
    int layer = -1;
    for (auto& view : targets) {
        if (!view || view->layer <= layer) continue;
        auto all = view->FindAllBelow<InventoryCollectTarget>();
        const auto found = std::ranges::find(all, item, [](auto* target) { return target->TypeToCollect(); });
        if (found == all.end()) continue;
        best = *found;
        layer = view->layer;
    }
    return best;
}

}  // namespace economy
