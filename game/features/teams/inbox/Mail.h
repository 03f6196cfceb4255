#pragma once

// What waits for the player: lives from his team, invitations, and, if he leads a team, who would like to join it.
//
//     On changed{mail.Changed, [&] { ShowRows(mail.Letters()); }};
//     mail.TakeLives();                      // as many as he has room for; each is his once the service has said so
//
// The service never calls: it is asked every five minutes, and every minute while the team's window is open.

#include "game/accounts/ProfileInbox.h"
#include "game/backend/BrokenLine.h"
#include "game/economy/Lives.h"
#include "game/feature/RewardGiver.h"
#include "game/features/teams/window/Joining.h"
#include "game/foundation/FiberRunner.h"
#include "game/persistence/PlayersRecord.h"

namespace features::teams {

enum class LetterKind { Lives, Invitation, Request };
struct Letter {
    LetterKind Kind = LetterKind::Lives;
    std::string Id, CreatedAt;
    accounts::Profile From;
    TeamDTO Team;   // that invites him
    int Lives = 0;  // from so many people
    // Once he has answered, until the service no longer has it.
    std::optional<bool> WasAccepted = {};
};

struct Mail : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        MyTeam& mine;
        TeamCalls& calls;
        TeamsAccess& access;
        Joining& joining;
        accounts::Account& account;
        accounts::Inbox& inbox;
        accounts::ProfileInbox& received;
        economy::LivesManager& lives;
        RewardGiver& rewards;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
    } needs;

    Event<> Changed;
    Event<const RewardGiver::Granted&> LifeArrived;  // it is his already; for whoever shows it

    std::vector<Letter> Letters() const;
    bool HasNews() const { return news > 0 || CountLives() > 0; }
    int CountLives() const;
    int RoomForLives() const;  // also for those that he has taken, and that have not arrived

    Routine<> Fetch();  // everything anew; without an answer all stays as it was
    void Refresh() { refreshing.Start(Fetch()); }
    Routine<> AskForNews();  // only whether there is any
    void TakeLives();
    Routine<bool> Answer(Letter letter, bool accepts);

    struct Latest {
        KEY("time") std::string Time;  // of the newest letter that he has seen
    };
    const persistence::PlayersRecord<Latest> latest{needs.settings, needs.storage, "Team",
                                                    "LastReceivedInboxItemTimestamp"};
    // He has it on screen: from now on what he answers stays.
    void BeginReading();
    bool isRead = false;
    std::set<std::string> answered;  // since then
    std::vector<Letter> letters;     // but for lives
    int news = 0;
    backend::BrokenLine line{};
    Fiber refreshing;
    FiberRunner newcomers{};
    On used{needs.received.Used, [this](const accounts::InboxItemData& item) {
                if (item.ItemType == "life")
                    LifeArrived.Raise(needs.rewards.Grant({{economy::InventoryItem::Life, 1}}, "inboxReceivedLife"));
            }};
    On updated{needs.inbox.InboxUpdated, [this] { Changed.Raise(); }};
    On moved{needs.mine.Moved, [this] {  // invitations and requests were for who he was before
                 letters.clear();
                 news = 0;
                 Changed.Raise();
             }};

private:
    void Take(std::vector<Letter> fetched);
    Routine<bool> SendAnswer(Letter letter, bool accepts);
    Routine<bool> AcceptInvitation(Letter letter);
    Routine<bool> LetIn(Letter letter);
    Routine<> TellOfNewcomer(std::string profile);
};

}  // namespace features::teams
