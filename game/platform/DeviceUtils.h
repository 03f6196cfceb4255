#pragma once

// The screen and memory of the device, and version numbers.

#include "engine/device/Phone.h"
#include "game/foundation/Names.h"

namespace platform {

// The screen is measured once: its size and density stay those of the start, however the device is turned.
struct DeviceUtilsAndroid {
    static int getWidthPixels();
    static int getHeightPixels();
    static float getXDPI();
    static float getYDPI() { return getXDPI(); }
    static float getWidthInches() { return static_cast<float>(getWidthPixels()) / getXDPI(); }
    static float getHeightInches() { return static_cast<float>(getHeightPixels()) / getYDPI(); }
    static float getScreenInches() { return std::hypot(getWidthInches(), getHeightInches()); }  // the diagonal
    static int getDensityDpi() { return static_cast<int>(getXDPI()); }
    static float getDensity() { return getXDPI() / 160; }

    static int getRotation();  // now: 0 upright, 1 on its side
    static int getAccelerometerRotation() { return getSystemSetting("accelerometer_rotation", 0); }
    static int getUserRotation(int defaultValue) { return getSystemSetting("user_rotation", defaultValue); }
    static int getSystemSetting(const std::string& settingName, int defaultValue);
    static void openAppSettings();

    static int getAPILevel() { return engine::Phone::Get().apiLevel; }
    using MemoryInfo = engine::Phone::Memory;
    static MemoryInfo getMemoryInfo() { return engine::Phone::GetMemory(); }
};

class InternetConnectionStatus {
public:
    bool IsConnected() const { return engine::Phone::Get().Reachability() != 0; }
};

// "4.12", "4.12.0" and "4.12.0.7" are equal. What is no number counts as 0.
class VersionName {
public:
    explicit VersionName(std::string version);

    int MajorVersion = 0, MinorVersion = 0, PatchVersion = 0;

    bool Equals(const VersionName& other) const { return Parts() == other.Parts(); }
    bool IsGreaterThan(const VersionName& other) const { return Parts() > other.Parts(); }
    bool IsGreaterThanOrEquals(const VersionName& other) const { return Parts() >= other.Parts(); }
    const std::string& GetRaw() const { return version; }
    std::string ToString() const { return fmt::format("{}.{}.{}", MajorVersion, MinorVersion, PatchVersion); }

private:
    std::tuple<int, int, int> Parts() const { return {MajorVersion, MinorVersion, PatchVersion}; }
    std::string version;
};

// A whole number with an optional sign and blanks around it; 0 for anything else.
int ParseIntOrZero(std::string_view text);

}  // namespace platform
