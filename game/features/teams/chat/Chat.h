#pragma once

// What a team says to each other, as far as this run has heard it. The service never calls: it is asked every five seconds
// while the chat is read, and every minute while the team's window is open.
//
//     On news{chat.Updated, [this] { Refresh(chat.Messages()); }};
//     chat.Ask();                                                                        // now, and nobody waits for it
//     chat.Say("Good morning!");                                          // goes out by and by, also without the window

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "game/backend/BrokenLine.h"
#include "game/features/teams/team/Team.h"
#include "game/persistence/PlayersRecord.h"

namespace features::teams {

using backend::ChatMessageDTO;

// Used when someone reports a chat message in the team chat.
struct EVENT("teamMessageReported", "Teams") ChatMessageReportedEvent : TeamEventBase {
    std::string MessageId;               // The ID of the message that has been reported.
    std::string MessageSenderProfileId;  // The profile ID of the profile who sent the message.
    DESCRIPTION("The content of the reported message, i.e. what the user is seeing in their chat.") std::string Message;
};

enum class ChatMessageType {  // numbers, for the service
    Undefined,
    Plain,
    LifeRequest,
    BoosterRequest,
    LevelHelpRequest,
    SystemMessage,
    JoinRequest,
    GiftRequest
};
struct CONFIG("TeamChatFiltering") TeamChatFilterConfig {
    DESCRIPTION(
        "Chat message types to exclude from the team chat. Pick from ChatMessageType — e.g. add Plain to hide "
        "free-text player messages. Types not listed are shown as normal.")
    KEY("filteredMessageTypes") REQUIRED std::vector<ChatMessageType> FilteredMessageTypes;
    bool Hides(ChatMessageType type) const { return Contains(FilteredMessageTypes, type); }
};

class Chat {
public:
    Chat(backend::Backend& backend, MyTeam& mine, TeamCalls& calls, accounts::ProfileAccess& profiles,
         const persistence::UserSettings& settings, ILocalStorage& storage, ConfigurationService& configuration,
         analytics::IAnalytics& analytics);

    Event<> Updated;  // something is new
    Event<> WasRead;  // all of it
    void NoteRead();  // the newest words are before his eyes

    const std::vector<ChatMessageDTO>& Messages() const { return messages; }  // the oldest first
    const std::vector<backend::LivesRequestDTO>& LifeRequests() const { return latest.LifeRequests; }
    const std::vector<backend::TierBoostersRequestDTO>& BoosterRequests() const { return latest.TierHelpRequests; }
    const std::vector<backend::LevelHelpRequestDTO>& LevelRequests() const { return latest.LevelHelpRequests; }
    const std::vector<backend::TeamGiftDTO>& Gifts() const { return latest.ClaimableGifts; }
    int OnlineMembers() const { return latest.OnlineMembersCount; }
    bool HasNews() const;  // others' words, requests or gifts that he may see, since the chat was read last

    void Ask();
    bool IsAsking() const { return !fetching.IsTerminated(); }
    void Say(std::string text);
    Event<> Said;  // the service has heard him
    // What could not be sent goes back to where he wrote it, if it fits. Until he says something else it is kept for the next
    // time, too, unless he has deleted it.
    std::string TakeUnsaid();
    void ForgetTaken();
    void Report(const ChatMessageDTO& message);  // the player does not see it again
    bool IsHidden(const ChatMessageDTO& message) const;
    bool IsHidden(ChatMessageType type) const { return filter->Hides(type); }
    // Other features can hide messages, too: all for which one of these gives true.
    std::vector<std::function<bool(const ChatMessageDTO&)>> filters;

    // How often it asks by itself.
    void SetOpen(bool isOpen);  // the team's window
    void SetRead(bool isRead);  // the chat in it

private:
    Routine<> Fetch();
    Routine<> Poll();
    Routine<> SayAll();
    void ForgetHeard();  // of what is unsaid: it stands in the chat, and only the answer got lost
    void Take(backend::GetTeamChatResult answer);
    void Rename(const std::map<std::string, backend::ProfileDTO>& people);
    int64_t NewestRequest() const;  // of the others: when it was made; seconds since 1970
    bool IsOwn(const std::optional<backend::ProfileDTO>& who) const;

    backend::Backend& backend;
    MyTeam& mine;
    TeamCalls& calls;
    struct Read {
        KEY("id") std::string Id;            // of the last message
        KEY("request") int64_t Request = 0;  // when the last one was made
    };
    const persistence::PlayersRecord<Read> read;
    struct Reported {
        KEY("ids") std::vector<std::string> Ids;
    };
    const persistence::DeviceRecord<Reported> reportedIds;
    Reported reported;
    const ConfigGetter<TeamChatFilterConfig> filter;
    analytics::IAnalytics& analytics;
    std::vector<ChatMessageDTO> messages;
    backend::GetTeamChatResult latest;  // but for the messages
    double asked = 0;
    backend::BrokenLine line;
    bool isOpen = false, isRead = false;
    bool isDue = false;  // to ask again, once the answer is there
    struct Unsaid {
        KEY("team") std::string Team;
        KEY("after") std::string After;  // when the last message was written that he had then
        KEY("words") std::vector<std::string> Words;
    } unsaid;
    bool hasAnswered = false, wasOffered = false;  // since the window opened: the chat, and what it has kept
    const persistence::PlayersRecord<Unsaid> keptUnsaid;
    Fiber fetching, polling, saying, telling;
    On moved, renamed, configured;
};

// What is said in the team's own name: "Ann joined the team."
std::string TextOf(const ChatMessageDTO& message);
// Others' clocks are outside input: what is no time is older than all.
engine::DateTime TimeOf(const std::string& createdAt);
std::string AgeText(int64_t seconds);  // 5 minutes ago

}  // namespace features::teams
