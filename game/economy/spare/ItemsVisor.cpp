#include "game/economy/spare/ItemsVisor.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"

namespace economy {

void AnimatedInventoryItemsVisor::Initialize(const InventoryService& inventory, const std::vector<ItemAmount>& items) {
    animationFiber.Terminate();
    for (auto& shown : shownItems)
        if (shown) shown->GetObject().Destroy();
    shownItems.clear();
    if (!inventoryItemsPivot) return;
    for (auto& item : items) {
        const bool isMoves = item.ItemId == InventoryItem::ExtraMoves;
        auto& source =
            isMoves && extraMovesRewardItemTemplate ? extraMovesRewardItemTemplate : genericRewardItemTemplate;
        if (!source) continue;
        auto& shown = source->Create<RewardItem>(inventoryItemsPivot.Get());
        Object& object = shown.GetObject();
        object.transform.SetLocalPosition({0, 0, 0});
        object.transform.SetLocalScale(itemCustomScale);
        object.SetLayerBelow(GetObject().layer);
        if (shown.icon) SetSpriteForItem(inventory, *shown.icon, item.ItemId);
        if (shown.label)
            shown.label->SetText(isMoves            ? fmt::format("+{}", item.Amount)
                                 : item.Amount == 1 ? ""
                                                    : GetFormattedQuantity(inventory, item));
        shown.SetAlpha(shownItems.empty() ? 1 : 0);
        shownItems.emplace_back(&shown);
    }
    if (shownItems.size() > 1) animationFiber.Start(FlipForever());
}

Routine<> AnimatedInventoryItemsVisor::FlipForever() {
    const Vec3 scale = inventoryItemsPivot->transform.LocalScale();
    const OnExit restore{[&] {  // others may be shown here next
        if (inventoryItemsPivot) inventoryItemsPivot->transform.SetLocalScale(scale);
    }};
    const auto set = [this](size_t i, float alpha) {
        if (auto& shown = shownItems[i % shownItems.size()]) shown->SetAlpha(alpha);
    };
    for (size_t i = 0;; ++i) {
        bool isTurned = false;
        co_await FiberAnimation::Animate(scaleAnimationDuration, [&](float part) {
            const float width = FiberAnimation::EvaluateNormalized(scaleAnimationCurve, part, std::abs(1 - 2 * part));
            if (inventoryItemsPivot) inventoryItemsPivot->transform.SetLocalScale({scale.x * width, scale.y, scale.z});
            if (part < 0.5f || std::exchange(isTurned, true)) return;
            set(i, 0);
            set(i + 1, 1);
        });
    }
}

}  // namespace economy
