#pragma once

// A gift behind a link: garden://engagement-reward/summer-2026 opens the game, which keeps the last part until the service
// has said what it is worth and that this player may have it.

#include "game/analytics/Events.h"
#include "game/backend/Backend.h"
#include "game/backend/Gifts.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/RewardGiver.h"
#include "game/foundation/LocalStorage.h"
#include "game/liveops/Placements.h"
#include "game/persistence/Saved.h"
#include "game/platform/DeepLinks.h"

namespace economy {
class InventoryService;
}
namespace liveops {
class FeatureManager;
}

namespace features::engagement_rewards {

struct PersistedRewardIdentifier {
    KEY("rewardIdentifier") std::string RewardIdentifier;
};
struct PersistedRewardIdentifiers {  // of this device, in the order in which they are asked for
    KEY("rewardIdentifiers") std::vector<PersistedRewardIdentifier> RewardIdentifiers;
};

// The service gives each player a gift once. But he is another one to it before he has an account.
struct RECORD("engagementRewards") TakenRewards {
    KEY("ids") std::vector<std::string> Ids;
    void MergeFromOther(const TakenRewards& newest, const TakenRewards*) { persistence::MergeLists(Ids, newest.Ids); }
};

// The engagement reward requested event is sent every time the user requests rewards from a engagement reward program
struct EVENT("engagementRewardsRequested") EngagementRewardsRequestedEvent {
    std::string Rewards;     // Content of the reward
    std::string Source;      // On which platform was the link clicked (Instagram/Facebook/...)
    std::string Id;          // the link's last part
    std::string CampaignId;  // Campaign ID
    std::string State;       // What happened to the flow - Success, AlreadyClaimed, CampaignAlreadyClaimed, Error
};

class PendingRewards final : public platform::IDeepLinkHandler {
public:
    explicit PendingRewards(ILocalStorage& storage)
        : stored(storage, "CorvaneModules.EngagementRewards", "RewardIdentifiers") {}
    Event<> DeepLinkReceived;  // also one that is pending already: he has followed it again
    std::string GetDomain() override { return "engagement-reward"; }
    void Handle(const platform::DeepLink& link) override;
    std::vector<std::string> All() const;  // the link that he has followed last comes first
    std::string First() const;             // empty if there is none
    void Remove(const std::string& identifier);
    bool Postpone(const std::string& identifier);  // what can't be had now holds up no other; false: it is not pending

private:
    const persistence::DeviceRecord<PersistedRewardIdentifiers> stored;
};

struct EngagementRewards : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        platform::DeepLinksController& links;
        backend::Backend& backend;
        InventoryService& inventory;
        RewardGiver& rewards;
        liveops::Placements& placements;
        liveops::FeatureManager& features;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    PendingRewards pending{needs.storage};
    const persistence::Saved<TakenRewards> taken{needs.settings};
    composition::Step opens{[this] { needs.links.Add(pending); }};
    On received{pending.DeepLinkReceived, [this] { AskAtMap(); }};
    // Without a network he isn't offered the gift after each level, but when he comes back, or follows a link again.
    bool hasFailed = false;
    On returned{needs.life.ApplicationWillEnterForeground, [this] { hasFailed = false; }};
    liveops::NoBreakPopUp popUp{needs.placements, "EngagementRewards", liveops::Turn::Link,
                                [this](auto& views) { return Claim(views); }};

    struct Answer {
        std::string state = "Error";
        backend::EngagementRewardDTO reward;
        RewardGiver::Granted granted;  // once it is his
    };
    Routine<Answer> Ask(std::string identifier);  // and claims it

private:
    void AskAtMap();
    Routine<> Claim(views::IViewPresentation& views);
};

}  // namespace features::engagement_rewards
