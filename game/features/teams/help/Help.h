#pragma once

// The members of a team help each other: with lives, and with boosters, which last the longer the more of them help.
//
//     if (help.WhyNot(HelpKind::Lives).empty()) co_await help.Ask(HelpKind::Lives);    // once in a few hours
//     if (co_await help.Give(plea)) …                                                  // he has got coins for it
//
// Lives arrive in the player's inbox. Boosters are claimed here, and given in the moment in which the service hands them out.

#include "game/accounts/Inbox.h"
#include "game/economy/Lives.h"
#include "game/feature/RewardGiver.h"
#include "game/features/teams/team/Team.h"
#include "game/persistence/PlayersRecord.h"

namespace features::teams {

// Player has asked the team for help, has helped, or has shared a gift
struct EVENT("teamActivity", "Teams") TeamActivityEvent : TeamEventBase {
    std::string ActivityId;     // The ID of the request or gift
    std::string ActivityType;   // LIFE, BOOSTER, LEVEL_HELPS, LEVEL_HELP_SUCCESS, LEVEL_HELP_FAIL or TEAM_GIFT
    std::string ActivityState;  // REQUEST: asked or shared, ACCEPT: helped
};

enum class HelpKind { Lives, Boosters };

// Somebody asks for help. Comes from the service as one of two records.
struct Plea {
    HelpKind Kind = HelpKind::Lives;
    std::string Id, CreatedAt;
    backend::ProfileDTO By;
    int Amount = 0;
    std::vector<std::string> Helpers;                   // profile ids
    std::vector<std::string> Items;                     // boosters
    std::vector<backend::RequestTierBoosterDTO> Tiers;  // the lowest first

    static Plea From(const backend::LivesRequestDTO& request);
    static Plea From(const backend::TierBoostersRequestDTO& request);
    bool CanBeClaimed() const { return Tiers.empty() || static_cast<int>(Helpers.size()) >= Tiers.front().Helps; }
};

// What so many helps give: seconds of each booster.
std::vector<economy::ItemAmount> WonBoosters(const backend::InventoryTierItemDTO& claimed);

struct RECORD("teamCooldownStorage") HelpState {
    KEY("ct") std::map<std::string, std::string> PauseEnds;          // by kind: steps of 100 ns since the year 1
    void MergeFromOther(const HelpState& newest, const HelpState*);  // the later one holds
};

class Help {
public:
    struct Needs {
        TeamsAccess& access;
        MyTeam& mine;
        TeamCalls& calls;
        accounts::Inbox& inbox;
        economy::LivesManager& lives;
        economy::InventoryService& inventory;
        RewardGiver& rewards;
        analytics::IAnalytics& analytics;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;

    int64_t SecondsLeft(HelpKind kind) const;  // until he may ask again
    void LimitPauses();                        // to what is configured now
    void EndPauses();
    bool IsInboxFull() const;  // of lives: he takes those first

    Routine<bool> Ask(HelpKind kind);
    Routine<RewardGiver::Granted> Give(Plea plea);   // what he gets for it; none if it failed
    enum class Claims { NowPressed, SinceLastRun };  // then he is told only what he gets
    Routine<RewardGiver::Granted> Claim(std::string plea, Claims when = Claims::NowPressed);
    std::string Unheard() const { return claiming.Load().Id; }  // whose boosters are on their way since the last run
    bool HasGiven(const Plea& plea) const;
    bool CanClaim(const Plea& plea) const { return plea.CanBeClaimed() && !taken.contains(plea.Id); }

    const persistence::PlayersRecord<Claiming> claiming{needs.settings, needs.storage, "Team", "Claiming"};
    const persistence::Saved<HelpState> state{needs.settings};
    std::set<std::string> given, taken;  // by this player; the chat may not know it yet
    On moved{needs.mine.Moved, [this] {
                 given.clear();
                 taken.clear();
             }};

private:
    void SetPause(HelpKind kind, int64_t seconds);
    void Tell(const std::string& plea, HelpKind kind, const char* state) const;
};

COMMAND("team.again", "The player may ask his team for help again at once") void AskTeamAgain(Help& help);

}  // namespace features::teams
