#pragma once

// The team that the player is in, as the service last told it. The phone keeps a copy, so that all screens have it at once.
//
//     if (myTeam.IsMember()) name->SetText(myTeam.Get().Name);
//     if (!co_await myTeam.Synchronize()) co_return;                            // no answer: all stays as it was
//     On moved{myTeam.Moved, [this] { ShowTabs(); }};                           // he is in another one now, or in none
//
// Whoever asks the service for something that others see does so by TeamCalls.h.

#include "game/accounts/Account.h"
#include "game/accounts/Profile.h"
#include "game/backend/Teams.h"
#include "game/economy/Items.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"

namespace features::teams {

using backend::TeamDTO;
using backend::TeamSettingsDTO;
using backend::TeamUserDTO;

struct BoosterRequestTier {
    KEY("Helps") int Helps = 0;                 // How many have to help
    KEY("Duration") int UnlimitedDuration = 0;  // Minutes for which the boosters last then
};
struct CONFIG("Teams") TeamConfig {
    KEY("Enabled") DESCRIPTION("Whether or not the team feature is enabled") bool Enabled = false;
    KEY("Available Level") int AvailableLevel = 34;             // Levels won until the map has the teams' button
    KEY("Unlocked Level") int UnlockedLevel = 74;               // Levels won until the player can be in a team
    KEY("Minimum Team Name Length") int MinTeamNameLength = 3;  // The fewest characters of a name
    KEY("Cost To Create") int CostToCreate = 500;               // Coins for a new team
    DESCRIPTION("Steps in which the level is chosen that a team asks for")
    KEY("Required Level Increment Size") int RequiredLevelStepSize = 50;
    DESCRIPTION("Seconds until a player may ask for help again")
    KEY("Request Cooldown Duration") int RequestCooldownDuration = 14400;
    KEY("Request Lives Count") int RequestLivesCount = 5;  // Unused: one asks for as many as one can have
    DESCRIPTION("Whether the team can be asked for boosters, too, and not only for lives")
    KEY("Enable Boosters Help Requests") bool EnableBoostersHelpRequests = false;
    KEY("HelpReward") int HelpReward = 10;                             // Coins for who helps
    KEY("BoosterTiers") std::vector<BoosterRequestTier> BoosterTiers;  // How long boosters last, the fewest helps first
    DESCRIPTION("Boosters that one asks for; amounts don't count")
    KEY("HelpBoosters") std::vector<economy::ItemAmount> HelpBoosters;
    DESCRIPTION("Killswitch for fetching the team details from user settings instead of local device storage.")
    KEY("UseUserSettingsForCache") bool UseUserSettingsForCache = true;  // else each start asks for the whole team
    DESCRIPTION("Minutes until who is in no team is told of them again; negative: never")
    KEY("IntroViewPlacementCooldown") int IntroViewPlacementCooldown = -1;
};

// Goes with the player's progress, so that a phone does not show the team of who played there before.
struct RECORD("teamData") TeamDataPersistableState {
    KEY("id") std::string Id;
    KEY("paid") std::string Paid;  // the last one that he has founded
    KEY("lost") std::string Lost;  // the name of one that has sent him away, until he has been told
    void MergeFromOther(const TeamDataPersistableState& newest, const TeamDataPersistableState* last) {
        if (!last || newest.Id != last->Id) Id = newest.Id;  // else he has changed it here
        if (!last || newest.Paid != last->Paid) Paid = newest.Paid;
        if (!last || newest.Lost != last->Lost) Lost = newest.Lost;
    }
};

struct EVENT() TeamEventBase {
    std::string TeamId;  // The ID of the team that this analytics event is relating to.
};
// In which team the player is, whenever the service has been asked
struct EVENT("teamStatus", "Teams") TeamStatusEvent {
    std::string ProfileId;              // The player's profile ID
    bool IsInTeam = false;              // Whether the player is in a team
    std::optional<std::string> TeamId;  // The ID of that team
};

class MyTeam {
public:
    MyTeam(backend::Backend& backend, accounts::Account& account, persistence::UserSettings& settings,
           ILocalStorage& storage, analytics::IAnalytics& analytics, const liveops::FeatureManager& features);

    Event<> Changed;  // whatever of it
    Event<> Moved;    // another team, or none

    const TeamDTO& Get() const { return team; }  // without an id if he is in none
    bool IsMember() const { return !team.Id.empty(); }
    bool IsOwner() const { return IsMember() && team.Owner == ProfileId(); }
    const std::string& ProfileId() const { return account.Profiles().GetLocalProfile().Id; }

    int64_t Now() const { return features.ServerTime(); }  // seconds since 1970, as the service counts them
    int64_t SecondsSince(const std::string& time) const;

    Routine<bool> Synchronize(bool knowsIfSentAway = false);
    std::string TakeLost() const;  // the name of a team that has sent him away; empty if he knows, or is in another one
    // The same, and nobody waits for it: the latest question counts. While nothing is known of its members, it asks again.
    void Refresh();
    // Only which one it is, since another phone may have changed that; all of it if what is saved can't be trusted.
    Routine<> LookUp(bool trustsSaved = true);
    void Set(TeamDTO now);
    void TellStatus(const std::string& teamId) const;  // for statistics; each answer of the service does so by itself

private:
    void Show(TeamDTO now);
    backend::Backend& backend;
    accounts::Account& account;
    analytics::IAnalytics& analytics;
    const liveops::FeatureManager& features;
    persistence::Saved<TeamDataPersistableState> record;
    const persistence::DeviceRecord<TeamDTO> stored;
    TeamDTO team;
    int logouts = 0;  // an answer that comes after one is void
    Fiber refreshing;
    On loggedOut;
};

// Whether there are teams for this player yet.
struct TeamsAccess {
    ConfigGetter<TeamConfig> config;
    const levelplay::MainLevelsManager& levels;
    bool IsAvailable() const { return config->Enabled && levels.CurrentLevel() >= config->AvailableLevel; }
    bool IsUnlocked() const { return IsAvailable() && levels.CurrentLevel() >= config->UnlockedLevel; }
};

int LevelsWonBy(const backend::ProfileDTO& profile);
int LevelOf(const backend::ProfileDTO& profile);  // as players count; who has won all is at the last one
accounts::Avatar AvatarOf(const backend::ProfileDTO& profile);
std::string MembersText(int count);  // 24/30

}  // namespace features::teams
