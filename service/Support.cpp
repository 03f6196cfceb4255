#include "service/Support.h"

#include "engine/base/DateTime.h"
#include "service/Players.h"

namespace service {

using namespace backend;

static std::string TimeText(int64_t time) {
    return engine::DateTime::FromUnix(static_cast<double>(time)).Format("yyyy-MM-ddTHH:mm:ssZ");
}

static Letter Read(const std::string& text) { return JsonSerializer::Decode<Letter>(text).value_or(Letter{}); }

// ---- Conversations ----

Letters::Letters(engine::Database& file) : file(file) {
    file.Do(
        "CREATE TABLE IF NOT EXISTS letter (id INTEGER PRIMARY KEY, player TEXT, sender TEXT, gameId TEXT, text TEXT)");
    file.Do("CREATE INDEX IF NOT EXISTS letterOfPlayer ON letter (player)");
}

// Earlier versions kept each letter as a record, and nobody could answer.
static void TakeOverOldLetters(engine::Database& file) {
    std::vector<OldLetter> old;
    file.Each("SELECT text FROM record WHERE type = 'Letter'", [&](const engine::Row& row) {
        if (auto letter = JsonSerializer::Decode<OldLetter>(row.Text(0))) old.push_back(std::move(*letter));
    });
    if (old.empty()) return;
    std::ranges::stable_sort(old, {}, &OldLetter::Time);
    Letters letters(file);
    engine::Database::Transaction whole(file);
    for (auto& [from, time, message] : old)
        letters.Add(
            from,
            {.Message = {.Sender = Message::USER, .Context = message.Context, .Body = message.Body, .IsRead = true}},
            time);
    file.Do("DELETE FROM record WHERE type = 'Letter'");
    whole.Commit();
}

std::vector<Letter> Letters::Of(const std::string& player) const {
    std::vector<Letter> all;
    file.Each(
        "SELECT text, id FROM letter WHERE player = ? ORDER BY id",
        [&](const engine::Row& row) {
            all.push_back(Read(row.Text(0)));
            all.back().Message.Id = std::to_string(row.Int(1));
        },
        player);
    return all;
}

bool Letters::Add(const std::string& player, Letter letter, int64_t now, const std::string& gameId) {
    if (!gameId.empty() && file.Find("SELECT id FROM letter WHERE player = ? AND gameId = ?", player, gameId))
        return false;
    letter.Message.CreatedAt = letter.Message.UpdatedAt = TimeText(now);
    file.Do("INSERT INTO letter (player, sender, gameId, text) VALUES (?, ?, ?, ?)", player,
            letter.IsAutomatic ? "service" : letter.Message.Sender, gameId, JsonSerializer::Encode(letter));
    return true;
}

void Letters::Save(const Letter& letter) {
    file.Do("UPDATE letter SET text = ? WHERE id = ?", JsonSerializer::Encode(letter), letter.Message.Id);
}
void Letters::Move(const std::string& from, const std::string& to) {
    file.Do("UPDATE letter SET player = ? WHERE player = ?", to, from);
}
void Letters::Delete(const std::string& player) { file.Do("DELETE FROM letter WHERE player = ?", player); }

std::vector<Letters::Unanswered> Letters::Waiting() const {
    std::vector<Unanswered> all;
    file.Each(  // the text is that of the row with the smallest id
        "SELECT player, count(*), min(id) AS first, text FROM letter AS one WHERE sender = 'user' AND id > "
        "(SELECT coalesce(max(id), 0) FROM letter WHERE player = one.player AND sender = 'support') "
        "GROUP BY player ORDER BY first",
        [&](const engine::Row& row) { all.push_back({row.Text(0), static_cast<int>(row.Int(1)), Read(row.Text(3))}); });
    return all;
}

// ---- What games ask ----

static constexpr const char* firstAnswer =
    "Thank you for your letter! We read every single one, and the answer will be here.";

static std::vector<Message> MessagesOf(Service& service, const Asked& asked) {
    std::vector<Message> messages;
    for (auto& letter : Letters(service.file).Of(OwnerOf(asked))) {
        Message& message = messages.emplace_back(std::move(letter.Message));
        const auto claimed = service.records.Get<ClaimedGifts>(message.Id).Names;
        for (auto& gift : message.Attachments) gift.Claimed = std::ranges::count(claimed, gift.Name) > 0;
    }
    return messages;
}

static void Submit(Service& service, const Asked& asked, const SubmitMessageData& wanted) {
    constexpr size_t longest = 10'000, longestMeta = 1'000'000, mostFiles = 10;
    if ((wanted.Body.empty() && wanted.FileAttachments.empty()) || wanted.Body.size() > longest ||
        wanted.FileAttachments.size() > mostFiles)
        throw Refusal(ReturnCode::ValidationError, "Nothing to read, or too much");
    Letters letters(service.file);
    const std::string& player = OwnerOf(asked);
    const bool isFirst = letters.Of(player).empty();
    Letter letter{.Message = {.Sender = Message::USER,
                              .SenderName = wanted.SenderName,
                              .SenderEmail = wanted.SenderEmail,
                              .Context = wanted.Context,
                              .Body = wanted.Body,
                              .IsRead = true,
                              .FileAttachments = wanted.FileAttachments},
                  .Device = asked.device};
    if (wanted.Meta.Write().size() <= longestMeta) letter.Meta = wanted.Meta;
    if (letters.Add(player, std::move(letter), asked.now, wanted.Id) && isFirst)
        letters.Add(player, {.Message = {.Sender = Message::SUPPORT, .Body = firstAnswer}, .IsAutomatic = true},
                    asked.now);
}

static ClaimAttachmentsResult Claim(Service& service, const Asked& asked, const ClaimAttachmentsParameters& wanted) {
    const auto messages = MessagesOf(service, asked);
    const auto message = std::ranges::find(messages, wanted.MessageId, &Message::Id);
    if (message == messages.end()) throw Refusal(ReturnCode::NotFound, "Nobody has sent him this");
    ClaimAttachmentsResult result;
    ClaimedGifts claimed = service.records.Get<ClaimedGifts>(message->Id);
    for (Attachment gift : message->Attachments) {
        if (gift.Claimed || !std::ranges::count(wanted.AttachmentNames, gift.Name)) continue;
        gift.Claimed = true;
        claimed.Names.push_back(gift.Name);
        result.ClaimedAttachments.push_back(std::move(gift));
    }
    if (!result.ClaimedAttachments.empty()) service.records.Save(message->Id, claimed);
    return result;
}

void AddSupport(Service& service) {
    TakeOverOldLetters(service.file);
    service.On(UserSupportConversationsSubmit, IfLost::UntilHeard,
               [&](Asked& asked, const UserSupportConversationsSubmitParameters& wanted) {
                   Submit(service, asked, wanted.Message);
                   return NullResult();
               });
    service.On(UserSupportConversationsGetAll, [&](Asked& asked, const NullParameters&) {
        return UserSupportConversationsResult{MessagesOf(service, asked)};
    });
    service.On(UserSupportConversationsCheckUnread, [&](Asked& asked, const NullParameters&) {
        UserSupportConversationsResult result{MessagesOf(service, asked)};
        std::erase_if(result.Messages, [](auto& message) { return !message.IsFromSupport() || message.IsRead; });
        return result;
    });
    service.On(UserSupportConversationsSetRead, [&](Asked& asked, const SetConversationReadParameters&) {
        Letters letters(service.file);
        for (auto& letter : letters.Of(OwnerOf(asked)))
            if (!std::exchange(letter.Message.IsRead, true)) letters.Save(letter);
        return NullResult();
    });
    service.On(UserSupportConversationsClaimAttachments, IfLost::UntilHeard,
               [&](Asked& asked, const ClaimAttachmentsParameters& wanted) { return Claim(service, asked, wanted); });
}

// ---- The desk ----

namespace {

class Desk {
public:
    Desk(engine::Database& file, int64_t now) : letters(file), file(file), now(now) {}

    std::string Overview() const {
        std::string text;
        for (auto& [player, count, first] : letters.Waiting()) {
            const Message& message = first.Message;
            const std::string line = message.Body.substr(0, message.Body.find('\n'));
            text += fmt::format("{}  {}  {}{}\n", message.CreatedAt, player, line,
                                count > 1 ? fmt::format(" (and {} more)", count - 1) : "");
        }
        return text.empty() ? "Nobody waits for an answer." : text;
    }

    std::string Find(const std::string& word) const {
        if (word == "next") {
            const auto waiting = letters.Waiting();
            if (waiting.empty()) throw std::runtime_error("Nobody waits for an answer");
            return waiting.front().Player;
        }
        std::vector<std::string> found;
        file.Each(
            "SELECT DISTINCT player FROM letter WHERE substr(player, 1, length(?1)) = ?1",
            [&](const engine::Row& row) { found.push_back(row.Text(0)); }, word);
        if (found.size() != 1)
            throw std::runtime_error(found.empty() ? "No player has written whose id begins with " + word
                                                   : "More than one player's id begins with " + word);
        return found.front();
    }

    std::string Read(const std::string& player) const {
        std::string text = player + "\n";
        for (auto& letter : letters.Of(player)) text += Describe(letter);
        return text;
    }

    void Answer(const std::string& player, const std::string& words, const std::vector<std::string>& more) {
        Letter letter{.Message = {.Sender = Message::SUPPORT, .Body = words}};
        for (auto& word : more) Enclose(letter.Message, word);
        engine::Database::Transaction whole(file);
        letters.Add(player, std::move(letter), now);
        whole.Commit();
    }

private:
    std::string Describe(const Letter& letter) const {
        const Message& message = letter.Message;
        std::string text = fmt::format("\n{}  {}{}\n    {}\n", message.CreatedAt,
                                       message.IsFromSupport()      ? "the team"
                                       : message.SenderName.empty() ? "the player"
                                                                    : message.SenderName,
                                       letter.IsAutomatic ? ", by itself" : "", message.Body);
        const auto claimed = Records(file).Get<ClaimedGifts>(message.Id).Names;
        for (auto& gift : message.Attachments)
            text += fmt::format("    {} x{}{}\n", gift.Name, gift.Amount,
                                std::ranges::count(claimed, gift.Name) ? ", which he has" : "");
        for (auto& one : message.FileAttachments) text += fmt::format("    {}\n", one.Url);
        return text;
    }

    // Coin=50
    static void Enclose(Message& message, const std::string& word) {
        const size_t at = word.find('=');
        if (word == "silently") {
            message.IsSilent = true;
            return;
        }
        const std::string name = word.substr(0, at), value = at == word.npos ? "" : word.substr(at + 1);
        int amount = 0;
        const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), amount);
        if (name.empty() || error != std::errc() || end != value.data() + value.size())
            throw std::runtime_error(fmt::format("'{}' is no gift, such as Coin=50", word));
        message.Attachments.push_back({name, amount});
    }

    Letters letters;
    engine::Database& file;
    const int64_t now;
};

}  // namespace

std::string AtSupportDesk(engine::Database& file, int64_t now, const std::vector<std::string>& words) {
    Desk desk(file, now);
    if (words.empty()) return desk.Overview();
    const std::string player = desk.Find(words[0]);
    if (words.size() > 1) desk.Answer(player, words[1], {words.begin() + 2, words.end()});
    return desk.Read(player);
}

}  // namespace service
