#include "game/liveops/Features.h"

#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureManager.h"

namespace liveops {

void CustomData::Complain(const Type& type, const char* problem) const {
    Log::Error("FeatureManager", "{} can't be read and starts anew: {}", type.FullName(), problem);
    if (auto* manager = FeatureManager::Instance()) manager->ReportReset(type, problem, ToJson());
}

void IFeatureTypeHandler::FeatureRemovedFromDashboard(ActivatedFeatureInstanceData& instance) {
    if (facts.removed == Removed::EndsNow) instance.Feature().EndUnixTime = 1;
    if (facts.removed == Removed::RunsOut) instance.FeatureInstanceActivationData.ActivationServerTimeStamp = -1;
}

std::vector<int> NotificationTimesOf(const std::optional<FeatureNotificationSettings>& settings,
                                     std::string_view type) {
    if (settings) return settings->GetNotificationTimes();
    Log::Error("FeatureManager",
               "FeatureNotificationSettings is NULL for the feature handler: {} but handler implements "
               "IFeatureNotifications. Please add it to the Dashboard configuration.",
               type);
    return {};
}

// ---- Two devices ----

// The oldest first. Where one list has all of the other it stays as it is, so that both devices end with the same.
static std::vector<std::string> AllOf(const std::vector<std::string>& own, const std::vector<std::string>& others) {
    const auto isIn = [](auto& list) { return [&list](auto& id) { return Contains(list, id); }; };
    if (std::ranges::all_of(own, isIn(others))) return others;
    if (std::ranges::all_of(others, isIn(own))) return own;
    std::vector<std::string> all;
    const auto take = [&](const std::vector<std::string>& ids, size_t i) {
        if (i < ids.size() && !Contains(all, ids[i])) all.push_back(ids[i]);
    };
    for (size_t i = 0; i < std::max(own.size(), others.size()); ++i) {
        take(own, i);
        take(others, i);
    }
    return all;
}

// Here the list of what is over holds for both. Then each type's record is merged by its handler; a type that this
// version does not know is taken as the other device has it.
void FeatureManagerPersistableState::MergeFromOther(const FeatureManagerPersistableState& newest,
                                                    const FeatureManagerPersistableState* last) {
    TakeDeactivatedOf(std::exchange(DeactivatedFeaturesPermanent, {}));
    DeactivatedFeatures = AllOf(DeactivatedFeatures, newest.DeactivatedFeatures);
    TakeDeactivatedOf(newest.DeactivatedFeaturesPermanent);
    ServerTimestamp = std::max(ServerTimestamp, newest.ServerTimestamp);

    auto* manager = FeatureManager::Instance();
    for (auto& [type, cloud] : newest.FeatureTypeDatas) {
        auto own = FeatureTypeDatas.find(type);
        auto* handler = manager ? manager->FindHandler(type) : nullptr;
        if (own == FeatureTypeDatas.end() || !handler) {
            FeatureTypeDatas.insert_or_assign(type, cloud);
        } else {
            const FeatureTypeData nothing;
            const auto* before = last ? last->Find(type) : nullptr;
            try {
                manager->Merge(*handler, *this, own->second, cloud, last && !before ? &nothing : before);
            } catch (const std::exception& error) {  // one feature's rule: the others have won something there, too
                manager->ReportFailedMerge(type, own->second, cloud, error.what());
            }
        }
    }
}

}  // namespace liveops
