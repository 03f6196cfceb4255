#pragma once

// A gift for each day on which the player comes; this knows the days, and no screen. Two counts go up together: the short
// one leads through a week of gifts and begins again, the long one to milestones with larger ones. A missed day breaks
// the week: a new one begins, unless the player buys the lost days back.
//
// `now` is that of game/feature/Day.h.

#include "game/feature/RewardGiver.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Dates.h"
#include "game/levelplay/MainLevels.h"

namespace features::daily_reward {

struct DailyRewards {
    KEY("Items") std::vector<ItemAmount> Rewards;
    KEY("Day") int Day = 0;  // the first is 1
};
struct DailyRewardsList {
    DESCRIPTION("Default rewards for all not in a segment.")
    KEY("Rewards") std::vector<DailyRewards> Rewards;
};
enum class MilestoneRewardTier { Bronze = 0, Silver = 1, Gold = 2, Diamond = 3 };
struct MilestoneRewardData {
    KEY("Items") std::vector<ItemAmount> Rewards;
    KEY("Day") int Day = 0;
    KEY("RewardTier") MilestoneRewardTier RewardTier = MilestoneRewardTier::Bronze;
};
struct CONFIG("DailyRewardConfig") DailyRewardConfig {
    DESCRIPTION("Is feature enabled")
    KEY("Enabled") bool FeatureEnabled = false;
    DESCRIPTION("Required level for receiving daily rewards.")
    KEY("LevelRequired") int LevelRequired = 0;
    KEY("DailyRewardsList") DailyRewardsList DailyRewardsList;
    KEY("MilestoneRewards") std::vector<MilestoneRewardData> MilestoneRewards;
};

struct DailyRewardData {
    KEY("drcd") int CurrentDay = 0;  // that was taken last; 0: none of this round
};
struct FreeDay {           // what he has got on it, without paying for others
    KEY("d") int Day = 0;  // since 1970
    KEY("i") std::vector<ItemAmount> Items;
    bool operator==(const FreeDay& other) const { return Day == other.Day; }
};
struct RECORD("drps") DailyRewardPersistableState {
    KEY("drdt") std::map<std::string, DailyRewardData> Data;  // of both counts
    KEY("drlli") DateTime LastLoggedIn;                       // as he last took a gift
    KEY("drbd") int BoughtDays = 0;                           // lost ones that he has paid for and not taken yet
    KEY("drfd") std::vector<FreeDay> FreeDays;                // the latest
    KEY("drtt") std::vector<FreeDay> TakenTwice;              // on two phones: to be taken back once

    // All of it comes from where he took the latest one, but for what he has paid elsewhere.
    void MergeFromOther(const DailyRewardPersistableState& newest, const DailyRewardPersistableState* last) {
        const int bought = std::max(BoughtDays, newest.BoughtDays);
        auto twice = TakenTwice;
        if (last) twice = MergedSteps(twice, PaidTwice(FreeDays, newest.FreeDays, last->FreeDays));
        const auto days = MergedSteps(FreeDays, newest.FreeDays);
        for (auto* other : {last, &newest})
            if (other && other->LastLoggedIn > LastLoggedIn) *this = *other;
        BoughtDays = bought;
        FreeDays = days;
        TakenTwice = twice;
    }
};

struct Days {  // both included
    int first = 1, last = 1;
    int Count() const { return last - first + 1; }
};

class DailyReward {
public:
    DailyReward(ConfigurationService& configuration, persistence::UserSettings& settings,
                const levelplay::MainLevelsManager& levels, const RewardGiver& rewards)
        : config(configuration.GetConfiguration<DailyRewardConfig>()),
          state(settings),
          levels(levels),
          rewards(rewards) {}

    const ConfigGetter<DailyRewardConfig> config;

    bool IsThereOne(DateTime now) const;  // to be taken now
    bool WasTaken(DateTime now) const;    // today's, here or on his other phone
    bool HasMissedDays(DateTime now) const;
    int TodaysDay(DateTime now) const;  // had he always come; more than a round has, if that is over since
    Days LostDays(DateTime now) const;  // today's too
    void NoteBought(Days lost);         // more may be lost until he takes them
    Days BoughtOf(Days lost) const;

    int NumberOfDays() const;
    int NextDay() const;
    std::vector<ItemAmount> GiftOf(int day) const;
    int MilestoneDay() const;  // of the long count
    int MilestoneDayAfter(int days) const;

    struct Claimed {
        RewardGiver::Granted gifts, milestones;
        MilestoneRewardTier tier = MilestoneRewardTier::Bronze;  // the highest of them
    };
    Claimed Claim(Days days, DateTime now);
    void TakeBackWhatWasTakenTwice(InventoryService& inventory);

private:
    int& ShortDay() const { return state->Data["ShortTrackDailyReward"].CurrentDay; }
    int& LongDay() const { return state->Data["LongTrackDailyReward"].CurrentDay; }
    int LastMilestone() const;
    void NoteFreeDay(const Claimed& claimed, DateTime now);

    const persistence::Saved<DailyRewardPersistableState> state;
    const levelplay::MainLevelsManager& levels;
    const RewardGiver& rewards;
};

}  // namespace features::daily_reward
