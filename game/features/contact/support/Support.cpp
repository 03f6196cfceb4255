#include "game/features/contact/support/Support.h"

#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "engine/device/Phone.h"
#include "game/accounts/Profile.h"
#include "game/backend/Backend.h"
#include "game/features/contact/support/Pictures.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"

namespace features::support {

using engine::Files;

static const Category category = "UserSupport";

const Message* UserSupport::PendingBackup() const {
    const auto latest = std::ranges::find_if(messages | std::views::reverse, &Message::HasPendingBackup);
    return latest == messages.rend() ? nullptr : &*latest;
}

std::string NameOf(const accounts::Account& account, const PlayersRecord<UserDetails>& user) {
    if (const std::string& name = account.Profiles().GetLocalProfile().Name; !name.empty()) return name;
    if (const std::string name = account.GetDisplayName(); !name.empty()) return name;
    constexpr int mostCharacters = 50;
    return engine::FirstCharacters(user.Load().Name, mostCharacters);
}

void UserSupport::SetUserName(const std::string& name) const {
    auto details = user.Load();
    details.Name = name;
    user.Save(details);
}

std::string NotPossible() {
    return L::Get(
        "It was not possible to complete the request at this time, please check your internet connection or try again "
        "later.");
}

void UserSupport::Forget() {
    ++playersBefore;
    messages.clear();
    draft.clear();
    isRefusalNews = false;
    unshown.clear();
    Updated.Raise();
}

bool UserSupport::Succeeded(const backend::ReplyStatus& reply) {
    trouble = reply.errorInfo;
    return reply.WasSuccessful();
}

Sent FateOf(const backend::ReplyStatus& reply) {
    using enum backend::ReturnCode;
    if (reply.WasSuccessful() || reply.code == ValidationError || reply.code == InvalidOrMissingDataInBody ||
        reply.code == NotFound)
        return Sent::Settled;
    return reply.code == ClientConnectionError ? Sent::NoLine : Sent::Unanswered;
}

// ---- What he writes ----

std::string Outgoing::FileOfPicture() const { return Files::DataFolder() + "/letters/" + Id + ".png"; }

void UserSupport::Add(Outgoing letter) {
    auto all = outbox.Load();
    all.Letters.push_back(std::move(letter));
    outbox.Save(all);
    Updated.Raise();
    Send();
}

void UserSupport::Write(std::string words) { Add({engine::NewUuid(), std::move(words)}); }

void UserSupport::SendPicture(const std::string& png) {
    const Outgoing letter{engine::NewUuid(), "This is a message containing an image link.", true};
    try {
        Files::Write(letter.FileOfPicture(), png);
    } catch (const std::exception& problem) {  // the phone is full
        Log::Error(category, "The picture can't be kept: {}", problem.what());
        isRefusalNews = true;
        return Refused.Raise();
    }
    Add(letter);
}

void UserSupport::Send() {
    if (sending.IsTerminated()) sending.Start(SendAll());
}

// A letter for which the service has no answer holds up no other. Without a line they keep their order.
Routine<> UserSupport::SendAll() {
    std::set<std::string> unanswered;
    while (true) {
        const auto letters = Waiting();
        const auto next = std::ranges::find_if(letters, [&](auto& one) { return !unanswered.contains(one.Id); });
        if (next == letters.end()) co_return;
        const Outgoing letter = *next;
        const Sent fate = co_await SendOne(letter);
        if (fate == Sent::NoLine) {
            if (engine::Phone::Get().Reachability() != 0) co_return;
            while (engine::Phone::Get().Reachability() == 0) co_await Frame{};  // it goes out as soon as there is one
            continue;
        }
        if (fate == Sent::Unanswered) {
            unanswered.insert(letter.Id);
            continue;
        }
        auto left = outbox.Load();
        std::erase_if(left.Letters, [&](auto& one) { return one.Id == letter.Id; });
        if (left.Letters.empty())
            outbox.Delete();
        else
            outbox.Save(left);
        if (letter.HasPicture) Files::Delete(letter.FileOfPicture());
        co_await Load();
    }
}

// Whatever gets lost, it comes again with the same id and the same name of its picture: the service has both once.
Routine<Sent> UserSupport::SendOne(Outgoing letter) {
    backend::SubmitMessageData message{.Id = letter.Id, .Body = letter.Body, .SenderName = UserName()};
    if (letter.HasPicture) {
        const auto picture = Files::Read(letter.FileOfPicture());
        if (!picture) co_return Sent::Settled;  // there is nothing left to send
        const auto upload = co_await Upload(needs.backend, *picture, letter.Id);
        if (upload.fate != Sent::Settled) co_return upload.fate;
        if (upload.url.empty()) {
            Refuse(letter);
            co_return Sent::Settled;
        }
        message.FileAttachments = {{upload.url, "image/png", "userSupport-" + letter.Id}};
    }
    message.Meta = needs.facts.CreateMetaData();
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsSubmit, {std::move(message)});
    if (Succeeded(reply))
        Log::Info(category, "[USS] {} submitted successfully.", letter.HasPicture ? "Image" : "Message");
    else
        Log::Warning(category, "[USS] Failed to submit {}: {}", letter.HasPicture ? "image" : "message", trouble);
    const Sent fate = FateOf(reply);
    if (fate == Sent::Settled && !reply.WasSuccessful()) Refuse(letter);
    co_return fate;
}

// He hears of it, and may send his words again: they are where he has written them.
void UserSupport::Refuse(const Outgoing& letter) {
    if (!letter.HasPicture && draft.empty()) draft = letter.Body;
    isRefusalNews = true;
    Refused.Raise();
}

// ---- What he reads ----

Routine<bool> UserSupport::Load() {
    const int before = playersBefore;
    auto reply = co_await needs.backend.Call(backend::UserSupportConversationsGetAll);
    if (!Succeeded(reply) || playersBefore != before) co_return false;
    messages = std::move(reply.result.Messages);
    Updated.Raise();
    co_return true;
}

Routine<bool> UserSupport::AskForNews() {
    const int before = playersBefore;
    Log::Info(category, "Fetching unread messages from cloud...");
    auto reply = co_await needs.backend.Call(backend::UserSupportConversationsCheckUnread);
    if (!Succeeded(reply) || playersBefore != before) co_return false;
    for (auto& message : messages)  // what is not among them he has read on his other phone
        message.IsRead |= !Contains(reply.result.Messages, message.Id, &Message::Id);
    for (auto& message : reply.result.Messages) {
        const auto known = std::ranges::find(messages, message.Id, &Message::Id);
        if (known == messages.end())
            messages.push_back(std::move(message));
        else
            *known = std::move(message);
    }
    Updated.Raise();
    ClaimGifts(false);
    co_return true;
}

Routine<bool> UserSupport::SetRead() {
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsSetRead);
    if (!Succeeded(reply)) co_return false;
    for (auto& message : messages) message.IsRead = true;
    Updated.Raise();
    co_return true;
}

Routine<Settled> UserSupport::SettleBackup(std::string message, bool isApplied) {
    const auto reply = co_await needs.backend.Call(
        isApplied ? backend::UserSupportConversationsApplyBackup : backend::UserSupportConversationsDismissBackup,
        {std::move(message)});
    if (Succeeded(reply)) co_await Load();
    if (FateOf(reply) != Sent::Settled) co_return Settled::NotYet;
    co_return reply.WasSuccessful() ? Settled::Here : Settled::Elsewhere;
}

// ---- What he gets ----

void UserSupport::ClaimGifts(bool isReading, const std::string& onlyOf) {
    if (!claiming.IsTerminated())
        claimsAgain = claimsAgain.value_or(false) || isReading;
    else if (!restoring.Exists())
        claiming.Start(ClaimAll(isReading, onlyOf));
}

// He gets it whether or not he looks: it has come unseen, turns advertisements off, or came with a progress that he has taken,
// or gone back from.
static bool IsForNow(const Message& message) {
    return message.IsSilent() || (message.Backup && !message.HasPendingBackup()) ||
           Contains(message.Attachments, "AdsOff", &backend::Attachment::Name);
}

// A letter for which the service has no answer holds up no other.
Routine<> UserSupport::ClaimAll(bool isReading, std::string onlyOf) {
    for (auto& claim : claimed.All())
        if (!co_await AskFor(claim, isReading)) co_return;
    for (const Message& message : std::vector(messages)) {
        if (!isReading && !IsForNow(message)) continue;
        if (message.HasPendingBackup()) continue;                              // that would take them away again
        if (Contains(claimed.All(), message.Id, &Claim::MessageId)) continue;  // asked for just now
        Claim wanted{{message.Id, {}}, message.IsSilent()};
        for (auto& gift : message.Attachments)
            if (!gift.Claimed && needs.gifts.Supports(gift.Name)) wanted.AttachmentNames.push_back(gift.Name);
        if (wanted.AttachmentNames.empty()) continue;
        if (onlyOf.empty() ? !tried.insert(JsonSerializer::Encode(wanted)).second : message.Id != onlyOf) continue;
        if (!co_await AskFor(std::move(wanted), isReading)) co_return;
    }
    const auto again = std::exchange(claimsAgain, {});
    if (again && !restoring.Exists()) co_await ClaimAll(*again, {});
}

Routine<bool> UserSupport::AskFor(Claim wanted, bool isReading) {
    if (!claimed.Keep(wanted)) {
        tried.erase(JsonSerializer::Encode(wanted));
        co_return false;
    }
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsClaimAttachments, wanted);
    if (const Sent fate = FateOf(reply); !Succeeded(reply) && fate != Sent::Settled) co_return fate != Sent::NoLine;
    claimed.Remove(wanted);  // in the frame in which he gets them
    auto his = reply.result.ClaimedAttachments;
    std::erase_if(his, [](auto& gift) { return !gift.Claimed; });
    const auto message = std::ranges::find(messages, wanted.MessageId, &Message::Id);
    if (message != messages.end())
        for (auto& gift : message->Attachments) gift.Claimed |= Contains(his, gift.Name, &backend::Attachment::Name);
    std::vector<ItemAmount> gifts;
    const TakenGifts before = *taken;  // the letter may hold the same thing twice
    for (auto& gift : his) {
        const std::string id = wanted.MessageId + "/" + gift.Name;
        if (!before.Has(id)) gifts.push_back({gift.Name, gift.Amount});
        taken->Add(id);
    }
    Given.Raise(gifts);
    auto show = needs.gifts.Claim(std::move(gifts), wanted.IsSilent);
    Updated.Raise();
    if (isReading)
        co_await std::move(show);
    else
        unshown.push_back(std::move(show));
    if (his.size() < wanted.AttachmentNames.size()) co_await Load();  // he may have had the others on his other phone
    co_return true;
}

Routine<> UserSupport::ShowGifts() {
    while (!unshown.empty()) {
        Routine<> next = std::move(unshown.front());
        unshown.erase(unshown.begin());
        co_await std::move(next);
    }
}

}  // namespace features::support
