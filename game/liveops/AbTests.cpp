#include "game/liveops/AbTests.h"

#include "engine/base/Digest.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/foundation/Logging.h"
#include "game/persistence/UserSettings.h"

namespace liveops {

namespace {

// The parameters that all events have.
template <class E> E Fill(E event, const backend::AbTestDTO& test) {
    event.AbTestInstanceId = test.Id;
    event.AbTestGroupId = test.Group->Id;
    event.DashboardPublishId = test.PublishId;
    return event;
}
template <class E> E Fill(E event, const AbServerTest& test) {
    event.AbTestInstanceId = test.AbTestId;
    event.AbTestGroupId = test.AbTestGroupId;
    event.DashboardPublishId = test.PublishId;
    return event;
}

void ReportProblem(analytics::IAnalytics& analytics, const char* name, const std::string& id, std::string test) {
    analytics.LogEvent(analytics::ClientErrorEvent{.errorName = name, .data0 = id, .data1 = std::move(test)});
}

std::optional<std::string> IfAny(const std::string& id) { return id.empty() ? std::nullopt : std::optional(id); }

template <class List, class Id, class Value> auto* Find(List& list, Id id, const Value& value) {
    auto found = std::ranges::find(list, value, id);
    return found == list.end() ? nullptr : &*found;
}

}  // namespace

static std::string NameForService(const Type& type) {
    using enum Type::Kind;
    switch (type.GetKind()) {
        case Bool:
            return "Boolean";
        case Integer:
            return type.Size() > 4 ? "Int64" : "Int32";
        case Real:
            return type.Size() > 4 ? "Double" : "Single";
        case Text:
            return "String";
        case List:
            return "List`1";
        default:
            return std::string(type.Name());
    }
}

static void Collect(const Type& record, std::vector<std::pair<std::string, std::string>>& entries) {
    if (record.GetKind() != Type::Kind::Class) return;
    for (auto* member : record.Members()) {
        const auto* key = member->Find("Key");
        if (!key) continue;
        Collect(member->type->GetKind() == Type::Kind::List ? member->type->Element() : *member->type, entries);
        const std::string name(key->Text());
        entries.emplace_back(name, fmt::format("{}-{}-{}-", record.Name(), name, NameForService(*member->type)));
    }
}

std::string DescribeParameters(const Type& record) {
    std::vector<std::pair<std::string, std::string>> entries;
    Collect(record, entries);
    std::ranges::stable_sort(entries, {}, &std::pair<std::string, std::string>::first);
    std::string text;
    for (auto& [_, entry] : entries) text += entry;
    return text;
}

AbTests::AbTests(ILocalStorage& storage, persistence::UserSettings& settings, backend::Backend& backend,
                 backend::TargetingParameters& targeting, analytics::IAnalytics& analytics)
    : stored(storage, "abTest", "PersistedStateKey"),
      settings(settings),
      backend(backend),
      targeting(targeting),
      analytics(analytics),
      state(stored.Load()),
      metaDataReceived(backend.MetaDataReceived, [this](const Json& metaData, const std::string& endpoint) {
          const Json* tests = metaData.Find("abTests");
          if (tests && !tests->IsArray()) return;  // what that says is for others
          try {
              TakeOver(
                  tests ? JsonSerializer::FromJson<std::vector<AbServerTest>>(*tests) : std::vector<AbServerTest>(),
                  endpoint);
          } catch (const JsonException& error) {  // the answer that it came with is good all the same
              Log::Error("AbTesting", "{} tells of tests that can't be read: {}", endpoint, error.what());
          }
      }) {
    backend.AddMetaData("abTests",
                        {"/game/*/scheduled-features/*", "/game/*/asset-bundles/*", "/game/*/configuration/*"},
                        [this](const std::string& endpoint) { return ServerTestsOf(endpoint); });
    backend.AddMetaData("abTests", {"/game/v1/user-support-conversations/submit"},
                        [this](auto&) { return AllTests(); });
}

void AbTests::Register(AbTest& test) {
    if (FindTest(test.TypeId()))
        throw std::logic_error(fmt::format("AbTestResponder {} is already registered!", test.definition.name));
    tests.push_back(&test);
}

AbTest* AbTests::FindTest(const std::string& hash) const {
    auto* found = Find(tests, &AbTest::TypeId, hash);
    return found ? *found : nullptr;
}

const AbTests::Active* AbTests::FindActive(const AbTest& test) const {
    return Find(state.ActivatedTests, &Active::DefinitionHash, test.TypeId());
}

void AbTests::Save() {
    stored.Save(state);
    auto& record = settings.GetSettings<ActiveTestsPersistableState>()->ActiveTests;
    record.clear();
    for (auto& test : state.ActivatedTests) record.push_back({test.Id, test.Group->Id});
    for (auto& test : state.ReceivedServerTests) record.push_back({test.AbTestId, test.AbTestGroupId});
}

// ---- Tests of the game ----

Routine<> AbTests::Refresh() {
    EndUnsupported();
    backend::AbTestsGetParameters parameters{.TargetingParameters = targeting.GetTargetingParameters()};
    for (auto& test : state.ActivatedTests) parameters.Running.push_back(test.Id);
    for (auto* test : tests) parameters.SupportedHashes.push_back(test->TypeId());
    const auto reply = co_await backend.Call(backend::AbTestsGet, parameters);
    if (reply.WasSuccessful() && reply.result.Tests) TakeOver(*reply.result.Tests);
}

// What an earlier version of the game took part in.
void AbTests::EndUnsupported() {
    for (auto& test : std::vector(state.ActivatedTests))
        if (!FindTest(test.DefinitionHash)) End(test.Id, "unsupportedOnClient");
}

void AbTests::TakeOver(const std::vector<Active>& received) {
    const auto before = state.ActivatedTests;
    std::set<std::string> listed;
    for (auto& test : received) {
        if (!test.Group) continue;
        const bool isNew = listed.insert(test.Id).second;
        if (!isNew)
            ReportProblem(analytics, "ReceivedDuplicateAbTestFromServer", test.Id,
                          JsonSerializer::ToJson(test).Write());
        if (const auto* known = Find(before, &Active::Id, test.Id)) {
            if (known->Group->Id != test.Group->Id) ChangeGroup(known->Group->Id, test);
        } else if (isNew) {
            Begin(test);
        }
    }
    if (std::erase_if(state.ReceivedTests, [&](auto& test) { return !listed.contains(test.Id); }) > 0) Save();
    for (auto& test : std::vector(state.ActivatedTests))
        if (!listed.contains(test.Id)) End(test.Id, "endedByServer");
}

// The player notices at the next start.
void AbTests::ChangeGroup(const std::string& previous, const Active& test) {
    std::erase_if(state.ActivatedTests, [&](auto& known) { return known.Id == test.Id; });
    state.ActivatedTests.push_back(test);
    Save();
    analytics.LogEvent(Fill(AbTestGroupChangedEvent{.AbTestGroupIdPrevious = previous}, test));
}

void AbTests::Begin(const Active& test) {
    if (!Find(state.ReceivedTests, &Active::Id, test.Id)) {
        analytics.LogEvent(Fill(AbTestReceivedEvent{.AbTestType = "client"}, test));
        state.ReceivedTests.push_back(test);
        Save();
    }
    AbTest* const own = FindTest(test.DefinitionHash);
    if (!own && !test.Group->Control)
        return ReportProblem(analytics, "TestReceivedForNonSupportedResponder", test.Id,
                             JsonSerializer::ToJson(test).WriteIndented());
    std::erase_if(state.ReceivedTests, [&](auto& known) { return known.Id == test.Id; });
    state.ActivatedTests.push_back(test);
    Save();
    analytics.LogEvent(Fill(AbTestActivatedEvent{}, test));
    if (own) own->Update();
}

void AbTests::End(const std::string& id, const char* reason) {
    const auto found = std::ranges::find(state.ActivatedTests, id, &Active::Id);
    const Active ended = *found;
    state.ActivatedTests.erase(found);
    Save();
    analytics.LogEvent(Fill(AbTestDeactivatedEvent{.DeactivationReason = reason}, ended));
    if (auto* own = FindTest(ended.DefinitionHash)) own->Update();
}

// ---- Tests of what the service sends ----

void AbTests::TakeOver(const std::vector<AbServerTest>& received, const std::string& endpoint) {
    auto& known = state.ReceivedServerTests;
    const auto before = JsonSerializer::ToJson(known);
    for (auto test : received) {
        test.EndPointUrl = endpoint;
        if (auto* same = Find(known, &AbServerTest::AbTestId, test.AbTestId)) {
            if (same->AbTestGroupId == test.AbTestGroupId) continue;
            analytics.LogEvent(Fill(AbTestGroupChangedEvent{.AbTestGroupIdPrevious = same->AbTestGroupId}, test));
            known.erase(known.begin() + (same - known.data()));
        } else {
            analytics.LogEvent(Fill(AbTestReceivedEvent{.AbTestType = "server",
                                                        .AssetBundleId = IfAny(test.AssetBundle),
                                                        .ScheduledFeatureId = IfAny(test.ScheduledFeature),
                                                        .ConfigId = IfAny(test.Config)},
                                    test));
        }
        known.push_back(test);  // the latest comes last
    }
    std::erase_if(known, [&](auto& test) {
        return test.EndPointUrl == endpoint && !Find(received, &AbServerTest::AbTestId, test.AbTestId);
    });
    if (JsonSerializer::ToJson(known) != before) Save();
}

Json AbTests::ServerTestsOf(const std::string& endpoint) const {
    Json::Array list;
    for (auto& test : state.ReceivedServerTests)
        if (endpoint.empty() || test.EndPointUrl == endpoint)
            list.push_back(Json::Object{{"testId", test.AbTestId},
                                        {"groupId", test.AbTestGroupId},
                                        {"publishId", test.PublishId},
                                        {"config", test.Config},
                                        {"assetbundle", test.AssetBundle},
                                        {"scheduledFeature", test.ScheduledFeature}});
    return list;
}

Json AbTests::AllTests() const {
    Json::Array list;
    for (auto& test : state.ActivatedTests)
        list.push_back(Json::Object{{"testId", test.Id}, {"groupId", test.Group->Id}, {"publishId", test.PublishId}});
    for (auto& test : ServerTestsOf("").Items()) list.push_back(test);
    return list;
}

// ---- One test ----

AbTest::AbTest(AbTests& tests, Definition given, std::function<void(bool)> apply)
    : tests(tests),
      definition(std::move(given)),
      typeId(
          engine::ToHex(engine::Sha256(std::to_string(definition.version) + definition.name + definition.parameters))),
      apply(std::move(apply)) {
    tests.Register(*this);
    Update();
}

AbTest::~AbTest() { std::erase(tests.tests, this); }

void AbTest::Update() {
    auto* active = tests.FindActive(*this);
    isInGroup = active && !active->Group->Control;
    if (apply) apply(isInGroup);
}

void AbTest::ReportConversion() const {
    auto* active = tests.FindActive(*this);
    if (!active) throw std::logic_error("Trying to report conversion for an Ab Test that is not active");
    tests.analytics.LogEvent(
        Fill(AbTestConversionEvent{.AbTestConversionDescription = definition.conversion}, *active));
}

}  // namespace liveops
