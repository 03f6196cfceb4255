#pragma once

// How much of the map a device can take. The server may change it, for each class of devices.

#include "game/performance/DeviceTier.h"

namespace map {

using performance::TierType;

struct VistelMapPerformanceConfigEntry {
    KEY("MaxSimultaneousAreaLoads") int MaxSimultaneousAreaLoads = -1;         // below 1: as many as there are
    KEY("MaxSimultaneousAreaDownloads") int MaxSimultaneousAreaDownloads = 3;  // while there are more, others wait
    KEY("LimitToOneMapLoadingTaskAtATime") bool LimitToOneMapLoadingTaskAtATime = false;  // neither beside the other
    KEY("MapResolutionDownScale") float MapResolutionDownScale = 0;  // between 0 and 1: a coarser picture
    // While an area loads, its pictures come in larger pieces: on phones where no other thread can bring them.
    KEY("HighBackgroundLoadingPriority") bool EnableHighPriorityBackgroundLoading = false;
};

struct CONFIG("VistelMapPerformanceConfig") REQUIREALL VistelMapPerformanceConfig {
    DESCRIPTION("Settings for low performance devices")
    KEY("LowPerformanceConfig") VistelMapPerformanceConfigEntry LowPerformanceConfig;
    DESCRIPTION("Settings for normal performance devices")
    KEY("NormalPerformanceConfig") VistelMapPerformanceConfigEntry NormalPerformanceConfig;
    DESCRIPTION("Settings for high performance devices")
    KEY("HighPerformanceConfig") VistelMapPerformanceConfigEntry HighPerformanceConfig;
};

struct MapAreaSceneControllerTieredConfig {
    KEY("MaxMemoryPercentage") int MaxMemoryPercentage = 25;  // of the device's, for areas; at most half of it
    KEY("LogErrorIfCantFreeEnoughMemory") bool LogErrorIfCantFreeEnoughMemory = false;
};

struct CONFIG("MapAreaSceneControllerConfig") REQUIREALL MapAreaSceneControllerConfig {
    KEY("LowTier") MapAreaSceneControllerTieredConfig LowTier;
    KEY("NormalTier") MapAreaSceneControllerTieredConfig NormalTier;
    KEY("HighTier") MapAreaSceneControllerTieredConfig HighTier;
};

template <class T> const T& ForTier(TierType tier, const T& low, const T& normal, const T& high) {
    return tier == TierType::Low ? low : tier == TierType::High ? high : normal;
}

class PerformanceConfigGetter {
public:
    PerformanceConfigGetter(const ConfigurationService& configuration, TierType tier)
        : performance(configuration), areas(configuration), tier(tier) {}

    const VistelMapPerformanceConfigEntry& Get() const {
        const auto& all = performance.Get();
        return ForTier(tier, all.LowPerformanceConfig, all.NormalPerformanceConfig, all.HighPerformanceConfig);
    }
    const VistelMapPerformanceConfigEntry* operator->() const { return &Get(); }

    float MaximumMemory() const {  // megabytes, for all areas together
        return static_cast<float>(std::clamp(Areas().MaxMemoryPercentage, 0, 50)) / 100 * graphicsMegabytes;
    }
    bool TellsIfMemoryIsShort() const { return Areas().LogErrorIfCantFreeEnoughMemory; }

private:
    const MapAreaSceneControllerTieredConfig& Areas() const {
        const auto& all = areas.Get();
        return ForTier(tier, all.LowTier, all.NormalTier, all.HighTier);
    }
    ConfigGetter<VistelMapPerformanceConfig> performance;
    ConfigGetter<MapAreaSceneControllerConfig> areas;
    const TierType tier;
    const float graphicsMegabytes = performance::GraphicsMegabytes();
};

}  // namespace map
