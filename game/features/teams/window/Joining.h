#pragma once

// Coming into a team, and out of it: what is asked before, what is said after, and what is told.

#include "game/features/teams/team/Team.h"
#include "game/features/teams/window/TeamViews.h"

namespace features::teams {

// Somebody has joined a team
struct EVENT("teamJoined", "Teams") TeamJoinedEvent : TeamEventBase {
    std::string RequestType;      // AUTOMATIC: an open team, INVITE: by invitation, ACCEPT: the owner let him in
    int TeamSize = 0;             // Members, with the new one
    std::string JoinerProfileId;  // The profile ID of the new member
};
// Player would like to join a closed team, or has invited somebody
struct EVENT("teamJoinRequested", "Teams") JoinTeamRequestedEvent : TeamEventBase {
    std::string TeamName;         // The team's name
    std::string RequestType;      // REQUEST: he asks himself, INVITE: a member asks him
    std::string JoinerProfileId;  // The profile ID of who would join
};
// Somebody has left a team
struct EVENT("teamLeft", "Teams") TeamLeftEvent : TeamEventBase {
    std::string ReasonLeft;       // MANUAL: by himself, KICKED: removed by the owner
    std::optional<int> TeamSize;  // Members that are left
    std::string LeaverProfileId;  // The profile ID of who has left
};

Failure JoinFailure();  // what a player is told who can't get into a team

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

    Routine<bool> Join(TeamDTO team);                // true if he is in it now; a closed one is asked to let him in
    Routine<> Invite(backend::ProfileDTO somebody);  // into the player's team
    Routine<bool> Leave();                           // nothing is asked before
    Routine<bool> AskToSwitch(TeamDTO team);         // true if he is in none

    // Whether friends have given him something that he can take only while he is in his team; from whoever has such gifts.
    std::vector<std::function<bool()>> untaken;
    // In place of the question whether he wants to leave his team: of the first who has one, others give an empty text.
    std::vector<std::function<std::string()>> leaveQuestions;
    std::string LeaveQuestion() const;  // and what he loses by it; also before he changes to another team

    Event<> Refused;  // the team has changed since the player was shown it, such as one that is full by now

private:
    Routine<bool> IsWelcome(backend::ReplyStatus refusal);  // to who leaves his own first
    Routine<> AskToBeLetIn(TeamDTO team);
    void HearRefusal(backend::ReplyStatus refusal);
    Routine<> WaitForOwner();

    MyTeam& mine;
    TeamsAccess& access;
    TeamCalls& calls;
    TeamAssets& assets;
    accounts::Account& account;
    views::IViewPresentation& views;
    analytics::IAnalytics& analytics;
    Fiber waiting;
};

}  // namespace features::teams
