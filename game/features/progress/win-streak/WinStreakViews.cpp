#include "game/features/progress/win-streak/WinStreakViews.h"

#include "engine/scene/Template.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Sprite.h"

namespace features::win_streak {

void WinStreakProgressWidget::ShowLocked(int levelRequired) {
    streak->SetActive(false);
    locked->SetActive(true);
    lockedText->SetText(L::Format("Unlocks at level {0}", levelRequired));
}

void WinStreakProgressWidget::Show(int wins, int winsBefore, const std::vector<std::vector<std::string>>& icons) {
    streak->SetActive(true);
    locked->SetActive(false);
    currentStreakText->SetText(wins > 0 ? L::Format("Happy Hour x{0}", wins) : L::Get("Happy Hour"));

    const int count = static_cast<int>(icons.size());
    const auto part = [count](int tier) {
        return count > 0 ? static_cast<float>(tier) / static_cast<float>(count) : 0;
    };
    constexpr int atFullSize = 4;
    Handle<Object> newest;
    for (int tier = 1; tier <= count; ++tier) {
        auto& divider = tierDividerTemplate->Create<WinStreakTierDivider>();
        progressBar->PlaceTransformAtFillPosition(divider.GetObject(), part(tier), -1);
        divider.GetObject().transform.SetLocalScale(std::min(1.f, part(atFullSize)));
        divider.Show(icons[static_cast<size_t>(tier) - 1], tier <= wins);
        if (tier == wins && wins > winsBefore) newest = divider.items;
    }
    progressBar->SetFillAmount(part(wins));
    if (newest) growing.Start(Grow(winsBefore, wins, count, newest));
}

Routine<> WinStreakProgressWidget::Grow(int from, int to, int tiers, Handle<Object> newest) {
    const Handle<views::AnimatedProgressBar> bar = progressBar;
    bar->SetValue(static_cast<float>(from), tiers);
    newest->transform.SetLocalScale(0);
    co_await Wait{0.5f};  // the view comes first
    if (bar) co_await bar->Animate(from, to, tiers, 0.4f);
    audio::Sounds::Play("Gathered");
    co_await FiberAnimation::Animate(0, dropCurve, [newest](float size) {
        if (newest) newest->transform.SetLocalScale(size);
    });
}

void WinStreakTierDivider::Show(const std::vector<std::string>& added, bool isReached) {
    ring->SetSprite(isReached ? reachedRing : openRing);
    const size_t count = std::min(added.size(), icons.size());
    for (size_t i = 0; i < icons.size(); ++i) {
        icons[i]->GetObject().SetActive(i < count);
        if (i >= count) continue;
        icons[i]->SetSprite(added[i]);
        icons[i]->SetAlpha(isReached ? 1 : 0.45f);
        if (count == 1) continue;
        constexpr float apart = 19;
        auto& place = icons[i]->GetTransform();
        place.SetLocalPosition(place.LocalPosition() +
                               Vec3(apart * (static_cast<float>(i) - static_cast<float>(count - 1) / 2), 0, 0));
        place.SetLocalScale(count == 2 ? 0.66f : 0.55f);
    }
}

static bool AreAlike(const std::vector<ItemAmount>& a, const std::vector<ItemAmount>& b) {
    return std::ranges::equal(
        a, b, [](auto& one, auto& other) { return one.ItemId == other.ItemId && one.Amount == other.Amount; });
}

void WinStreakInfoView::Initialize(const InventoryService& inventory,
                                   const std::vector<std::vector<ItemAmount>>& rewards, int streak) {
    description->SetText(
        L::Format("Beat up to {0} levels in a row in one try and unlock powerful boosters at the start of each level!",
                  rewards.size()));
    // A longer streak brings what the last tier does.
    const int reached = std::min(streak, static_cast<int>(rewards.size()));
    for (size_t first = 0, next = 1; next <= rewards.size(); ++next) {
        if (next < rewards.size() && AreAlike(rewards[next], rewards[first])) continue;
        AddRow(inventory, rewards[first], static_cast<int>(first) + 1, static_cast<int>(next), reached);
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
