#include "game/features/gifts/reengagement-reward/ReengagementReward.h"

#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/feature/RewardsText.h"
#include "game/foundation/Localization.h"

namespace features::reengagement_reward {

bool ReengagementReward::IsAvailable() const {
    return config->Enabled && needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired;
}

std::vector<RewardTier> ReengagementReward::Tiers() const {
    auto tiers = config->RewardTiers;
    std::ranges::stable_sort(tiers, {}, &RewardTier::SecondsAwayRequired);
    return tiers;
}

std::optional<ReengagementReward::DueReward> ReengagementReward::GetRewards() const {
    const auto lastVisit = storage.Load().LastVisit;
    if (!IsAvailable() || !lastVisit) return std::nullopt;
    const double away = std::clamp(DateTime::UtcNow() - *lastVisit, 0.0, double(INT32_MAX));
    std::optional<DueReward> due;
    for (int index = 0; auto& tier : Tiers()) {
        if (away >= tier.SecondsAwayRequired) due = {tier, index, static_cast<int>(away)};
        ++index;
    }
    return due;
}

void ReengagementReward::Reset() {
    LocalStorage record = storage.Load();
    for (auto& id : record.ScheduledNotificationIds) needs.notifications.CancelNotification(id);
    record = {.LastVisit = DateTime::UtcNow()};
    if (IsAvailable())
        for (auto& tier : Tiers()) {
            const std::string id = fmt::format("reengagementReward{}", record.ScheduledNotificationIds.size());
            record.ScheduledNotificationIds.push_back(id);
            needs.notifications.ScheduleNotification(
                {.Id = id,
                 .UtcWhen = record.LastVisit->AddSeconds(tier.SecondsAwayRequired),
                 .Body = L::Get("We miss you! 💔 Come back for free gifts and new adventures 🎁"),
                 .CustomData = {{"originId", "ReengagementReward"}}});
        }
    storage.Save(record);
}

Routine<> ReengagementReward::Claim() {
    const auto due = GetRewards();
    if (!due) co_return Reset();
    auto& view = Create<views::UIView>("ReengagementReward/ReengagementRewardView");
    needs.views.ShowView(view);  // stays behind the gift
    views::ScopedView closes{&view};
    needs.analytics.LogEvent(ReengagementRewardClaimedEvent{
        .Tier = due->index + 1, .DaysAway = due->secondsAway / 86'400, .Rewards = RewardsText(due->tier.Items)});
    auto granted = needs.rewards.Grant(due->tier.Items, "ReengagementReward");
    Reset();  // with the gift, so that nobody gets it twice
    DefaultGiftRewardData gift;
    gift.BlockOtherViews = false;
    gift.AreLabelsHidden = true;
    co_await needs.rewards.Show(granted, gift);
}

}  // namespace features::reengagement_reward
