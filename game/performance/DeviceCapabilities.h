#pragma once

// Tells analytics what the phone's hardware can do, once in each run.

#include "game/analytics/Events.h"

namespace performance {

// Sent by the live profiler once per boot, during initialisation.
struct EVENT("deviceCapabilities", "LiveProfiling") DeviceCapabilitiesEvent {
    bool SupportsTextureFormat_ETC2_RGB = false, SupportsTextureFormat_ETC2_RGBA1 = false;
    bool SupportsTextureFormat_ETC2_RGBA8 = false, SupportsTextureFormat_ASTC_RGBA_4x4 = false;
    bool SupportsTextureFormat_DXT5 = false, SupportsTextureFormat_A8 = false;
    int GraphicsShaderLevel = 0;
    std::string DeviceModel, Model, Device, NpotSupport;
    int ProcessorFrequency = 0;
    std::string ProcessorType;
    int ProcessorCount = 0;
    std::string OperatingSystem;
    bool SupportsShadows = false, SupportsInstancing = false;
    int SystemMemorySize = 0, GraphicsMemorySize = 0, SupportedRenderTargetCount = 0, MaxTextureSize = 0;
    int GraphicsDeviceVendorID = 0;
    std::string GraphicsDeviceName;
    bool SupportsImageEffects = false;
    std::string CopyTextureSupport;
    std::optional<int> AndroidAvailMemKb, AndroidLowMemoryThresholdKb, AndroidTotalMemoryKb;
    int ScreenWidthPixels = 0, ScreenHeightPixels = 0;
    std::optional<double> ScreenWidthPPI, ScreenHeightPPI, ScreenWidthInches, ScreenHeightInches, ScreenSizeInches;
};

void TellCapabilities(analytics::IAnalytics& analytics);

int Kilobytes(int64_t bytes);  // as events tell of memory

}  // namespace performance
