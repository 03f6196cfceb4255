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

// By the service's clock, or else who sets his own forward and back would be welcomed each time.
DateTime ReengagementReward::Now() const {
    const int64_t time = needs.features.ServerTime();
    return time == 0 ? DateTime::UtcNow() : DateTime::FromUnix(static_cast<double>(time));  // 0: it was never reached
}

// He has just come, and what is planned agrees with the settings, which may arrive later than he.
bool ReengagementReward::IsNoted(const LocalStorage& record, DateTime now) const {
    constexpr double aMoment = 60;
    return record.LastVisit && std::abs(now - *record.LastVisit) < aMoment && planned == DelaysToPlan();
}

// Whether he was away for so long that it brings a gift, only the service can say. All else is noted without a line, too: who
// plays on a journey is not away.
void ReengagementReward::NoteVisit() {
    double absence = 8 * 3600;  // more than a night, or what the lowest tier asks for
    const auto tiers = Tiers();
    if (!tiers.empty()) absence = std::min<double>(absence, tiers.front().SecondsAwayRequired);
    LocalStorage record = storage.Load();
    const bool isSure = isTimeTold || needs.features.ServerTime() == 0;
    const DateTime before = record.LastVisit.value_or(Now()), now = isSure ? Now() : std::max(Now(), before);
    if (IsNoted(record, now)) return;
    const double away = std::clamp(now - before, 0.0, double(INT32_MAX));
    const bool bringsGift = !tiers.empty() && away >= tiers.front().SecondsAwayRequired;
    if (bringsGift && !isSure) return;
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
