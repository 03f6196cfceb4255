#include "game/features/contact/support/SupportConsole.h"

#include "engine/base/Collections.h"
#include "engine/graphics/Graphics.h"
#include "game/features/contact/support/Support.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::support {

static const Category category = "USS";

static void Say(const std::string& text) { Log::Info(category, "[USS] {}", text); }
static std::string Answer(std::string text) {  // also to who has asked
    Say(text);
    return text;
}

// Runs something that asks the service, and says how it went.
static void Ask(UserSupport& support, Routine<bool> question, const char* failed, std::function<void()> succeeded) {
    FiberCtrl::Pool.Run(
        [](this auto, UserSupport& support, Routine<bool> question, const char* failed,
           std::function<void()> succeeded) -> Routine<> {
            if (co_await std::move(question))
                succeeded();
            else
                Log::Error(category, "[USS] Failed to {}: {}", failed, support.trouble);
        }(support, std::move(question), failed, std::move(succeeded)),
        false);
}

static std::string Describe(const Message& message) {
    std::string text = fmt::format("Message ID: {}\nSender: {}\nContent: {}\nIsSilent: {}\n", message.Id,
                                   message.Sender, message.Body, TrueOrFalse(message.IsSilent()));
    if (!message.IsFromSupport()) return text;
    text += fmt::format("Read: {}\nAttachments: {}\n", TrueOrFalse(message.IsRead), message.Attachments.size());
    for (auto& gift : message.Attachments)
        text += fmt::format("    Attachment ID: {}, Amount: {}, Claimed: {}\n", gift.Name, gift.Amount,
                            TrueOrFalse(gift.Claimed));
    text += fmt::format("File Attachments: {}\n", message.FileAttachments.size());
    for (auto& file : message.FileAttachments)
        text += fmt::format("    File Attachment ID: {}, URL: {}\n", file.Type, file.Url);
    text += fmt::format("Has Backup: {}\n", TrueOrFalse(message.Backup.has_value()));
    if (message.Backup) text += fmt::format("\tState: {}\n", message.Backup->State);
    return text;
}

// Also what he never sees, which has to be looked at from here.
static bool IsUnread(const Message& message) { return message.IsFromSupport() && !message.IsRead; }

static std::string Describe(std::span<const Message> messages) {
    constexpr const char* line = "--------------------\n";
    std::string text = line;
    for (auto& message : messages) text += Describe(message) + line;
    return text;
}

std::string SetDisplayName(UserSupport& support, const std::string& name) {
    const std::string former = support.user.Load().Name;
    support.SetUserName(name);
    return former.empty() ? "" : Answer(fmt::format("Replacing user name: {} with new name. {}", former, name));
}
std::string LogDisplayName(UserSupport& support) {
    const std::string name = support.UserName();
    return Answer(name.empty() ? "User name is not set." : "Current user name: " + name);
}

void FetchMessages(UserSupport& support) {
    Ask(support, support.Load(), "load user support messages", [&support] {
        constexpr size_t most = 3;
        const std::span<const Message> all = support.messages;
        Say("User support messages loaded successfully.");
        Say(fmt::format("Conversation Fetched:\n\nTotal Messages: {}\nUnread Messages: {}\n{}", all.size(),
                        std::ranges::count_if(all, IsUnread), Describe(all.last(std::min(most, all.size())))));
    });
}
void GetUndreadMessages(UserSupport& support) {
    Ask(support, support.AskForNews(), "get unread messages", [&support] {
        std::vector<Message> unread;
        std::ranges::copy_if(support.messages, std::back_inserter(unread), IsUnread);
        Say(fmt::format("Unread Messages Count: {}", unread.size()));
        Say(fmt::format("Unread Messages: {}\n{}", unread.size(), Describe(unread)));
    });
}
void MarkAsReadAllMessages(UserSupport& support) {
    Ask(support, support.SetRead(), "mark messages as read", [] { Say("All messages marked as read successfully."); });
}

std::string SubmitMessage(UserSupport& support, const std::string& message) {
    const std::string text = Answer("Submitting message with username : " + support.UserName());
    support.Write(message);
    return text;
}
void SubmitImage(UserSupport& support) {
    constexpr int side = 256;
    engine::Texture squares(side, side);
    squares.Change(0, side, [](auto& pixels) {
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const uint8_t shade = (x & y) != 0 ? 255 : 128;
                pixels[static_cast<size_t>(y * side + x)] = {shade, shade, shade, 255};
            }
    });
    support.SendPicture(squares.EncodePng());
}

static Routine<bool> IsThere(UserSupport& support, std::string messageId) {
    const bool isLoaded = co_await support.Load();
    if (!isLoaded) Log::Error(category, "[USS] Failed to fetch conversation: {}", support.trouble);
    const bool isThere = isLoaded && Contains(support.messages, messageId, &Message::Id);
    if (isLoaded && !isThere) Log::Error(category, "[USS] Message with ID {} not found.", messageId);
    co_return isThere;
}

// Says what came, letter by letter; the player then sees it as always.
static Routine<> ClaimOf(UserSupport& support, std::string messageId) {
    if (!messageId.empty()) {
        if (!co_await IsThere(support, messageId)) co_return;
    } else if (std::ranges::none_of(support.messages, &Message::HasUnclaimedAttachment)) {
        co_return Say("No unclaimed attachments found.");
    }
    const std::string where = messageId.empty() ? "" : " for message ID " + messageId;
    const auto complain = [&] {
        Log::Error(category, "[USS] Failed to claim attachments{}: {}", where, support.trouble);
    };
    const auto tell = [&](const std::vector<ItemAmount>& gifts) {
        Say(fmt::format("Attachments claimed successfully{}. Count: {}", where, gifts.size()));
        std::string text = gifts.empty() ? "No attachments was claimed!\n" : "";
        for (auto& [id, amount] : gifts) text += fmt::format("Attachment ID: {}, Amount: {}\n", id, amount);
        Say(fmt::format("Claimed Attachments{}:\n{}", where, text));
    };
    while (!support.claiming.IsTerminated()) co_await Frame{};  // the gifts of another letter come
    bool isAnswered = false;
    const On given{support.Given, [&](const std::vector<ItemAmount>& gifts) {
                       isAnswered = true;
                       if (support.trouble.empty())
                           tell(gifts);
                       else
                           complain();
                   }};
    support.tried.clear();
    support.ClaimGifts(true, messageId);
    while (!support.claiming.IsTerminated()) co_await Frame{};
    if (support.claimed.Exists())  // they are asked for again
        complain();
    else if (!isAnswered)
        tell({});
}

void ClaimAllAttachmentsInMessages(UserSupport& support) { FiberCtrl::Pool.Run(ClaimOf(support, ""), false); }
void ClaimAllAttachmentsInMessage(UserSupport& support, const std::string& messageId) {
    FiberCtrl::Pool.Run(ClaimOf(support, messageId), false);
}

static Routine<> Settle(UserSupport& support, std::string messageId, bool isApplied) {
    if (!co_await IsThere(support, messageId)) co_return;
    if (co_await support.SettleBackup(messageId, isApplied) == Settled::Here)
        Say(fmt::format("Backup {} successfully for message ID {}.", isApplied ? "applied" : "dismissed", messageId));
    else
        Log::Error(category, "[USS] Failed to {} backup for message ID {}: {}", isApplied ? "apply" : "dismiss",
                   messageId, support.trouble);
}
void ApplyBackup(UserSupport& support, const std::string& messageId) {
    FiberCtrl::Pool.Run(Settle(support, messageId, true), false);
}
void DismissBackup(UserSupport& support, const std::string& messageId) {
    FiberCtrl::Pool.Run(Settle(support, messageId, false), false);
}

}  // namespace features::support
