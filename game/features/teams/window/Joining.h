#pragma once

// Coming into a team, and out of it: what is asked before, what is said after, and what is told.

#include "game/features/teams/team/Team.h"
#include "game/features/teams/window/TeamViews.h"

namespace features::teams {

struct EVENT("teamJoined", "Teams") TeamJoinedEvent : TeamEventBase {
    std::string RequestType;  // AUTOMATIC, REQUEST, INVITE, ACCEPT
    int TeamSize = 0;
    std::string JoinerProfileId;
};
struct EVENT("teamJoinRequested", "Teams") JoinTeamRequestedEvent : TeamEventBase {
    std::string TeamName, RequestType, JoinerProfileId;
};
struct EVENT("teamLeft", "Teams") TeamLeftEvent : TeamEventBase {
    std::string ReasonLeft;  // MANUAL, KICKED
    std::optional<int> TeamSize;
    std::string LeaverProfileId;
};

class Joining {
public:
    Joining(MyTeam& mine, TeamsAccess& access, TeamCalls& calls, TeamAssets& assets, accounts::Account& account,
            views::IViewPresentation& views, analytics::IAnalytics& analytics)
        : mine(mine),
          access(access),
          calls(calls),
          assets(assets),
          account(account),
          views(views),
          analytics(analytics) {}

    Routine<bool> Join(TeamDTO team);                // true if he is in it now, or has asked a closed one
    Routine<> Invite(backend::ProfileDTO somebody);  // into the player's team
    Routine<bool> Leave();                           // nothing is asked before
    Routine<bool> AskToSwitch(TeamDTO team);         // true if he is in none

private:
    Routine<bool> AskToBeLetIn(TeamDTO team);

    MyTeam& mine;
    TeamsAccess& access;
    TeamCalls& calls;
    TeamAssets& assets;
    accounts::Account& account;
    views::IViewPresentation& views;
    analytics::IAnalytics& analytics;
};

}  // namespace features::teams
