#include "game/features/gifts/daily-reward/DailyReward.h"

#include "engine/base/Durations.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"

namespace features::daily_reward {

template <class Entry> static int HighestDay(const std::vector<Entry>& entries) {
    int highest = 0;
    for (auto& entry : entries) highest = std::max(highest, entry.Day);
    return highest;
}
template <class Entry> static const Entry* Find(const std::vector<Entry>& entries, int day) {
    const auto found = std::ranges::find(entries, day, &Entry::Day);
    return found == entries.end() ? nullptr : &*found;
}
static int WholeDays(double seconds) { return static_cast<int>(seconds / oneDay); }

int DailyReward::NumberOfDays() const { return HighestDay(config->DailyRewardsList.Rewards); }
int DailyReward::LastMilestone() const { return HighestDay(config->MilestoneRewards); }

// Whoever has taken the last gift of a round, or more than there are now, begins a new one.
int DailyReward::NextDay() const { return ShortDay() >= NumberOfDays() ? 1 : ShortDay() + 1; }
int DailyReward::MilestoneDay() const { return LongDay() >= LastMilestone() ? 0 : LongDay(); }
int DailyReward::MilestoneDayAfter(int days) const { return std::min(MilestoneDay() + days, LastMilestone()); }

std::vector<ItemAmount> DailyReward::GiftOf(int day) const {
    auto* entry = Find(config->DailyRewardsList.Rewards, day);
    return entry ? entry->Rewards : std::vector<ItemAmount>{};
}

bool DailyReward::IsThereOne(DateTime now) const {
    const int level = levels.GetFarthestUnlockedHumanNumber();
    const bool hasLevel = level >= std::min(config->LevelRequired, levels.NumberOfAvailableLevels());
    return config->FeatureEnabled && hasLevel && NumberOfDays() > 0 && !WasTaken(now);
}

bool DailyReward::WasTaken(DateTime now) const { return now.Date() <= state->LastLoggedIn.Date(); }

// Two calendar days are forgiven as long as they are less than 48 hours.
bool DailyReward::HasMissedDays(DateTime now) const {
    const bool hasEverComeBefore = state->LastLoggedIn > DateTime();
    return hasEverComeBefore && WholeDays(now - state->LastLoggedIn) >= 2;
}

int DailyReward::TodaysDay(DateTime now) const { return NextDay() - 1 + WholeDays(now - state->LastLoggedIn); }
Days DailyReward::LostDays(DateTime now) const { return {NextDay(), std::min(TodaysDay(now), NumberOfDays())}; }

void DailyReward::NoteBought(Days lost) {
    state->BoughtDays = lost.Count();
    state.Save();
}

Days DailyReward::BoughtOf(Days lost) const {
    if (state->BoughtDays > 0) lost.last = std::min(lost.last, lost.first + state->BoughtDays - 1);
    return lost;
}

DailyReward::Claimed DailyReward::Claim(Days days, DateTime now) {
    Claimed claimed{rewards.Grant({}, ""), rewards.Grant({}, "")};
    ShortDay() = days.first - 1;
    LongDay() = MilestoneDay();
    for (int i = 0; i < days.Count(); ++i) {
        ShortDay() = NextDay();
        claimed.gifts->Add(GiftOf(ShortDay()), fmt::format("dailyreward_{}", ShortDay()));
        if (LongDay() >= LastMilestone()) continue;  // those after the last milestone don't count for the next round
        auto* milestone = Find(config->MilestoneRewards, ++LongDay());
        if (!milestone) continue;
        claimed.milestones->Add(milestone->Rewards, fmt::format("dailyreward_milestone_{}", LongDay()));
        claimed.tier = std::max(claimed.tier, milestone->RewardTier);
    }
    // Who has finished a round begins the next one, also if that is a longer one.
    ShortDay() = NextDay() - 1;
    LongDay() = MilestoneDay();
    if (days.Count() == 1) NoteFreeDay(claimed, now);
    if (HasMissedDays(now)) state->BoughtDays = 0;  // else they wait for when he needs them
    state->LastLoggedIn = now;
    state.Save();
    return claimed;
}

void DailyReward::NoteFreeDay(const Claimed& claimed, DateTime now) {
    constexpr size_t most = 14;
    auto items = claimed.gifts->GetItems();
    for (auto& item : claimed.milestones->GetItems()) items.push_back(item);
    auto& all = state->FreeDays;
    all.push_back({WholeDays(now.ToUnix()), ItemAmount::GetMergedItems(items)});
    if (all.size() > most) all.erase(all.begin());
}

void DailyReward::TakeBackWhatWasTakenTwice(InventoryService& inventory) {
    if (state->TakenTwice.empty()) return;
    for (auto& day : std::exchange(state->TakenTwice, {})) TakeBack(inventory, day.Items, "dailyreward_twice");
    state.Save();
}

}  // namespace features::daily_reward
