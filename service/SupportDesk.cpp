// The desk at which letters are read and answered, on the command line.

#include <filesystem>

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "game/backend/SupportGifts.h"
#include "service/Backups.h"
#include "service/Limits.h"
#include "service/Profiles.h"
#include "service/Schedule.h"
#include "service/Support.h"

namespace service {

using namespace backend;

namespace {

// Ids and names of what can lie on the fair's board by itself.
std::vector<std::pair<std::string, std::string>> PiecesOfFair() {
    // Pieces with these roles are left out, so IsAnimalOrPiece doesn't know them either.
    static constexpr std::array<std::string_view, 4> others{"Empty", "Web", "Crate", "Bubble"};
    std::vector<std::pair<std::string, std::string>> pieces;
    const Json chains = PackagedFiles("MergeBoard/Pieces");
    for (auto& [_, chain] : chains.Entries())
        for (const char* part : {"chain", "others"})
            for (const Json& piece : chain[part].Items())
                if (!Contains(others, piece["role"].Text()))
                    pieces.emplace_back(piece["id"].Text(), piece["name"].Text());
    return pieces;
}

// Each has its portrait in place of a thing's picture.
std::string NamesOfAnimals() {
    std::string names;
    // "InventoryItemsDefinition/Rabbit" gives "Rabbit", which is also the form in which ReadGift
    // takes it.
    for (auto& path : engine::Resources::List("InventoryItemsDefinition"))
        if (PackagedFiles(path)["IconSpriteName"].Text().starts_with("Pet"))
            names += (names.empty() ? "" : ", ") + path.substr(path.rfind('/') + 1);
    return names;
}

// What can be sent with an answer, and how much of it.
std::string ListOfGifts() {
    // The map sorts by the group's number first and then by its name; within a group the lines
    // stay in the order in which they were added.
    std::map<std::pair<int, std::string>, std::string> groups;
    for (auto& kind : SupportedAttachments()) {
        using Shown = AttachmentData::DisplayType;
        const std::string most =
            kind.MaxAmount == std::numeric_limits<int>::max() ? "" : fmt::format(" up to {}", kind.MaxAmount);
        const std::string amount = kind.Type == Shown::boolean ? "=1"
                                   : kind.Type == Shown::time  ? "=2h"
                                                               : "=AMOUNT" + most;
        groups[{kind.DisplayGroup, kind.DisplayGroupName.empty() ? "Other" : kind.DisplayGroupName}] +=
            fmt::format("{:<48} {}{}\n", kind.GameEnum + amount, kind.Name,
                        kind.Description.empty() ? "" : ": " + kind.Description);
    }
    constexpr int petGroup = 3, mergeBoardGroup = 5;
    // This replaces whatever the loop has put under the same number and name, while the fair's
    // pieces below are added to their group.
    groups[{petGroup, "Pets"}] = "By their own names, such as Rabbit=1: " + NamesOfAnimals() + "\n";
    for (auto& [id, name] : PiecesOfFair())
        groups[{mergeBoardGroup, "Merge Board Pieces"}] += fmt::format("{:<48} {}\n", id + "=AMOUNT", name);
    std::string text;
    for (auto& [group, lines] : groups) text += fmt::format("{}{}:\n{}", text.empty() ? "" : "\n", group.second, lines);
    return text;
}

// A sign outside the 16-bit range comes as two halves: the first counts 2 and the second 0,
// together 2. So a break by columns doesn't fall between them.
int ColumnsOf(std::u16string_view text) {  // at most: a terminal gives two to a Japanese letter
    int columns = 0;
    for (const char16_t c : text) columns += c < 0x1100 ? 1 : c >= 0xDC00 && c < 0xE000 ? 0 : 2;
    return columns;
}

// Players' words, which begin at this column. At the margin stands only what the desk says itself, so no line is so long that the
// terminal would break it there.
std::string Inset(std::string_view words, int column) {
    constexpr int margin = 4, longest = 70;
    const std::u16string text = engine::ToUtf16(PlainText(words));
    std::u16string lines;
    for (size_t i = 0; i < text.size(); ++i) {
        const std::u16string_view rest = std::u16string_view(text).substr(i);
        const bool isBlank = text[i] == u' ';  // and a word behind it
        // For a blank, next is its own column and those of the word up to the next blank or line
        // end: 5 for " boat is". For anything else it is the columns of that one character.
        const int next = ColumnsOf(rest.substr(0, isBlank ? rest.find_first_of(u" \n", 1) : 1));
        // Lines end at column 74. At column 70, " letter" needs 7 and would reach 77, so the line
        // breaks before it. A word of more than 70 columns would fit on no line, so it isn't moved
        // down but cut where the line is full.
        if (text[i] == u'\n' || (column + next > margin + longest && next - isBlank <= longest)) {
            lines += u"\n    ";
            column = margin;
            // The break stands in place of the blank or line end; any other character is still to
            // be written, at the start of the new line.
            if (isBlank || text[i] == u'\n') continue;
        }
        lines += text[i];
        column += ColumnsOf(rest.substr(0, 1));
    }
    return engine::ToUtf8(lines);
}
std::string Indented(std::string_view words) { return "    " + Inset(words, 4); }

// A player's id as a shell reads it: whoever answers copies it, and anybody may call his phone "x; rm world.db". A long one ends
// early, since it would be two words in two lines; he is found by its beginning, too.
std::string IdOf(std::string_view player) {
    constexpr int mostColumns = 50;
    const std::u16string id = engine::ToUtf16(PlainLine(player));
    // The test for c < 128 comes first, since isalnum is defined just for values that fit an
    // unsigned char.
    const bool isPlain = std::ranges::all_of(id, [](char16_t c) { return c < 128 && (std::isalnum(c) || c == '-'); });
    const std::u16string quote = isPlain ? u"" : u"'";
    std::u16string shown = quote;
    for (const char16_t c : id) {
        // Within single quotes a shell knows no escape. So the quote is closed, an escaped one
        // follows and a new one opens: o'k becomes 'o'\''k'.
        const std::u16string sign = c == u'\'' ? uR"('\'')" : std::u16string(1, c);
        // Measured with the closing quote, so there is room for that in the 50 columns. An escaped
        // quote goes in whole or not at all.
        if (ColumnsOf(shown + sign + quote) > mostColumns) break;
        shown += sign;
    }
    return engine::ToUtf8(shown + quote);
}

// "Coin=50" where a letter's words should stand: they were forgotten.
bool ReadsLikeGift(const std::string& words) {
    // "Coin=50" has the name "Coin" and reads like a gift. Without "=" the name is the whole text,
    // so its size isn't smaller, and "Look here = there" has blanks in it.
    const std::string name = words.substr(0, words.find('='));
    return name.size() < words.size() && !name.empty() &&
           std::ranges::all_of(name, [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; });
}

// Serves one command. Find turns what was typed into one player's id, Answer builds a letter for
// him and adds it, and Read shows his conversation and copies. What can't be done is thrown as a
// runtime_error, whose text is meant for whoever sits at the desk.
class Desk {
public:
    // In these initialisers file and folder are the parameters. The member file is declared after
    // letters and backups and isn't bound yet when those are made.
    Desk(engine::Database& file, std::string folder, int64_t now)
        : letters(file), backups(file), file(file), folder(std::move(folder)), now(now) {}

    std::string Overview() const {
        std::string text;
        for (auto& one : letters.Waiting()) text += Beginning(one);
        return text.empty() ? "Nobody waits for an answer." : text;
    }

    // A name is what a writer says of himself, and who is next may be another one by now. So both find letters to read, and nobody
    // to answer.
    std::string Find(const std::string& word, bool answers) const {
        if (word == "next") {
            const auto waiting = letters.Waiting();
            if (waiting.empty()) throw std::runtime_error("Nobody waits for an answer");
            if (answers)
                throw std::runtime_error("Who is next may change at any time. Answer to his id, if this is he:\n" +
                                         Beginning(waiting.front()));
            return waiting.front().Player;
        }
        // Ids and names are gathered apart, since an answer needs an id. A word as long as a whole
        // id isn't looked up as a name, so nobody is found by calling himself like another's id.
        std::set<std::string> found = WithId(word), named;
        if (!IsWholeId(word))
            named = Players(
                "SELECT DISTINCT player FROM supportLetter WHERE sender = 'user' AND "
                "json_extract(text, '$.message.senderName') = ?",
                word);
        if (answers && found.empty() && !named.empty())
            throw std::runtime_error(
                fmt::format("Anybody can call himself {}. Answer to his id:{}", word, List(named)));
        // One player found both ways stays one entry. If "Rosie" begins one player's id and is
        // another's name, there are two, and neither is chosen.
        found.merge(named);
        if (found.empty()) throw std::runtime_error("No player has this name, or an id that begins so: " + word);
        if (found.size() > 1)
            throw std::runtime_error(fmt::format("More than one player is meant by {}:{}", word, List(found)));
        return *found.begin();
    }

    std::string AtLevel(const std::string& level) const {
        std::string text;
        for (auto& [player, day] : backups.AtLevel(ReadAmount("level", level, false)))
            text += fmt::format("{}  {}\n", day, IdOf(player));
        return text.empty() ? "Nobody's latest copy has this level. His may be a few levels behind." : text;
    }

    std::string Read(const std::string& player) const {
        std::string text = "    " + IdOf(player) + "\n";
        for (auto& letter : letters.Of(player, true)) text += Describe(letter);
        const auto copies = backups.Of(player);
        if (!copies.empty()) text += "\nCopies of his progress:\n";
        for (auto& copy : copies)
            text += fmt::format("    {}  level {}, {} coins\n", copy.Day, copy.Level(), copy.Coins());
        return text;
    }

    void Answer(const std::string& player, const std::string& words, const std::vector<std::string>& more) {
        if (ReadsLikeGift(words)) throw std::runtime_error("First the words that he shall read, then " + words);
        Letter letter{.Message = {.Sender = Message::SUPPORT, .Body = words, .IsRead = false}};
        // All enclosures are read before the letter is added, so a mistake in the last word still
        // means that no letter is sent.
        for (auto& word : more) Enclose(player, letter, word);
        letters.Add(player, std::move(letter), now);
    }

private:
    static std::string Beginning(const Letters::Unanswered& one) {
        const Message& message = one.First.Message;
        // Room for " (and 12 more)". The words really begin at column 4, but Inset is told 14, so
        // their first line ends ten columns earlier and the count fits behind it.
        constexpr int roomForMore = 14;
        const std::string words = Inset(message.Body, roomForMore);
        return fmt::format("{}  {}\n    {}{}\n", message.CreatedAt, IdOf(one.Player), words.substr(0, words.find('\n')),
                           one.Count > 1 ? fmt::format(" (and {} more)", one.Count - 1) : "");
    }

    // Who has played for a day comes first.
    std::string List(const std::set<std::string>& players) const {
        const Records records(file);
        std::string known, recent;
        for (auto& player : players)
            (HadPlayedForADay(records, player, now) ? known : recent) += "\n    " + IdOf(player);
        return known + recent;
    }

    std::set<std::string> Players(std::string_view statement, const std::string& word) const {
        std::set<std::string> players;
        file.Each(statement, [&](const engine::Row& row) { players.insert(row.Text(0)); }, word);
        return players;
    }

    // Anybody can give his phone an id that begins with hers, or is the beginning of hers. So a whole one means one player, and
    // anything shorter all whose ids begin so.
    static constexpr size_t lengthOfIds = 36;  // that games and the service make
    static bool IsWholeId(const std::string& word) { return word.size() == lengthOfIds; }
    std::set<std::string> WithId(const std::string& word) const {
        // substr compares the letters as they are; with LIKE, "%" and "_" in the word would stand
        // for others. The second half also finds players who have copies but have written nothing.
        auto found = Players(
            "SELECT player FROM supportLetter WHERE substr(player, 1, length(?1)) = ?1 UNION "
            "SELECT player FROM backup WHERE substr(player, 1, length(?1)) = ?1",
            word);
        if (IsWholeId(word)) {
            // Longer ids that begin with this one are dropped. The account to which the device
            // belongs is added, since her letters may stand there by now.
            std::erase_if(found, [&](auto& player) { return player != word; });
            if (const std::string owner = OwnerOfProfile(Records(file), word); !owner.empty()) found.insert(owner);
        } else if (!found.empty()) {  // her letters may have gone along to an account since the desk has read her id
            // Say her letters have moved, and a stranger's id begins the same. He alone would be
            // found and get her answer; with her device in the set there are two, and Find
            // refuses.
            found.merge(
                Players("SELECT id FROM record WHERE type = 'Device' AND substr(id, 1, length(?1)) = ?1", word));
        }
        return found;
    }

    std::string Describe(const Letter& letter) const {
        const Message& message = letter.Message;
        // The name begins at column 33: behind the time, two blanks, "the player" and one more
        // blank. That leaves 20 columns for the time.
        const std::string name = message.SenderName.empty() ? "" : " " + Inset(PlainLine(message.SenderName), 33);
        std::string text = fmt::format("\n{}  {}{}\n{}\n", message.CreatedAt,
                                       message.IsFromSupport() ? "the team" : "the player" + name,
                                       letter.IsAutomatic ? ", by itself" : "", Indented(message.Body));
        if (!message.Context.empty()) text += Indented("written at: " + PlainLine(message.Context)) + "\n";
        constexpr int mostOfFact = 2000;  // characters
        for (const char* fact : {"Version", "DeviceModel", "DeviceLanguage", "customData"})
            if (const std::string& told = letter.Meta[fact].Text(); !told.empty())
                text +=
                    Indented(fmt::format("{}: {}", fact, PlainLine(engine::FirstCharacters(told, mostOfFact)))) + "\n";
        // Claims are read from their own record, since the letter itself doesn't change when he
        // takes a gift.
        const auto claimed = Records(file).Get<ClaimedGifts>(message.Id).Names;
        for (auto& gift : message.Attachments)
            text += fmt::format("    {} x{}{}\n", gift.Name, gift.Amount,
                                std::ranges::count(claimed, gift.Name) ? ", which he has" : "");
        for (auto& one : message.FileAttachments) text += fmt::format("    {}\n", PlaceOf(one.Url));
        if (message.Backup)
            text += fmt::format("    his progress of {}: {}\n", message.Backup->LastModified, message.Backup->State);
        for (auto& gift : letter.Bought)
            text += Indented(fmt::format("{} x{}, bought since then", PlainLine(gift.Name), gift.Amount)) + "\n";
        return text;
    }

    // Coin=50, backup=2026-05-07, silently, or what is on the web or on this machine.
    void Enclose(const std::string& player, Letter& letter, const std::string& word) const {
        // Just the first "=" divides, so a translation may contain more of them. A link is
        // recognised before its name matters, because it can have a "=" of its own. What has none,
        // and is no word known here, is taken for a file.
        const size_t at = word.find('=');
        const std::string name = word.substr(0, at), value = at == word.npos ? "" : word.substr(at + 1);
        if (word == "silently")
            letter.Message.DeliverSilently = true;
        else if (word.starts_with("https://"))
            letter.Message.FileAttachments.push_back({word, TypeOfFile(word), word.substr(word.rfind('/') + 1)});
        else if (name == "translation")
            letter.Message.BodyTranslated = value;
        else if (name == "backup")
            EncloseBackup(player, letter, value);
        else if (at == word.npos)
            EnclosePicture(letter.Message, word);
        else
            letter.Message.Attachments.push_back(ReadGift(name, value));
    }

    // Goes by the ending as it is written: "boat.PNG" is refused, and so is a link with something
    // behind ".png".
    static std::string TypeOfFile(const std::string& name) {
        for (auto [end, type] : {std::pair{".png", "image/png"},
                                 {".jpg", "image/jpeg"},
                                 {".jpeg", "image/jpeg"},
                                 {".pdf", "application/pdf"},
                                 {".mp4", "video/mp4"}})
            if (name.ends_with(end)) return type;
        throw std::runtime_error(name + " is neither a picture (png, jpg) nor a pdf or mp4");
    }

    static int ReadAmount(const std::string& name, const std::string& value, bool isTime) {
        if (isTime) {
            // The limit is applied while the number is still a double, since converting one that
            // is too large for an int is undefined. The sign is cut off first and put back at the
            // end, so "-2h" is as long as "2h", but taken away.
            constexpr double most = std::numeric_limits<int>::max();
            const bool isTakenBack = value.starts_with('-');
            const int seconds = static_cast<int>(std::min(ReadDuration(value.substr(isTakenBack)), most));
            return isTakenBack ? -seconds : seconds;
        }
        int amount = 0;
        const char* last = value.data() + value.size();
        // The whole text has to be a number: "50x" stops before the end, "+50" and " 50" don't
        // start, and one too large for an int gives an error.
        const auto [end, error] = std::from_chars(value.data(), last, amount);
        if (error != std::errc() || end != last)
            throw std::runtime_error(fmt::format("'{}' is no amount of {}", value, name));
        return amount;
    }

    static Attachment ReadGift(const std::string& name, const std::string& value) {
        const auto& kinds = SupportedAttachments();
        const auto kind = std::ranges::find(kinds, name, &AttachmentData::GameEnum);
        const int amount = ReadAmount(name, value, backend::IsTime(name));
        if (kind == kinds.end() && !IsAnimalOrPiece(name))
            throw std::runtime_error(fmt::format("There is no gift {}. There are: {}", name, NamesOfGifts()));
        // Animals and pieces have no entry of their own in the list, so the default of
        // AttachmentData is their limit.
        const int most = kind == kinds.end() ? AttachmentData().MaxAmount : kind->MaxAmount;
        // An amount below zero passes: with it something is taken back.
        if (amount == 0 || amount > most) throw std::runtime_error(fmt::format("1 to {} of {}, please", most, name));
        return {name, amount};
    }

    static std::string NamesOfGifts() {
        std::string names;
        for (auto& kind : SupportedAttachments()) names += (names.empty() ? "" : ", ") + kind.GameEnum;
        return names + ", and the names of animals and of the fair's pieces";
    }

    static bool IsAnimalOrPiece(const std::string& name) {
        // Checked before the lists are asked, since a name with "/" could otherwise mean a path in
        // a folder further down.
        if (!std::ranges::all_of(name, [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; }))
            return false;
        // By its name in the list: files are found whatever their case.
        if (Contains(engine::Resources::List("InventoryItemsDefinition"), "InventoryItemsDefinition/" + name))
            return true;
        return Contains(PiecesOfFair(), name, &std::pair<std::string, std::string>::first);
    }

    void EnclosePicture(Message& message, const std::string& path) const {
        const auto picture = engine::Files::Read(path);
        if (!picture) throw std::runtime_error(path + " is no gift such as Coin=50, and no file");
        // The type is found before anything is written, so a file of another kind leaves no copy
        // behind. The copy gets a new id as its name, so two files called boat.png don't overwrite
        // each other; the player is still told the old name.
        const std::string type = TypeOfFile(path),
                          name = engine::NewUuid() + std::filesystem::path(path).extension().string();
        engine::Files::Write(FolderOfLetters(folder) + "/" + name, *picture);
        // Just the path is kept here; MessagesOf makes the address of it when a game asks.
        message.FileAttachments.push_back({pathOfLetters + name, type, std::filesystem::path(path).filename()});
    }

    std::string PlaceOf(const std::string& url) const {  // for whoever sits at the desk
        const size_t name = url.rfind('/') + 1;
        return url.starts_with(pathOfLetters) ? FolderOfLetters(folder) + "/" + url.substr(name) : url;
    }

    // Of this day, "latest", or ID/DAY: who has a new phone has a new id.
    void EncloseBackup(const std::string& player, Letter& letter, const std::string& wanted) const {
        // Without a "/" end is npos, and npos + 1 is 0, so all of the text is the day.
        const size_t end = wanted.rfind('/');
        const std::string day = wanted.substr(end + 1);
        // Asked as for an answer: another player's progress is given out by id, and a name alone
        // isn't enough.
        const std::string owner = end == wanted.npos ? player : Find(wanted.substr(0, end), true);
        const auto copies = backups.Of(owner);
        // "latest" relies on Of giving the newest copy first. If there are none, begin() is the
        // end, and the next line refuses.
        const auto copy = day == "latest" ? copies.begin() : std::ranges::find(copies, day, &ProgressCopy::Day);
        if (copy == copies.end()) throw std::runtime_error("There is no copy of " + day);
        // What was bought since goes into two lists: here the orders, for the game that takes the
        // copy, and in letter.Bought their contents, added up by name, as gifts.
        auto& bought =
            letter.Message.Backup.emplace(Backup::PENDING, copy->Data, TimeText(static_cast<double>(copy->Time)))
                .Bought.emplace();
        auto orders = copy->Bought();
        // Has to be noted before the merging below, after which it can't be told which orders the
        // copy itself contains.
        std::set<std::string> known;
        for (auto& [order, one] : orders) known.insert(order);
        // Purchases are gathered from all copies and from what his letters told, under both ids;
        // if these are the same, the set holds one. merge leaves out an order that is there
        // already, so one that stands in several copies counts once.
        for (auto& id : std::set{owner, player}) {
            for (auto& later : backups.Of(id)) orders.merge(later.Bought());
            for (auto& one : letters.Of(id, true))
                orders.merge(ProgressCopy{.Data = one.Meta["userSettings"].Text()}.Bought());
        }
        for (auto& [order, one] : orders) {
            // If the copy knows order A, and later ones A and B, just B is given again. An order
            // older than the copy is left out even if the copy lacks it; one of the same second
            // counts.
            if (known.contains(order) || one.Time < copy->Time) continue;
            for (auto& [name, amount] : one.Items) AddUpGifts(letter.Bought, {{name, amount}});
            bought.push_back(order);
        }
    }

    Letters letters;
    Backups backups;
    engine::Database& file;
    const std::string folder;
    const int64_t now;
};

}  // namespace

// The first word decides. "gifts" and "level=57" are commands when they stand alone; with more
// words behind them they are looked up as a player, like anything else.
std::string AtSupportDesk(engine::Database& file, const std::string& folderOfWorld, int64_t now,
                          const std::vector<std::string>& words) {
    Desk desk(file, folderOfWorld, now);
    if (words.empty()) return desk.Overview();
    if (words.size() == 1 && words[0] == "gifts") return ListOfGifts();
    constexpr std::string_view level = "level=";
    if (words.size() == 1 && words[0].starts_with(level)) return desk.AtLevel(words[0].substr(level.size()));
    // Find is told whether words follow, since reading may go by a name or "next" and answering
    // may not. After an answer the conversation is read anew, so it is shown as it was stored.
    const std::string player = desk.Find(words[0], words.size() > 1);
    if (words.size() > 1) desk.Answer(player, words[1], {words.begin() + 2, words.end()});
    return desk.Read(player);
}

}  // namespace service
