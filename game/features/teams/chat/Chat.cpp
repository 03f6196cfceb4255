/*
 * Keeps a copy of the team's chat by asking the service again and again, and sends what the player
 * writes. Poll calls Ask, Ask starts Fetch, and each good answer goes through Take, which merges
 * it into the sorted messages and raises Updated. The other way, Say queues and stores his words,
 * SayAll sends them one by one, and each one heard leads to another Ask. Words that fail stay
 * queued until TakeUnsaid hands them back, or ForgetHeard finds them in the chat after all.
 */
#include "game/features/teams/chat/Chat.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Text.h"
#include "game/accounts/PlainText.h"
#include "game/accounts/Portraits.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Dates.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/Localization.h"

namespace features::teams {

using backend::ReturnCode;
using engine::Clock;
using engine::DateTime;

DateTime TimeOf(const std::string& createdAt) { return DateTime::ParseAny(createdAt).value_or(DateTime()); }

Chat::Chat(backend::Backend& backend, MyTeam& mine, TeamCalls& calls, accounts::ProfileAccess& profiles,
           const persistence::UserSettings& settings, ILocalStorage& storage, ConfigurationService& configuration,
           analytics::IAnalytics& analytics)
    : backend(backend),
      mine(mine),
      calls(calls),
      read(settings, storage, "Team", "LastRead"),
      reportedIds(storage, "Team", "ReportedMessageIds"),
      reported(reportedIds.Load()),
      filter(configuration.GetConfiguration<TeamChatFilterConfig>()),
      analytics(analytics),
      keptUnsaid(settings, storage, "Team", "Unsaid"),
      moved(mine.Moved,
            [this] {
                // All of this belongs to the team he has left. The fetch is stopped too, or its
                // answer could fill the emptied list with that team's messages.
                messages.clear();
                latest = {};
                unsaid = {};
                fetching.Terminate();
                Updated.Raise();
            }),
      renamed(profiles.ProfileUpdated,
              [this, &profiles] {
                  const accounts::Profile& me = profiles.GetLocalProfile();
                  const backend::ProfileDTO now{
                      .Id = me.Id,
                      .UserName = me.Name,
                      .Avatar = backend::AvatarDTO{me.Avatar.Type, me.Avatar.Id, me.Avatar.Features}};
                  Rename({{me.Id, now}});
                  Updated.Raise();
              }),
      configured(configuration.ConfigurationUpdated, [this] { Updated.Raise(); }) {}

void Chat::SetOpen(bool open) {
    isOpen = open;
    if (!isOpen) return polling.Terminate();
    // Cleared at each opening, so that TakeUnsaid gives nothing back until a new answer shows what
    // was heard.
    hasAnswered = false;
    if (saying.IsTerminated()) {
        wasOffered = false;
        // Stored words come back only if none are queued in memory and they were written for the
        // present team.
        if (Unsaid kept = keptUnsaid.Load(); unsaid.Words.empty() && kept.Team == mine.Get().Id)
            unsaid = std::move(kept);
    }
    polling.Start(Poll());
}
void Chat::SetRead(bool now) {
    isRead = now;
    if (isRead) Ask();
}

void Chat::NoteRead() {
    if (!HasNews()) return;
    read.Save({messages.empty() ? "" : messages.back().Id, NewestRequest()});
    WasRead.Raise();
}

int64_t Chat::NewestRequest() const {
    using enum ChatMessageType;
    DateTime newest;
    const auto look = [&](ChatMessageType type, auto& requests) {
        if (!IsHidden(type))
            for (auto& request : requests)
                if (!IsOwn(request.Profile)) newest = std::max(newest, TimeOf(request.CreatedAt));
    };
    look(LifeRequest, LifeRequests());
    look(BoosterRequest, BoosterRequests());
    look(GiftRequest, Gifts());
    return static_cast<int64_t>(newest.ToUnix());
}

bool Chat::HasNews() const {
    const auto [last, request] = read.Load();
    if (NewestRequest() > request) return true;
    // With 3 read last, 4 from another and 5 his own, this passes 5 and stops at 4 with true. If
    // the id read last is no longer in the list, any visible message from another counts.
    for (auto& message : messages | std::views::reverse) {
        if (message.Id == last) return false;
        if (!IsHidden(message) && !IsOwn(message.Sender)) return true;
    }
    return false;
}

bool Chat::IsOwn(const std::optional<backend::ProfileDTO>& who) const { return who && who->Id == mine.ProfileId(); }

// An answer may take longer than the pause between two questions.
Routine<> Chat::Poll() {
    constexpr double whileRead = 5, whileOpen = 60;
    while (true) {
        // The pause counts from the start of the last question: asked at 100 while he reads, the
        // next is due after 105. Only this timer heeds a broken line; a direct Ask does not.
        const bool isTime = fetching.IsTerminated() && Clock::RealTime() > asked + (isRead ? whileRead : whileOpen);
        if (isTime && !line.IsStillBroken()) Ask();
        co_await Frame{};
    }
}

void Chat::Ask() {
    // Set even while a fetch is under way: Fetch then goes round once more, so a message sent
    // after the running question was put is not missed.
    isDue = true;
    if (mine.IsMember() && fetching.IsTerminated()) fetching.Start(Fetch());
}

Routine<> Chat::Fetch() {
    while (std::exchange(isDue, false)) {
        backend::GetTeamChatParameters since;
        if (!messages.empty()) {  // the latest that was sent: it may stand above others
            // Ids are compared by length first and by text second, so "1000" comes after "999",
            // which plain text order would turn round.
            const auto& latest = *std::ranges::max_element(
                messages, {}, [](auto& message) { return std::pair(message.Id.size(), std::string_view(message.Id)); });
            since.LastReceivedMessageId = latest.Id;
            since.LastReceivedMessageTimestamp = latest.CreatedAt;
        }
        asked = Clock::RealTime();
        auto reply = co_await backend.Call(backend::GetTeamChat, since, backend::Priority::Interactive);
        line.Note(reply);
        if (reply.WasSuccessful()) {
            Take(std::move(reply.result));
        } else if (reply.code == ReturnCode::NotAllowedOperation) {  // he was removed
            if (isOpen && unsaid.Words.empty())                      // else he hears it of what he has said
                telling.Start(calls.TellSentAway(mine.Get().Name));
            co_await mine.Synchronize(isOpen);
        }
    }
}

// Who has a new name or face has it in all that he has said.
void Chat::Rename(const std::map<std::string, backend::ProfileDTO>& people) {
    for (auto& message : messages)
        if (const auto now = message.Sender ? people.find(message.Sender->Id) : people.end(); now != people.end())
            message.Sender = now->second;
}

void Chat::Take(backend::GetTeamChatResult answer) {
    hasAnswered = true;
    constexpr size_t most = 1000;
    const bool isFull = answer.FullRefresh;
    auto words = std::exchange(answer.Messages, {});
    // Words left over once sending has stopped count as news, so that even an answer without
    // changes raises Updated and the tab can take them back.
    const bool isUnsaid = !unsaid.Words.empty() && saying.IsTerminated();
    const bool hasNews =
        isFull || isUnsaid || !words.empty() || JsonSerializer::Encode(answer) != JsonSerializer::Encode(latest);
    // Who has read a chat and gets all of one has come into another team, on another phone.
    const bool hasMoved = isFull ? !messages.empty() : Contains(words, "system", &ChatMessageDTO::Type);
    latest = std::move(answer);
    if (!hasNews) return;
    if (isFull) messages.clear();
    std::set<std::string> known;
    for (auto& message : messages) known.insert(message.Id);
    for (auto& message : words)
        if (known.insert(message.Id).second) messages.push_back(std::move(message));
    // Stable, so messages with equal times stay in the order in which they arrived.
    std::ranges::stable_sort(messages, {}, [](auto& message) { return TimeOf(message.CreatedAt); });
    std::map<std::string, backend::ProfileDTO> people;  // as they are in their newest words
    // Goes from the newest back, and try_emplace keeps the first entry for each person, so Rename
    // spreads the latest name over the older messages.
    for (auto& message : messages | std::views::reverse)
        if (message.Sender) people.try_emplace(message.Sender->Id, *message.Sender);
    Rename(people);
    if (isUnsaid) ForgetHeard();
    if (messages.size() > most) messages.erase(messages.begin(), messages.end() - most);
    Updated.Raise();
    if (hasMoved) mine.Refresh();
}

// What he hasn't seen where he wrote this isn't sent with it.
void Chat::Say(std::string text) {
    const bool goesOn = wasOffered || !saying.IsTerminated();
    // Leftovers that were not offered back since the window opened are replaced here; once
    // offered, what found no room in the field goes out ahead of the new words. A queue that goes
    // on keeps its old After.
    if (unsaid.Words.empty() || !goesOn)
        unsaid = {mine.Get().Id, messages.empty() ? "" : messages.back().CreatedAt, {}};
    unsaid.Words.push_back(std::move(text));
    keptUnsaid.Save(unsaid);
    if (saying.IsTerminated()) saying.Start(SayAll());
}

// One after the other. Whoever has left the window isn't asked whether to try again: his words wait for him.
Routine<> Chat::SayAll() {
    const Failure failure{
        "Failed to send chat message. Please try again later.",
        {{ReturnCode::NotAllowedOperation, "Failed to send chat message. You're no longer part of this team."}}};
    while (!unsaid.Words.empty()) {
        // A copy, because a change of team or ForgetHeard can alter the queue during the call.
        const std::string text = unsaid.Words.front();
        const auto reply = co_await backend.Call(backend::SendTeamChatMessage, {text}, backend::Priority::Interactive);
        if (!reply.WasSuccessful()) {
            if (!isOpen || !co_await calls.TryAgain(reply, failure)) break;
            // The words may have arrived although the reply failed. If a fetch has shown them by
            // now, they leave the queue and aren't sent twice.
            ForgetHeard();
            continue;
        }
        if (!unsaid.Words.empty() && unsaid.Words.front() == text) {  // else he is in another team by now
            unsaid.Words.erase(unsaid.Words.begin());
            keptUnsaid.Save(unsaid);
        }
        Said.Raise();
        Ask();
    }
    // After a failure this answer shows whether the words got through, and brings the Updated with
    // which the tab takes back the rest.
    Ask();
}

// The last first: what has no room beside it goes out before it.
std::string Chat::TakeUnsaid() {
    std::string words;
    if (!hasAnswered || !saying.IsTerminated()) return words;  // it may have been heard
    wasOffered = true;
    ForgetHeard();
    // Were the limit 10, the queue "aaaa", "bbbb", "cccc" would give "bbbb cccc" and keep "aaaa".
    // The last entry is taken whatever its length. The taking isn't stored here, but by
    // ForgetTaken or the next Say.
    while (!unsaid.Words.empty()) {
        const std::string& last = unsaid.Words.back();
        const std::string more = words.empty() ? last : last + " " + words;
        if (!words.empty() && engine::FirstCharacters(more, backend::mostChatCharacters) != more) break;
        words = more;
        unsaid.Words.pop_back();
    }
    return words;
}
void Chat::ForgetTaken() { keptUnsaid.Save(unsaid); }

// Who wrote before the chat had answered may have said the same yesterday: his words stay.
void Chat::ForgetHeard() {
    if (unsaid.Words.empty() || unsaid.After.empty()) return;
    for (auto& message : messages | std::views::reverse) {
        // After is the time of the newest message he had when he wrote. If that was 10:00, his own
        // "Hi" from 10:02 strikes "Hi" from the queue, while one from 9:50 is never reached.
        if (TimeOf(message.CreatedAt) <= TimeOf(unsaid.After)) return;
        if (IsOwn(message.Sender) && std::erase(unsaid.Words, message.Text) > 0) keptUnsaid.Save(unsaid);
    }
}

void Chat::Report(const ChatMessageDTO& message) {
    analytics.LogEvent(ChatMessageReportedEvent{
        {.TeamId = mine.Get().Id}, message.Id, message.Sender ? message.Sender->Id : "", message.Text});
    // The message stays in the list; IsHidden leaves it out from now on, also in later runs, as
    // the constructor loads the stored ids.
    reported.Ids.push_back(message.Id);
    reportedIds.Save(reported);
    Updated.Raise();
}

bool Chat::IsHidden(const ChatMessageDTO& message) const {
    using enum ChatMessageType;
    return Contains(reported.Ids, message.Id) || IsHidden(message.Type == "system" ? SystemMessage : Plain) ||
           std::ranges::any_of(filters, [&](auto& hides) { return hides(message); }) ||
           TextOf(message).empty();  // a newer game may know what it is
}

// A link is one long word: its lines end behind its signs rather than anywhere.
static std::string WithLineEndsInLinks(std::string text) {
    constexpr std::string_view signs = "/.?&=_";
    for (size_t at = text.find("://"); at < text.size() - 1; ++at)
        if (signs.contains(text[at]) && !signs.contains(text[at + 1]) && text[at + 1] != ' ')
            text.insert(at + 1, engine::ToUtf8(std::u16string(1, foundation::phraseEnd)));
    return text;
}

std::string TextOf(const ChatMessageDTO& message) {
    if (message.Type != "system")
        return WithLineEndsInLinks(accounts::LineToShow(message.Text, backend::mostChatCharacters));
    const std::string& trigger = message.Meta["trigger"].Text();
    const std::string name = accounts::NameToShow(message.Sender ? message.Sender->UserName : "");
    if (trigger == "profile-added") return L::Format("{0} joined the team.", name);
    if (trigger == "profile-removed") return L::Format("{0} left the team.", name);
    // An unknown trigger gives empty text, by which IsHidden leaves the message out.
    return "";
}

std::string AgeText(int64_t seconds) {
    const std::string age = foundation::GetPrettyDate(DateTime::UtcNow().AddSeconds(-static_cast<double>(seconds)));
    return age.empty() ? L::Get("More than a month ago.") : age;
}

}  // namespace features::teams
