#pragma once

// Facts about the device and the installed game. All are static, so that code which the container does not build can
// ask too; whoever it does build takes an ISystemInfo&.
//
// What never changes while the game runs is asked once; a fact that was empty is asked again.

#include "game/platform/DeviceUtils.h"

namespace platform {

enum class Environment { Development = 0, Production = 1, Unknown = 2 };
enum class PackageType { Local = 0, Inhouse = 1, Store = 2, Unknown = 3 };
enum class TrackingAuthorizationStatus { NotSupported = -1, NotDetermined, Restricted, Denied, Authorized };

class SystemInfo {
public:
    // The device.
    static std::string GetDevice();
    static std::string GetModel();
    static std::string GetManufacturer();
    static std::string GetDeviceId();
    static std::string GetAndroidId();
    static std::string GetAppSetId();
    static std::string GetTypeAllocationCode();
    static std::string GetDeviceType() { return IsKindleFire() ? "FireOS" : "Android"; }
    static bool IsKindleFire();
    static bool IsHuawei();
    static bool IsTablet() { return DeviceUtilsAndroid::getScreenInches() > 6.5f; }
    static bool IsLowMemoryDevice() { return false; }
    static bool IsLowPerformanceDevice() { return false; }
    static std::string GetDeviceOperatingSystemVersion();
    static VersionName GetOperatingSystemVersion();  // 0.0.1 if its text is of another form

    // Where the player is.
    static std::string GetCurrentLocale();
    static std::string GetPreferredLocaleCountryCode() { return GetCurrentLocale(); }
    static std::string GetLocaleCountryCode();
    static std::string GetTimeZoneId();
    static std::string GetSystemLanguage();  // "English"

    // Advertising. Without such an id on the device, tracking counts as allowed and the id is empty.
    static bool GetAdTrackingEnabled();
    static std::string GetAdvertisingId();
    static std::string GetAid() { return GetAdvertisingId(); }
    static std::string GetAdvertisingIdType();
    static std::string GetIfa() { return {}; }
    static std::string GetIfv() { return {}; }
    static TrackingAuthorizationStatus GetTrackingAuthorizationStatus() {
        return TrackingAuthorizationStatus::NotSupported;
    }

    // The installed game: its package (BundleIdentifier), the number of its version (BundleVersion) and the dotted
    // name of it (BundleShortVersion).
    static std::string GetPackageName();
    static int GetVersionCode();
    static std::string GetVersionName();
    static std::optional<std::string> GetOverrideVersionName() { return {}; }  // this build goes by its own
    static int GetMajorVersion() { return ParseMajorVersion(GetVersionName()); }
    static int GetMinorVersion() { return ParseMinorVersion(GetVersionName()); }
    static int GetPatchVersion() { return ParsePatchVersion(GetVersionName()); }
    static std::string MajorAndMinorVersion() { return ParseMajorAndMinorVersion(GetVersionName()); }
    static bool IsMajorVersionMatch(const std::string& v) { return ParseMajorVersion(v) == GetMajorVersion(); }
    static bool IsMinorVersionMatch(const std::string& v) { return ParseMinorVersion(v) == GetMinorVersion(); }
    static bool IsPatchVersionMatch(const std::string& v) { return ParsePatchVersion(v) == GetPatchVersion(); }
    static bool IsMajorAndMinorVersionMatch(const std::string& v) {
        return ParseMajorAndMinorVersion(v) == MajorAndMinorVersion();
    }
    static std::string GetStore() { return "google"; }
    static std::string GetStoreName() { return "google"; }
    static Environment GetEnvironment() { return Environment::Production; }
    static PackageType GetPackageType() { return PackageType::Store; }
    static bool IsEditor() { return false; }
    static bool IsCheatMode() { return false; }

    // Bytes.
    static int64_t GetAvailableStorage();
    static int64_t GetAvailableInternalStorage();
    static int64_t GetTotalInternalStorage();
    static int64_t GetAvailableExternalStorage();
    static int64_t GetTotalExternalStorage();

    static void Update();  // after the player was away

    // The minor number lies between the last two dots: 1.2.3 has 2, 1.2 has 1, 1.2.3.4 has 3.
    static int ParseMajorVersion(std::string_view version);
    static int ParseMinorVersion(std::string_view version);
    static int ParsePatchVersion(std::string_view version);
    static std::string ParseMajorAndMinorVersion(std::string_view version);
    // "Android OS 14 / API-34 (…)" is 14.0.0.
    static std::optional<VersionName> ParseOperatingSystem(std::string_view description);
};
using ISystemInfo = SystemInfo;

}  // namespace platform
