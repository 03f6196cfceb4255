#include "game/economy/RewardGrid.h"

#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace economy {

void SetSpriteForItem(const InventoryService& inventory, ui::UISprite& sprite, const std::string& item) {
    auto* metaData = inventory.GetItemMetaData(inventory.WhatIsMeantBy(item));
    if (!metaData) Log::Error("Rewards", "There is no item '{}' to show", item);
    sprite.SetAtlas(metaData ? metaData->IconAtlas : Handle<ui::UIAtlas>());
    sprite.KeepAspect = true;
    sprite.SetSprite(metaData ? metaData->IconSpriteName : "Gift");  // what only later versions know
}

std::string GetFormattedQuantity(const InventoryService& inventory, const ItemAmount& amount) {
    auto* metaData = inventory.GetItemMetaData(amount.ItemId);
    return metaData ? metaData->GetFormattedString(amount.Amount) : std::to_string(amount.Amount);
}

std::vector<views::RewardTooltip::Item> TooltipItems(const InventoryService& inventory,
                                                     const std::vector<ItemAmount>& items) {
    std::vector<views::RewardTooltip::Item> shown;
    for (auto& item : inventory.WhatCanBeGiven(items))
        if (auto* metaData = inventory.GetItemMetaData(inventory.WhatIsMeantBy(item.ItemId)))
            shown.push_back({metaData->IconSpriteName, metaData->GetFormattedString(item.Amount)});
    return shown;
}

void RewardItem::Show(const InventoryService& inventory, const ItemAmount& item) {
    if (icon) SetSpriteForItem(inventory, *icon, item.ItemId);
    if (label) label->SetText(GetFormattedQuantity(inventory, item));
}

void RewardItem::SetAlpha(float alpha) {
    if (icon) icon->SetAlpha(alpha);
    if (label) label->SetAlpha(alpha);
}

// ---- Grid ----

void RewardGrid::Initialize(const InventoryService& inventory, std::vector<ItemAmount> rewards,
                            bool overridePresetColumns) {
    if (!itemArea || !rewardItemTemplate) return;
    if (!slots.empty()) Clear();
    std::erase_if(rewards, [&](auto& item) { return !inventory.CanGive(item); });
    if (overridePresetColumns) itemArea->numColums = static_cast<int>(rewards.size());
    const float side = itemArea->Element().Size().y;
    for (size_t i = 0; i < rewards.size(); ++i) {
        auto& item = rewardItemTemplate->Create<RewardItem>(&itemArea->GetObject());
        Object& object = item.GetObject();
        object.name = std::to_string(i);
        object.transform.SetLocalPosition({0, 0, 0});
        object.SetLayerBelow(GetObject().layer);
        ui::GetElement(object)->SetSizeAndDoLayout({side, side});
        item.Show(inventory, rewards[i]);
        slots.push_back({&item, rewards[i]});
    }
    itemArea->Layout();
}

void RewardGrid::Promise(const InventoryService& inventory, std::vector<ItemAmount> rewards,
                         bool overridePresetColumns) {
    Initialize(inventory, inventory.WhatCanBeGiven(std::move(rewards)), overridePresetColumns);
}

RewardItem* RewardGrid::GetSlotRewardItem(const std::string& item) const {
    const auto found = std::ranges::find(slots, item, [](auto& slot) { return slot.Item.ItemId; });
    return found == slots.end() ? nullptr : found->RewardItem.Get();
}

Vec3 RewardGrid::GetSlotPosition(const std::string& item) const {
    auto* found = GetSlotRewardItem(item);
    return found ? found->GetTransform().Position() : Vec3{0, 0, 0};
}

void RewardGrid::RemoveSlotItem(const std::string& item) {
    for (auto& slot : slots) {
        if (slot.Item.ItemId != item || !slot.RewardItem) continue;
        slot.RewardItem->GetObject().Destroy();
        slot.RewardItem = nullptr;
    }
}

void RewardGrid::Clear() {
    slots.clear();
    if (itemArea) itemArea->GetObject().DestroyChildren();
}

// ---- Bubble ----

void RewardIndicatorBase::OnClicked() {
    if (fiber.IsTerminated() && !tooltipOpen && tooltipPivot && !closingPress.IsHeld()) fiber.Start(Toggle(true));
}

void RewardIndicatorBase::Update() {
    if (closingPress.Closes(fiber.IsTerminated() && tooltipOpen)) fiber.Start(Toggle(false));
}

Routine<> RewardIndicatorBase::Toggle(bool open) {
    constexpr float small = 0.01f;
    if (open) {
        OnTooltipShown();
        tooltipPivot->SetActive(true);
        if (auto* box = tooltipPivot->FindChild("box")) views::KeepInView(*box, GetTransform());
    }
    const Vec3 from(open ? small : 1), to(open ? 1 : small);
    co_await FiberAnimation::ScaleTransform(tooltipPivot, from, to, tooltipCurve, tooltipTime);
    if (!open && tooltipPivot) tooltipPivot->SetActive(false);
    tooltipOpen = open;
}

}  // namespace economy
