#pragma once

// What a team says to each other, as far as this run has heard it. The service never calls: it is asked every five seconds
// while the chat is read, and every minute while the team's window is open.
//
//     On news{chat.Updated, [this] { Refresh(chat.Messages()); }};
//     chat.Ask();                                                                        // now, and nobody waits for it

#include "game/features/teams/team/TeamSystem.h"

namespace features::teams {

using backend::ChatMessageDTO;

struct EVENT("teamMessageReported", "Teams") ChatMessageReportedEvent : analytics::BasicEvent {
    std::string TeamId, MessageId, MessageSenderProfileId, Message;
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
    KEY("filteredMessageTypes") std::vector<int> FilteredMessageTypes;  // that nobody shall see
    bool Hides(ChatMessageType type) const {
        return std::ranges::count(FilteredMessageTypes, static_cast<int>(type)) > 0;
    }
};

class Chat {
public:
    Chat(backend::Backend& backend, MyTeam& mine, TeamCalls& calls, ILocalStorage& storage,
         ConfigurationService& configuration, analytics::IAnalytics& analytics);

    Event<> Updated;  // something is new

    const std::vector<ChatMessageDTO>& Messages() const { return messages; }  // the oldest first
    const std::vector<backend::LivesRequestDTO>& LifeRequests() const { return latest.LifeRequests; }
    const std::vector<backend::TierBoostersRequestDTO>& BoosterRequests() const { return latest.TierHelpRequests; }
    const std::vector<backend::TeamGiftDTO>& Gifts() const { return latest.ClaimableGifts; }
    int OnlineMembers() const { return latest.OnlineMembersCount; }
    bool HasNews() const;  // since the chat was read last

    void Ask();
    Routine<bool> Say(std::string text);
    void Report(const ChatMessageDTO& message);  // the player does not see it again
    bool IsHidden(const ChatMessageDTO& message) const;
    bool IsHidden(ChatMessageType type) const { return filter->Hides(type); }

    // How often it asks by itself.
    void SetOpen(bool isOpen);  // the team's window
    void SetRead(bool isRead);  // the chat in it

private:
    Routine<> Fetch();
    Routine<> Poll();
    void Take(backend::GetTeamChatResult answer);
    void NoteRead();

    backend::Backend& backend;
    MyTeam& mine;
    TeamCalls& calls;
    struct Read {
        KEY("id") std::string Id;  // of the last message
    };
    const persistence::DeviceRecord<Read> read;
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
    bool isOpen = false, isRead = false;
    Fiber fetching, polling, members;
    On moved;
};

// What is said in the team's own name: "Ann joined the team."
std::string TextOf(const ChatMessageDTO& message);
std::string AgeText(int64_t seconds);  // 5 min

}  // namespace features::teams
