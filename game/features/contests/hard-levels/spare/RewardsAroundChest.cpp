#include "game/features/contests/hard-levels/spare/RewardsAroundChest.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/Element.h"

namespace features::hard_levels {

Vec2 RewardsAroundChest::GetPositionOnCircle(int index, int count) {
    const bool hasMiddle = count >= 4 || count == 1;
    if (hasMiddle && index == 0) return {0, 0};
    const int around = hasMiddle ? count - 1 : count;
    const float angle = glm::radians(static_cast<float>((around >= 3 ? -90 : 0) + 360 / around * index));
    return {std::cos(angle), std::sin(angle)};
}

void RewardsAroundChest::InitializeRewards(const economy::InventoryService& inventory,
                                           const std::vector<economy::ItemAmount>& items) {
    engine::Object& ring = rewardsParent->GetObject();
    ring.DestroyChildren();
    for (int i = 0; i < std::ssize(items); ++i) {
        auto& item = rewardItemTemplate->Create<economy::RewardItem>(&ring);
        item.GetObject().SetLayerBelow(GetObject().layer);
        item.GetTransform().SetLocalPosition(
            {rewardsParent->Size() * 0.5f * GetPositionOnCircle(i, static_cast<int>(std::ssize(items))), 0});
        item.Show(inventory, items[static_cast<size_t>(i)]);
    }
    fullScale = ring.transform.LocalScale();
    ring.transform.SetLocalScale(0);
}

Routine<> RewardsAroundChest::ScaleRewardsIn() {
    GetObject().SetActive(true);
    co_await FiberAnimation::ScaleTransform(&rewardsParent->GetObject(), Vec3(0), fullScale, scaleCurve, 1);
}

}  // namespace features::hard_levels
