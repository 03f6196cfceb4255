#include "game/features/progress/win-streak/WinStreakViews.h"

#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"

namespace features::win_streak {

void WinStreakProgressWidget::ShowLocked(int levelRequired) {
    streak->SetActive(false);
    locked->SetActive(true);
    lockedText->SetText(L::Format("Unlocks at level {0}", levelRequired));
}

void WinStreakProgressWidget::Show(int wins) {
    streak->SetActive(true);
    locked->SetActive(false);
    currentStreakText->SetText(wins > 0 ? L::Format("Happy Hour x{0}", wins) : L::Get("Happy Hour"));
    for (auto& tier : tiers) tier.ring->GetObject().SetActive(false);
}

void WinStreakProgressWidget::ShowTier(size_t tier, const std::string& icon, bool isReached, bool isNew) {
    if (tier >= tiers.size()) return;
    auto& [ring, item] = tiers[tier];
    ring->GetObject().SetActive(true);
    ring->SetSprite(isReached ? reachedRing : openRing);
    item->SetSprite(icon);
    item->SetAlpha(isReached ? 1 : 0.45f);
    if (isNew) drop.Start(DropIn(&item->GetObject()));
}

Routine<> WinStreakProgressWidget::DropIn(Handle<Object> item) {
    item->transform.SetLocalScale(0);
    co_await Wait{0.5f};  // the view comes first
    co_await FiberAnimation::Animate(0, dropCurve, [item](float size) {
        if (item) item->transform.SetLocalScale(size);
    });
}

static bool AreAlike(const std::vector<ItemAmount>& a, const std::vector<ItemAmount>& b) {
    return std::ranges::equal(
        a, b, [](auto& one, auto& other) { return one.ItemId == other.ItemId && one.Amount == other.Amount; });
}

void WinStreakInfoView::Initialize(const InventoryService& inventory,
                                   const std::vector<std::vector<ItemAmount>>& rewards, int streak) {
    description->SetText(
        L::Format("Beat up to {0} levels in a row in one try and unlock powerful boosters at "
                  "the start of each level!",
                  rewards.size()));
    for (size_t first = 0, next = 1; next <= rewards.size(); ++next) {
        if (next < rewards.size() && AreAlike(rewards[next], rewards[first])) continue;
        AddRow(inventory, rewards[first], static_cast<int>(first) + 1, static_cast<int>(next), streak);
        first = next;
    }
    rewardTiersParent->DoLayout();
}

void WinStreakInfoView::AddRow(const InventoryService& inventory, const std::vector<ItemAmount>& rewards, int first,
                               int last, int streak) {
    auto& row = engine::Create<WinStreakRewardTier>("WinStreakRewardTier", &rewardTiersParent->GetObject());
    row.GetObject().SetLayerBelow(rewardTiersParent->GetObject().layer);
    row.tierIndexLabel->SetText(first == last ? std::to_string(first) : fmt::format("{} - {}", first, last));
    row.rewardGrid->Initialize(inventory, rewards, true);
    row.current->SetActive(streak >= first && streak <= last);
}

}  // namespace features::win_streak
