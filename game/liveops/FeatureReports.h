#pragma once

// What is told about scheduled features: that one has come, that it can begin, that it runs, that it has ended. Two books
// of this device keep it from being told twice.

#include "game/analytics/Analytics.h"
#include "game/liveops/Features.h"
#include "game/persistence/Saved.h"

namespace liveops {

struct EVENT() FeatureEventBase {
    std::optional<std::string> FeatureInstanceId;  // as the schedule names it
    std::optional<std::string> FeatureType;        // such as "level-rush"; many instances may have it
    std::optional<bool> IsLocal;                   // the game has begun it by itself, without the schedule
};
// The service has listed a feature that was not on its lists before.
struct EVENT("featureReceived") FeatureReceivedEvent : FeatureEventBase {
    std::optional<std::string> StartDate;  // when it begins, in UTC: month/day/year hours:minutes:seconds
};
// A feature that is listed can begin for the player from now on.
struct EVENT("featureAvailable") FeatureAvailableEvent : FeatureEventBase {};
// A feature that is listed can't begin for the player, or not any more.
struct EVENT("featureUnavailable") FeatureUnAvailableEvent : FeatureEventBase {
    std::string Reason;  // metaDataVersionIncompatible: it is for a newer version of the game; or other
};
// The player takes part from now on.
struct EVENT("featureStarted") FeatureStartedEvent : FeatureEventBase {};
// The player takes part from now on, since he does so on his other device.
struct EVENT("featureStartedFromMerge") FeatureStartedFromMergeEvent : FeatureEventBase {};
// It is over for the player.
struct EVENT("featureEnded") FeatureEndedEvent : FeatureEventBase {};
// It is over on both of the player's devices, since it was on one of them, or another one of its type goes on.
struct EVENT("featureEndedFromMerge") FeatureEndedFromMergeEvent : FeatureEventBase {};
// It is over for the player: its time is up, and the game had lost what the service has said of it.
struct EVENT("featureEndedDueToExpirationAndMissingMetaData") FeatureEndedDueToExpirationAndMissingMetaDataEvent
    : FeatureEventBase {};
// The service no longer lists a feature in which the player takes part.
struct EVENT("featureRemovedFromDashboard") FeatureRemovedFromDashboardEvent : FeatureEventBase {};
// The service no longer lists a feature that was received.
struct EVENT("featureDisappeared") FeatureDisappearedEvent {
    std::string FeatureInstanceId;  // as the schedule named it
};
// The game remembers so many features that are over that it has forgotten the oldest one.
struct EVENT("DeactivatedFeatureTrimmed") DeactivatedFeatureTrimmedEvent {
    std::string FeatureId;  // as the schedule named it
};
// What a feature had saved can't be read, and begins anew.
struct EVENT("errorReportingFixedIncompatibleFeatureDataTypes") ErrorReportingFixedIncompatibleFeatureDataTypes {
    std::string FeatureTypeData;  // as it was saved
    std::string CurrentData;      // what is wrong with it
    std::string ExpectedData;     // the record that the game reads
};

// Which features the player takes part in at any moment, so that all he does can be told apart by them.
struct EVENT("FeatureGlobalState", "GlobalState") FeatureFacts : analytics::GlobalState {
    DESCRIPTION("A comma-separated list of all the user's currently active types of features.")
    std::string AllActiveFeatureTypes;
    DESCRIPTION("A comma-separated list of all the user's currently active feature instances.")
    std::string AllActiveFeatureInstances;
};

// The player has done something in a feature.
struct EVENT("featureInteracted") FeatureInteractedEvent {
    std::string FeatureInstanceId;  // as the schedule names it
};
// The player has come a step further in a feature.
struct EVENT("featureMilestoneReached") FeatureMilestoneReachedEvent {
    std::string FeatureInstanceId;             // as the schedule names it
    std::optional<std::string> MilestoneType;  // where a feature has several kinds
    int Milestone = 1;                         // the first is 1
    bool Completed = false;                    // the whole feature
    std::optional<int> Iteration;              // where a feature can be completed again and again
};

struct FeatureReceivedEventLoggingState {
    static constexpr size_t MAX_ENTRIES = 100;
    KEY("LoggedFeatures") std::vector<std::string> LoggedFeatures;
};
struct FeatureAvailabilityPersistableState {
    KEY("FeatureAvailability") std::map<std::string, bool> Availability;
};

class FeatureReports {
public:
    FeatureReports(ILocalStorage& storage, analytics::IAnalytics& analytics);

    template <class E> void Log(const FeatureData& feature, E event = {}) {
        event.FeatureInstanceId = feature.Id;
        event.FeatureType = feature.Type;
        // Statistics know that one without it.
        if constexpr (!std::is_same_v<E, FeatureEndedDueToExpirationAndMissingMetaDataEvent>)
            event.IsLocal = feature.IsLocal();
        analytics.LogEvent(std::move(event));
    }
    void LogReceived(const FeatureData& feature);  // once, as long as the service lists it
    void LogDisappeared(const std::vector<FeatureData>& listed);
    // On a change.
    void LogAvailability(const FeatureData& feature, bool isAvailable, bool isMetaDataVersionCompatible);
    void ForgetAvailability(const std::string& id);
    void LogTrimmed(const std::string& id) { analytics.LogEvent(DeactivatedFeatureTrimmedEvent{id}); }
    void LogReset(const std::string& record, const std::string& problem, const std::string& stored) {
        analytics.LogEvent(ErrorReportingFixedIncompatibleFeatureDataTypes{stored, problem, record});
    }
    // With what a caught exception says, if there was one.
    void LogError(const std::string& name, std::vector<std::string> data, std::optional<std::string> exception = {});

private:
    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<FeatureReceivedEventLoggingState> receivedBook;
    const persistence::DeviceRecord<FeatureAvailabilityPersistableState> availabilityBook;
    FeatureReceivedEventLoggingState received;
    FeatureAvailabilityPersistableState availability;
};

}  // namespace liveops
