#include "game/features/teams/window/Joining.h"

#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"

namespace features::teams {

using namespace backend::team_refusals;

static std::string Fill(const char* text, const std::string& name) {
    return L::Format(text, accounts::NameToShow(name));
}

static constexpr const char* tooLow =
    "You're not at a high enough level to join this team. Complete more levels, then try again.";

Failure JoinFailure() {
    return {"Failed to join team. Please try again later.",
            {{inTeam, "You're already part of a team."},
             {full, "The team you tried to join is already full."},
             {levelTooLow, tooLow},
             {removedBefore, "The owner has removed you from this team. You can come back after a week."},
             {tooManyTeams,
              "You've joined too many teams during the past 24 hours. Please wait a bit before trying to join another "
              "team."}}};
}

std::string Joining::LeaveQuestion() const {
    for (auto& ask : leaveQuestions)
        if (std::string question = ask(); !question.empty()) return question;
    const bool isAlone = mine.Get().MembersCount == 1;
    std::string question =
        L::Get(mine.IsOwner() && !isAlone ? "Are you sure you want to leave your team? You will lose your owner rights."
                                          : "Are you sure you want to leave your team?");
    if (isAlone) question += "\n" + L::Get("Nobody else is in it: the team and its chat will be gone.");
    if (std::ranges::any_of(untaken, [](auto& isThere) { return isThere(); }))
        question += "\n" + L::Get("Your gifts in the chat will be lost.");
    return question;
}

Routine<bool> Joining::AskToSwitch(TeamDTO team) {
    if (!mine.IsMember()) co_return true;
    auto& view = assets.Create<SwitchTeamView>("TeamMainAssets/Views/SwitchTeamView");
    ShowEmblem(assets, *view.from, mine.Get().Banner);
    ShowEmblem(assets, *view.to, team.Banner);
    accounts::ShowName(*view.fromName, mine.Get().Name);
    accounts::ShowName(*view.toName, team.Name);
    view.words->SetText(LeaveQuestion());
    co_return co_await views::Ask<bool>(views, view,
                                        {{view.YesPressed, true},
                                         {view.NoPressed, false},
                                         {mine.Moved, false},  // he has been sent away
                                         {calls.ConnectionLost, false}});
}

Routine<bool> Joining::Join(TeamDTO team) {
    if (!access.IsUnlocked()) {
        co_await calls.Tell(L::Get("Too low level"),
                            L::Format("Reach level {0} to become part of a team!", access.config->UnlockedLevel + 1));
        co_return false;
    }
    const bool isClosed = team.Type == backend::TeamType::closed;
    const Json progress = account.Profiles().CreatePublicData();  // of now: the profile may be older
    if (progress["userProgression"]["progress"].Int() < team.RequiredLevel) {
        co_await calls.Tell(L::Get("Too low level"), L::Get(tooLow));
        co_return false;
    }
    if (isClosed && mine.IsMember()) {
        co_await calls.Tell(L::Get("Join closed team"),
                            Fill("{0} is a closed team. Please leave your current team, before requesting access to a "
                                 "closed team.",
                                 team.Name));
        co_return false;
    }
    if (!co_await AskToSwitch(team)) co_return false;
    if (isClosed) {
        co_await AskToBeLetIn(std::move(team));
        co_return false;
    }
    bool isIn = false;
    if (mine.IsMember()) {
        const auto reply = co_await calls.Ask(backend::JoinTeam, {team.Id});
        isIn = reply.WasSuccessful();  // he had lost his own meanwhile
        if (!isIn && !(co_await IsWelcome(reply) && co_await Leave())) co_return false;
    }
    if (!isIn) {
        const auto reply = co_await calls.Ask(backend::JoinTeam, {team.Id}, JoinFailure());
        if (!reply.WasSuccessful()) {
            HearRefusal(reply);
            co_return false;
        }
    }
    ++team.MembersCount;
    analytics.LogEvent(TeamJoinedEvent{{.TeamId = team.Id}, "AUTOMATIC", team.MembersCount, mine.ProfileId()});
    mine.Set(team);  // also if the line breaks now
    mine.Refresh();
    co_return true;
}

// Who is in another team is refused for that only if there is no other reason.
Routine<bool> Joining::IsWelcome(backend::ReplyStatus refusal) {
    if (foundation::Trim(refusal.errorInfo) == inTeam) co_return true;
    if (refusal.code == backend::ReturnCode::ClientConnectionError) co_return false;
    co_await calls.Tell(L::Get("Error"), JoinFailure().TextFor(refusal));
    Refused.Raise();
    co_return false;
}

void Joining::HearRefusal(backend::ReplyStatus refusal) {
    mine.Refresh();  // he may be in a team without having heard of it
    if (refusal.code != backend::ReturnCode::ClientConnectionError) Refused.Raise();
}

// An owner who is there answers within a minute, others later.
Routine<> Joining::WaitForOwner() {
    constexpr float longest = 300;
    for (float pause = 10; !mine.IsMember(); pause = std::min(pause * 1.2f, longest)) {
        co_await Wait{pause};
        if (engine::Phone::Get().Reachability() != 0) co_await mine.LookUp();
    }
}

Routine<> Joining::AskToBeLetIn(TeamDTO team) {
    if (!co_await calls.Confirm(L::Get("Closed team"),
                                Fill("{0} is a closed team. Do you want to request to join?", team.Name), L::Get("Yes"),
                                L::Get("No")))
        co_return;
    Failure failure = JoinFailure();
    failure.reasons.push_back(
        {askedBefore,
         "You already tried to join this team. Please wait for the owner of the team to respond to your request."});
    const auto reply = co_await calls.Ask(backend::AskToJoinTeam, {team.Id}, failure);
    if (reply.WasSuccessful() || foundation::Trim(reply.errorInfo) == askedBefore) waiting.Start(WaitForOwner());
    if (!reply.WasSuccessful()) co_return HearRefusal(reply);
    analytics.LogEvent(JoinTeamRequestedEvent{{.TeamId = team.Id}, team.Name, "REQUEST", mine.ProfileId()});
    co_await calls.Tell(
        L::Get("Request sent"),
        Fill("Your request to join {0} was sent. You need to wait for the owner to accept you.", team.Name));
}

Routine<> Joining::Invite(backend::ProfileDTO somebody) {
    const TeamDTO team = mine.Get();
    if (LevelsWonBy(somebody) < team.RequiredLevel) {
        co_await calls.Tell(L::Get("Error"), L::Get("Your friend is not at a high enough level to join your team."));
        co_return;
    }
    const Failure failure{
        "Failed to invite friend. Please try again later.",
        {{levelTooLow, "Your friend is not at a high enough level to join your team."},
         {removedBefore, "This player was removed from your team, and can come back after a week."},
         {invitedMany, "Many of your invitations are still open. Wait for an answer, then invite more."}}};
    if (!(co_await calls.Ask(backend::CreateInviteToTeam, {somebody.Id}, failure)).WasSuccessful()) co_return;
    analytics.LogEvent(JoinTeamRequestedEvent{{.TeamId = team.Id}, team.Name, "INVITE", somebody.Id});
    co_await calls.Tell(L::Get("Invitation sent"), Fill("{0} will find it in the inbox.", somebody.UserName));
}

Routine<bool> Joining::Leave() {
    const TeamDTO team = mine.Get();
    const auto reply = co_await calls.Ask(backend::LeaveTeam, {}, {"Failed to leave team. Please try again later."});
    if (!reply.WasSuccessful()) {
        mine.Refresh();  // he may have left it on another phone
        co_return false;
    }
    analytics.LogEvent(TeamLeftEvent{{.TeamId = team.Id}, "MANUAL", team.MembersCount - 1, mine.ProfileId()});
    mine.Set({});
    mine.TellStatus("");
    co_return true;
}

}  // namespace features::teams
