#include "game/features/teams/inbox/Mail.h"

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"

namespace features::teams {

using accounts::ProfileData;

// ---- Lives ----

static std::vector<std::shared_ptr<accounts::IInboxItem>> LivesIn(const accounts::Inbox& inbox) {
    auto lives = inbox.GetAll();
    std::erase_if(lives, [](auto& item) { return item->ItemType() != "life"; });
    return lives;
}

int Mail::CountLives() const { return static_cast<int>(LivesIn(needs.inbox).size()); }

int Mail::RoomForLives() const {
    const int lives = needs.lives.GetLivesCount() + needs.received.CountTaken("life");
    return std::max(needs.lives.LifeRegenerationMaxCount() - lives, 0);
}

void Mail::TakeLives() {
    int room = RoomForLives();
    for (auto& life : LivesIn(needs.inbox))
        if (room-- > 0) life->Consume();
    needs.inbox.Synchronize();
}

// ---- What there is ----

std::vector<Letter> Mail::Letters() const {
    std::vector<Letter> all;
    if (const auto lives = LivesIn(needs.inbox); !lives.empty()) {
        const auto& first = lives.front()->Sender();
        all.push_back({.Kind = LetterKind::Lives,
                       .Id = "lives",
                       .From = {.Name = first.Name, .Avatar = first.Avatar},
                       .Lives = static_cast<int>(lives.size())});
    }
    all.insert(all.end(), letters.begin(), letters.end());
    return all;
}

Routine<> Mail::Fetch() {
    co_await needs.received.SynchronizeAndApply();
    std::vector<Letter> fetched;
    auto invitations = co_await needs.backend.Call(backend::GetInvitesToTeam);
    line.Note(invitations);
    if (!invitations.WasSuccessful()) co_return;
    for (auto& invite : invitations.result.Invites)
        if (invite.Team && invite.Inviter)
            fetched.push_back({LetterKind::Invitation, invite.Id, invite.CreatedAt, ProfileData::From(*invite.Inviter),
                               *invite.Team});
    if (needs.mine.IsOwner()) {
        auto requests = co_await needs.backend.Call(backend::GetJoinTeamRequests);
        if (!requests.WasSuccessful()) co_return;
        for (auto& request : requests.result.JoinRequests)
            if (request.Profile)
                fetched.push_back(
                    {LetterKind::Request, request.Id, request.CreatedAt, ProfileData::From(*request.Profile)});
    }
    Take(std::move(fetched));
    news = 0;
    const auto newest = std::ranges::max_element(
        letters, {}, [](auto& letter) { return engine::DateTime::ParseAny(letter.CreatedAt); });
    const bool hasTime = newest != letters.end() && engine::DateTime::ParseAny(newest->CreatedAt);
    latest.Save({hasTime ? newest->CreatedAt : ""});
    Changed.Raise();
}

void Mail::BeginReading() {
    isRead = true;
    std::erase_if(letters, [this](auto& letter) { return answered.contains(letter.Id) && letter.WasAccepted; });
    answered.clear();
}

void Mail::Take(std::vector<Letter> fetched) {
    for (auto& letter : fetched)  // he may have answered since the service was asked
        if (const auto known = std::ranges::find(letters, letter.Id, &Letter::Id); known != letters.end())
            letter.WasAccepted = known->WasAccepted;
    for (auto& letter : letters)
        if (isRead && answered.contains(letter.Id) && !Contains(fetched, letter.Id, &Letter::Id))
            fetched.push_back(letter);
    letters = std::move(fetched);
}

Routine<> Mail::AskForNews() {
    if (!needs.access.IsAvailable() || !needs.account.Profiles().HasValidLocalProfile()) co_return;
    backend::TeamInboxGetNewCountParameters since;
    if (const std::string newest = latest.Load().Time; !newest.empty()) since.LastReceivedInboxTimestamp = newest;
    const auto reply = co_await needs.backend.Call(backend::GetInboxNewItemsCount, since);
    line.Note(reply);
    if (reply.WasSuccessful() && !isRead) news = reply.result.Invites + reply.result.JoinRequests;
    co_await needs.received.SynchronizeAndApply();
    Changed.Raise();
}

// ---- Answers ----

static constexpr Failure::Reason requestIsGone{backend::ReturnCode::NotFound, "This request is no longer there."},
    invitationIsGone{backend::ReturnCode::NotFound, "This invitation is no longer there."};

Routine<bool> Mail::AcceptInvitation(Letter letter) {
    if (!co_await needs.joining.AskToSwitch(letter.Team)) co_return false;
    Failure failure = JoinFailure();
    failure.text = "Failed to accept invite. Please try again later.";
    failure.reasons.push_back(invitationIsGone);
    const auto reply = co_await needs.calls.Ask(backend::AcceptInviteToTeam, {letter.Id}, failure);
    if (!reply.WasSuccessful()) {
        needs.mine.Refresh();  // he may be in it without having heard of it
        co_return false;
    }
    if (foundation::Trim(reply.result.Outcome) != "joined") {
        co_await needs.calls.Tell(
            L::Get("Request sent"),
            L::Get("The owner of the team has been notified that you want to join. Please wait for their response."));
        co_return true;
    }
    ++letter.Team.MembersCount;
    needs.analytics.LogEvent(
        TeamJoinedEvent{{.TeamId = letter.Team.Id}, "INVITE", letter.Team.MembersCount, needs.mine.ProfileId()});
    needs.mine.Set(letter.Team);
    needs.mine.Refresh();
    co_return true;
}

Routine<bool> Mail::LetIn(Letter letter) {
    const auto reply = co_await needs.calls.Ask(backend::AcceptTeamJoinRequest, {letter.Id},
                                                {"Failed to accept user. Please try again later.",
                                                 {{backend::team_refusals::full, "Your team is full."},
                                                  requestIsGone,
                                                  {backend::team_refusals::inTeam, requestIsGone.text}}});
    if (reply.WasSuccessful()) newcomers.Run(TellOfNewcomer(letter.From.Id));
    co_return reply.WasSuccessful();
}

// The owner may let in the next one meanwhile.
Routine<> Mail::TellOfNewcomer(std::string profile) {
    co_await needs.mine.Synchronize();
    const TeamDTO& team = needs.mine.Get();
    needs.analytics.LogEvent(TeamJoinedEvent{{.TeamId = team.Id}, "ACCEPT", team.MembersCount, profile});
}

Routine<bool> Mail::Answer(Letter letter, bool accepts) {
    const std::string id = letter.Id;
    answered.insert(id);  // also for a list that comes before the answer to this
    if (!co_await SendAnswer(std::move(letter), accepts)) {
        answered.erase(id);
        co_return false;
    }
    if (const auto known = std::ranges::find(letters, id, &Letter::Id); known != letters.end())
        known->WasAccepted = accepts;
    Changed.Raise();
    co_return true;
}

Routine<bool> Mail::SendAnswer(Letter letter, bool accepts) {
    const bool isInvitation = letter.Kind == LetterKind::Invitation;
    if (accepts) co_return co_await (isInvitation ? AcceptInvitation(std::move(letter)) : LetIn(std::move(letter)));
    if (isInvitation)
        co_return (co_await needs.calls.Ask(backend::RejectInviteToTeam, {letter.Id},
                                            {"Failed to reject invite. Please try again later.", {invitationIsGone}}))
            .WasSuccessful();
    co_return (co_await needs.calls.Ask(backend::RejectTeamJoinRequest, {letter.Id},
                                        {"Failed to reject user. Please try again later.", {requestIsGone}}))
        .WasSuccessful();
}

}  // namespace features::teams
