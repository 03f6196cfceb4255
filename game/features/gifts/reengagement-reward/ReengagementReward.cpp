#include "game/features/gifts/reengagement-reward/ReengagementReward.h"

#include "engine/base/Durations.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/RewardsText.h"
#include "game/foundation/Localization.h"

namespace features::reengagement_reward {

bool ReengagementReward::IsAvailable() const {
    return config->Enabled && needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired;
}

std::vector<RewardTier> ReengagementReward::Tiers() const {
    auto tiers = config->RewardTiers;
    std::erase_if(tiers, [](auto& tier) { return tier.SecondsAwayRequired < 1; });  // it would be given at each return
    std::ranges::stable_sort(tiers, {}, &RewardTier::SecondsAwayRequired);
    return tiers;
}

std::optional<ReengagementReward::DueReward> ReengagementReward::GetRewards() const {
    const int away = storage.Load().SecondsAway;
    if (!IsAvailable() || away == 0) return std::nullopt;
    std::optional<DueReward> due;
    for (int index = 0; auto& tier : Tiers()) {
        if (away >= tier.SecondsAwayRequired) due = {tier, index, away};
        ++index;
    }
    return due;
}

std::vector<int> ReengagementReward::DelaysToPlan() const {
    std::vector<int> delays;
    if (IsAvailable())
        for (auto& tier : Tiers()) delays.push_back(tier.SecondsAwayRequired);
    return delays;
}

// By the service's clock, or else who sets his own forward and back would be welcomed each time. None until it has answered.
std::optional<DateTime> ReengagementReward::Now() const {
    const int64_t time = needs.features.ServerTime();
    if (time == 0) return DateTime::UtcNow();  // it was never reached
    return isTimeTold ? std::optional(DateTime::FromUnix(static_cast<double>(time))) : std::nullopt;
}

// He has just come, and what is planned agrees with the settings, which may arrive later than he.
bool ReengagementReward::IsNoted(const LocalStorage& record, DateTime now) const {
    constexpr double aMoment = 60;
    return record.LastVisit && std::abs(now - *record.LastVisit) < aMoment && planned == DelaysToPlan();
}

void ReengagementReward::NoteVisit() {
    double absence = 8 * 3600;  // more than a night, or what the lowest tier asks for
    for (auto& tier : Tiers()) absence = std::min<double>(absence, tier.SecondsAwayRequired);
    LocalStorage record = storage.Load();
    const auto now = Now();
    if (!now || IsNoted(record, *now)) return;
    const double away = std::clamp(*now - record.LastVisit.value_or(*now), 0.0, double(INT32_MAX));
    if (away >= absence && away > 0) record.SecondsAway = IsAvailable() ? static_cast<int>(away) : 0;
    record.LastVisit = now;
    ScheduleNotifications(record);
    storage.Save(record);
}

void ReengagementReward::ScheduleNotifications(LocalStorage& record) {
    for (auto& id : record.ScheduledNotificationIds) needs.notifications.CancelNotification(id);
    record.ScheduledNotificationIds.clear();
    planned = DelaysToPlan();
    for (const int delay : *planned) {
        const std::string id = fmt::format("reengagementReward{}", record.ScheduledNotificationIds.size());
        record.ScheduledNotificationIds.push_back(id);
        needs.notifications.ScheduleNotification(
            {.Id = id,
             .UtcWhen = DateTime::UtcNow().AddSeconds(delay),
             .Body = L::Get("We miss you! 💔 Come back for free gifts and new adventures 🎁"),
             .CustomData = {{"originId", "ReengagementReward"}}});
    }
}

void ReengagementReward::Forget() {
    LocalStorage record = storage.Load();
    record.SecondsAway = 0;
    storage.Save(record);
}

Routine<> ReengagementReward::Claim() {
    NoteVisit();
    const auto due = GetRewards();
    if (!due) co_return;
    auto& view = Create<views::UIView>("ReengagementReward/ReengagementRewardView");
    needs.views.ShowView(view);  // stays behind the gift
    views::ScopedView closes{&view};
    needs.analytics.LogEvent(ReengagementRewardClaimedEvent{
        .Tier = due->index + 1, .DaysAway = due->secondsAway / oneDay, .Rewards = RewardsText(due->tier.Items)});
    auto granted = needs.rewards.Grant(due->tier.Items, "ReengagementReward");
    Forget();  // with the gift, so that nobody gets it twice

    // Who gets nothing is welcome all the same.
    if (granted->GetItems().empty()) co_return co_await Wait{2};
    DefaultGiftRewardData gift;
    gift.BlockOtherViews = false;
    gift.AreLabelsHidden = true;
    co_await needs.rewards.Show(granted, gift);
}

}  // namespace features::reengagement_reward
