#pragma once

// Events of a phone wait until the service has given it an id. Should that never happen, one would not even know of the
// phone. So it says at each start that it is there, and how its last session went, without such an id.

#include "engine/base/Json.h"
#include "game/analytics/Events.h"
#include "game/foundation/LocalStorage.h"

namespace analytics {

struct LoggedEvent;

struct EVENT("gameStartedUnregisteredDevice") GameStartedUnregisteredDevice {
    std::string DeviceId;
    std::optional<int64_t> LastSessionId;
    std::optional<double> LastSessionDuration;  // seconds, to its last event
    std::optional<int> LastSessionTotalEvents;
    std::string userId, platform, versionName, versionCode;  // as DeviceFacts tells them of other phones
};

int64_t SessionIdOf(std::string_view guid);  // the same number if it is written in capitals

class UnregisteredDevice {
public:
    enum class To { Production, Staging };
    explicit UnregisteredDevice(ILocalStorage& storage);

    static constexpr auto startEvent = "gameStartedUnregisteredDevice";
    Json Begin(int64_t session, double now);  // a new session; gives what its start says of the last one
    Json AddStart(const LoggedEvent& start, bool isForStaging);  // gives it as it will be sent
    const std::vector<std::string>& Starts(To to) const {        // the events, as they are sent
        return to == To::Staging ? session.StagingStarts : session.Starts;
    }
    void Told(To to, const std::string& start);  // that collector has it
    void Count(const std::string& event, double now);
    void Keep();

private:
    struct Session {
        KEY("sessionIdHash") int64_t Id = 0;
        KEY("sessionId") std::string OldId;  // in its place in records of earlier versions
        KEY("summedCount") int SummedCount = 0;
        KEY("events") std::map<std::string, int> Events;
        KEY("sessionDuration") double Duration = 0;
        KEY("starts") std::vector<std::string> Starts;  // that are not sent yet
        KEY("stagingStarts") std::vector<std::string> StagingStarts;
    };
    const std::unique_ptr<ILocalStorageString> stored;
    Session session;
    double since = 0;
    bool isChanged = false;
};

}  // namespace analytics
