#pragma once

// What there is to know about the phone.

#include "game/analytics/Events.h"

namespace engine {
enum class SystemLanguage;
}

namespace analytics {

struct EVENT("DeviceGlobalState", "GlobalState") DeviceFacts : GlobalState {
    bool AdTrackingEnabled = false;
    double AvailableExternalStorage = 0, AvailableInternalStorage = 0;  // bytes
    std::string DeviceLanguageCode, DeviceModel, DeviceName, Device, DeviceType, InstallerName, installId, Manufacturer;
    std::string Model, OperatingSystem, OperatingSystemEngine, OperatingSystemVersion, platform, Store, TimezoneOffset;
    double TotalExternalStorage = 0, TotalInternalStorage = 0;
    std::string TrackingAuthorizationStatus, TypeAllocationCode, userId;
    int versionCode = 0;
    std::string versionName;
};

// Facts that never change are asked once, and what the phone is slow to tell once a minute.
class DeviceFactsReader {
public:
    void Fill(DeviceFacts& facts, const std::string& installId);
    static const std::set<std::string> quiet;  // change all the time, and matter little

private:
    std::optional<DeviceFacts> known;
    int64_t readAt = 0;
};

std::string OperatingSystemOf(std::string_view text, std::string_view model);  // "ANDROID", "FIREOS", "IOS" …
std::string TimezoneOffsetOf(double secondsFromUtc);                           // whole hours: "+02", "-03"
std::string LanguageCodeOf(engine::SystemLanguage language);                   // "en" for those without one

}  // namespace analytics
