#pragma once

// The player's letters to the team, and what it answers. Read this first.
//
//     support.Write("My boat is gone!");                            // kept until the service has it, also without a line
//     On updated{support.Updated, [&] { Show(support.messages); }};
//     co_await support.Load();
//     support.ClaimGifts(true);                                     // he sees the letters that bring them
//
//   Conversation.h   the talk on screen      Pictures.h      choosing one, and bringing it to the service
//   Rows.h           what its list shows     SavedGarden.h   an older progress that the team sends back
//   Gifts.h          what gifts do           SupportSystem.h how the player gets there, and hears of answers
//   MetaData.h       what goes along
//
// Gifts are his once the service has said so: it gives each once, on whatever phone he asks.

#include "game/backend/Support.h"
#include "game/feature/TakenGifts.h"
#include "game/features/contact/support/Gifts.h"
#include "game/features/contact/support/MetaData.h"
#include "game/liveops/Placements.h"
#include "game/persistence/PlayersList.h"

namespace features::support {

using namespace liveops;
using backend::Message;
using persistence::PlayersList;
using persistence::PlayersRecord;

struct UserDetails {
    KEY("name") std::string Name;  // that he has typed
    KEY("translation") bool PrefersTranslation = true;
};
// By which the player writes to the team: his profile's, his account's, or the one that he has typed.
std::string NameOf(const accounts::Account& account, const PlayersRecord<UserDetails>& user);

// Written, and not heard of by the service yet.
struct Outgoing {
    KEY("id") std::string Id;
    KEY("body") std::string Body;
    KEY("picture") bool HasPicture = false;  // FileOfPicture
    std::string FileOfPicture() const;
};
struct Outbox {
    KEY("letters") std::vector<Outgoing> Letters;
};

// Asked for, and not answered. Its letter may not be at hand when the answer comes, so it says itself what is shown then.
struct Claim : backend::ClaimAttachmentsParameters {
    KEY("silently") bool IsSilent = false;
};

enum class Settled { NotYet, Here, Elsewhere };  // the last also if the service refuses it
enum class Sent;

// An older progress that he takes, or has gone back from. The service hears of it again and again until it has answered.
struct BackupRestoreStatus {
    enum class StatusFlag { Default, Success, Failed, Wanted };  // Wanted: it may still be for another of his phones
    KEY("status") StatusFlag Status = StatusFlag::Default;
    KEY("messageId") std::string MessageId;
    KEY("lastModified") std::string LastModified;
    KEY("data") std::string Data;                                  // while it is wanted
    KEY("bought") std::optional<std::vector<std::string>> Bought;  // as with the copy
};

std::string NotPossible();  // for a player whom nobody answers

struct UserSupport : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        accounts::Account& account;
        ClientMessageMetaDataProvider& facts;
        AttachmentClaimer& gifts;
        Placements& placements;
    } needs;

    Event<> Updated;
    Event<> Refused;                              // a letter or a picture: it isn't sent again
    bool isRefusalNews = false;                   // he hasn't been told yet
    Event<const std::vector<ItemAmount>&> Given;  // what came with a letter
    std::vector<Message> messages;                // the oldest first
    std::string draft;                            // begun, and not sent
    std::string trouble;                          // with the latest question to the service; empty: none
    std::vector<Outgoing> Waiting() const { return outbox.Load().Letters; }
    int CountNew() const { return static_cast<int>(std::ranges::count_if(messages, &Message::IsNew)); }
    const Message* PendingBackup() const;  // the latest; none if there is none

    std::string UserName() const { return NameOf(needs.account, user); }
    void SetUserName(const std::string& name) const;

    void Write(std::string words);
    void SendPicture(const std::string& png);
    void Send();                 // what waits, again
    Routine<bool> Load();        // the whole conversation; false: nobody has answered
    Routine<bool> AskForNews();  // only what he has not read
    Routine<bool> SetRead();
    Routine<Settled> SettleBackup(std::string message, bool isApplied);  // each is for one of his phones
    // Those of all letters, or only of those that he never sees. None while it isn't certain which progress he has.
    void ClaimGifts(bool isReading, const std::string& onlyOf = {});  // one letter

    const PlayersRecord<UserDetails> user{needs.settings, needs.storage, "UserSupport", "_User"};
    const PlayersRecord<Outbox> outbox{needs.settings, needs.storage, "UserSupport", "Outbox"};
    // Each is asked again, word for word.
    const PlayersList<Claim> claimed{needs.settings, needs.storage, "UserSupport", "Claimed"};
    const persistence::Saved<TakenGifts> taken{needs.settings};
    const PlayersRecord<BackupRestoreStatus> restoring{needs.settings, needs.storage, "UserSupport",
                                                       "BackupRestoreStatus"};
    std::set<std::string> tried;     // what was asked for in this run; the rest of a letter's gifts may come later
    std::vector<Routine<>> unshown;  // gifts that he got while he was doing something else
    NoBreakPopUp later{needs.placements, "UserSupportGifts", Turn::Gift, [this](auto&) { return ShowGifts(); }};
    int playersBefore = 0;  // in this run: an answer to one of them is nobody's any more
    Fiber sending, claiming;
    std::optional<bool> claimsAgain;  // whether he was reading when something came meanwhile
    On changed{needs.account.UserChanged, [this] { Forget(); }};

private:
    void Forget();  // what the former player has read and begun to write is not for the next one
    bool Succeeded(const backend::ReplyStatus& reply);
    void Add(Outgoing letter);
    Routine<> SendAll();
    Routine<Sent> SendOne(Outgoing letter);
    void Refuse(const Outgoing& letter);
    Routine<> ClaimAll(bool isReading, std::string onlyOf);
    Routine<bool> AskFor(Claim wanted, bool isReading);  // false: there is no line
    Routine<> ShowGifts();
};

}  // namespace features::support
