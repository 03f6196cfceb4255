#pragma once

// Experiments: the service puts each player into a group, and for some groups the game behaves a little differently.
//
//     AbTest screens{tests, {.name = "AnimatedLoadingScreens"}, [this](bool isIn) { transition.IsInAbTestGroup = isIn; }};
//     if (screens.IsInGroup()) …                                       // the same, where it is asked once
//     const auto how = rockets.Parameters<RocketParameters>();         // what the group says; none outside of it
//
// The control group plays the unchanged game. What a player is in is kept on the device and holds from the first moment
// of the next start; a test that begins or ends applies at once, another group from the next start on.
//
// Tests of what the service itself sends, such as its settings or features, need no code here: the game only says where
// it has heard of them.

#include "game/analytics/Events.h"
#include "game/backend/LiveContent.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"

namespace liveops {

struct AbServerTest {
    KEY("groupId") std::string AbTestGroupId;
    KEY("publishId") std::string PublishId;
    KEY("testId") std::string AbTestId;
    KEY("assetBundle") std::string AssetBundle;  // what it changes
    KEY("scheduledFeature") std::string ScheduledFeature;
    KEY("config") std::string Config;
    KEY("endPoint") std::string EndPointUrl;  // whose answer told of it
};
struct AbTestsState {                                                    // of this device
    KEY("ReceivedTests") std::vector<backend::AbTestDTO> ReceivedTests;  // that this version knows nothing of
    KEY("ActivatedTests") std::vector<backend::AbTestDTO> ActivatedTests;
    KEY("ReceivedServerTests") std::vector<AbServerTest> ReceivedServerTests;
};
struct PersistedActiveAbTest {
    KEY("InstanceId") std::string InstanceId;
    KEY("GroupId") std::string GroupId;
};
struct RECORD("atps") ActiveTestsPersistableState {  // goes along with the player's progress, for support
    KEY("ActiveTests") std::vector<PersistedActiveAbTest> ActiveTests;
    void MergeFromOther(const ActiveTestsPersistableState&, const ActiveTestsPersistableState*) {}
};

struct EVENT() AbTestEvent {
    std::string AbTestInstanceId;    // the test
    std::string AbTestGroupId;       // the player's group in it
    std::string DashboardPublishId;  // the test as the service's editors know it
};
// The service has put the player into a test.
struct EVENT("abTestReceived") AbTestReceivedEvent : AbTestEvent {
    std::string AbTestType;                         // client, server
    std::optional<std::string> AssetBundleId;       // the bundle that a test of the server changes
    std::optional<std::string> ScheduledFeatureId;  // the feature that it changes
    std::optional<std::string> ConfigId;            // the configuration that it changes
};
// The game behaves as the player's group wants from now on.
struct EVENT("abTestActivated") AbTestActivatedEvent : AbTestEvent {};
// The test is over for the player.
struct EVENT("abTestDeactivated") AbTestDeactivatedEvent : AbTestEvent {
    std::string DeactivationReason;  // endedByServer, unsupportedOnClient
};
// The player has done what the test is to bring about.
struct EVENT("abTestConversion") AbTestConversionEvent : AbTestEvent {
    std::string AbTestConversionDescription;  // what that is
};
// The service has moved the player to another group.
struct EVENT("abTestGroupChanged") AbTestGroupChangedEvent : AbTestEvent {
    std::string AbTestGroupIdPrevious;  // where he was before
};

class AbTest;

// A record as the service describes it: for each member, by key, the record's name, the key and the type ("Int32", "String" …),
// with a hyphen after each.
std::string DescribeParameters(const Type& record);

class AbTests {
public:
    using Active = backend::AbTestDTO;
    AbTests(ILocalStorage& storage, persistence::UserSettings& settings, backend::Backend& backend,
            backend::TargetingParameters& targeting, analytics::IAnalytics& analytics);

    Routine<> Refresh();                                    // with each new session
    Json ServerTestsOf(const std::string& endpoint) const;  // as they are told to it; all, if it is empty

private:
    friend class AbTest;
    void Register(AbTest& test);
    AbTest* FindTest(const std::string& hash) const;
    const Active* FindActive(const AbTest& test) const;

    void EndUnsupported();
    void TakeOver(const std::vector<Active>& received);
    void ChangeGroup(const std::string& previous, const Active& test);
    void Begin(const Active& test);
    void End(const std::string& id, const char* reason);
    void TakeOver(const std::vector<AbServerTest>& received, const std::string& endpoint);
    Json AllTests() const;
    void Save();

    persistence::DeviceRecord<AbTestsState> stored;
    persistence::UserSettings& settings;
    backend::Backend& backend;
    backend::TargetingParameters& targeting;
    analytics::IAnalytics& analytics;
    AbTestsState state;
    std::vector<AbTest*> tests;
    On metaDataReceived;
};

class AbTest {
public:
    struct Definition {
        std::string name;
        int version = 1;
        std::string parameters;  // of a group: DescribeParameters(TypeOf<MyParameters>); another record is another test
        std::string conversion;  // what is to be reached
    };
    AbTest(AbTests& tests, Definition definition, std::function<void(bool isInGroup)> apply = {});
    ~AbTest();
    AbTest(const AbTest&) = delete;

    bool IsInGroup() const { return isInGroup; }
    bool IsActive() const { return tests.FindActive(*this) != nullptr; }  // he takes part, if only in the control group
    template <class T> std::optional<T> Parameters() const {
        auto* active = tests.FindActive(*this);
        if (!isInGroup || !active || active->Group->Config.IsNull()) return std::nullopt;
        return JsonSerializer::FromJson<T>(active->Group->Config);
    }
    void ReportConversion() const;  // throws unless the player takes part, if only in the control group
    const std::string& TypeId() const { return typeId; }  // another version is another test

private:
    friend class AbTests;
    void Update();
    AbTests& tests;
    const Definition definition;
    const std::string typeId;
    const std::function<void(bool)> apply;
    bool isInGroup = false;
};

}  // namespace liveops
