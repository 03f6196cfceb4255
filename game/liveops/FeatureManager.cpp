#include "game/liveops/FeatureManager.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/backend/Backend.h"
#include "game/backend/LiveContent.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureReports.h"
#include "game/liveops/LiveFeature.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"

namespace liveops {

using namespace backend;

static const Category category = "FeatureManager";

namespace {

constexpr auto TIME_STAMP_KEY = "FeatureManagerTimeStampKey";
constexpr int64_t seconds32 = INT32_MAX;

int Saturated(int64_t seconds) { return static_cast<int>(std::clamp<int64_t>(seconds, INT32_MIN, INT32_MAX)); }

FeatureData ToFeatureData(const FeatureDTO& feature) {
    return {feature.Id, feature.Type, feature.StartAt, feature.EndAt, feature.MaxDuration, feature.MinDuration};
}

const FeatureData* Find(const std::vector<FeatureData>& list, const FeatureData& feature) {
    auto found =
        std::ranges::find_if(list, [&](auto& one) { return one.Id == feature.Id && one.Type == feature.Type; });
    return found == list.end() ? nullptr : &*found;
}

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
      metaData(storedMetaData.Load().FeaturesMetaData) {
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
        UpdateFeatureLists();
    });
    merged = On(settings.SettingsMerged, [this] {
        hasMerged = true;
        for (auto* handler : handlers) GiveLocalMetaData(GetFeatureTypeData(*handler), handler->facts.metaVersion);
        TellEnds();
    });
    time = On(backend.ServerTimeUpdated, [this](int serverTime) { ServerTimeUpdated(serverTime); });
    safe = screens.MidChange.Register([this](ChangeInfo) { return AtChangeOfScreen(); });
    frame = On(engine::Application::FrameBegan, [this] {
        if (hasUntoldEnds) TellEnds();
        if (nextUpdate == 0 || engine::Clock::RealTime() < nextUpdate) return;
        nextUpdate = 0;
        UpdateFeatureLists();
    });
    instance = this;
}

FeatureManager::~FeatureManager() {
    if (instance == this) instance = nullptr;
}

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
    reports->LogError("GetFeatureInstanceMetaData Failed to deserialize feature data", {type, id, problem});
}

void FeatureManager::ReportReset(const Type& record, const char* problem) {
    const std::string name(record.FullName());
    reports->LogReset(name, problem);
}

void FeatureManager::ReportFailedMerge(const std::string& type, const FeatureTypeData& own,
                                       const FeatureTypeData& cloud, const char* problem) {
    reports->LogError("MergeMultipleFailed", {type, AsText(own), AsText(cloud), problem});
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
            reports->LogError("FailedUpgradingMetaData",
                              {handler.facts.type, id, std::to_string(version), error.what()});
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
    return holdsBack ? holdsBack(feature.Type) : "";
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
    return WhyUnavailable(feature).empty() &&
           std::ranges::count(GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas, feature.Id, &Running::Id) == 0;
}

// ---- Beginning ----

FeatureManager::Running* FeatureManager::ActivateFeature(Handler& handler) {
    const auto feature = GetAvailableFeature(handler);
    if (feature) return ActivateFeature(handler, *feature);
    Log::Error(category, "No feature '{}' can be started", handler.facts.type);
    return nullptr;
}

FeatureManager::Running* FeatureManager::ActivateFeature(Handler& handler, const FeatureData& feature) {
    auto& running = GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas;
    const char* problem = feature.Type != handler.facts.type                      ? "is of another type"
                          : State().IsDeactivated(feature.Id)                     ? "was ended already"
                          : std::ranges::count(running, feature.Id, &Running::Id) ? "is active already"
                          : !handler.facts.many && !running.empty()               ? "is the second of its type"
                                                                                  : nullptr;
    if (problem) {
        Log::Error(category, "{} '{}' can't be started: it {}", handler.facts.type, feature.Id, problem);
        return nullptr;
    }
    Running started;
    started.FeatureInstanceActivationData = {feature, ServerTime()};
    started.CustomData = handler.NewFeatureInstanceCustomData(feature);
    running.push_back(std::move(started));
    Save();
    ScheduleNotifications(handler, running.back());
    reports->Log<FeatureStartedEvent>(feature);
    Log::Debug(category, "{} has started", feature.Id);
    OnFeatureActivated.Raise(running.back());
    auto now = std::ranges::find(running, feature.Id, &Running::Id);  // a listener may have changed the list
    return now == running.end() ? nullptr : &*now;
}

bool FeatureManager::CanActivateLocalFeature(const Handler& handler) {
    return State().ServerTimestamp != 0 &&
           (handler.facts.many || GetFeatureTypeData(handler).ActivatedFeatureInstanceDatas.empty());
}

FeatureManager::Running* FeatureManager::ActivateLocalFeature(Handler& handler, int duration, Json json) {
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
    reports->LogError("EndingNullFeatureInstance", {handler.facts.type});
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
    Log::Debug(category, "{} has ended", id);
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
    if (std::exchange(hasMerged, false)) OnFeaturesMerged.Raise();
}

// ---- The player's account ----

// Who has only looked in, and has not taken over what was played here, leaves nothing behind.
void FeatureManager::PlayerLeft(const std::string& userId) {
    if (!settings.CloudCopy() || settings.CloudCopy()->UserId != userId) return;
    leftBehind = {.UserId = userId};
    for (auto* handler : handlers) {
        if (!handler->facts.endsAtLogout) continue;
        for (auto& one : std::exchange(GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas, {})) {
            CancelNotifications(*handler, one.Id());
            reports->Log<FeatureEndedEvent>(one.Feature());
            auto* meta = GetMetaData(one.Id());
            leftBehind.Features.push_back({.Instance = one, .MetaData = meta ? *meta : PersistedFeatureMetaData{}});
        }
    }
    storedLeftBehind.Save(leftBehind);
    Save();
    OnFeaturesMerged.Raise();
}

void FeatureManager::PlayerCame(const std::string& userId) {
    if (leftBehind.UserId != userId) return;
    const auto known = std::exchange(leftBehind, {}).Features;
    storedLeftBehind.Delete();
    if (!settings.CloudCopy() || settings.CloudCopy()->UserId != userId) return;  // it comes with his progress
    for (auto& one : known) {
        auto* handler = FindHandler(one.Instance.Feature().Type);
        if (!handler) continue;
        if (!GetMetaData(one.Id())) SetMetaData(one.Id(), one.MetaData.MetaData, one.MetaData.MetaDataVersion);
        auto& own = GetFeatureTypeData(*handler);
        std::erase(State().DeactivatedFeatures, one.Id());  // it is over for who has played without him
        std::erase_if(own.Ended, [&](auto& over) { return over.Id() == one.Id(); });
        const FeatureTypeData before{.CustomData = own.CustomData};
        FeatureTypeData his = before;
        his.ActivatedFeatureInstanceDatas = {one.Instance};
        Merge(*handler, State(), own, std::move(his), &before);
    }
    storedMetaData.Save({metaData});
    Save();
    hasMerged = true;
    TellEnds();
}

bool FeatureManager::HasLeftBehind(const std::string& id) const {
    return settings.CloudCopy() && settings.CloudCopy()->UserId == leftBehind.UserId &&
           std::ranges::count(leftBehind.Features, id, &FeatureEnded::Id) > 0;
}

// ---- Time ----

int64_t FeatureManager::ServerTime() const {
    auto timer = timers.GetTimer(TIME_STAMP_KEY);
    return State().ServerTimestamp + (timer ? timer->GetTimePassedInSeconds() : 0);
}

int64_t FeatureManager::StabilizedServerTime() const {
    return stabilizedTimeStamp + static_cast<int64_t>(engine::Clock::RealTime());
}

void FeatureManager::SyncStabilizedTime() {
    stabilizedTimeStamp = ServerTime() - static_cast<int64_t>(engine::Clock::RealTime());
}

void FeatureManager::ServerTimeUpdated(int64_t serverTime) {
    const bool isFirst = State().ServerTimestamp == 0;
    timers.AddTimer(TIME_STAMP_KEY, INT32_MAX);
    confirmedTime = static_cast<double>(serverTime) - engine::Clock::RealTime();
    State().ServerTimestamp = serverTime;
    if (isFirst) SyncStabilizedTime();
}

// The screen is covered: now times may jump, and what can begin is told.
Routine<> FeatureManager::AtChangeOfScreen() {
    SyncStabilizedTime();
    for (auto& feature : schedule.available) {
        auto* handler = FindHandler(feature.Type);
        if (handler && !State().IsDeactivated(feature.Id))
            reports->LogAvailability(feature, WhyUnavailable(feature).empty(), IsCompatible(feature.Id, *handler));
    }
    for (auto& id : State().DeactivatedFeatures) reports->ForgetAvailability(id);
    co_return;
}

// To the end of the player's own time or of the feature, whichever comes first.
int64_t FeatureManager::TimeLeft(const Running& running, int64_t now) const {
    const auto& feature = running.Feature();
    const int64_t longest = feature.MaxDuration < 1 ? seconds32 : feature.MaxDuration;
    const int64_t passed = std::max<int64_t>(now - running.FeatureInstanceActivationData.ActivationServerTimeStamp, 0);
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

// ---- The service ----

void FeatureManager::UpdateFeatureLists() {
    if (update.IsTerminated() && !handlers.empty()) update.Start(AskForFeatures());
}

Routine<> FeatureManager::AskForFeatures() {
    FeaturesGetParametersV2 wanted{.TargetingParameters = targeting.GetTargetingParameters(),
                                   .Ended = State().DeactivatedFeatures};
    for (auto* handler : handlers) wanted.AcceptedVersions[handler->facts.type] = handler->facts.metaVersion;
    for (auto* running : GetAllActivatedFeaturesUnfiltered())
        if (!running->Feature().IsLocal()) wanted.Running.push_back(running->Id());
    const auto reply = co_await backend.Call(FeaturesGet, wanted);
    if (reply.WasSuccessful()) {
        retryAfter = 0;
        co_return TakeOver(reply.result, wanted.Running);
    }
    Log::Warning(category, "Failed to get upcoming features: {}", reply.errorInfo);
    retryAfter = std::clamp(retryAfter * 2, 15., 900.);
    nextUpdate = engine::Clock::RealTime() + retryAfter;
}

// Each id once. Of a type that runs one at a time all are kept: the next one begins when the first is over for him.
std::vector<FeatureData> FeatureManager::ForHandlers(std::vector<FeatureDTO> features) const {
    std::ranges::stable_sort(features, {}, &FeatureDTO::StartAt);
    std::vector<FeatureData> kept;
    for (auto& feature : features)
        if (FindHandler(feature.Type) && std::ranges::count(kept, feature.Id, &FeatureData::Id) == 0)
            kept.push_back(ToFeatureData(feature));
    return kept;
}

void FeatureManager::TakeOver(const FeaturesGetResultV2& answer, const std::vector<std::string>& reportedRunning) {
    const auto running = GetAllActivatedFeaturesUnfiltered();
    const auto isRunning = [&](const std::string& id) {
        return std::ranges::count(running, id, [](auto* one) -> auto& { return one->Id(); }) > 0;
    };
    for (auto* list : {&answer.Available, &answer.Unavailable})
        for (auto& feature : *list) {
            if (State().IsDeactivated(feature.Id)) continue;
            auto* handler = FindHandler(feature.Type);
            // What runs goes on with what this version understands.
            const bool isTooNew = handler && feature.MetaVersion > handler->facts.metaVersion;
            if (isTooNew && isRunning(feature.Id) && IsCompatible(feature.Id, *handler)) continue;
            SetMetaData(feature.Id, feature.Meta, feature.MetaVersion);
            if (handler && !UpgradeMetaData(*handler, feature.Id)) metaData.erase(feature.Id);  // nobody could read it
        }
    const auto known = std::exchange(schedule, {}).available;
    schedule = {ForHandlers(answer.Available), ForHandlers(answer.Upcoming), ForHandlers(answer.Unavailable),
                ForHandlers(answer.Unsupported)};
    std::erase_if(metaData, [&](auto& entry) {
        return !isRunning(entry.first) && std::ranges::count(schedule.available, entry.first, &FeatureData::Id) == 0;
    });
    storedMetaData.Save({metaData});

    const auto listed = schedule.All();
    for (auto& feature : schedule.available) reports->LogReceived(feature);
    reports->LogDisappeared(listed);
    std::erase_if(State().DeactivatedFeatures, [&](auto& id) { return std::ranges::count(answer.Ended, id) > 0; });
    RefreshInstances(listed);
    EndWhatWasRemoved(listed, reportedRunning);
    Save();
    ScheduleNextUpdate();
    OnFeatureListUpdated.Raise();
    const auto isNew = [&](auto& feature) { return std::ranges::count(known, feature.Id, &FeatureData::Id) == 0; };
    if (std::ranges::any_of(schedule.available, isNew)) NewsCame.Raise();
}

// A running feature follows the schedule. One that is over, and of which nothing is known any more, ends here: no
// feature would.
void FeatureManager::RefreshInstances(const std::vector<FeatureData>& listed) {
    for (auto* handler : handlers) {
        std::vector<std::string> lost;
        for (auto& one : GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas) {
            if (auto* newer = Find(listed, one.Feature())) {
                one.Feature() = *newer;
                ScheduleNotifications(*handler, one);
            }
            if (GetMetaData(one.Id()) || !ShouldDeactivateFeature(one)) continue;
            reports->Log<FeatureEndedDueToExpirationAndMissingMetaDataEvent>(one.Feature());
            lost.push_back(one.Id());
        }
        for (auto& id : lost) End(*handler, id, EndReason::Time);
    }
}

void FeatureManager::EndWhatWasRemoved(const std::vector<FeatureData>& listed,
                                       const std::vector<std::string>& reportedRunning) {
    for (auto* handler : handlers)
        for (auto& one : GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas) {
            if (std::ranges::count(reportedRunning, one.Id()) == 0 || Find(listed, one.Feature())) continue;
            reports->Log<FeatureRemovedFromDashboardEvent>(one.Feature());
            handler->FeatureRemovedFromDashboard(one);
            ScheduleNotifications(*handler, one);
        }
}

// Shortly after the next feature has begun.
void FeatureManager::ScheduleNextUpdate() {
    constexpr int64_t EXTRA_TIME = 10;
    nextUpdate = 0;
    for (auto& feature : schedule.upcoming) {
        const int64_t wait = feature.StartUnixTime - ServerTime();
        if (wait < 0) continue;
        nextUpdate = engine::Clock::RealTime() + static_cast<double>(wait + EXTRA_TIME);
        return;
    }
}

// ---- Notifications ----

static std::string NotificationId(const std::string& id, int seconds) {
    return fmt::format("{}_expires_{}", id, seconds);
}

void FeatureManager::ScheduleNotifications(const Handler& handler, const Running& running) {
    CancelNotifications(handler, running.Id());  // it may end earlier than it did
    const int64_t left = GetTimeLeftToFeatureDurationEnd(running);
    for (int seconds : handler.NotificationTimes()) {
        if (seconds >= left) continue;
        notifications.ScheduleNotification(
            {.Id = NotificationId(running.Id(), seconds),
             .UtcWhen = DateTime::FromUnix(static_cast<double>(ServerTime() + left - seconds)),
             .Body = handler.GetNotificationText(seconds, running),
             .CustomData = {{"originId", handler.facts.type}}});
    }
}

void FeatureManager::CancelNotifications(const Handler& handler, const std::string& id) {
    for (int seconds : handler.NotificationTimes()) notifications.CancelNotification(NotificationId(id, seconds));
}

// ---- Two devices ----

namespace {

// What a device has of an instance, whether it is still on there or over.
struct Known {
    const ActivatedFeatureInstanceData* running = nullptr;
    const FeatureEnded* ended = nullptr;

    Known(const FeatureTypeData* data, const std::string& id) {
        if (!data) return;
        for (auto& one : data->ActivatedFeatureInstanceDatas)
            if (one.Id() == id) running = &one;
        for (auto& one : data->Ended)
            if (one.Id() == id) ended = &one;
    }
    const ActivatedFeatureInstanceData* Instance() const {
        return running ? running : ended ? &ended->Instance : nullptr;
    }
    const CustomData* Data() const { return Instance() ? &Instance()->CustomData : nullptr; }
};

std::vector<std::string> IdsOf(std::initializer_list<const FeatureTypeData*> devices) {
    std::vector<std::string> ids;
    const auto add = [&](const std::string& id) {
        if (std::ranges::count(ids, id) == 0) ids.push_back(id);
    };
    for (auto* data : devices) {
        for (auto& one : data->ActivatedFeatureInstanceDatas) add(one.Id());
        for (auto& one : data->Ended) add(one.Id());
    }
    return ids;
}

}  // namespace

void FeatureManager::Merge(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& own,
                           FeatureTypeData cloud, const FeatureTypeData* last) {
    FeatureTypeData merged;
    merged.CustomData =
        handler.MergeFeatureTypeState(own.CustomData, cloud.CustomData, last ? &last->CustomData : nullptr);
    for (auto& id : IdsOf({&own, &cloud})) {
        if (HasLeftBehind(id)) continue;  // an answer that comes after his logout: neither over nor the next player's
        const Known here(&own, id), there(&cloud, id), before(last, id);
        Running one = here.Instance() ? *here.Instance() : *there.Instance();
        if (here.Instance() && there.Instance()) {
            if (TimeLeft(*there.Instance(), ServerTime()) > TimeLeft(one, ServerTime())) one = *there.Instance();
            const CustomData nothing;  // both have begun it since they met
            one.CustomData = handler.MergeFeatureInstanceStates(*here.Data(), *there.Data(),
                                                                last && !before.Data() ? &nothing : before.Data());
        }
        // Once the service has forgotten an end, it is not among the deactivated ones any more.
        const bool isGone = !here.Instance() && before.Instance();
        if (state.IsDeactivated(id) || here.ended || isGone) {
            // Who had it on hears of the end. Who had heard of it does so again only if the other device has brought more.
            const CustomData& told = here.ended ? *here.Data() : isGone ? *before.Data() : one.CustomData;
            const bool isNew = one.CustomData.ToJson() != told.ToJson();
            if (here.running) reports->Log<FeatureEndedFromMergeEvent>(one.Feature());
            PutAway(merged, one, EndReason::OtherDevice, !here.running && !isNew);
            if (auto* known = here.ended ? here.ended : there.ended) merged.Ended.back().MetaData = known->MetaData;
        } else {
            if (!here.running) reports->Log<FeatureStartedFromMergeEvent>(one.Feature());
            const auto listed = schedule.All();
            if (auto* newer = Find(listed, one.Feature())) one.Feature() = *newer;
            merged.ActivatedFeatureInstanceDatas.push_back(std::move(one));
        }
    }
    KeepOne(handler, state, merged);
    own = std::move(merged);
    hasUntoldEnds = true;
    // What runs there goes on here once its metadata has come.
    if (!std::ranges::all_of(own.ActivatedFeatureInstanceDatas, [&](auto& one) { return GetMetaData(one.Id()); }))
        nextUpdate = engine::Clock::RealTime();
}

// Of a type that runs one at a time. Who has played on two devices may have begun one on each.
void FeatureManager::KeepOne(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& data) {
    auto& running = data.ActivatedFeatureInstanceDatas;
    while (!handler.facts.many && running.size() > 1) {
        const Running* kept = handler.PickInstance(running[0], running[1]);
        if (!kept) kept = &running[TimeLeft(running[0], ServerTime()) > TimeLeft(running[1], ServerTime()) ? 0 : 1];
        const auto dropped = running.begin() + (kept == &running[0] ? 1 : 0);
        reports->Log<FeatureEndedFromMergeEvent>(dropped->Feature());
        PutAway(data, *dropped, EndReason::OtherDevice);
        state.MarkAsDeactivated(dropped->Id());
        running.erase(dropped);
    }
}

// ---- For people ----

static std::string Duration(int64_t seconds) {
    if (seconds < 0) return "-" + Duration(-seconds);
    if (seconds >= 86'400) return fmt::format("{}d {}h", seconds / 86'400, seconds % 86'400 / 3600);
    if (seconds >= 3600) return fmt::format("{}h {}m", seconds / 3600, seconds % 3600 / 60);
    return fmt::format("{}m {}s", seconds / 60, seconds % 60);
}

std::string FeatureManager::Describe() {
    const int64_t now = ServerTime();
    std::string text = "On:\n";
    for (auto* handler : handlers)
        for (auto& one : GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas)
            text += fmt::format(
                "  {} ({}), {} left{}\n", one.Id(), handler->facts.type, Duration(GetTimeLeftToFeatureDurationEnd(one)),
                IsCompatible(one.Id(), *handler) ? "" : ": its metadata is missing, or newer than this version");
    text += "Could begin:\n";
    for (auto& feature : schedule.available) {
        auto* handler = FindHandler(feature.Type);
        std::string why = WhyUnavailable(feature);
        if (why.empty() && !handler->facts.many && !GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas.empty())
            continue;  // it is on
        if (why.empty() && handler->missing) why = handler->missing();
        text += fmt::format("  {} ({}): {}\n", feature.Id, feature.Type,
                            why.empty() ? "at the next quiet moment, or one of its own" : why);
    }
    text += "To come:\n";
    for (auto& feature : schedule.upcoming)
        text += fmt::format("  {} ({}) in {}\n", feature.Id, feature.Type, Duration(feature.StartUnixTime - now));
    std::string never;
    for (auto* handler : handlers)
        if (std::ranges::count(schedule.All(), handler->facts.type, &FeatureData::Type) == 0)
            never += (never.empty() ? "" : ", ") + handler->facts.type;
    text += "Not scheduled: " + never + "\n";
    for (auto& folder : FeatureGuard::AllOff()) text += folder + " has failed and is off until the next start\n";
    return text;
}

std::string DescribeFeatures(FeatureManager& features) { return features.Describe(); }

void BeginFeature(FeatureManager& features, const std::string& type) {
    auto* live = dynamic_cast<LiveFeatureBase*>(features.FindHandler(type));
    if (!live) throw std::invalid_argument(fmt::format("There is no feature '{}'", type));
    if (!live->BeginAnyway())
        throw std::invalid_argument(fmt::format("'{}' can't begin now: \"features\" says why", type));
}

}  // namespace liveops
