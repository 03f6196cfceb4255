/*
 * Gathers what is known about the phone, its memory, processor, screen and graphics, and sends it
 * as a single analytics event. Part of the event is measured; the rest is constant, because the
 * game requires OpenGL ES 3.0 anyway. The helpers bring the readings into the form that the event
 * wants: sizes that fit into an int, and a number for the maker of the graphics processor.
 */
#include "game/performance/DeviceCapabilities.h"

#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "game/analytics/Analytics.h"
#include "game/performance/DeviceTier.h"
#include "game/platform/SystemInfo.h"

namespace performance {

using engine::Phone;

// Rounds down, and caps the result before it is narrowed: 2 TiB would be 2147483648 kilobytes, one
// more than an int can hold.
int Kilobytes(int64_t bytes) {
    return static_cast<int>(std::min<int64_t>(bytes / 1024, std::numeric_limits<int>::max()));
}

// OpenGL names a graphics processor, but not the number of its maker.
static int MakerOf(std::string_view graphics) {
    // Looks for each part anywhere in the name, with upper and lower case as written, and the
    // first match wins: "Adreno (TM) 650" gives 0x5143. The first entry is spelled out as a pair
    // so that the type of the whole list is known.
    for (auto [part, maker] : {std::pair("Adreno", 0x5143),
                               {"Mali", 0x13b5},
                               {"PowerVR", 0x1010},
                               {"NVIDIA", 0x10de},
                               {"AMD", 0x1002},
                               {"Radeon", 0x1002},
                               {"Intel", 0x8086},
                               {"llvmpipe", 0x10005}})
        if (graphics.contains(part)) return maker;
    // A name that matches none of the parts is reported as 0.
    return 0;
}

void TellCapabilities(analytics::IAnalytics& analytics) {
    using platform::DeviceUtilsAndroid;
    const Phone& phone = Phone::Get();
    // Read once, so that the total, available and threshold values in the event belong to the same
    // moment.
    const Phone::Memory memory = Phone::GetMemory();
    const Phone::Processor processor = Phone::GetProcessor();
    // There may be no current device. The event is still sent then, with default facts in place of
    // the measured ones.
    const auto graphics = engine::Device::Current() ? engine::Device::Current()->GetFacts() : engine::Device::Facts{};
    // A part of the name is enough, since extensions carry prefixes and endings:
    // GL_KHR_texture_compression_astc_ldr counts as texture_compression_astc.
    auto has = [&](std::string_view part) {
        return std::ranges::any_of(graphics.extensions, [&](auto& name) { return name.contains(part); });
    };
    constexpr int megabyte = 1 << 20, shaderLevel = 35;  // that of OpenGL ES 3.0, which the game needs
    // The designated initializers must stay in the order in which the event declares its fields,
    // or this doesn't compile. Units differ between fields: SystemMemorySize is in megabytes and
    // the Android values are in kilobytes, so a total of 4 GiB appears as 4096 in one and as
    // 4194304 in the other. ETC2 needs no query because OpenGL ES 3.0 includes it, whereas ASTC
    // and DXT5 depend on the extensions that the device lists.
    analytics.LogEvent(DeviceCapabilitiesEvent{.SupportsTextureFormat_ETC2_RGB = true,  // so are these
                                               .SupportsTextureFormat_ETC2_RGBA1 = true,
                                               .SupportsTextureFormat_ETC2_RGBA8 = true,
                                               .SupportsTextureFormat_ASTC_RGBA_4x4 = has("texture_compression_astc"),
                                               .SupportsTextureFormat_DXT5 = has("texture_compression_s3tc"),
                                               .SupportsTextureFormat_A8 = true,
                                               .GraphicsShaderLevel = shaderLevel,
                                               .DeviceModel = phone.manufacturer + " " + phone.model,
                                               .Model = platform::SystemInfo::GetModel(),
                                               .Device = platform::SystemInfo::GetDevice(),
                                               .NpotSupport = "Full",
                                               .ProcessorFrequency = processor.megahertz,
                                               .ProcessorType = processor.name,
                                               .ProcessorCount = processor.count,
                                               .OperatingSystem = phone.operatingSystem,
                                               .SupportsShadows = true,
                                               .SupportsInstancing = true,
                                               .SystemMemorySize = static_cast<int>(memory.total / megabyte),
                                               .GraphicsMemorySize = static_cast<int>(GraphicsMegabytes()),
                                               .SupportedRenderTargetCount = graphics.renderTargets,
                                               .MaxTextureSize = graphics.largestTexture,
                                               .GraphicsDeviceVendorID = MakerOf(graphics.name),
                                               .GraphicsDeviceName = graphics.name,
                                               .SupportsImageEffects = true,
                                               .CopyTextureSupport = "Basic, TextureToRT, RTToTexture",
                                               .AndroidAvailMemKb = Kilobytes(memory.available),
                                               .AndroidLowMemoryThresholdKb = Kilobytes(memory.threshold),
                                               .AndroidTotalMemoryKb = Kilobytes(memory.total),
                                               .ScreenWidthPixels = DeviceUtilsAndroid::getWidthPixels(),
                                               .ScreenHeightPixels = DeviceUtilsAndroid::getHeightPixels(),
                                               .ScreenWidthPPI = DeviceUtilsAndroid::getXDPI(),
                                               .ScreenHeightPPI = DeviceUtilsAndroid::getYDPI(),
                                               .ScreenWidthInches = DeviceUtilsAndroid::getWidthInches(),
                                               .ScreenHeightInches = DeviceUtilsAndroid::getHeightInches(),
                                               .ScreenSizeInches = DeviceUtilsAndroid::getScreenInches()});
}

}  // namespace performance
