#pragma once

// Brings what the game tells to the service: each event with its time and session into the store, and from there, every
// few seconds, on its way. Also tells when the player comes and goes.

#include "game/analytics/Analytics.h"
#include "game/analytics/DeviceFacts.h"
#include "game/analytics/EventSender.h"
#include "game/analytics/GlobalStates.h"
#include "game/analytics/UnregisteredDevice.h"
#include "game/composition/Container.h"
#include "game/foundation/Configuration.h"

namespace analytics {

struct CONFIG("AnalyticsConfig") AnalyticsConfig {
    DESCRIPTION("Every n-th device tells the second collector, too; 0: none")
    KEY("SendToStagingModulo") int SendToStagingModulo = 0;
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
                  const Collector* collector, const Collector* stagingCollector = nullptr, int stagingModulo = 0);
    ~EventReporter();

    int64_t SessionId() const;  // the same for all events until the player was away for an hour
    int64_t PreviousSessionId() const;

    // For who looks on: the newest first, as they go to the service. Definitions.h says what stands where.
    const std::deque<Json>& Latest() const { return latest; }
    int CountOfAll() const { return countOfAll; }  // in this run

    std::function<bool()> MayReport;  // the player's consent; unset: yes

private:
    int64_t SessionOf(const std::string& event) const;  // in which it is told
    void NewSession();
    void TellOfStart(bool coldBooted);
    void Record(const LoggedEvent& event, double time, int64_t session);
    void Remember(Json record);
    void PauseChanged(bool isPaused);
    void KeepForGood();
    EventSender::Options SenderOptions(const char* environment, const Collector* collector);
    void BeginToSend();
    bool IsForStaging() const;
    Routine<> TellOfUnregistered();
    Routine<> TellOfUnregistered(UnregisteredDevice::To to, EventSender& sender);

    Analytics& analytics;
    ILocalStorage& storage;
    platform::InstallId& installId;
    const int stagingModulo;
    const std::unique_ptr<ILocalStorageString> previousSession, currentSession, lastActive, lastUser, isFirstSession;
    GlobalStates states;
    UnregisteredDevice unregistered;
    DeviceFactsReader device;
    EventSender production, staging;
    double lastActiveTime = 0;
    bool isActive = false;  // since it was kept
    std::deque<Json> latest;
    int countOfAll = 0;
    Fiber unregisteredUpload;
    On logged, frameEnd, paused, quitting, installed;
};

struct CorvaneAnalyticsSystem : composition::SystemComposer {
    struct Needs {
        Analytics& analytics;
        ILocalStorage& storage;
        platform::InstallId& installId;
        Collector* collector;
        ConfigurationService& configuration;
    } needs;
    const std::optional<Collector> staging = StagingOfThisBuild(needs.collector);
    PROVIDES EventReporter reporter{needs.analytics,
                                    needs.storage,
                                    needs.installId,
                                    needs.collector,
                                    staging ? &*staging : nullptr,
                                    needs.configuration.GetConfiguration<AnalyticsConfig>()->SendToStagingModulo};
    static std::optional<Collector> StagingOfThisBuild(const Collector* collector);
};

}  // namespace analytics
