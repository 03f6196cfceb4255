#pragma once

// Tells the player that there is a newer version of the game. One that is too old can't be played any more; who then
// updates gets a reward.

#include "engine/base/DateTime.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/BeforeStart.h"
#include "game/feature/RewardGiver.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/platform/StoreLauncher.h"

namespace features::live_version {

ENUMVALUES("ForceUpdateRewardItemIds") std::vector<std::string> ForceUpdateRewardItemIds();  // "Inventory|Coin"

struct ForceUpdateReward {
    KEY("id") SCHEMAENUM("ForceUpdateRewardItemIds") std::string Id;
    KEY("amount") int Amount = 0;
};
struct CONFIG("LiveVersionConfig") LiveVersionConfig {
    KEY("VersionNumber") int VersionNumber = 0;  // The newest released version number.
    DESCRIPTION("Minimum version number required to play the game(leave empty to not use this).")
    KEY("ForceUpdateVersionNumber") int ForceUpdateVersionNumber = 0;
    DESCRIPTION("Optional rewards for mandatory game update.")
    KEY("ForceUpdateRewards") std::vector<ForceUpdateReward> ForceUpdateRewards;
    KEY("ExpectedUtcDate") DateTime ExpectedUtcDate;  // The expected date for the next game update.
    DESCRIPTION("If true we will notify all players with an older version and disregard level requirement.")
    KEY("NotifyAll") bool NotifyAll = false;
    DESCRIPTION(
        "How far from completing all levels in the main level database the user should be before getting update "
        "notifications.")
    KEY("MaxLevelsFromEndLevelNotificationRequirement") int MaxLevelsFromEnd = 0;
};
struct LiveVersionManagerData {  // of this device
    KEY("performedForceUpdate") bool PerformedForceUpdate = false;
};

class COMPONENT() LiveVersionUpdateView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> words;
    BUTTON(UpdateClicked) Event<> Update;
    BUTTON(NotNowClicked) Event<> NotNow;
};

struct LiveVersion : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        composition::ApplicationLifeCycleEvents& life;
        levelplay::MainLevelsManager& levels;
        platform::StoreLauncher& store;
        BeforeStart& beforeStart;
        liveops::Placements& placements;
        views::IViewPresentation& views;
        RewardGiver& rewards;
    } needs;
    const ConfigGetter<LiveVersionConfig> config = needs.configuration.GetConfiguration<LiveVersionConfig>();
    const persistence::DeviceRecord<LiveVersionManagerData> storage{needs.storage, "LiveVersionManager", "UpdateData"};
    bool wasAsked = false;  // since the game was opened
    On returned{needs.life.ApplicationWillEnterForeground, [this] { wasAsked = false; }};
    On atStart = needs.beforeStart.Update.Register([this] { return Ask(needs.views); });
    liveops::NoBreakPopUp popUp{needs.placements, "LiveVersionUpdate", liveops::Turn::News,
                                [this](auto& views) { return PopUp(views); }};

    bool DoesVersionNeedUpdating() const;
    bool IsMandatoryUpdateAvailable() const;
    bool IsAllowedToNotify() const;
    // The newer version; whether there is one, the caller knows. `stays`: also after a tap that opens the store, for who
    // comes back without it.
    Routine<> Offer(views::IViewPresentation& views, bool stays = false);

private:
    Routine<> PopUp(views::IViewPresentation& views);
    Routine<> Ask(views::IViewPresentation& views);
    Routine<> Insist(views::IViewPresentation& views);
    Routine<> Reward();
};

COMMAND("DoesVersionNeedUpdating", "Does Version Need Updating") std::string DoesVersionNeedUpdating(
    LiveVersion& version);
COMMAND("OpenStorePage", "Open Store Page") void OpenStorePage(LiveVersion& version);
COMMAND("IsAllowedToNotify", "Is Allowed To Notify") std::string IsAllowedToNotify(LiveVersion& version);
COMMAND("PrintConfigVersionNumber", "Print config version number") std::string PrintConfigVersionNumber(
    LiveVersion& version);

}  // namespace features::live_version
