/*
 * Keeps the conversations of players with the team in the table supportLetter, and answers what
 * games ask about them. AddSupport first turns old records into letters and then registers the
 * handlers; these find the player with OwnerOf, work through a Letters on the service's database,
 * and refuse by throwing a Refusal. A letter lies there as JSON, beside the columns that queries
 * need, and its id and meta are put back from those on reading. Which gifts were claimed stands in
 * separate records under the letter's id, and MessagesOf joins the two.
 */
#include "service/Support.h"

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "service/Backups.h"
#include "service/Profiles.h"
#include "service/Schedule.h"

namespace service {

using namespace backend;

// Earlier versions kept the whole address of a player's picture, and the service may have another one now.
static Letter Read(const std::string& text) {
    // A text that can't be decoded becomes an empty letter, so one such row doesn't keep the
    // others from being read. Of a player's picture "host/letters/a.png" stays "/letters/a.png";
    // what the team sends keeps its address, which may lead elsewhere.
    Letter letter = JsonSerializer::Decode<Letter>(text).value_or(Letter{});
    if (!letter.Message.IsFromSupport())
        for (auto& picture : letter.Message.FileAttachments)
            if (const size_t path = picture.Url.rfind(pathOfLetters); path != std::string::npos)
                picture.Url.erase(0, path);
    return letter;
}

// ---- Conversations ----

Letters::Letters(engine::Database& file) : file(file) {
    // The order of ids is the order of a conversation. The column sender may differ from the
    // sender in the JSON: it is "service" for letters that don't count as an answer.
    file.Do(
        "CREATE TABLE IF NOT EXISTS supportLetter "
        "(id INTEGER PRIMARY KEY, player TEXT, sender TEXT, gameId TEXT, text TEXT, meta TEXT)");
    file.Do("CREATE INDEX IF NOT EXISTS supportLetterOfPlayer ON supportLetter (player)");
}

// Earlier versions kept each letter as a record, and nobody could answer.
static void TakeOverOldLetters(engine::Database& file) {
    std::vector<OldLetter> old;
    file.Each("SELECT text FROM record WHERE type = 'Letter'", [&](const engine::Row& row) {
        if (auto letter = JsonSerializer::Decode<OldLetter>(row.Text(0))) old.push_back(std::move(*letter));
    });
    if (old.empty()) return;
    // Add gives growing ids, so the oldest has to go in first. Stable, so that letters of the same
    // second keep their order.
    std::ranges::stable_sort(old, {}, &OldLetter::Time);
    Letters letters(file);
    // New letters and the end of the old records belong together: if it stopped between them, the
    // next start would take over the same letters again.
    engine::Database::Transaction whole(file);
    for (auto& [from, time, message] : old)
        letters.Add(from,
                    {.Message = {.Sender = Message::USER,
                                 .Context = message.Context.value_or(""),
                                 .Body = message.Body,
                                 .IsRead = true}},
                    time);
    file.Do("DELETE FROM record WHERE type = 'Letter'");
    whole.Commit();
}

// Without withMeta the query gives '' in place of the long text, and Meta stays null. Such a
// letter can still go to Save, which writes nothing but the column text.
std::vector<Letter> Letters::Of(const std::string& player, bool withMeta) const {
    std::vector<Letter> all;
    file.Each(
        "SELECT text, id, CASE WHEN ?2 THEN meta ELSE '' END FROM supportLetter WHERE player = ?1 ORDER BY id",
        [&](const engine::Row& row) {
            all.push_back(Read(row.Text(0)));
            all.back().Message.Id = std::to_string(row.Int(1));
            all.back().Meta = JsonSerializer::ParseText(row.Text(2)).value_or(Json());
        },
        player, static_cast<int>(withMeta));
    return all;
}

// A known gameId changes nothing and gives false, by which Submit sees a repeat. The new id is the
// greater of the time and the last id plus 1: after 1000 it is 5000 at the time 5000, but 1001 if
// the clock says 900.
bool Letters::Add(const std::string& player, Letter letter, int64_t now, const std::string& gameId) {
    if (!gameId.empty() && file.Find("SELECT id FROM supportLetter WHERE player = ? AND gameId = ?", player, gameId))
        return false;
    letter.Message.CreatedAt = letter.Message.UpdatedAt = TimeText(static_cast<double>(now));
    const bool isAnswer = !letter.IsAutomatic && !letter.Message.IsSilent();  // else who has asked still waits for one
    // Phones remember by its id what they have had of it. So it is never that of another letter, also if that was deleted, or if
    // the world has gone back to an older copy.
    file.Do(
        "INSERT INTO supportLetter (id, player, sender, gameId, text, meta) "
        "SELECT max(coalesce(max(id), 0) + 1, ?), ?, ?, ?, ?, ? FROM supportLetter",
        now, player, isAnswer ? letter.Message.Sender : "service", gameId, JsonSerializer::Encode(letter),
        letter.Meta.Write());
    // What the game told of itself is long: of earlier letters it goes.
    constexpr int kept = 5;
    // If letters 1 to 6 have meta, the newest five begin with 2, so that of 1 goes. With five or
    // fewer the smallest of them is the oldest, and nothing lies before it.
    file.Do(
        "UPDATE supportLetter SET meta = 'null' WHERE player = ?1 AND meta != 'null' AND id < (SELECT min(id) FROM "
        "(SELECT id FROM supportLetter WHERE player = ?1 AND meta != 'null' ORDER BY id DESC LIMIT ?2))",
        player, kept);
    ForgetOldest(player);
    return true;
}

// The id is bound as text; SQLite turns it into a number to compare it with the integer column. If
// the letter is gone by now, no row changes.
void Letters::Save(const Letter& letter) {
    file.Do("UPDATE supportLetter SET text = ? WHERE id = ?", JsonSerializer::Encode(letter), letter.Message.Id);
}
// The two conversations mix by their ids. Together they may exceed what one may keep, so the
// limits are applied again.
void Letters::Move(const std::string& from, const std::string& to) {
    file.Do("UPDATE supportLetter SET player = ? WHERE player = ?", to, from);
    ForgetOldest(to);
}
void Letters::ForgetOldest(const std::string& player) {
    // A usual letter has 500 bytes. The longest 50, as many as he may write a day, have room, too.
    constexpr int most = 200;
    // 2 MB. The query casts to BLOB because length() of a text would count characters instead of
    // bytes.
    constexpr int64_t mostBytes = 2 << 20;
    // Both sums run from the newest letter to the oldest and just grow, so once one is over its
    // limit, all older letters go, too: of 203 short ones the oldest three. Letters that the
    // service wrote by itself count as well.
    int count = 0;
    int64_t bytes = 0;
    std::vector<int64_t> old;
    file.Each(
        "SELECT id, length(CAST(text AS BLOB)) FROM supportLetter WHERE player = ? AND "
        "(sender = 'user' OR json_extract(text, '$.auto')) ORDER BY id DESC",
        [&](const engine::Row& row) {
            bytes += row.Int(1);
            if (++count > most || bytes > mostBytes) old.push_back(row.Int(0));
        },
        player);
    // Deleted after the query has ended, so that it doesn't lose rows while it still walks over
    // them.
    for (const int64_t id : old) file.Do("DELETE FROM supportLetter WHERE id = ?", id);
}
// Files go before rows, since nothing but the rows tells which files are his. What stands behind
// the last slash is the file's name; links to elsewhere are left alone.
void Letters::Delete(const std::string& player, const std::string& folderOfWorld) {
    for (auto& letter : Of(player))
        for (auto& one : letter.Message.FileAttachments)
            if (one.Url.starts_with(pathOfLetters))  // also a film, or what else the team has sent
                engine::Files::Delete(FolderOfLetters(folderOfWorld) + "/" + one.Url.substr(one.Url.rfind('/') + 1));
    file.Do("DELETE FROM supportLetter WHERE player = ?", player);
}

// Who waits has written since the team's last answer, or since 0 if there is none. If he wrote 10
// and 20 and the service's own reply is 11, that one doesn't count: he has two letters waiting,
// and the first is 10.
std::vector<Letters::Unanswered> Letters::Waiting() const {
    std::vector<Unanswered> all;
    file.Each(  // the text is that of the row with the smallest id
        "SELECT player, count(*), min(id) AS first, text FROM supportLetter AS one WHERE sender = 'user' AND id > "
        "(SELECT coalesce(max(id), 0) FROM supportLetter WHERE player = one.player AND sender = 'support') "
        "GROUP BY player ORDER BY first",
        [&](const engine::Row& row) { all.push_back({row.Text(0), static_cast<int>(row.Int(1)), Read(row.Text(3))}); });
    // Old letters name no phone.
    const Records records(file);
    // Stable, so each half keeps the order of the query, by the oldest waiting letter. He is
    // judged as of the time of that letter, so waiting itself moves nobody up. A time that can't
    // be read puts him into the second half.
    std::ranges::stable_partition(all, [&](auto& one) {
        const auto written = engine::DateTime::ParseAny(one.First.Message.CreatedAt);
        return written && HadPlayedForADay(records, one.Player, static_cast<int64_t>(written->ToUnix()));
    });
    return all;
}

// ---- What games ask ----

static constexpr const char* firstAnswer =
    "Thank you for your letter! We read every single one, and the answer will be here.";

// Coin 50 and Coin 20 become one entry of 70, in the place of the first. Repeats within more add
// up as well, since each gift is looked for among those already appended.
void AddUpGifts(std::vector<Attachment>& gifts, const std::vector<Attachment>& more) {
    for (auto& gift : more) {
        const auto known = std::ranges::find(gifts, gift.Name, &Attachment::Name);
        if (known == gifts.end())
            gifts.push_back(gift);
        else
            known->Amount += gift.Amount;
    }
}

static std::vector<Message> MessagesOf(Service& service, const Asked& asked) {
    std::vector<Message> messages;
    for (auto& letter : Letters(service.file).Of(OwnerOf(asked))) {
        Message& message = messages.emplace_back(std::move(letter.Message));
        // This has to come before the claims are looked up: bought things join the letter's gifts
        // by name, and then one claimed name covers the whole sum.
        if (message.Backup && message.Backup->State == Backup::APPLIED) AddUpGifts(message.Attachments, letter.Bought);
        const auto claimed = service.records.Get<ClaimedGifts>(message.Id).Names;
        for (auto& gift : message.Attachments) gift.Claimed = Contains(claimed, gift.Name);
        for (auto& file : message.FileAttachments) file.Url = UrlOfEnclosure(service, file.Url);
    }
    return messages;
}

// What goes beside his words.
static std::string Short(std::string_view text) {
    constexpr int mostCharacters = 200;
    return engine::FirstCharacters(PlainLine(text), mostCharacters);
}

// Nothing but what he has brought here before; he may have logged in since. The service's address may change, so only the
// path is kept.
static FileAttachment PictureOf(const Service& service, const Asked& asked, const FileAttachment& file) {
    const size_t path = file.Url.rfind(pathOfLetters);
    const std::string name = path == file.Url.npos ? "" : file.Url.substr(path + std::strlen(pathOfLetters));
    // A picture may have been brought under the device before he logged in, or under his account
    // since. The "_" keeps the key "1a" from fitting a name that begins with "1ab_".
    const bool isHis = std::ranges::any_of(std::array{asked.device, OwnerOf(asked)}, [&](const std::string& player) {
        return name.starts_with(KeyOfPictures(service, player) + "_");
    });
    if (!isHis || !IsNameOfPicture(name)) throw Refusal(ReturnCode::ValidationError, "This is no picture of his");
    return {pathOfLetters + name, Short(file.Type), Short(file.Name)};
}

static void Submit(Service& service, const Asked& asked, const SubmitMessageData& wanted) {
    constexpr size_t longest = 10'000, longestId = 200, longestMeta = 1'000'000, mostFiles = 10;
    if ((wanted.Body.empty() && wanted.FileAttachments.empty()) || wanted.Body.size() > longest ||
        wanted.FileAttachments.size() > mostFiles || wanted.Id.size() > longestId)
        throw Refusal(ReturnCode::ValidationError, "Nothing to read, or too much");
    if (service.IsNearlyFull()) throw Refusal(ReturnCode::UnexpectedError, "The disk has no room for letters");
    std::vector<FileAttachment> pictures;
    for (auto& file : wanted.FileAttachments) pictures.push_back(PictureOf(service, asked, file));
    Letters letters(service.file);
    const std::string& player = OwnerOf(asked);
    constexpr int mostADay = 50;
    const auto written = letters.Of(player);
    // Times are compared as texts, which relies on TimeText writing them so that they sort by age.
    // It is the last 24 hours that count, not the calendar's day.
    const std::string yesterday = TimeText(static_cast<double>(asked.now - oneDay));
    const auto isHisOfToday = [&](const Letter& one) {
        return !one.Message.IsFromSupport() && one.Message.CreatedAt > yesterday;
    };
    if (std::ranges::count_if(written, isHisOfToday) >= mostADay)
        throw Refusal(ReturnCode::ValidationError, "Nobody can read so many letters");
    const bool isFirst = written.empty();
    Letter letter{.Message = {.Sender = Message::USER,
                              .SenderName = Short(wanted.SenderName),
                              .SenderEmail = Short(wanted.SenderEmail),
                              .Context = Short(wanted.Context.value_or("")),
                              .Body = PlainText(wanted.Body),  // signs that nobody types take six bytes each
                              .IsRead = true,
                              .FileAttachments = std::move(pictures)}};
    // When space is short or Meta is too long, the letter itself still goes in, without it.
    if (service.HasRoom() && wanted.Meta.Write().size() <= longestMeta) letter.Meta = wanted.Meta;
    // Add has to stand before isFirst, else a later letter wouldn't be stored at all. isFirst
    // comes from what was there before, and a repeated letter gets no second thanks.
    if (letters.Add(player, std::move(letter), asked.now, wanted.Id) && isFirst)
        letters.Add(
            player,
            {.Message = {.Sender = Message::SUPPORT, .Body = firstAnswer, .IsRead = false}, .IsAutomatic = true},
            asked.now);
}

// Gives what is newly claimed and nothing else. If a letter has Coin and Star and he has had Coin,
// asking for both returns Star and saves both names. Names that the letter lacks are passed over,
// and another player's letter isn't found, since just his own are searched.
static ClaimAttachmentsResult Claim(Service& service, const Asked& asked, const ClaimAttachmentsParameters& wanted) {
    const auto messages = MessagesOf(service, asked);
    const auto message = std::ranges::find(messages, wanted.MessageId, &Message::Id);
    if (message == messages.end()) throw Refusal(ReturnCode::NotFound, "Nobody has sent him this");
    if (message->HasPendingBackup()) return {};  // that would take them away again
    ClaimAttachmentsResult result;
    ClaimedGifts claimed = service.records.Get<ClaimedGifts>(message->Id);
    for (Attachment gift : message->Attachments) {
        if (gift.Claimed || !Contains(wanted.AttachmentNames, gift.Name)) continue;
        gift.Claimed = true;
        claimed.Names.push_back(gift.Name);
        result.ClaimedAttachments.push_back(std::move(gift));
    }
    if (!result.ClaimedAttachments.empty()) service.records.Save(message->Id, claimed);
    return result;
}

// The copy itself isn't needed any more. Whoever takes it and then goes back to what he had hasn't got its presents there.
static void SettleBackup(Service& service, const Asked& asked, const std::string& id, const char* state) {
    Letters letters(service.file);
    auto all = letters.Of(OwnerOf(asked));
    const auto letter = std::ranges::find(all, id, [](auto& one) { return one.Message.Id; });
    if (letter == all.end() || !letter->Message.Backup)
        throw Refusal(ReturnCode::NotFound, "There is no copy of his progress");
    // Two of his phones may have been offered it in the same moment.
    if (!letter->SettledBy.empty() && letter->SettledBy != asked.device)
        throw Refusal(ReturnCode::NotFound, "Another of his devices has decided about it");
    // A pending copy may be taken or dismissed. After that one step is left, from APPLIED to
    // DISMISSED; a repeated request changes nothing and is no error.
    const bool goesBack =
        letter->Message.Backup->State == Backup::APPLIED && state == std::string_view(Backup::DISMISSED);
    if (!letter->Message.HasPendingBackup() && !goesBack) return;
    // With an empty list he can claim the letter's gifts once more, in the progress to which he
    // returns.
    if (goesBack) service.records.Save(id, ClaimedGifts{});
    letter->SettledBy = asked.device;
    letter->Message.Backup->State = state;
    letter->Message.Backup->Data.clear();
    letters.Save(*letter);
}

// Old letters are taken over before the first handler exists, so that games meet whole
// conversations. The handlers hold a reference to the service, which has to outlive them.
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
    service.On(UserSupportConversationsSetRead, [&](Asked& asked, const SetConversationReadParameters& wanted) {
        Letters letters(service.file);
        // exchange sets the new value and gives the old one, so just letters that change are
        // written. His own letters are left as they are.
        for (auto& letter : letters.Of(OwnerOf(asked)))
            if (letter.Message.IsFromSupport() && std::exchange(letter.Message.IsRead, wanted.IsRead) != wanted.IsRead)
                letters.Save(letter);
        return NullResult();
    });
    service.On(UserSupportConversationsApplyBackup, [&](Asked& asked, const SupportBackupParameters& wanted) {
        SettleBackup(service, asked, wanted.MessageId, Backup::APPLIED);
        return NullResult();
    });
    service.On(UserSupportConversationsDismissBackup, [&](Asked& asked, const SupportBackupParameters& wanted) {
        SettleBackup(service, asked, wanted.MessageId, Backup::DISMISSED);
        return NullResult();
    });
    service.On(UserSupportConversationsClaimAttachments, IfLost::UntilHeard,
               [&](Asked& asked, const ClaimAttachmentsParameters& wanted) { return Claim(service, asked, wanted); });
}

}  // namespace service
