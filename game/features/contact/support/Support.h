#pragma once

// The player's letters to the team, and what it answers. Read this first.
//
//     support.Write("My boat is gone!");                            // kept until the service has it, also without a line
//     On updated{support.Updated, [&] { Show(support.messages); }};
//     co_await support.Load();
//     support.ClaimGifts();                                         // those of the letters that he has before him
//
// Gifts are his once the service has said so: it gives each once, on whatever phone he asks.

#include "engine/base/Digest.h"
#include "game/accounts/Account.h"
#include "game/backend/Support.h"
#include "game/feature/RewardGiver.h"

namespace features::support {

using backend::Message;
using persistence::DeviceRecord;

struct UserDetails {
    KEY("name") std::string Name;  // that he has typed
    KEY("translation") bool PrefersTranslation = true;
};

// Written, and not heard of by the service yet.
struct Outgoing {
    KEY("id") std::string Id;
    KEY("body") std::string Body;
};
struct Outbox {
    KEY("letters") std::vector<Outgoing> Letters;
};

struct UserSupport : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        ILocalStorage& storage;
        accounts::Account& account;
        RewardGiver& rewards;
    } needs;

    Event<> Updated;

    std::vector<Outgoing> Waiting() const { return outbox.Load().Letters; }
    int CountNew() const { return static_cast<int>(std::ranges::count_if(messages, &Message::IsNew)); }

    std::string UserName() const;  // his account's, or the one that he has typed
    void SetUserName(const std::string& name) const;

    void Write(std::string words);
    void Send();                 // what waits, again
    Routine<bool> Load();        // the whole conversation; false: nobody has answered
    Routine<bool> AskForNews();  // only what he has not read
    Routine<bool> SetRead();
    void ClaimGifts();

    std::vector<Message> messages;  // the oldest first
    std::set<std::string> tried;    // whose gifts were asked for in this run
    Fiber sending, claiming;
    const DeviceRecord<UserDetails> user{needs.storage, "UserSupport", "_User"};
    const DeviceRecord<Outbox> outbox{needs.storage, "UserSupport", "Outbox"};
    // Asked for, and not answered: it is asked again, word for word.
    const DeviceRecord<backend::ClaimAttachmentsParameters> claimed{needs.storage, "UserSupport", "Claimed"};

private:
    Routine<> SendAll();
    Routine<> ClaimAll();
    Routine<bool> Claim(backend::ClaimAttachmentsParameters wanted);
    Routine<> Give(const std::vector<backend::Attachment>& gifts) const;
};

}  // namespace features::support
