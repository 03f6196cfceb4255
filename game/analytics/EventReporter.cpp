#include "game/analytics/EventReporter.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/StableHash.h"
#include "engine/device/WebRequest.h"
#include "engine/scene/Application.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/Constants.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using engine::Application;
using platform::SystemInfo;

static const Category category = "CorvaneAnalytics";
constexpr double longestAbsence = 60 * 60;  // seconds, then a new session begins
constexpr float secondsToGather = 5;        // so that one request carries many events
constexpr float secondsBetweenCounts = 60;
constexpr double longestRequest = 60;
constexpr int collectorIsBusy = -1000;  // and all codes below: try later

static double Now() { return static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000; }

// Spreads phones evenly, and each keeps its place.
static size_t AddressOf(const std::string& device, size_t count) {
    return count ? static_cast<uint32_t>(std::abs(int64_t{engine::StableHash(std::string_view(device))})) % count : 0;
}

EventReporter::EventReporter(Analytics& analytics, ILocalStorage& storage, platform::InstallId& installId,
                             const Collector* collector)
    : analytics(analytics),
      storage(storage),
      installId(installId),
      collector(collector ? std::optional(*collector) : std::nullopt),
      previousSession(storage.Unsigned("", "CorvaneAnalyticsLastSessionId")),
      currentSession(storage.Unsigned("", "CorvaneAnalyticsCurrentSessionId")),
      lastActive(storage.Unsigned("", "CorvaneAnalyticsLastActiveTimestamp")),
      lastUser(storage.Unsigned("", "CorvaneAnalyticsLastUserId")),
      isFirstSession(storage.Unsigned("", "CorvaneAnalyticsIsFirstSession")),
      states(analytics, storage),
      unregistered(storage),
      store(engine::Files::DataFolder() + "/CorvaneAnalytics/production/PersistedEvents"),
      counts(storage, store),
      address(AddressOf(SystemInfo::GetDeviceId(), collector ? collector->addresses.size() : 0)),
      lastActiveTime(std::strtod(lastActive->Load().c_str(), nullptr)) {
    const std::deque<LoggedEvent> earlier = analytics.Recent();  // told before anybody listened
    analytics.RegisterState<DeviceFacts>([this](DeviceFacts& facts) { device.Fill(facts, this->installId.Get()); },
                                         DeviceFactsReader::quiet);
    logged = On(analytics.EventLogged, [this](const LoggedEvent& event) { Record(event, Now(), SessionId()); });
    NewSession();
    TellOfStart(true);
    for (auto& event : earlier) Record(event, Now(), SessionId());

    frameEnd = On(Application::LateUpdates, [this](engine::Late group) {
        if (group == engine::Late::Save) KeepForGood();  // before the player's data, in one frame with it
    });
    paused = On(Application::PauseChanged, [this](bool isPaused) { PauseChanged(isPaused); });
    quitting = On(Application::Quitting, [this] { KeepForGood(); });
    installed = On(installId.ValueSet, [this] { upload.Start(Upload()); });
    upload.Start(Upload());
}

// ---- Sessions ----

int64_t EventReporter::SessionId() const { return static_cast<int64_t>(Fingerprint64(currentSession->Load())); }
int64_t EventReporter::PreviousSessionId() const {
    return static_cast<int64_t>(Fingerprint64(previousSession->Load()));
}

void EventReporter::NewSession() {
    const std::string current = currentSession->Load();
    previousSession->Save(current.empty() ? engine::NewUuid() : current);
    currentSession->Save(engine::NewUuid());
}

void EventReporter::TellOfStart(bool coldBooted) {
    const std::string user = SystemInfo::GetDeviceId(), before = lastUser->Load();
    const bool isFirst = isFirstSession->Load() != "False" || user != before;
    if (!installId.IsSet()) unregisteredStart = unregistered.Begin(SessionId(), Now());
    if (!isFirst) Record({"gameEnded", Json::Object{}}, lastActiveTime, PreviousSessionId());
    if (isFirst) {
        analytics.LogEvent(NewPlayerEvent{SystemInfo::GetStore()});
        if (!before.empty() && before != user) analytics.LogEvent(UserIdChangedEvent{before});
        isFirstSession->Save("False");
        lastUser->Save(user);
    }
    analytics.LogEvent(GameStartedEvent{.PackageName = SystemInfo::GetPackageName(),
                                        .IsFirstSession = isFirst,
                                        .ColdBooted = coldBooted,
                                        .Store = SystemInfo::GetStore()});
}

void EventReporter::PauseChanged(bool isPaused) {
    if (!isPaused && Now() - lastActiveTime > longestAbsence) {
        NewSession();
        TellOfStart(false);
    }
    if (!isPaused && collector) address = AddressOf(SystemInfo::GetDeviceId(), collector->addresses.size());
    lastActiveTime = Now();
    isActive = true;
    KeepForGood();
}

// ---- Into the store ----

void EventReporter::Record(const LoggedEvent& event, double time, int64_t session) {
    const auto definition = Definitions().find(event.Name);
    if (definition == Definitions().end()) return Log::Error(category, "No event definition for {}", event.Name);
    Json record = definition->second.Record(event.Parameters, time);
    if (definition->second.isState) {
        record["globalStateIdHash"] = states.Hash(event.Name);
    } else {
        record["sessionId"] = session;
        for (auto& [column, state] : definition->second.states) record[column] = states.Hash(state);
    }
    if (!installId.IsSet()) unregistered.Count(event.Name, time);
    counts.Add(event.Name, definition->second.hash, time);
    store.Add(record.Write());
    lastActiveTime = std::max(lastActiveTime, time);
    isActive = true;
    if (upload.IsTerminated()) upload.Start(Upload());
    if (countUpload.IsTerminated()) countUpload.Start(UploadCounts());
}

// At the end of the frame, like all else that it has changed.
void EventReporter::KeepForGood() {
    if (std::exchange(isActive, false)) lastActive->Save(fmt::format("{}", lastActiveTime));
    states.Keep();
    unregistered.Keep();
    if (store.Flush()) counts.Keep(store.End());
}

// ---- To the service ----

bool EventReporter::CanUpload() const { return collector && installId.IsSet() && (!MayReport || MayReport()); }

void EventReporter::SaveCounts() {
    KeepForGood();
    storage.Flush();
}

Routine<> EventReporter::Upload() {
    co_await FiberHelper::WaitForRealtime(secondsToGather);
    if (!unregisteredStart.empty() && collector && (!MayReport || MayReport())) {
        const std::string event = fmt::format(R"({{"eventList":[{}]}})", unregisteredStart);
        if (co_await Send("/collect/v6/", event, "UNKNOWN") > collectorIsBusy) unregisteredStart.clear();
    }
    if (!CanUpload()) co_return;
    for (auto& pool : store.Pools()) {
        if (refused.contains(pool)) continue;
        std::string events = store.TakeForUpload(pool);
        SaveCounts();  // of what is on its way
        int code = 0;
        if (!events.empty())
            code = co_await Send("/collect/v6/", fmt::format(R"({{"eventList":{}}})", events), installId.Get());
        if (code <= collectorIsBusy) co_return;
        if (code == 0)
            store.Remove(pool);
        else
            refused.insert(pool);
    }
}

Routine<> EventReporter::UploadCounts() {
    co_await FiberHelper::WaitForRealtime(secondsBetweenCounts);
    if (!CanUpload()) co_return;
    const std::vector<EventCountPackage> packages = counts.PackagesToSend();
    SaveCounts();  // under their ids, so that they can't be sent under others
    for (auto& package : packages) {
        if (co_await Send("/count/v1/", JsonSerializer::Encode(package), installId.Get()) <= collectorIsBusy) co_return;
        counts.Accepted(package.PackageId);
    }
}

Routine<int> EventReporter::Send(std::string path, std::string body, std::string sender) {
    constexpr int connectionFailed = -10000, noAnswer = -20000;
    auto request = engine::WebRequest::Post(
        fmt::format("{}{}{}", collector->addresses.at(address), path, Constants::CORVANE_ANALYTICS_APP_ID),
        std::move(body));
    request->headers = {
        {"Content-Type", "application/json"},
        {"x-corvane-analytics-bundle-identifier", SystemInfo::GetPackageName()},
        {"x-corvane-analytics-app-version-name", SystemInfo::GetVersionName()},
        {"x-corvane-analytics-app-version-code", std::to_string(SystemInfo::GetVersionCode())},
        {"x-corvane-analytics-secret-id", collector->secretId},
        {"x-corvane-analytics-signature", engine::ToHex(engine::HmacSha256(collector->secret, request->body))},
        {"x-corvane-install-id", std::move(sender)}};
    request->mostBytes = 1 << 16;
    request->Send();
    const double start = engine::Clock::RealTime();
    while (!request->IsDone() && engine::Clock::RealTime() - start < longestRequest) co_await Frame{};
    int code = connectionFailed;
    if (request->IsDone() && request->Error().empty()) {
        const auto answer = JsonSerializer::ParseText(request->Body());
        code = answer && answer->IsObject() ? static_cast<int>((*answer)["rc"].Int()) : noAnswer;
    } else {
        Log::Warning(category, "Events wait for a better line: {}", request->IsDone() ? request->Error() : "no answer");
    }
    if (code <= collectorIsBusy) address = (address + 1) % collector->addresses.size();
    co_return code;
}

}  // namespace analytics
