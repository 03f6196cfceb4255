#pragma once

// What the game leaves out on a weak phone, once at its start: sharpness first, then fades. The server may change it.

#include "game/performance/DeviceTier.h"

namespace performance {

struct CONFIG("GamePerformanceConfig") GamePerformanceConfig {
    // Parts of "maker model". These count as low-end, and as short of memory.
    KEY("LowEndDevicesList") std::vector<std::string> LowEndDevicesList{"samsung SM-J3", "samsung SM-G570", "KFFOWI",
                                                                        "KFAUWI",        "KFTBWI",          "KFMEWI"};
    KEY("LowEndDevicesScreenResolutionScale") int LowEndDevicesScreenResolutionScale = 100;  // percent; 0: as it is
    KEY("DisableViewAnimatorFadeOnLowEndDevices") bool DisableViewAnimatorFadeOnLowEndDevices = false;  // by tier
    KEY("SkipTextureLODLowMemoryDevices") int SkipTextureLODLowMemoryDevices = 1;  // how often pictures are halved
    KEY("BlockLoadsWhilstUnloadingLowEnd") bool BlockLoadsWhilstUnloadingLowEnd = true;
    KEY("EnableTieredPerformance") bool EnableTieredPerformance = false;
    KEY("UseSimpleLoadingScreens") bool UseSimpleLoadingScreens = false;  // only black
};

bool IsLowEndDevice(const GamePerformanceConfig& config, std::string_view makerAndModel);
float ResolutionScaleOf(const GamePerformanceConfig& config, bool isLowEnd);  // of the screen's

struct GamePerformanceSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        DeviceTier& tier;
    } needs;
    const ConfigGetter<GamePerformanceConfig> config = needs.configuration.GetConfiguration<GamePerformanceConfig>();
    composition::Step apply{[this] { Apply(); }};
    void Apply() const;
};

COMMAND("GC.Collect", "Gives memory that is free back to the system") void GiveMemoryBack();
COMMAND("GC.UnloadUnused", "Unloads pictures and other assets that nobody uses") std::string UnloadUnused();

}  // namespace performance
