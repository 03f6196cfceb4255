#pragma once

// Events, and how often each was told, on their way from the phone to a collector. Both are kept until they have arrived.

#include "game/analytics/EventCounts.h"
#include "game/analytics/EventStore.h"
#include "game/foundation/Routine.h"
#include "game/platform/Install.h"

namespace analytics {

// Who takes the events, and how he knows that they are the game's. Where there are several addresses, each phone has its
// own, and goes on to the next one when that is busy or silent, until the player comes back.
struct Collector {
    std::vector<std::string> addresses;
    std::string secretId, secret;
    bool countsEvents = true;  // also hears how often each was told
};

// A number made from this phone's id, never below 0. By it a phone has its collector, and every n-th one is found; who reads
// the events makes the same number.
int64_t UserIdHash();

class EventSender {
public:
    struct Options {
        std::string environment;  // "production": names what is stored
        std::optional<Collector> collector;
        std::function<bool()> mayReport;
        std::function<void()> save;  // all that the game has told, before it leaves the phone
    };
    EventSender(ILocalStorage& storage, platform::InstallId& installId, Options options);

    void Add(const std::string& record, const std::string& name, const std::string& hash, double time);
    void Keep();   // on the disk
    void Begin();  // to send, in a while, unless that is under way
    void ChooseAddress();
    bool MayTell() const;
    Routine<bool> TellWithoutId(std::string events);  // a list in JSON; true once they have arrived

private:
    bool CanUpload() const { return MayTell() && installId.IsSet(); }
    std::vector<std::string> Unsent();  // pools
    Routine<> Upload();
    Routine<> UploadCounts();
    enum What { Events, Counts, Starts };
    Routine<int> SendEvents(What what, const std::string& events, std::string sender);
    Routine<int> Send(What what, std::string body, std::string sender);

    platform::InstallId& installId;
    const Options options;
    EventStore store;
    std::optional<EventCounts> counts;
    std::set<std::string> refused;  // pools, or events; the next start tries once more
    std::array<size_t, 3> address;  // of the collector's, for each: it goes on by its own failures alone
    bool hasLineBroken = false;     // the last time
    Fiber upload, countUpload;
};

}  // namespace analytics
