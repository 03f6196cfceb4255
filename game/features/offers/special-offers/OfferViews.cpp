#include "game/features/offers/special-offers/OfferViews.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/Items.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::offers {

void LabelConfig::Show(ui::UILabel& label, const std::string& text) const {
    label.GetObject().SetActive(!text.empty());
    label.SetText(text);
    Colour(label);
}

void LabelConfig::Colour(ui::UILabel& label) const {
    const auto add = [&label](ui::LabelEffect effect) {  // to what it has
        label.effectStyle =
            static_cast<ui::LabelEffect>(static_cast<int>(label.effectStyle) | static_cast<int>(effect));
    };
    if (OverrideColor) {
        label.useGradient = false;
        label.SetColor(LabelColor);
    }
    if (OverrideStrokeColor) {
        label.strokeColor = StrokeColor;
        label.strokeSize = {4, 4};
        add(ui::LabelEffect::Outline);
    }
    if (EnableShadow) {
        label.effectColor = {0, 0, 0, 1};
        label.effectSize = {5, 5};
        add(ui::LabelEffect::Shadow);
    }
    label.MarkAsChanged();
}

static const char* LayoutOf(const InventoryService& inventory, const std::vector<ItemAmount>& rewards, size_t coins) {
    const bool hasBoosters = std::ranges::any_of(rewards, [&](auto& reward) {
        return inventory.GetItemMetaData<BoosterMetaData>(reward.ItemId) ||
               inventory.GetItemMetaData<UnlimitedItemMetaData>(reward.ItemId);
    });
    if (coins == rewards.size()) return "SpecialOffers/RewardLayoutCoinsOnly";
    if (coins > 0) return "SpecialOffers/RewardLayoutBoostersAndCoins";
    return hasBoosters ? "SpecialOffers/RewardLayoutBoostersOnly"
                       : "SpecialOffers/RewardLayoutFeatureSpecificItemsOnly";
}

void NameCoinsPlainly(const RewardGrid& grid) {
    for (auto& [shown, item] : grid.GetSlotItems())
        if (shown && item.ItemId == InventoryItem::Coin) shown->label->SetText(L::FormatNumber(item.Amount));
}

void ShowInOneRow(RewardGrid& row, const InventoryService& inventory, const std::vector<ItemAmount>& items,
                  size_t fitting) {
    const float size = static_cast<float>(fitting) / static_cast<float>(std::max(items.size(), fitting));
    auto& area = row.itemArea->Element();
    area.SetSize({area.Size().x / size, area.Size().y});
    row.Promise(inventory, items, true);
    NameCoinsPlainly(row);
    area.GetTransform().SetLocalScale(size);
}

RewardLayout& RewardLayout::Create(const InventoryService& inventory, const std::vector<ItemAmount>& rewards,
                                   engine::Object& parent) {
    std::vector<ItemAmount> others = rewards;
    const size_t coins = std::erase_if(others, [](auto& reward) { return reward.ItemId == InventoryItem::Coin; });
    auto& layout = engine::Create<RewardLayout>(LayoutOf(inventory, rewards, coins), &parent);
    layout.GetObject().SetLayerBelow(parent.layer);
    if (layout.coins) layout.coins->SetText(L::FormatNumber(ItemAmount::GetAmount(rewards, InventoryItem::Coin)));
    if (layout.grid) ShowInOneRow(*layout.grid, inventory, others, coins > 0 ? 3 : 4);
    return layout;
}

}  // namespace features::offers
