#include "game/features/teams/chat/Chat.h"

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "game/accounts/PlainText.h"
#include "game/accounts/Portraits.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"

namespace features::teams {

using backend::ReturnCode;
using engine::Clock;
using engine::DateTime;

// Others' clocks and words are outside input: what is no time is older than all.
static DateTime TimeOf(const ChatMessageDTO& message) {
    return DateTime::ParseAny(message.CreatedAt).value_or(DateTime());
}

Chat::Chat(backend::Backend& backend, MyTeam& mine, TeamCalls& calls, ILocalStorage& storage,
           ConfigurationService& configuration, analytics::IAnalytics& analytics)
    : backend(backend),
      mine(mine),
      calls(calls),
      read(storage, "Team", "LastRead"),
      reportedIds(storage, "Team", "ReportedMessageIds"),
      reported(reportedIds.Load()),
      filter(configuration.GetConfiguration<TeamChatFilterConfig>()),
      analytics(analytics),
      moved(mine.Moved, [this] {
          messages.clear();
          latest = {};
          fetching.Terminate();
          Updated.Raise();
      }) {}

void Chat::SetOpen(bool open) {
    isOpen = open;
    if (isOpen)
        polling.Start(Poll());
    else
        polling.Terminate();
}
void Chat::SetRead(bool now) {
    isRead = now;
    NoteRead();
    if (isRead) Ask();
}

void Chat::NoteRead() {
    if (isRead && HasNews()) read.Save({messages.back().Id});
}
bool Chat::HasNews() const { return !messages.empty() && messages.back().Id != read.Load().Id; }

Routine<> Chat::Poll() {
    constexpr double whileRead = 5, whileOpen = 60;
    while (true) {
        if (Clock::RealTime() > asked + (isRead ? whileRead : whileOpen)) Ask();
        co_await Frame{};
    }
}

void Chat::Ask() {
    asked = Clock::RealTime();
    if (mine.IsMember()) fetching.Start(Fetch());
}

Routine<> Chat::Fetch() {
    backend::GetTeamChatParameters since;
    if (!messages.empty()) {
        since.LastReceivedMessageId = messages.back().Id;
        since.LastReceivedMessageTimestamp = messages.back().CreatedAt;
    }
    auto reply = co_await backend.Call(backend::GetTeamChat, since);
    if (reply.WasSuccessful())
        Take(std::move(reply.result));
    else if (reply.code == ReturnCode::NotAllowedOperation)  // he was removed
        co_await mine.Synchronize();
}

void Chat::Take(backend::GetTeamChatResult answer) {
    constexpr size_t most = 1000;
    const bool isFull = answer.FullRefresh;
    auto words = std::exchange(answer.Messages, {});
    const bool hasNews = isFull || !words.empty() || JsonSerializer::Encode(answer) != JsonSerializer::Encode(latest);
    const bool hasMoved = !isFull && std::ranges::count(words, "system", &ChatMessageDTO::Type) > 0;
    latest = std::move(answer);
    if (!hasNews) return;
    if (isFull) messages.clear();
    for (auto& message : words)
        if (std::ranges::find(messages, message.Id, &ChatMessageDTO::Id) == messages.end())
            messages.push_back(std::move(message));
    std::ranges::stable_sort(messages, {}, TimeOf);
    if (messages.size() > most) messages.erase(messages.begin(), messages.end() - most);
    NoteRead();
    Updated.Raise();
    if (hasMoved) members.Start([](this auto, MyTeam& mine) -> Routine<> { co_await mine.Synchronize(); }(mine));
}

Routine<bool> Chat::Say(std::string text) {
    const Failure failure{
        "Failed to send chat message. Please try again later.",
        {{ReturnCode::NotAllowedOperation, "Failed to send chat message. You're no longer part of this team."}}};
    const auto reply =
        co_await calls.Ask(backend::SendTeamChatMessage, {std::move(text)}, failure, TeamCalls::Wait::Silently);
    Ask();
    co_return reply.WasSuccessful();
}

void Chat::Report(const ChatMessageDTO& message) {
    analytics.LogEvent(ChatMessageReportedEvent{.TeamId = mine.Get().Id,
                                                .MessageId = message.Id,
                                                .MessageSenderProfileId = message.Sender ? message.Sender->Id : "",
                                                .Message = message.Text});
    reported.Ids.push_back(message.Id);
    reportedIds.Save(reported);
    Updated.Raise();
}

bool Chat::IsHidden(const ChatMessageDTO& message) const {
    using enum ChatMessageType;
    return std::ranges::count(reported.Ids, message.Id) > 0 ||
           IsHidden(message.Type == "system" ? SystemMessage : Plain);
}

std::string TextOf(const ChatMessageDTO& message) {
    if (message.Type != "system") return accounts::LineToShow(message.Text, backend::mostChatCharacters);
    const std::string& trigger = message.Meta["trigger"].Text();
    const std::string name = accounts::NameToShow(message.Sender ? message.Sender->UserName : "");
    if (trigger == "profile-added") return fmt::format(fmt::runtime(L::Get("{0} joined the team.")), name);
    if (trigger == "profile-removed") return fmt::format(fmt::runtime(L::Get("{0} left the team.")), name);
    return "";
}

std::string AgeText(int64_t seconds) {
    const int64_t minutes = seconds / 60;
    auto say = [](const char* text, int64_t count) { return fmt::format(fmt::runtime(L::Get(text)), count); };
    return minutes < 1              ? L::Get("now")
           : minutes < 60           ? say("{0} min", minutes)
           : minutes < 24 * 60      ? say("{0} h", minutes / 60)
           : minutes < 31 * 24 * 60 ? say("{0} d", minutes / (24 * 60))
                                    : L::Get("long ago");
}

}  // namespace features::teams
