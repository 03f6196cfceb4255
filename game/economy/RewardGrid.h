#pragma once

// Rewards in a view: one beside the other in a grid, or in a bubble that a tap opens.

#include "game/economy/Items.h"
#include "game/foundation/Routine.h"
#include "game/views/Tooltips.h"

namespace economy {

class InventoryService;

using engine::Object;

// The picture of an item and its amount: "x3", "1h30m".
void SetSpriteForItem(const InventoryService& inventory, ui::UISprite& sprite, const std::string& item);
std::string GetFormattedQuantity(const InventoryService& inventory, const ItemAmount& amount);
// For a bubble that shows them; without those that are not defined.
std::vector<views::RewardTooltip::Item> TooltipItems(const InventoryService& inventory,
                                                     const std::vector<ItemAmount>& items);

// What one gets, with its amount; a kind `good` has one.
class COMPONENT() REQUIRES(ui::UIElement) RewardItem : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UILabel> label;
    void Show(const InventoryService& inventory, const ItemAmount& item);
    void SetAlpha(float alpha);
};

class COMPONENT() REQUIRES(ui::UIElement) RewardGrid : public engine::Component {
public:
    struct RewardGridSlot {
        Handle<RewardItem> RewardItem;
        ItemAmount Item;
    };
    FIELD() Handle<ui::UIGridLayout> itemArea;
    FIELD() Handle<engine::Template> rewardItemTemplate;

    // Without what only later versions know.
    void Initialize(const InventoryService& inventory, std::vector<ItemAmount> rewards,
                    bool overridePresetColumns = false);  // true: all in one row
    // The same before he has got them: with coins in place of what he has already.
    void Promise(const InventoryService& inventory, std::vector<ItemAmount> rewards,
                 bool overridePresetColumns = false);
    const std::vector<RewardGridSlot>& GetSlotItems() const { return slots; }
    Vec3 GetSlotPosition(const std::string& item) const;  // in the world; zero if it shows no such item
    RewardItem* GetSlotRewardItem(const std::string& item) const;
    void RemoveSlotItem(const std::string& item);  // its pictures; the slots stay
    void Clear();

private:
    std::vector<RewardGridSlot> slots;
};

// Opens a bubble when it is tapped, and closes it at the next touch.
class RewardIndicatorBase : public engine::Component {
public:
    FIELD() Handle<Object> tooltipPivot;  // its "box" keeps within the view
    FIELD() engine::Curve tooltipCurve;
    FIELD() float tooltipTime = 0.18f;
    HANDLER void OnClicked();

protected:
    virtual void OnTooltipShown() {}  // may fill it
    void Update() override;
    void Destroyed() override { fiber.Terminate(); }

private:
    Routine<> Toggle(bool open);
    bool tooltipOpen = false;
    views::ClosingPress closingPress;
    Fiber fiber;
};

}  // namespace economy
