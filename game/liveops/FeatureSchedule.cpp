// How FeatureManager asks the service what is on, and takes over what it says.

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/backend/Backend.h"
#include "game/backend/LiveContent.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/FeatureReports.h"
#include "game/liveops/ListedFeatures.h"
#include "game/platform/Notifications.h"

namespace liveops {

using namespace backend;

static const Category category = "FeatureManager";

static FeatureData ToFeatureData(const FeatureDTO& feature) {
    return {feature.Id, feature.Type, feature.StartAt, feature.EndAt, feature.MaxDuration, feature.MinDuration};
}

void FeatureManager::UpdateFeatureLists() {
    if (update.IsTerminated() && !handlers.empty()) update.Start(AskForFeatures());
}

Routine<bool> FeatureManager::AskAndWait() {
    UpdateFeatureLists();
    while (IsUpdatingFeatureLists()) co_await Frame{};
    SyncStabilizedTime();
    co_return retryAfter == 0;
}

Routine<> FeatureManager::AskForFeatures() {
    askedFor = Account();
    FeaturesGetParametersV2 wanted{.TargetingParameters = targeting.GetTargetingParameters(),
                                   .Ended = State().DeactivatedFeatures};
    for (auto* handler : handlers) wanted.AcceptedVersions[handler->facts.type] = handler->facts.metaVersion;
    for (auto* running : GetAllActivatedFeaturesUnfiltered())
        if (running->Feature().IsCloudFeature()) wanted.Running.push_back(running->Id());
    const auto reply = co_await backend.Call(FeaturesGet, wanted);
    line.Note(reply);
    cameAt.reset();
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
        if (FindHandler(feature.Type) && !Contains(kept, feature.Id, &FeatureData::Id))
            kept.push_back(ToFeatureData(feature));
    return kept;
}

void FeatureManager::TakeOver(const FeaturesGetResultV2& answer, const std::vector<std::string>& reportedRunning) {
    const auto running = GetAllActivatedFeaturesUnfiltered();
    const auto isRunning = [&](const std::string& id) {
        return Contains(running, id, [](auto* one) -> auto& { return one->Id(); });
    };
    for (auto* list : {&answer.Available, &answer.Unavailable})
        for (auto& feature : *list) {
            if (State().IsDeactivated(feature.Id)) continue;
            auto* handler = FindHandler(feature.Type);
            // What runs goes on with what this version understands, and with what it has if there is nothing new.
            const bool isNoUse =
                handler && (feature.MetaVersion > handler->facts.metaVersion || feature.Meta.Entries().empty());
            if (isNoUse && isRunning(feature.Id) && IsCompatible(feature.Id, *handler)) continue;
            auto had = metaData.extract(feature.Id);
            SetMetaData(feature.Id, feature.Meta, feature.MetaVersion);
            if (!handler) continue;
            const bool goesOn = isRunning(feature.Id) && !had.empty();
            if (UpgradeMetaData(*handler, feature.Id) &&
                (!goesOn || handler->CanRead(feature.Id, metaData[feature.Id].MetaData)))
                continue;
            metaData.erase(feature.Id);  // nobody could read it
            if (goesOn) metaData.insert(std::move(had));
        }
    const auto known = std::exchange(schedule, {}).available;
    schedule = {ForHandlers(answer.Available), ForHandlers(answer.Upcoming), ForHandlers(answer.Unavailable),
                ForHandlers(answer.Unsupported)};
    for (auto& [id, _] : metaData)  // who has played here before him may have been to be reminded
        if (!isRunning(id)) notifications.CancelAllNotificationsWithGroupId(id);
    std::erase_if(metaData, [&](auto& entry) {
        return !isRunning(entry.first) &&
               (State().IsDeactivated(entry.first) || !Contains(schedule.available, entry.first, &FeatureData::Id));
    });
    storedMetaData.Save({metaData});

    const auto listed = schedule.All();
    for (auto& feature : schedule.available) reports->LogReceived(feature);
    reports->LogDisappeared(listed);
    std::erase_if(State().DeactivatedFeatures, [&](auto& id) { return Contains(answer.Ended, id); });
    RefreshInstances(listed);
    EndWhatWasRemoved(listed, reportedRunning);
    Save();
    ScheduleNextUpdate();
    OnFeatureListUpdated.Raise();
    const auto isNew = [&](auto& feature) { return !Contains(known, feature.Id, &FeatureData::Id); };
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
            if (!Contains(reportedRunning, one.Id()) || Find(listed, one.Feature())) continue;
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

}  // namespace liveops
