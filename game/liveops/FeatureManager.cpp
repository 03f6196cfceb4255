#include "game/liveops/FeatureManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "engine/scene/Application.h"
#include "game/backend/Backend.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureReports.h"
#include "game/liveops/ListedFeatures.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"
#include "game/views/FadedToBlack.h"

namespace liveops {

using namespace backend;

static const Category category = "FeatureManager";

namespace {

constexpr auto TIME_STAMP_KEY = "FeatureManagerTimeStampKey";
constexpr int64_t seconds32 = INT32_MAX;

int Saturated(int64_t seconds) { return static_cast<int>(std::clamp<int64_t>(seconds, INT32_MIN, INT32_MAX)); }

std::string NotificationId(const std::string& id, int seconds) { return fmt::format("{}_expires_{}", id, seconds); }

template <class Record> std::string AsText(const Record& record) { return JsonSerializer::ToJson(record).Write(); }

}  // namespace

std::vector<FeatureData> ScheduledFeatures::All() const {
    std::vector<FeatureData> all;
    for (auto* list : {&available, &unavailable, &upcoming, &unsupported})
        all.insert(all.end(), list->begin(), list->end());
    return all;
}

FeatureManager::FeatureManager(persistence::UserSettings& settings, ILocalStorage& storage,
                               persistence::TimeTracker& timers, Backend& backend, TargetingParameters& targeting,
                               platform::LocalNotifications& notifications, analytics::IAnalytics& analytics,
                               composition::ApplicationLifeCycleEvents& life, FullScreenManager& screens)
    : settings(settings),
      timers(timers),
      backend(backend),
      targeting(targeting),
      notifications(notifications),
      reports(std::make_unique<FeatureReports>(storage, analytics)),
      storedMetaData(storage, "FeatureManager", "FeatureMetaData"),
      storedLeftBehind(storage, "FeatureManager", "FeaturesOfAccount"),
      leftBehind(storedLeftBehind.Load()),
      metaData(storedMetaData.Load().FeaturesMetaData),
      cameAt(engine::Clock::RealTime()) {
    State().TakeDeactivatedOf(std::exchange(State().DeactivatedFeaturesPermanent, {}));
    SyncStabilizedTime();
    analytics.RegisterState<FeatureFacts>([](FeatureFacts& facts) {
        const auto running = Instance() ? Instance()->GetAllActivatedFeaturesUnfiltered() : std::vector<Running*>{};
        const auto join = [&](auto name) {
            return fmt::format("{}", fmt::join(std::views::transform(running, name), ","));
        };
        facts.AllActiveFeatureTypes = join([](auto* one) { return one->Feature().Type; });
        facts.AllActiveFeatureInstances = join([](auto* one) { return one->Id(); });
    });
    booted = On(life.BootCompleted, [this] {
        hasStarted = true;
        UpdateFeatureLists();
    });
    foreground = On(life.ApplicationWillEnterForeground, [this] {
        SyncStabilizedTime();
        cameAt = engine::Clock::RealTime();
        if (!handlers.empty()) update.Start(AskForFeatures());  // what is on its way may be of yesterday
    });
    merged = On(settings.SettingsMerged, [this] {
        hasMerged = true;
        for (auto* handler : handlers) GiveLocalMetaData(GetFeatureTypeData(*handler), handler->facts.metaVersion);
        TellEnds();
        Save();  // two phones may have ended more than is remembered
        // Much of what is on goes by his own days.
        if (Account() != askedFor) update.Start(AskForFeatures());
    });
    time = On(backend.ServerTimeUpdated, [this](int serverTime) { ServerTimeUpdated(serverTime); });
    safe = screens.MidChange.Register([this](ChangeInfo) { return WhileScreenIsCovered(); });
    dark = views::FadedToBlack().Register([this] { return WhileScreenIsCovered(); });
    frame = On(engine::Application::FrameBegan, [this] {
        if (hasUntoldEnds) TellEnds();
        if (nextUpdate == 0 || engine::Clock::RealTime() < nextUpdate) return;
        if (line.IsStillBroken()) return;
        nextUpdate = 0;
        UpdateFeatureLists();
    });
    instance = this;
}

FeatureManager::~FeatureManager() {
    if (instance == this) instance = nullptr;
}

std::string FeatureManager::Account() const { return settings.CloudCopy() ? settings.CloudCopy()->UserId : ""; }

void FeatureManager::Save() {
    auto& ended = State().DeactivatedFeatures;
    while (ended.size() > FeatureManagerPersistableState::MAX_DEACTIVATED_FEATURES) {
        reports->LogTrimmed(ended.front());
        ended.erase(ended.begin());
    }
    settings.SaveLocalSettings();
}

// ---- Types ----

void FeatureManager::RegisterFeatureHandler(Handler& handler) {
    if (FindHandler(handler.facts.type))
        throw std::logic_error(fmt::format("There are two handlers for features '{}'", handler.facts.type));
    handlers.push_back(&handler);
    auto [data, isNew] = State().FeatureTypeDatas.try_emplace(handler.facts.type);
    if (isNew) data->second.CustomData = handler.NewFeatureTypeCustomData();
    RepairState(handler);
}

FeatureManager::Handler* FeatureManager::FindHandler(const std::string& type) const {
    auto found = std::ranges::find(handlers, type, [](auto* handler) -> auto& { return handler->facts.type; });
    return found == handlers.end() ? nullptr : *found;
}

FeatureTypeData& FeatureManager::GetFeatureTypeData(const Handler& handler) {
    return State().FeatureTypeDatas[handler.facts.type];
}

// What an older version has stored. An instance whose metadata can't be lifted to the present layout is over.
void FeatureManager::RepairState(Handler& handler) {
    auto& data = GetFeatureTypeData(handler);
    if (const auto found = data.ActivatedFeatureInstanceDatas; !handler.facts.many && found.size() > 1) {
        KeepOne(handler, State(), data);
        reports->LogError("CleanedInvalidFeatureState", {handler.facts.type, AsText(found[0]), AsText(found[1]),
                                                         AsText(data.ActivatedFeatureInstanceDatas.front())});
    }
    GiveLocalMetaData(data, handler.facts.metaVersion);
    std::vector<FeatureData> unreadable;
    for (auto& one : data.ActivatedFeatureInstanceDatas)
        if (!UpgradeMetaData(handler, one.Id())) unreadable.push_back(one.Feature());
    for (auto& feature : unreadable) {
        End(handler, feature.Id, EndReason::Unreadable);
        reports->Log<FeatureEndedEvent>(feature);
    }
}

// What the game has begun by itself on another device is on no list of the service.
void FeatureManager::GiveLocalMetaData(const FeatureTypeData& data, int version) {
    for (auto& one : data.ActivatedFeatureInstanceDatas) {
        if (!one.Feature().IsLocal() || GetMetaData(one.Id())) continue;
        SetMetaData(one.Id(), Json::Object{{"isLocal", true}}, version);
        storedMetaData.Save({metaData});
    }
}

// ---- Metadata ----

const PersistedFeatureMetaData* FeatureManager::GetMetaData(const std::string& id) const {
    auto found = metaData.find(id);
    return found == metaData.end() ? nullptr : &found->second;
}

void FeatureManager::SetMetaData(const std::string& id, Json json, int version) {
    metaData[id] = {std::move(json), version};
    ++revision;
}

bool FeatureManager::IsCompatible(const std::string& id, const Handler& handler) const {
    auto* data = GetMetaData(id);
    return data && data->MetaDataVersion <= handler.facts.metaVersion;
}

void FeatureManager::ReportUnreadable(const std::string& type, const std::string& id, const char* problem) {
    reports->LogError(fmt::format("GetFeatureInstanceMetaData Failed to deserialize feature data {} : {}", type, id),
                      {}, problem);
}

void FeatureManager::ReportReset(const Type& record, const char* problem, const Json& stored) {
    reports->LogReset(std::string(record.FullName()), problem, stored.Write());
}

void FeatureManager::ReportFailedMerge(const std::string& type, const FeatureTypeData& own,
                                       const FeatureTypeData& cloud, const char* problem) {
    reports->LogError("MergeMultipleFailed", {type, AsText(own), AsText(cloud)}, problem);
}

// False if it stays behind.
bool FeatureManager::UpgradeMetaData(Handler& handler, const std::string& id) {
    auto found = metaData.find(id);
    if (found == metaData.end() || found->second.MetaDataVersion >= handler.facts.metaVersion) return true;
    auto& [json, version] = found->second;
    while (version < handler.facts.metaVersion) {
        std::optional<Json> upgraded;
        try {
            upgraded = handler.UpgradeMetaData(json, version, version + 1);
        } catch (const std::exception& error) {
            const auto& running = GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas;
            const auto one = std::ranges::find(running, id, &Running::Id);
            reports->LogError("FailedUpgradingMetaData",
                              {handler.facts.type, one == running.end() ? id : AsText(*one), std::to_string(version)},
                              error.what());
        }
        if (!upgraded) return false;
        json = std::move(*upgraded);
        ++version;
    }
    ++revision;
    storedMetaData.Save({metaData});
    return true;
}

// ---- What runs ----

std::vector<FeatureManager::Running*> FeatureManager::GetActivatedFeatures(const Handler& handler) {
    std::vector<Running*> usable;
    for (auto& one : GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas)
        if (IsCompatible(one.Id(), handler)) usable.push_back(&one);
    return usable;
}

FeatureManager::Running* FeatureManager::GetActivatedFeature(const Handler& handler) {
    const auto running = GetActivatedFeatures(handler);
    return running.empty() ? nullptr : running.front();
}

std::vector<FeatureManager::Running*> FeatureManager::GetAllActivatedFeaturesUnfiltered() {
    std::vector<Running*> all;
    for (auto* handler : handlers)
        for (auto& one : GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas) all.push_back(&one);
    return all;
}

// ---- What is scheduled ----

static bool IsRunning(const FeatureManagerPersistableState& state, const FeatureData& feature) {
    const auto type = state.FeatureTypeDatas.find(feature.Type);
    return type != state.FeatureTypeDatas.end() &&
           Contains(type->second.ActivatedFeatureInstanceDatas, feature.Id, &ActivatedFeatureInstanceData::Id);
}

std::string FeatureManager::WhyUnavailable(const FeatureData& feature) const {
    const int64_t now = ServerTime();
    auto* handler = FindHandler(feature.Type);
    auto* data = GetMetaData(feature.Id);
    if (State().ServerTimestamp == 0) return "the service was never reached";
    if (!handler) return "this version has no such feature";
    if (State().IsDeactivated(feature.Id)) return "the player has had it";
    if (now <= feature.StartUnixTime) return "it has not begun";
    if (now >= feature.CorrectedEndUnixTime() - std::max(feature.MinDuration, 0)) return "its time is over";
    if (!Find(schedule.available, feature)) return "the service does not offer it";
    if (!data) return "its metadata is missing";
    if (data->MetaDataVersion > handler->facts.metaVersion) return "it is for a newer version";
    return holdsBack && !IsRunning(State(), feature) ? holdsBack(feature.Type) : "";
}

std::vector<FeatureData> FeatureManager::GetAvailableFeatures(const Handler& handler) const {
    std::vector<FeatureData> features;
    for (auto& feature : schedule.available)
        if (feature.Type == handler.facts.type && WhyUnavailable(feature).empty()) features.push_back(feature);
    return features;
}

std::optional<FeatureData> FeatureManager::GetAvailableFeature(const Handler& handler) const {
    const auto features = GetAvailableFeatures(handler);
    return features.empty() ? std::nullopt : std::optional(features.front());
}

bool FeatureManager::CanActivateFeature(const Handler& handler) {
    return GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas.empty() && GetAvailableFeature(handler);
}

bool FeatureManager::CanActivateFeature(const Handler& handler, const FeatureData& feature) {
    if (State().ServerTimestamp == 0)
        Log::Warning(category,
                     "No server timestamp exist yet. Client needs to have made atleast 1 server request in order to "
                     "start any features");
    return WhyUnavailable(feature).empty() &&
           !Contains(GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas, feature.Id, &Running::Id);
}

// ---- Beginning ----

FeatureManager::Running* FeatureManager::ActivateFeature(Handler& handler) {
    const auto feature = GetAvailableFeature(handler);
    if (feature) return ActivateFeature(handler, *feature);
    Log::Error(category, "No feature can be started: {}", handler.facts.type);
    return nullptr;
}

FeatureManager::Running* FeatureManager::ActivateFeature(Handler& handler, const FeatureData& feature) {
    auto& running = GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas;
    const char* problem =
        feature.Type != handler.facts.type
            ? "Trying to activate a feature type that does not match the feature type of the feature handler!"
        : State().IsDeactivated(feature.Id)                     ? "Feature already deactivated"
        : std::ranges::count(running, feature.Id, &Running::Id) ? "Feature already active"
        : !handler.facts.many && !running.empty()               ? "Another feature of its type is active"
                                                                : nullptr;
    if (problem) {
        Log::Error(category, "{}: {} ({})", problem, feature.Id, handler.facts.type);
        return nullptr;
    }
    Running started;
    started.FeatureInstanceActivationData = {feature, ServerTime()};
    started.CustomData = handler.NewFeatureInstanceCustomData(feature);
    running.push_back(std::move(started));
    Save();
    ScheduleNotifications(handler, running.back());
    // It may have become possible since the last change of the screen.
    if (Find(schedule.available, feature)) reports->LogAvailability(feature, true, true);
    reports->Log<FeatureStartedEvent>(feature);
    Log::Debug(category, "feature activated {}", feature.Id);
    OnFeatureActivated.Raise(running.back());
    auto now = std::ranges::find(running, feature.Id, &Running::Id);  // a listener may have changed the list
    return now == running.end() ? nullptr : &*now;
}

bool FeatureManager::CanActivateLocalFeature(const Handler& handler) {
    return State().ServerTimestamp != 0 &&
           (handler.facts.many || GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas.empty());
}

FeatureManager::Running* FeatureManager::ActivateLocalFeature(Handler& handler, int duration, Json json) {
    if (!handler.facts.many && !GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas.empty()) {
        Log::Error(category,
                   "Trying to activate a local feature on a single instance feature type which already have an "
                   "activated feature instance: {}",
                   handler.facts.type);
        return nullptr;
    }
    const int64_t now = ServerTime();
    const auto idOf = [](int64_t number) {
        return fmt::format("{}{}", FeatureData::LOCAL_FEATURE_INSTANCE_PREFIX, number);
    };
    int64_t number = now;  // two may begin in the same second
    while (GetMetaData(idOf(number)) || State().IsDeactivated(idOf(number))) ++number;
    json["isLocal"] = true;
    SetMetaData(idOf(number), std::move(json), handler.facts.metaVersion);
    storedMetaData.Save({metaData});
    return ActivateFeature(handler, {idOf(number), handler.facts.type, now, now + duration});
}

// ---- End ----

bool FeatureManager::ShouldDeactivateFeature(const Handler& handler) {
    auto* running = GetActivatedFeature(handler);
    return running && ShouldDeactivateFeature(*running);
}

void FeatureManager::DeactivateFeature(const Handler& handler) {
    if (auto* running = GetActivatedFeature(handler)) return DeactivateFeature(handler, *running);
    reports->LogError("EndingNullFeatureInstance", {handler.facts.type, AsText(GetFeatureTypeData(handler))});
}

void FeatureManager::DeactivateFeature(const Handler& handler, const Running& running, EndReason reason) {
    const FeatureData feature = running.Feature();
    End(handler, feature.Id, reason);
    reports->Log<FeatureEndedEvent>(feature);
}

bool FeatureManager::ShouldDeactivateFeature(const Running& running) const {
    return confirmedTime && TimeLeft(running, static_cast<int64_t>(*confirmedTime + engine::Clock::RealTime())) < 1;
}

void FeatureManager::End(const Handler& handler, const std::string& endedId, EndReason reason) {
    const std::string id = endedId;  // it may lie in what goes now
    auto& data = GetFeatureTypeData(handler);
    auto found = std::ranges::find(data.ActivatedFeatureInstanceDatas, id, &Running::Id);
    if (found == data.ActivatedFeatureInstanceDatas.end()) return;
    PutAway(data, *found, reason);
    data.ActivatedFeatureInstanceDatas.erase(found);
    State().MarkAsDeactivated(id);
    Save();
    Log::Debug(category, "feature deactivated {}", id);
    hasUntoldEnds = true;
    if (hasStarted) TellEnds();
}

void FeatureManager::PutAway(FeatureTypeData& data, const Running& instance, EndReason reason, bool isTold) const {
    constexpr size_t mostKept = 4;
    auto* meta = GetMetaData(instance.Id());
    data.Ended.push_back({instance, meta ? *meta : PersistedFeatureMetaData{}, reason, isTold});
    const auto oldest = std::ranges::find(data.Ended, true, &FeatureEnded::IsTold);
    if (data.Ended.size() > mostKept && oldest != data.Ended.end()) data.Ended.erase(oldest);
}

// A feature gives what is still owed in the same frame in which its end is noted as told: nothing is lost or given twice,
// whenever the game is closed. Ends before the start has been completed wait until everybody is there.
void FeatureManager::TellEnds() {
    if (!hasStarted) return;
    hasUntoldEnds = false;
    for (auto* handler : std::vector(handlers)) {
        const auto all = [&] -> auto& { return GetFeatureTypeData(*handler).Ended; };  // a listener may add some
        for (auto next = all().begin();
             (next = std::ranges::find(all(), false, &FeatureEnded::IsTold)) != all().end();) {
            next->IsTold = true;
            FeatureEnded ended = *next;
            CancelNotifications(*handler, ended.Id());
            OnFeatureEnded.Raise(ended);
            const auto kept = std::ranges::find(all(), ended.Id(), &FeatureEnded::Id);
            if (kept != all().end()) *kept = std::move(ended);
            Save();
        }
    }
    if (!std::exchange(hasMerged, false)) return;
    for (auto* handler : handlers)  // this phone, too, reminds him of what he has begun on the other one
        for (auto& one : GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas)
            if (std::ranges::none_of(handler->NotificationTimes(), [&](int seconds) {
                    return notifications.Contains(NotificationId(one.Id(), seconds));
                }))
                ScheduleNotifications(*handler, one);
    OnFeaturesMerged.Raise();
}

// ---- Time ----

int64_t FeatureManager::ServerTime() const {
    const int64_t told = State().ServerTimestamp;
    auto timer = timers.GetTimer(TIME_STAMP_KEY);
    if (!timer) return told;
    // A phone that was days behind and no longer is has been put right, and so much time has not passed.
    constexpr int aBit = engine::oneDay / 2;  // by which it may always be wrong
    const int64_t now = persistence::GetNow();
    const bool wasBehind = told - timer->GetTimeStarted() > engine::oneDay;
    return wasBehind && now >= told - aBit ? std::max(now, told) : told + timer->GetTimePassedInSeconds();
}

int64_t FeatureManager::StabilizedServerTime() const {
    return stabilizedTimeStamp + static_cast<int64_t>(engine::Clock::RealTime());
}

bool FeatureManager::IsWaitingForTime(double longest) const {
    return cameAt && engine::Clock::RealTime() < *cameAt + longest && !handlers.empty();
}

void FeatureManager::SyncStabilizedTime() {
    stabilizedTimeStamp = ServerTime() - static_cast<int64_t>(engine::Clock::RealTime());
}

void FeatureManager::ServerTimeUpdated(int64_t serverTime) {
    const bool isFirst = State().ServerTimestamp == 0;
    timers.AddTimer(TIME_STAMP_KEY, INT32_MAX);
    confirmedTime = static_cast<double>(serverTime) - engine::Clock::RealTime();
    State().ServerTimestamp = serverTime;
    cameAt.reset();
    if (isFirst) SyncStabilizedTime();
}

// Now times may jump, and what can begin is told.
Routine<> FeatureManager::WhileScreenIsCovered() {
    SyncStabilizedTime();
    for (auto& feature : schedule.available) {
        auto* handler = FindHandler(feature.Type);
        auto* data = GetMetaData(feature.Id);
        const bool isForNewerVersion = handler && data && data->MetaDataVersion > handler->facts.metaVersion;
        if (handler && !State().IsDeactivated(feature.Id))
            reports->LogAvailability(feature, WhyUnavailable(feature).empty(), !isForNewerVersion);
    }
    for (auto& id : State().DeactivatedFeatures) reports->ForgetAvailability(id);
    co_return;
}

// To the end of the player's own time or of the feature, whichever comes first.
int64_t FeatureManager::TimeLeft(const Running& running, int64_t now) const {
    const auto& feature = running.Feature();
    const int64_t begun = running.FeatureInstanceActivationData.ActivationServerTimeStamp;
    if (begun < 0) return 0;  // the service took it away
    const int64_t longest = feature.MaxDuration < 1 ? seconds32 : feature.MaxDuration;
    const int64_t passed = std::max<int64_t>(now - begun, 0);
    return std::max<int64_t>(std::min(longest - passed, feature.CorrectedEndUnixTime() - now), 0);
}

int FeatureManager::GetStabilizedTimeLeftToFeatureDurationEnd(const Running& running) const {
    return Saturated(TimeLeft(running, StabilizedServerTime()));
}
int FeatureManager::GetStabilizedTimeLeftToFeatureDurationEnd(const Handler& handler) {
    auto* running = GetActivatedFeature(handler);
    return running ? GetStabilizedTimeLeftToFeatureDurationEnd(*running) : -1;
}
int FeatureManager::GetStabilizedTimeLeftToFeatureActivationWindowClose(const FeatureData& feature) const {
    return Saturated(feature.CorrectedEndUnixTime() - std::max(feature.MinDuration, 0) - StabilizedServerTime());
}

// ---- Notifications ----

void FeatureManager::ScheduleNotifications(const Handler& handler, const Running& running) {
    CancelNotifications(handler, running.Id());  // it may end earlier than it did
    const int64_t left = GetTimeLeftToFeatureDurationEnd(running);
    // By the phone's own clock, which may be wrong.
    const DateTime end = DateTime::UtcNow().AddSeconds(static_cast<double>(left));
    for (int seconds : handler.NotificationTimes()) {
        if (seconds >= left) continue;
        std::string text = handler.GetNotificationText(seconds, running);
        if (text.empty()) continue;  // what the service says of it can't be read
        const std::string id = NotificationId(running.Id(), seconds);
        const DateTime when = end.AddSeconds(-seconds);
        Log::Debug(category, "ScheduleNotifications - NotificationTime: {}, NotificationID: {}",
                   when.Format("MM/dd/yyyy HH:mm:ss"), id);
        notifications.ScheduleNotification({.Id = id,
                                            .UtcWhen = when,
                                            .Body = std::move(text),
                                            .GroupId = running.Id(),
                                            .CustomData = {{"originId", handler.facts.type}}});
    }
}

void FeatureManager::CancelNotifications(const Handler& handler, const std::string& id) {
    for (int seconds : handler.NotificationTimes()) {
        Log::Debug(category, "CancelNotifications - NotificationID: {}", NotificationId(id, seconds));
        notifications.CancelNotification(NotificationId(id, seconds));
    }
    notifications.CancelAllNotificationsWithGroupId(id);  // also those that were planned for other times
}

}  // namespace liveops
