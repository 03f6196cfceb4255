#include "game/analytics/EventReporter.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/scene/Application.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/Constants.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using engine::Application;
using platform::SystemInfo;

static const Category category = "CorvaneAnalytics";
constexpr auto gameEnded = "gameEnded";
constexpr double longestAbsence = 60 * 60;  // seconds, then a new session begins

// With a point or, as earlier versions wrote it where that is usual, a comma.
static double ReadTime(std::string text) {
    std::ranges::replace(text, ',', '.');
    return std::strtod(text.c_str(), nullptr);
}

static double Now() { return static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000; }

EventReporter::EventReporter(Analytics& analytics, ILocalStorage& storage, platform::InstallId& installId,
                             const Collector* collector, const Collector* stagingCollector, int stagingModulo)
    : analytics(analytics),
      storage(storage),
      installId(installId),
      stagingModulo(stagingCollector ? stagingModulo : 0),  // else all of it would stay on the phone
      previousSession(storage.Unsigned("", "CorvaneAnalyticsLastSessionId")),
      currentSession(storage.Unsigned("", "CorvaneAnalyticsCurrentSessionId")),
      lastActive(storage.Unsigned("", "CorvaneAnalyticsLastActiveTimestamp")),
      lastUser(storage.Unsigned("", "CorvaneAnalyticsLastUserId")),
      isFirstSession(storage.Unsigned("", "CorvaneAnalyticsIsFirstSession")),
      states(analytics, storage),
      unregistered(storage),
      production(storage, installId, SenderOptions("production", collector)),
      staging(storage, installId, SenderOptions("staging", stagingCollector)),
      lastActiveTime(ReadTime(lastActive->Load())) {
    const std::deque<LoggedEvent> earlier = analytics.Recent();  // told before anybody listened
    analytics.RegisterState<DeviceFacts>([this](DeviceFacts& facts) { device.Fill(facts, this->installId.Get()); });
    logged = On(analytics.EventLogged, [this](const LoggedEvent& event) {
        Record(event, event.Name == gameEnded ? lastActiveTime : Now(), SessionOf(event.Name));
    });
    Log::Info(category, "{} {} ({}) tells of {}", Constants::CORVANE_ANALYTICS_APP_ID, SystemInfo::GetVersionName(),
              SystemInfo::GetVersionCode(), SystemInfo::GetDeviceId());
    NewSession();
    TellOfStart(true);
    for (auto& event : earlier) Record(event, event.Time, SessionId());

    frameEnd = On(Application::LateUpdates, [this](engine::Late group) {
        if (group == engine::Late::Save) KeepForGood();  // before the player's data, in one frame with it
    });
    paused = On(Application::PauseChanged, [this](bool isPaused) { PauseChanged(isPaused); });
    quitting = On(Application::Quitting, [this] { KeepForGood(); });
    installed = On(installId.ValueSet, [this] { BeginToSend(); });
    BeginToSend();
}

EventReporter::~EventReporter() { KeepForGood(); }  // also what was told while flows and other systems ended

EventSender::Options EventReporter::SenderOptions(const char* environment, const Collector* collector) {
    return {.environment = environment,
            .collector = collector ? std::optional(*collector) : std::nullopt,
            .mayReport = [this] { return !MayReport || MayReport(); },
            .save =
                [this] {
                    KeepForGood();
                    storage.Flush();
                }};
}

void EventReporter::BeginToSend() {
    production.Begin();
    staging.Begin();
    using enum UnregisteredDevice::To;
    const bool isOwed = !unregistered.Starts(Production).empty() || !unregistered.Starts(Staging).empty();
    if (isOwed && unregisteredUpload.IsTerminated()) unregisteredUpload.Start(TellOfUnregistered());
}

// ---- Sessions ----

int64_t EventReporter::SessionId() const { return SessionIdOf(currentSession->Load()); }
int64_t EventReporter::PreviousSessionId() const { return SessionIdOf(previousSession->Load()); }

int64_t EventReporter::SessionOf(const std::string& event) const {
    return event == gameEnded ? PreviousSessionId() : SessionId();
}

void EventReporter::NewSession() {
    const std::string current = currentSession->Load();
    previousSession->Save(current.empty() ? engine::NewUuid() : current);
    currentSession->Save(engine::NewUuid());
}

void EventReporter::TellOfStart(bool coldBooted) {
    const std::string user = SystemInfo::GetDeviceId(), before = lastUser->Load();
    const bool isFirst = isFirstSession->Load() != "False" || user != before;
    const bool hasNewId = !before.empty() && user != before;
    if (hasNewId) Log::Info(category, "The user id has changed from {} to {}", before, user);
    if (!installId.IsSet()) analytics.Tell(UnregisteredDevice::startEvent, unregistered.Begin(SessionId(), Now()));
    if (!isFirst) analytics.Tell(gameEnded, Json::Object{});
    if (isFirst) {
        analytics.LogEvent(NewPlayerEvent{SystemInfo::GetStore()});
        if (hasNewId) analytics.LogEvent(UserIdChangedEvent{before});
        isFirstSession->Save("False");
        lastUser->Save(user);
    }
    analytics.LogEvent(GameStartedEvent{.PackageName = SystemInfo::GetPackageName(),
                                        .IsFirstSession = isFirst,
                                        .ColdBooted = coldBooted,
                                        .Store = SystemInfo::GetStore()});
}

void EventReporter::PauseChanged(bool isPaused) {
    if (!isPaused) {
        const double absence = Now() - lastActiveTime;
        Log::Info(category, "OnApplicationPause: the game is back after {:.0f} seconds", absence);
        if (absence > longestAbsence) {
            NewSession();
            TellOfStart(false);
        }
        for (auto* sender : {&production, &staging}) sender->ChooseAddress();
        BeginToSend();  // also that a phone without an id is there
    }
    lastActiveTime = Now();
    isActive = true;
    KeepForGood();
}

// ---- Into the store ----

void EventReporter::Record(const LoggedEvent& event, double time, int64_t session) {
    const auto note = [&](const std::string& text) {
        Log::Debug(category, "LogEvent - '{}', json={}", event.Name, text);
    };
    if (event.Name == UnregisteredDevice::startEvent) {
        Json start = unregistered.AddStart(event, IsForStaging());
        note(start.Write());
        return Remember(std::move(start));
    }
    const auto definition = Definitions().find(event.Name);
    if (definition == Definitions().end()) return Log::Error(category, "No event definition for {}", event.Name);
    Json record = definition->second.Record(event.Parameters, time);
    if (definition->second.isState) {
        record["globalStateIdHash"] = states.Hash(event.Name);
    } else {
        record["sessionId"] = session;
        for (auto& [column, state] : definition->second.states) record[column] = states.Hash(state);
    }
    if (!installId.IsSet()) unregistered.Count(event.Name, Now());  // its own time may lie before the session
    const std::string text = record.Write();
    note(definition->second.isPersonal ? "(personal data)" : text);
    production.Add(text, event.Name, definition->second.hash, time);
    if (IsForStaging()) staging.Add(text, event.Name, definition->second.hash, time);
    Remember(std::move(record));
    lastActiveTime = Now();
    isActive = true;
    BeginToSend();
}

void EventReporter::Remember(Json record) {
    constexpr size_t most = 60;
    latest.push_front(std::move(record));
    if (latest.size() > most) latest.pop_back();
    ++countOfAll;
}

// At the end of the frame, like all else that it has changed.
void EventReporter::KeepForGood() {
    if (std::exchange(isActive, false)) lastActive->Save(fmt::format("{}", lastActiveTime));
    states.Keep();
    unregistered.Keep();
    production.Keep();
    staging.Keep();
}

// ---- To the service ----

bool EventReporter::IsForStaging() const { return stagingModulo > 0 && UserIdHash() % stagingModulo == 0; }

// With the same key, and counts if the first one has them.
std::optional<Collector> CorvaneAnalyticsSystem::StagingOfThisBuild(const Collector* collector) {
    if (!collector || Constants::STAGING_COLLECTOR_URL.empty()) return std::nullopt;
    Collector staging = *collector;
    staging.addresses = {Constants::STAGING_COLLECTOR_URL};
    return staging;
}

Routine<> EventReporter::TellOfUnregistered() {
    co_await FiberHelper::WaitForRealtime(5);
    co_await TellOfUnregistered(UnregisteredDevice::To::Production, production);
    co_await TellOfUnregistered(UnregisteredDevice::To::Staging, staging);
}

// Each by itself: one whose answer got lost is sent again word for word, and the service counts it once.
Routine<> EventReporter::TellOfUnregistered(UnregisteredDevice::To to, EventSender& sender) {
    while (!unregistered.Starts(to).empty() && sender.MayTell()) {
        const std::string start = unregistered.Starts(to).front();
        if (!co_await sender.TellWithoutId(fmt::format("[{}]", start))) co_return;
        unregistered.Told(to, start);
    }
}

}  // namespace analytics
