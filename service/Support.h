#pragma once

// The desk at which the team reads what players have written, and answers. It works on a world's file, also while a service
// or a game has that open:
//
//     garden-service support                                         who waits for an answer
//     garden-service support Rosie                                   all that she and the team have written; an answer needs her id
//     garden-service support 1f3c "Here is your boat!" Coin=50       an answer with a gift
//     garden-service support gifts                                   which gifts there are, and in what amounts
//     garden-service support 1f3c "Look!" boat.png https://…         with a picture, or with a link to a file
//     garden-service support 1f3c "Here!" "translation=Hier!"        the same in his language
//     garden-service support 1f3c "It is back!" backup=2026-05-07    with his progress of that day, or the latest
//     garden-service support level=57                                whose latest copy of a progress has this level
//     garden-service support 1f3c "It is back!" backup=9a0e/latest   with the one of another id, such as of his lost phone
//
// In the game's own console the same words do the same: support 1f3c "Here is your boat!" "Coin=50 star=1"

#include "game/backend/Support.h"
#include "service/Service.h"

namespace service {

// As it lies in a conversation.
struct Letter {
    KEY("message") backend::Message Message;
    Json Meta;  // what the game told of itself; kept apart, since it is long
    KEY("auto") bool IsAutomatic = false;
    KEY("settledBy") std::string SettledBy;  // the device that has taken the copy, or not
    // What he has bought since the copy that comes with it: his once he has taken that.
    KEY("bought") std::vector<backend::Attachment> Bought;
};

struct OldLetter {
    KEY("from") std::string From;
    KEY("time") int64_t Time = 0;
    KEY("message") backend::SubmitMessageData Message;
};
// What he has had of a letter's gifts. It stands apart, so that an answer that got lost stays valid whatever else happens
// to the letter.
struct ClaimedGifts {
    KEY("names") std::vector<std::string> Names;
};

// One entry for each kind of gift.
void AddUpGifts(std::vector<backend::Attachment>& gifts, const std::vector<backend::Attachment>& more);

// All conversations: one for each player, by the user or the device that he is.
class Letters {
public:
    explicit Letters(engine::Database& file);

    std::vector<Letter> Of(const std::string& player, bool withMeta = false) const;  // the oldest first
    // With a new id. Nothing happens if he has written this one before, by the game's own id.
    bool Add(const std::string& player, Letter letter, int64_t now, const std::string& gameId = {});
    void Save(const Letter& letter);
    void Move(const std::string& from, const std::string& to);                 // he has logged in
    void Delete(const std::string& player, const std::string& folderOfWorld);  // with his pictures

    struct Unanswered {
        std::string Player;
        int Count = 0;
        Letter First;
    };
    // Who had played for a day comes first, and of them who has waited longest.
    std::vector<Unanswered> Waiting() const;

private:
    // Each look at a conversation reads all of it, while everybody waits, and whoever reads the answer slowly holds it in the
    // service's memory. What the team has written stays.
    void ForgetOldest(const std::string& player);
    engine::Database& file;
};

// Where pictures lie that belong to letters, and the address by which games get them.
inline constexpr const char* pathOfLetters = "/letters/";
std::string FolderOfLetters(const std::string& folderOfWorld);
bool IsNameOfPicture(std::string_view name);  // and of nothing else
// With this begin the names of all pictures that he brings.
std::string KeyOfPictures(const Service& service, const std::string& player);
std::string UrlOfEnclosure(const Service& service, const std::string& url);

// Gives what the desk says. Throws for what it can't do.
std::string AtSupportDesk(engine::Database& file, const std::string& folderOfWorld, int64_t now,
                          const std::vector<std::string>& words);

}  // namespace service
