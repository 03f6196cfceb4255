#pragma once

// Whoever comes back after some days gets a reward, the larger the longer he was away. Notifications tell him that it waits.

#include "game/analytics/Events.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/RewardGiver.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"
#include "game/platform/Notifications.h"

namespace features::reengagement_reward {

struct RewardTier {
    KEY("SecondsAwayRequired") int SecondsAwayRequired = 0;
    KEY("Items") std::vector<ItemAmount> Items;
};
struct CONFIG("ReengagementReward") Config {
    DESCRIPTION("Whether or not ReengagementReward is enabled")
    KEY("Enabled") bool Enabled = false;
    DESCRIPTION("Minimum level to unlock the feature.")
    KEY("LevelRequiredToUnlock") int LevelRequired = 0;
    DESCRIPTION("Reengagement Rewards Tiers")
    KEY("ReengagementRewardTiers") std::vector<RewardTier> RewardTiers;
};

struct LocalStorage {  // of this device
    KEY("lastVisit") std::optional<DateTime> LastVisit;
    // Before this visit; its gift waits for a quiet moment, but not for another day.
    KEY("secondsAway") int SecondsAway = 0;
    KEY("scheduledNotificationIds") std::vector<std::string> ScheduledNotificationIds;
};

// This event is sent when the users obtain the ReengagementReward rewards.
struct EVENT("reengagementRewardClaimed") ReengagementRewardClaimedEvent : analytics::BasicEvent {
    int Tier = 0;         // Reward Tier, depends on the number of days the user has been missing from the game
    int DaysAway = 0;     // Number of days the user hasn't played
    std::string Rewards;  // List of amount of rewards received (quantity or unlimited time in seconds)
};

struct ReengagementReward : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        platform::LocalNotifications& notifications;
        liveops::Placements& placements;
        views::IViewPresentation& views;
        RewardGiver& rewards;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
        liveops::FeatureManager& features;
        home::MapIdleHandler& map;
    } needs;
    const ConfigGetter<Config> config = needs.configuration.GetConfiguration<Config>();
    const persistence::DeviceRecord<LocalStorage> storage{needs.storage, "ReengagementReward", "LocalStorage"};
    liveops::NoBreakPopUp popUp{needs.placements, "ReengagementReward", liveops::Turn::Welcome,
                                [this](auto&) { return Claim(); }};
    composition::Step insists{
        [this] { needs.map.InsistOn("ReengagementReward", [this] { return GetRewards().has_value(); }); }};
    std::optional<std::vector<int>> planned;  // in this run of the game: seconds from the visit to each notification
    On booted{needs.life.BootCompleted, [this] { NoteVisit(); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] {
                    isTimeTold = false;
                    NoteVisit();
                }};
    bool isTimeTold = false;  // by the service, since he has come
    On told{needs.features.OnFeatureListUpdated, [this] {
                isTimeTold = true;
                NoteVisit();
            }};

    struct DueReward {
        RewardTier tier;
        int index, secondsAway;
    };
    std::optional<DueReward> GetRewards() const;
    void NoteVisit();  // the player is here: his absence begins anew

private:
    bool IsAvailable() const;
    DateTime Now() const;
    bool IsNoted(const LocalStorage& record, DateTime now) const;
    std::vector<RewardTier> Tiers() const;
    std::vector<int> DelaysToPlan() const;
    Routine<> Claim();
    void ScheduleNotifications(LocalStorage& record);
    void Forget();
};

}  // namespace features::reengagement_reward
