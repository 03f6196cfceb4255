#pragma once

// Knows which features the service has scheduled, and starts and ends them for the player. A feature rarely asks it
// itself: LiveFeature.h does.
//
//     if (features.CanActivateFeature(handler)) features.ActivateFeature(handler);
//     …
//     if (features.ShouldDeactivateFeature(handler)) features.DeactivateFeature(handler);     // its time is over
//
// Nothing begins or ends by itself, so no feature vanishes while its view is open: each one decides at a quiet moment.
// The clock is the service's, and goes on without a network. Countdowns use its steadier half, which jumps only while
// nobody looks. `garden --ask features` says what is on, what comes, and why something does not begin.

#include "engine/base/Event.h"
#include "game/backend/BrokenLine.h"
#include "game/foundation/Routine.h"
#include "game/liveops/Features.h"
#include "game/persistence/Saved.h"

namespace analytics {
class IAnalytics;
}
namespace backend {
class Backend;
class TargetingParameters;
struct FeatureDTO;
struct FeaturesGetResultV2;
}  // namespace backend
namespace composition {
class ApplicationLifeCycleEvents;
}
namespace foundation {
class FullScreenManager;
}
namespace persistence {
class TimeTracker;
}
namespace platform {
class LocalNotifications;
}

namespace liveops {

class FeatureReports;

// What the service said last. Each list begins with the earliest.
struct ScheduledFeatures {
    std::vector<FeatureData> available, upcoming, unavailable, unsupported;
    std::vector<FeatureData> All() const;
};

// What a player has left behind with his account on this phone, and who it was.
struct FeaturesOfAccount {
    KEY("user") std::string UserId;
    KEY("features") std::vector<FeatureEnded> Features;
};

struct PersistedFeaturesMetaData {
    KEY("featuresMetaData") std::map<std::string, PersistedFeatureMetaData> FeaturesMetaData;  // by id
};

class FeatureManager {
public:
    using Handler = IFeatureTypeHandler;
    using Running = ActivatedFeatureInstanceData;  // an instance that the player takes part in

    FeatureManager(persistence::UserSettings& settings, ILocalStorage& storage, persistence::TimeTracker& timers,
                   backend::Backend& backend, backend::TargetingParameters& targeting,
                   platform::LocalNotifications& notifications, analytics::IAnalytics& analytics,
                   composition::ApplicationLifeCycleEvents& life, FullScreenManager& screens);
    ~FeatureManager();
    static FeatureManager* Instance() { return instance; }

    Event<Moment> MomentCame;  // at which features may begin and end
    Event<> NewsCame;          // also for who stays on the map: a day, a feature that can begin, or the pictures of one
    Event<> OnFeatureListUpdated;
    Event<Running&> OnFeatureActivated;
    Event<FeatureEnded&> OnFeatureEnded;  // once for each end on this device, with the last data and metadata

    Event<> OnFeaturesMerged;  // with those of the player's other phone, or of his account

    // ---- Types ----
    void RegisterFeatureHandler(Handler& handler);  // one for each type
    void Forget(const Handler& handler) { std::erase(handlers, &handler); }
    Handler* FindHandler(const std::string& type) const;
    const std::vector<Handler*>& GetAllFeatureHandlers() const { return handlers; }
    FeatureTypeData& GetFeatureTypeData(const Handler& handler);

    // ---- What runs ----
    // Those that can be played: their metadata is there, and this version understands it. Pointers last until the next
    // feature begins or ends; fetch them anew after a wait.
    std::vector<Running*> GetActivatedFeatures(const Handler& handler);
    Running* GetActivatedFeature(const Handler& handler);  // of a type that has one at a time
    bool HasActiveFeature(const Handler& handler) { return !GetActivatedFeatures(handler).empty(); }
    std::vector<Running*> GetAllActivatedFeaturesUnfiltered();

    // ---- What is scheduled ----
    const ScheduledFeatures& Schedule() const { return schedule; }
    std::vector<FeatureData> GetAvailableFeatures(const Handler& handler) const;  // can begin now
    std::optional<FeatureData> GetAvailableFeature(const Handler& handler) const;
    bool CanActivateFeature(const Handler& handler);
    bool CanActivateFeature(const Handler& handler, const FeatureData& feature);
    std::string WhyUnavailable(const FeatureData& feature) const;   // none: it can begin
    std::function<std::string(const std::string& type)> holdsBack;  // gives why; see game/feature/newtoday/NewToday.h

    // ---- Beginning and end ----
    // None, and told in the log, if it can't be.
    Running* ActivateFeature(Handler& handler);
    Running* ActivateFeature(Handler& handler, const FeatureData& feature);
    bool CanActivateLocalFeature(const Handler& handler);
    Running* ActivateLocalFeature(Handler& handler, int duration, Json metaData = Json::Object{});
    // Its time is over, and the service has confirmed the time in this run: a phone's clock may be ahead.
    bool ShouldDeactivateFeature(const Handler& handler);
    bool ShouldDeactivateFeature(const Running& instance) const;
    void DeactivateFeature(const Handler& handler);
    void DeactivateFeature(const Handler& handler, const Running& instance, EndReason reason = EndReason::Done);

    // ---- Metadata ----
    const PersistedFeatureMetaData* GetMetaData(const std::string& id) const;
    int MetaDataRevision() const { return revision; }  // another number after each change
    void ReportUnreadable(const std::string& type, const std::string& id, const char* problem);

    // ---- Time ----
    int64_t ServerTime() const;
    int64_t StabilizedServerTime() const;
    // The player has just come, and may have set his clock before: the service has yet to answer, or to fail. On a line that says
    // nothing that takes up to a minute, so this ends `longest` seconds after he came.
    bool IsWaitingForTime(double longest = 10) const;
    int64_t GetTimeLeftToFeatureDurationEnd(const Running& instance) const { return TimeLeft(instance, ServerTime()); }
    int GetStabilizedTimeLeftToFeatureDurationEnd(const Running& instance) const;
    int GetStabilizedTimeLeftToFeatureDurationEnd(const Handler& handler);  // -1: none is running
    int GetStabilizedTimeLeftToFeatureActivationWindowClose(const FeatureData& feature) const;

    // ---- The service, and other devices ----
    void UpdateFeatureLists();  // unless that is under way
    bool IsUpdatingFeatureLists() const { return !update.IsTerminated(); }
    Routine<bool> AskAndWait();  // then times may jump; false: no answer came
    void Merge(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& own, FeatureTypeData cloud,
               const FeatureTypeData* last);
    void ReportFailedMerge(const std::string& type, const FeatureTypeData& own, const FeatureTypeData& cloud,
                           const char* problem);
    void ReportReset(const Type& record, const char* problem, const Json& stored);  // it begins anew

    // Contests belong to the player's account. When he logs out they have not ended: they wait for him, and whoever plays on
    // begins his own. With his next login they go on, together with what was won meanwhile.
    void PlayerLeft(const std::string& userId);
    void PlayerCame(const std::string& userId);

    void Save();
    std::string Describe();

private:
    FeatureManagerPersistableState& State() const {
        return *persistence::Saved<FeatureManagerPersistableState>(settings);
    }
    int64_t TimeLeft(const Running& instance, int64_t now) const;
    void ServerTimeUpdated(int64_t serverTime);
    void SyncStabilizedTime();
    Routine<> WhileScreenIsCovered();
    bool IsCompatible(const std::string& id, const Handler& handler) const;

    void SetMetaData(const std::string& id, Json metaData, int version);
    bool UpgradeMetaData(Handler& handler, const std::string& id);
    void RepairState(Handler& handler);
    void GiveLocalMetaData(const FeatureTypeData& data, int version);
    bool HasLeftBehind(const std::string& id) const;
    void End(const Handler& handler, const std::string& id, EndReason reason);
    void TellEnds();

    Routine<> AskForFeatures();
    std::string Account() const;  // whose progress this is
    void TakeOver(const backend::FeaturesGetResultV2& answer, const std::vector<std::string>& reportedRunning);
    void RefreshInstances(const std::vector<FeatureData>& listed);
    void EndWhatWasRemoved(const std::vector<FeatureData>& listed, const std::vector<std::string>& reportedRunning);
    void ScheduleNextUpdate();
    std::vector<FeatureData> ForHandlers(std::vector<backend::FeatureDTO> features) const;

    void KeepOne(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& data);
    void PutAway(FeatureTypeData& data, const Running& instance, EndReason reason, bool isTold = false) const;

    void ScheduleNotifications(const Handler& handler, const Running& instance);
    void CancelNotifications(const Handler& handler, const std::string& id);

    persistence::UserSettings& settings;
    persistence::TimeTracker& timers;
    backend::Backend& backend;
    backend::TargetingParameters& targeting;
    platform::LocalNotifications& notifications;
    const std::unique_ptr<FeatureReports> reports;
    const persistence::DeviceRecord<PersistedFeaturesMetaData> storedMetaData;
    const persistence::DeviceRecord<FeaturesOfAccount> storedLeftBehind;
    FeaturesOfAccount leftBehind;
    std::map<std::string, PersistedFeatureMetaData> metaData;
    int revision = 0;
    std::vector<Handler*> handlers;
    ScheduledFeatures schedule;
    std::string askedFor;  // whose account it was then
    int64_t stabilizedTimeStamp = 0;
    // The service's at the start of the real clock, by its latest answer in this run.
    std::optional<double> confirmedTime;
    double nextUpdate = 0;  // on the real clock; 0: none is planned
    double retryAfter = 0;  // seconds
    backend::BrokenLine line;
    bool hasStarted = false, hasUntoldEnds = true, hasMerged = false;
    std::optional<double> cameAt;  // on the real clock, until the service has answered or failed to
    On booted, foreground, time, safe, dark, frame, merged;
    Fiber update;
    static inline FeatureManager* instance = nullptr;
};

COMMAND("features", "What is on, what comes, and why something does not begin") std::string DescribeFeatures(
    FeatureManager& features);

COMMAND("begin", "Begins a feature on one of its days, whatever it waits for: begin wheel-of-fortune") void
BeginFeature(FeatureManager& features, const std::string& type);

}  // namespace liveops
