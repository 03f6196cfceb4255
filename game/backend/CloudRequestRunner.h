#pragma once

// How a call reaches the service: it waits for its turn, is signed, posted, and read on another thread. What every
// answer brings is taken on the way: the nonce for the next signature, the service's time, the id of this installation.
//
// A call that goes out before this device is registered has the device registered first. The service gives each phone a
// secret, with which it signs from then on. A phone that has lost it becomes a new one for the service, with all that it
// holds itself.

#include "game/backend/Backend.h"
#include "game/persistence/Saved.h"
#include "game/platform/Install.h"

namespace engine {
class WebRequest;
}

namespace backend {

struct GwsCoreSetupData {
    std::string cloudUrl;  // without a slash at its end
    std::string sharedGameSecret;
    float defaultRequestTimeoutInSeconds = 30;
    float interactiveRequestTimeoutInSeconds = 10;
};

// An address other than the build's, for trials. It holds from the next start on.
class PersistableCloudUrlCache {
public:
    explicit PersistableCloudUrlCache(ILocalStorage& storage);
    const std::string& GetCloudUrl() const { return record.CloudUrl; }  // empty: the build's
    void SetCloudUrl(const std::string& url);

private:
    struct PersistableCloudUrl {
        KEY("cloudUrl") std::string CloudUrl;
    };
    persistence::DeviceRecord<PersistableCloudUrl> stored;
    PersistableCloudUrl record;
};
COMMAND("service.address",
        "Which service the game asks, or from its next start on shall ask: service.address [URL or own]") std::string
ServiceAddress(PersistableCloudUrlCache& addresses, const std::string& url = {});

class CloudRequestRunner final : public Backend {
public:
    CloudRequestRunner(GwsCoreSetupData setup, ILocalStorage& storage, platform::InstallId& installId);

    Event<const std::string&, const Json&> OnRequestStarted;  // an endpoint, and all that is about to be sent there

    // The last time that the service has told, also in a former run, and when that came here. Seconds since 1970; 0: never.
    int GetServerTime() const { return state.ServerTime; }
    int GetServerTimeReceived() const { return state.ServerTimeReceived; }

protected:
    Routine<ReplyStatus> Execute(CloudRequest request) override;

private:
    struct PersistedState {
        KEY("NonceSession") std::optional<std::string> NonceSession;
        KEY("NonceValue") std::string NonceValue;
        KEY("ServerTime") int ServerTime = 0;  // the last that came, and when it came here
        KEY("ServerTimeReceived") int ServerTimeReceived = 0;
        KEY("SealedDeviceSecret") std::string SealedDeviceSecret;
        KEY("SealedFormerSecret") std::string SealedFormerSecret;
        KEY("DeviceUid") std::string DeviceUid;  // in place of the phone's own, if that is no longer his
        KEY("Service") std::string Service;      // that has told all this; earlier versions didn't note it
    };
    struct Turn {
        Priority priority;
    };
    struct Exchange;

    bool MustRegisterFirst(std::string_view endpoint) const;
    void Enqueue(const Turn& turn);
    void Release(const Turn& turn);
    Routine<ReplyStatus> Ask(CloudRequest& request);
    Routine<ReplyStatus> Attempt(CloudRequest& request);
    void GoOnWithThisService();
    bool BecomeKnownAnew();  // true if it is another phone from now on
    Json MakeBody(const CloudRequest& request) const;
    Routine<> Transfer(Priority priority, std::shared_ptr<Exchange> exchange);
    void TakeAnswer(const Json& answer, const std::string& endpoint);

    const GwsCoreSetupData setup;
    platform::InstallId& installId;
    ILocalStorage& storage;
    persistence::DeviceRecord<PersistedState> stored;
    PersistedState state;
    std::string deviceSecret;  // signs for this phone; empty until the service has given one: then its uid does
    bool triesFormerSecret = false;
    std::deque<const Turn*> waiting;  // in the order in which they will run
    const Turn* running = nullptr;
};

}  // namespace backend
