#pragma once

// What there is to know about the phone.

#include "game/analytics/Events.h"

namespace engine {
enum class SystemLanguage;
}

namespace analytics {

// What the phone is, what it runs, and how it is set.
struct EVENT("DeviceGlobalState", "GlobalState") DeviceFacts : GlobalState {
    bool AdTrackingEnabled = false;           // The player lets advertisements follow him
    double AvailableExternalStorage = -1;     // Free bytes of a memory card; -1 if the phone does not say
    double AvailableInternalStorage = -1;     // Free bytes of the phone itself
    std::string DeviceLanguageCode;           // Such as "it"; "en" for a language without a code
    std::string DeviceModel;                  // Maker and model in one text; newer: "Model"
    std::string DeviceName;                   // The same; newer: "Device"
    std::string Device;                       // The name that its maker uses, such as j3xlte
    std::string DeviceType;                   // "MOBILE_PHONE" or "TABLET"
    std::string InstallerName;                // The package that has installed the game: of a store, or none
    std::string installId;                    // By which the service knows this installation
    std::string Manufacturer;                 // Its maker
    std::string Model;                        // Such as SM-A320F
    std::string OperatingSystem;              // Its family, such as "ANDROID"
    std::string OperatingSystemEngine;        // All that the phone says of it
    std::string OperatingSystemVersion;       // Its version alone
    std::string platform;                     // "ANDROID" or "FIREOS"
    std::string Store;                        // For which this build was made
    std::string TimezoneOffset;               // From UTC in whole hours, such as "+02"
    double TotalExternalStorage = -1;         // Bytes of a memory card; -1 if the phone does not say
    double TotalInternalStorage = -1;         // Bytes of the phone itself
    std::string TrackingAuthorizationStatus;  // Always "NotSupported": another kind of phone asks for it
    std::string TypeAllocationCode;           // The first eight digits of its IMEI, which name the model, or "N/A"
    std::string userId;                       // By which events know this phone
    int versionCode = 0;                      // Of the game, as stores count it
    std::string versionName;                  // Of the game, as players see it
};

// Facts that never change are asked once, and what the phone is slow to tell once a minute.
class DeviceFactsReader {
public:
    void Fill(DeviceFacts& facts, const std::string& installId);

private:
    std::optional<DeviceFacts> known;
    int64_t readAt = 0;
};

std::string OperatingSystemOf(std::string_view text, std::string_view model);  // "ANDROID", "FIREOS", "IOS" …
std::string TimezoneOffsetOf(double secondsFromUtc);                           // whole hours: "+02", "-03"
std::string LanguageCodeOf(engine::SystemLanguage language);                   // "en" for those without one

}  // namespace analytics
