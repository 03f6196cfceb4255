#pragma once

// Brings what the game tells to the service: each event with its time and session into the store, and from there, every
// few seconds, on its way. Also tells when the player comes and goes.

#include "game/analytics/Analytics.h"
#include "game/analytics/DeviceFacts.h"
#include "game/analytics/EventCounts.h"
#include "game/analytics/GlobalStates.h"
#include "game/analytics/UnregisteredDevice.h"
#include "game/composition/Container.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Routine.h"
#include "game/platform/Install.h"

namespace analytics {

// Who takes the events, and how he knows that they are the game's. Where there are several addresses, each phone has its
// own, and goes on to the next one when that is busy or silent, until the player comes back.
struct Collector {
    std::vector<std::string> addresses;
    std::string secretId, secret;
};

struct EVENT("newPlayer", "CorvaneAnalytics") NewPlayerEvent {
    std::string Store;
};
struct EVENT("userIdChanged", "CorvaneAnalytics") UserIdChangedEvent {
    std::string LastUserId;
};
struct EVENT("gameStarted", "CorvaneAnalytics") GameStartedEvent {
    std::string PackageName;
    bool IsFirstSession = false;
    bool ColdBooted = false;  // else the player was away for long
    std::string Store;
};
struct EVENT("gameCrashedLastSession", "CorvaneAnalytics") GameCrashedLastSessionEvent {
    int64_t CrashedSessionId = 0;
};
// With the time of the last sign of life, in the session that it ends; so it is told at the next start.
struct EVENT("gameEnded", "CorvaneAnalytics") GameEndedEvent {};

class EventReporter {
public:
    // Without a collector events stay in the store.
    EventReporter(Analytics& analytics, ILocalStorage& storage, platform::InstallId& installId,
                  const Collector* collector);

    int64_t SessionId() const;  // the same for all events until the player was away for an hour
    int64_t PreviousSessionId() const;
    std::function<bool()> MayReport;  // the player's consent; unset: yes

private:
    void NewSession();
    void TellOfStart(bool coldBooted);
    void Record(const LoggedEvent& event, double time, int64_t session);
    void PauseChanged(bool isPaused);
    void KeepForGood();
    void SaveCounts();
    Routine<> Upload();
    bool CanUpload() const;
    Routine<> UploadCounts();
    Routine<int> Send(std::string path, std::string body, std::string sender);

    Analytics& analytics;
    ILocalStorage& storage;
    platform::InstallId& installId;
    const std::optional<Collector> collector;
    const std::unique_ptr<ILocalStorageString> previousSession, currentSession, lastActive, lastUser, isFirstSession;
    GlobalStates states;
    UnregisteredDevice unregistered;
    std::string unregisteredStart;  // the event that tells of it, until the service has it
    DeviceFactsReader device;
    EventStore store;
    EventCounts counts;
    std::set<std::string> refused;  // pools that the collector does not want; the next start tries once more
    size_t address;                 // of the collector's
    double lastActiveTime = 0;
    bool isActive = false;  // since it was kept
    Fiber upload, countUpload;
    On logged, frameEnd, paused, quitting, installed;
};

struct CorvaneAnalyticsSystem : composition::SystemComposer {
    struct Needs {
        Analytics& analytics;
        ILocalStorage& storage;
        platform::InstallId& installId;
        Collector* collector;
    } needs;
    PROVIDES EventReporter reporter{needs.analytics, needs.storage, needs.installId, needs.collector};
};

}  // namespace analytics
