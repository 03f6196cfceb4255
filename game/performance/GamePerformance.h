#pragma once

// What the game leaves out on a weak phone, once at its start: sharpness first, then fades. The server may change it.

#include "game/performance/DeviceTier.h"

namespace performance {

struct CONFIG("GamePerformanceConfig") REQUIREALL GamePerformanceConfig {
    // Parts of "maker model". These count as low-end, and as short of memory.
    DESCRIPTION("List of low performance devices")
    KEY("LowEndDevicesList") std::vector<std::string> LowEndDevicesList{"samsung SM-J3", "samsung SM-G570", "KFFOWI",
                                                                        "KFAUWI",        "KFTBWI",          "KFMEWI"};
    DESCRIPTION("Expected value is an integer in the interval : [0,100]. Disabled if 0 or 100.")
    KEY("LowEndDevicesScreenResolutionScale") int LowEndDevicesScreenResolutionScale = 100;
    DESCRIPTION("Disable view fade transitions on low end")
    KEY("DisableViewAnimatorFadeOnLowEndDevices") bool DisableViewAnimatorFadeOnLowEndDevices = false;  // by tier
    DESCRIPTION("Skip texture LOD's on low memory devices")
    KEY("SkipTextureLODLowMemoryDevices") int SkipTextureLODLowMemoryDevices = 1;  // how often pictures are halved
    DESCRIPTION("Dont load more areas whilst areas are being unloaded")
    KEY("BlockLoadsWhilstUnloadingLowEnd") bool BlockLoadsWhilstUnloadingLowEnd = true;
    DESCRIPTION("EnableTieredPerformance")
    KEY("EnableTieredPerformance") bool EnableTieredPerformance = false;
    DESCRIPTION("Use simple fade to black loading screens.")
    KEY("UseSimpleLoadingScreens") bool UseSimpleLoadingScreens = false;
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

COMMAND("GC.Collect", "Force Garbage Collection: gives memory that is free back to the system") void GiveMemoryBack();
COMMAND("GC.UnloadUnused", "Force unload unused assets, such as pictures") std::string UnloadUnused();

}  // namespace performance
