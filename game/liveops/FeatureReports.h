#pragma once

// What is told about scheduled features: that one has come, that it can begin, that it runs, that it has ended. Two books
// of this device keep it from being told twice.

#include "game/analytics/Analytics.h"
#include "game/liveops/Features.h"
#include "game/persistence/Saved.h"

namespace liveops {

struct EVENT() FeatureEventBase {
    std::optional<std::string> FeatureInstanceId, FeatureType;
    std::optional<bool> IsLocal;
};
struct EVENT("featureReceived") FeatureReceivedEvent : FeatureEventBase {
    std::optional<std::string> StartDate;
};
struct EVENT("featureAvailable") FeatureAvailableEvent : FeatureEventBase {};
struct EVENT("featureUnavailable") FeatureUnAvailableEvent : FeatureEventBase {
    std::string Reason;
};
struct EVENT("featureStarted") FeatureStartedEvent : FeatureEventBase {};
struct EVENT("featureStartedFromMerge") FeatureStartedFromMergeEvent : FeatureEventBase {};
struct EVENT("featureEnded") FeatureEndedEvent : FeatureEventBase {};
struct EVENT("featureEndedFromMerge") FeatureEndedFromMergeEvent : FeatureEventBase {};
struct EVENT("featureEndedDueToExpirationAndMissingMetaData") FeatureEndedDueToExpirationAndMissingMetaDataEvent
    : FeatureEventBase {};
struct EVENT("featureRemovedFromDashboard") FeatureRemovedFromDashboardEvent : FeatureEventBase {};
struct EVENT("featureDisappeared") FeatureDisappearedEvent {
    std::string FeatureInstanceId;
};
struct EVENT("DeactivatedFeatureTrimmed") DeactivatedFeatureTrimmedEvent {
    std::string FeatureId;
};
struct EVENT("errorReportingFixedIncompatibleFeatureDataTypes") ErrorReportingFixedIncompatibleFeatureDataTypes {
    std::string FeatureTypeData, CurrentData, ExpectedData;  // its record, what is wrong with it, and the record again
};

// Which features the player takes part in at any moment, so that all he does can be told apart by them.
struct EVENT("FeatureGlobalState", "GlobalState") FeatureFacts : analytics::GlobalState {
    std::string AllActiveFeatureTypes, AllActiveFeatureInstances;  // separated by commas; a type as often as it runs
};

// What features tell of themselves.
struct EVENT("featureInteracted") FeatureInteractedEvent {
    std::string FeatureInstanceId;
};
struct EVENT("featureMilestoneReached") FeatureMilestoneReachedEvent {
    std::string FeatureInstanceId;
    std::optional<std::string> MilestoneType;
    int Milestone = 1;       // the first is 1
    bool Completed = false;  // the whole feature
    std::optional<int> Iteration;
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
        event.IsLocal = feature.IsLocal();
        analytics.LogEvent(std::move(event));
    }
    void LogReceived(const FeatureData& feature);  // once, as long as the service lists it
    void LogDisappeared(const std::vector<FeatureData>& listed);
    // On a change.
    void LogAvailability(const FeatureData& feature, bool isAvailable, bool isMetaDataVersionCompatible);
    void ForgetAvailability(const std::string& id);
    void LogTrimmed(const std::string& id) { analytics.LogEvent(DeactivatedFeatureTrimmedEvent{id}); }
    void LogReset(const std::string& record, const std::string& problem) {
        analytics.LogEvent(ErrorReportingFixedIncompatibleFeatureDataTypes{record, problem, record});
    }
    void LogError(const char* name, std::vector<std::string> data);

private:
    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<FeatureReceivedEventLoggingState> receivedBook;
    const persistence::DeviceRecord<FeatureAvailabilityPersistableState> availabilityBook;
    FeatureReceivedEventLoggingState received;
    FeatureAvailabilityPersistableState availability;
};

}  // namespace liveops
