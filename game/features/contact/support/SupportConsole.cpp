#include "game/features/contact/support/SupportConsole.h"

#include "engine/base/Collections.h"
#include "engine/graphics/Graphics.h"
#include "game/features/contact/support/Support.h"
#include "game/foundation/Logging.h"

namespace features::support {

static const Category category = "USS";

// Runs something that asks the service, and says how it went.
static void Ask(UserSupport& support, Routine<bool> question, const char* done, const char* failed,
                std::function<std::string()> tell = {}) {
    FiberCtrl::Pool.Run(
        [](this auto, UserSupport& support, Routine<bool> question, const char* done, const char* failed,
           std::function<std::string()> tell) -> Routine<> {
            if (!co_await std::move(question))
                co_return Log::Error(category, "[USS] Failed to {}: {}", failed, support.trouble);
            Log::Info(category, "[USS] {}", done);
            if (tell) Log::Info(category, "[USS] {}", tell());
        }(support, std::move(question), done, failed, std::move(tell)),
        false);
}

static const char* Word(bool yes) { return yes ? "True" : "False"; }

static std::string Describe(const Message& message) {
    std::string text = fmt::format("--------------------\nMessage ID: {}\nSender: {}\nContent: {}\nIsSilent: {}\n",
                                   message.Id, message.Sender, message.Body, Word(message.IsSilent()));
    if (!message.IsFromSupport()) return text;
    text += fmt::format("Read: {}\nAttachments: {}\n", Word(message.IsRead), message.Attachments.size());
    for (auto& gift : message.Attachments)
        text +=
            fmt::format("    Attachment ID: {}, Amount: {}, Claimed: {}\n", gift.Name, gift.Amount, Word(gift.Claimed));
    text += fmt::format("File Attachments: {}\n", message.FileAttachments.size());
    for (auto& file : message.FileAttachments)
        text += fmt::format("    File Attachment ID: {}, URL: {}\n", file.Type, file.Url);
    text += fmt::format("Has Backup: {}\n", Word(message.Backup.has_value()));
    if (message.Backup) text += fmt::format("    State: {}\n", message.Backup->State);
    return text;
}

std::string SetDisplayName(UserSupport& support, const std::string& name) {
    const std::string former = support.user.Load().Name;
    support.SetUserName(name);
    return former.empty() ? "" : fmt::format("Replacing user name: {} with new name. {}", former, name);
}
std::string LogDisplayName(UserSupport& support) {
    const std::string name = support.UserName();
    return name.empty() ? "User name is not set." : "Current user name: " + name;
}

void FetchMessages(UserSupport& support) {
    Ask(support, support.Load(), "User support messages loaded successfully.", "load user support messages",
        [&support] {
            constexpr size_t most = 3;
            const auto& all = support.messages;
            std::string text = fmt::format("Conversation Fetched:\nTotal Messages: {}\nUnread Messages: {}\n",
                                           all.size(), support.CountNew());
            for (size_t i = all.size() - std::min(most, all.size()); i < all.size(); ++i) text += Describe(all[i]);
            return text;
        });
}
void GetUndreadMessages(UserSupport& support) {
    Ask(support, support.AskForNews(), "Unread messages loaded successfully.", "get unread messages", [&support] {
        std::string text = fmt::format("Unread Messages Count: {}\n", support.CountNew());
        for (auto& message : support.messages)
            if (message.IsNew()) text += Describe(message);
        return text;
    });
}
void MarkAsReadAllMessages(UserSupport& support) {
    Ask(support, support.SetRead(), "All messages marked as read successfully.", "mark messages as read");
}

std::string SubmitMessage(UserSupport& support, const std::string& message) {
    support.Write(message);
    return "Submitting message with username : " + support.UserName();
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
        co_return Log::Info(category, "[USS] No unclaimed attachments found.");
    }
    const std::string where = messageId.empty() ? "" : " for message ID " + messageId;
    size_t count = 0;
    On given{support.Given, [&](const std::vector<ItemAmount>& gifts) {
                 count += gifts.size();
                 std::string text =
                     fmt::format("[USS] Attachments claimed successfully{}. Count: {}", where, gifts.size());
                 for (auto& [id, amount] : gifts) text += fmt::format("\nAttachment ID: {}, Amount: {}", id, amount);
                 Log::Info(category, "{}", text);
             }};
    support.tried.clear();
    support.ClaimGifts(true, messageId);
    while (!support.claiming.IsTerminated()) co_await Frame{};
    if (support.claimed.Exists())  // they are asked for again
        Log::Error(category, "[USS] Failed to claim attachments{}: {}", where, support.trouble);
    else if (count == 0)
        Log::Info(category, "[USS] No attachments was claimed!");
}

void ClaimAllAttachmentsInMessages(UserSupport& support) { FiberCtrl::Pool.Run(ClaimOf(support, ""), false); }
void ClaimAllAttachmentsInMessage(UserSupport& support, const std::string& messageId) {
    FiberCtrl::Pool.Run(ClaimOf(support, messageId), false);
}

static Routine<> Settle(UserSupport& support, std::string messageId, bool isApplied) {
    if (!co_await IsThere(support, messageId)) co_return;
    if (co_await support.SettleBackup(messageId, isApplied) == Settled::Here)
        Log::Info(category, "[USS] Backup {} successfully for message ID {}.", isApplied ? "applied" : "dismissed",
                  messageId);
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
