#include "game/features/contests/level-rush/LevelPresents.h"

namespace features::level_rush {

static GiftRewardTier GetGiftRewardTier(int index) {
    using enum GiftRewardTier;
    constexpr std::array tiers{Bronze, Silver, Gold};
    return index < std::ssize(tiers) ? tiers[static_cast<size_t>(index)] : Diamond;
}

void LevelPresents::Take(const LevelRewards& all, RewardTrack track) {
    for (int step : track.TakeAll())
        taken.push_back({step, step + 1 == track.Count(), rewards.Grant(all[static_cast<size_t>(step)].Items, tag)});
}

void LevelPresents::GiveRest(const LevelRewards& all, RewardTrack track) {
    for (int step : track.TakeAll()) gifts.Give(all[static_cast<size_t>(step)].Items, tag, title);
}

void LevelPresents::TakeBack(InventoryService& inventory, const LevelRewards& all, std::vector<int>& twice) const {
    for (const int step : std::exchange(twice, {}))
        if (step >= 0 && step < std::ssize(all))
            features::TakeBack(inventory, all[static_cast<size_t>(step)].Items, tag);
}

Routine<> LevelPresents::Open(LastChest lastChest) {
    for (auto& present : std::exchange(taken, {})) {
        DefaultGiftRewardData gift;
        gift.RewardTier = GetGiftRewardTier(present.index);
        gift.BlockOtherViews = false;
        if (present.isLast && lastChest) gift.CustomVisualGift = lastChest();
        co_await rewards.Show(present.items, gift);
    }
}

bool IsRunning(liveops::FeatureManager& features, const std::string& type) {
    auto* handler = features.FindHandler(type);
    return handler && features.HasActiveFeature(*handler);
}

}  // namespace features::level_rush
