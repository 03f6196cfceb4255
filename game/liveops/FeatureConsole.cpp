// What FeatureManager tells people, and what they may ask of it.

#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "game/foundation/FeatureGuard.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"

namespace liveops {

static std::string Duration(int64_t seconds) {
    if (seconds < 0) return "-" + Duration(-seconds);
    if (seconds >= oneDay) return fmt::format("{}d {}h", seconds / oneDay, seconds % oneDay / 3600);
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
    text += "Offered:\n";
    for (auto& feature : schedule.available) {
        auto* handler = FindHandler(feature.Type);
        std::string why = WhyUnavailable(feature);
        const auto& running = GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas;
        if (why.empty() && Contains(running, feature.Id, &Running::Id)) continue;
        if (why.empty() && !handler->facts.many && !running.empty())
            why = "it waits for the end of " + running.front().Id();
        if (why.empty()) why = handler->HeldBackBy(feature);
        if (why.empty() && handler->missing) why = handler->missing();
        text += fmt::format("  {} ({}): {}\n", feature.Id, feature.Type,
                            why.empty() ? "at the next quiet moment, or one of its own" : why);
    }
    text += "To come:\n";
    for (auto& feature : schedule.upcoming)
        text += fmt::format("  {} ({}) in {}\n", feature.Id, feature.Type, Duration(feature.StartUnixTime - now));
    std::string never;
    for (auto* handler : handlers)
        if (!Contains(schedule.All(), handler->facts.type, &FeatureData::Type))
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
