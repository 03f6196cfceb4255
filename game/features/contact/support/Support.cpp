#include "game/features/contact/support/Support.h"

namespace features::support {

using backend::ReturnCode;

std::string UserSupport::UserName() const {
    const std::string name = needs.account.GetDisplayName();
    return name.empty() ? user.Load().Name : name;
}

void UserSupport::SetUserName(const std::string& name) const {
    auto details = user.Load();
    details.Name = name;
    user.Save(details);
}

// ---- What he writes ----

void UserSupport::Write(std::string words) {
    auto all = outbox.Load();
    all.Letters.push_back({engine::NewUuid(), std::move(words)});
    outbox.Save(all);
    Updated.Raise();
    Send();
}

void UserSupport::Send() {
    if (sending.IsTerminated()) sending.Start(SendAll());
}

Routine<> UserSupport::SendAll() {
    for (auto letters = Waiting(); !letters.empty(); letters = Waiting()) {
        const Outgoing letter = letters.front();
        const auto reply =
            co_await needs.backend.Call(backend::UserSupportConversationsSubmit,
                                        {{.Id = letter.Id, .Body = letter.Body, .SenderName = UserName()}});
        if (!reply.WasAnswered()) co_return;
        auto left = outbox.Load();
        std::erase_if(left.Letters, [&](auto& one) { return one.Id == letter.Id; });
        if (left.Letters.empty())
            outbox.Delete();
        else
            outbox.Save(left);
        co_await Load();
    }
}

// ---- What he reads ----

Routine<bool> UserSupport::Load() {
    auto reply = co_await needs.backend.Call(backend::UserSupportConversationsGetAll);
    if (!reply.WasSuccessful()) co_return false;
    messages = std::move(reply.result.Messages);
    Updated.Raise();
    co_return true;
}

Routine<bool> UserSupport::AskForNews() {
    auto reply = co_await needs.backend.Call(backend::UserSupportConversationsCheckUnread);
    if (!reply.WasSuccessful()) co_return false;
    for (auto& message : reply.result.Messages) {
        const auto known = std::ranges::find(messages, message.Id, &Message::Id);
        if (known == messages.end())
            messages.push_back(std::move(message));
        else
            *known = std::move(message);
    }
    Updated.Raise();
    co_return true;
}

Routine<bool> UserSupport::SetRead() {
    if (std::ranges::all_of(messages, &Message::IsRead)) co_return true;
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsSetRead);
    if (!reply.WasSuccessful()) co_return false;
    for (auto& message : messages) message.IsRead = true;
    Updated.Raise();
    co_return true;
}

// ---- What he gets ----

void UserSupport::ClaimGifts() {
    if (claiming.IsTerminated()) claiming.Start(ClaimAll());
}

Routine<> UserSupport::ClaimAll() {
    if (claimed.Exists() && !co_await Claim(claimed.Load())) co_return;
    for (const Message& message : std::vector(messages)) {
        backend::ClaimAttachmentsParameters wanted{message.Id, {}};
        for (auto& gift : message.Attachments)
            if (!gift.Claimed) wanted.AttachmentNames.push_back(gift.Name);
        if (wanted.AttachmentNames.empty() || !tried.insert(message.Id).second) continue;
        if (!co_await Claim(std::move(wanted))) co_return;
    }
}

Routine<bool> UserSupport::Claim(backend::ClaimAttachmentsParameters wanted) {
    claimed.Save(wanted);
    needs.storage.Flush();
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsClaimAttachments, wanted);
    if (!reply.WasAnswered()) {
        tried.erase(wanted.MessageId);
        co_return false;
    }
    claimed.Delete();  // in the frame in which he gets them
    const auto message = std::ranges::find(messages, wanted.MessageId, &Message::Id);
    if (message != messages.end())
        for (auto& gift : message->Attachments)
            gift.Claimed |= std::ranges::count(wanted.AttachmentNames, gift.Name) > 0;
    auto show = Give(reply.result.ClaimedAttachments);
    Updated.Raise();
    co_await std::move(show);
    co_return true;
}

Routine<> UserSupport::Give(const std::vector<backend::Attachment>& gifts) const {
    std::vector<ItemAmount> items;
    for (auto& gift : gifts) items.push_back({gift.Name, gift.Amount});
    DefaultRewardData show;
    show.BlockOtherViews = true;
    return needs.rewards.Show(needs.rewards.Grant(items, "UserSupport Gift"), show);
}

}  // namespace features::support
