#include "game/analytics/DeviceFacts.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using engine::Phone;
using platform::SystemInfo;

std::string OperatingSystemOf(std::string_view text, std::string_view model) {
    const std::string name = engine::ToLower(text);
    auto has = [&](auto... words) { return ((name.find(words) != name.npos) || ...); };
    if (has("windows")) return "WINDOWS";
    if (has("osx", "mac")) return "OSX";
    if (has("ios", "iphone", "ipad")) return "IOS";
    if (has("linux")) return "LINUX";
    if (has("android")) return engine::ToLower(model).find("amazon") != std::string::npos ? "FIREOS" : "ANDROID";
    return has("blackberry") ? "BLACKBERRY" : "UNKNOWN";
}

std::string TimezoneOffsetOf(double secondsFromUtc) {
    const int hours = static_cast<int>(secondsFromUtc / 3600);
    return fmt::format("{}{:02}", hours < 0 ? "-" : "+", std::abs(hours));
}

std::string LanguageCodeOf(engine::SystemLanguage language) {
    constexpr std::array codes{"af", "ar", "eu", "be", "bg", "ca", "zh", "cs", "da", "nl", "en", "et", "fo", "fi",
                               "fr", "de", "el", "he", "hu", "is", "id", "it", "ja", "ko", "lv", "lt", "nn", "pl",
                               "pt", "ro", "ru", "sr", "sk", "sl", "es", "sv", "th", "tr", "uk", "vi", "zh"};
    const auto number = static_cast<size_t>(language);
    return number < codes.size() ? codes[number] : "en";
}

// If the phone can't answer just now, its last answer stays.
template <class T> static void Ask(T& fact, auto question) {
    try {
        fact = static_cast<T>(question());
    } catch (const std::exception& error) {
        Log::Warning("Analytics", "The phone does not say how it is: {}", error.what());
    }
}

void DeviceFactsReader::Fill(DeviceFacts& facts, const std::string& installId) {
    const Phone& phone = Phone::Get();
    if (!known) {
        known.emplace();
        known->DeviceModel = known->DeviceName = phone.manufacturer + " " + phone.model;
        known->Device = SystemInfo::GetDevice();
        known->DeviceType = SystemInfo::IsTablet() ? "TABLET" : "MOBILE_PHONE";
        known->InstallerName = phone.installer;
        known->Manufacturer = SystemInfo::GetManufacturer();
        known->Model = SystemInfo::GetModel();
        known->OperatingSystem = OperatingSystemOf(phone.operatingSystem, known->DeviceModel);
        known->OperatingSystemEngine = phone.operatingSystem;
        known->OperatingSystemVersion = SystemInfo::GetDeviceOperatingSystemVersion();
        known->platform = SystemInfo::IsKindleFire() ? "FIREOS" : "ANDROID";
        known->Store = SystemInfo::GetStore();
        known->TrackingAuthorizationStatus = "NotSupported";
        known->TypeAllocationCode = SystemInfo::GetTypeAllocationCode();
        if (known->TypeAllocationCode.empty()) known->TypeAllocationCode = "N/A";
        known->userId = SystemInfo::GetDeviceId();
        known->versionCode = SystemInfo::GetVersionCode();
        known->versionName = SystemInfo::GetVersionName();
    }
    constexpr int64_t minute = 60'000;
    if (const int64_t now = engine::Clock::UtcMilliseconds(); !readAt || std::abs(now - readAt) > minute) {
        readAt = now;
        Ask(known->AdTrackingEnabled, SystemInfo::GetAdTrackingEnabled);
        Ask(known->AvailableExternalStorage, SystemInfo::GetAvailableExternalStorage);
        Ask(known->AvailableInternalStorage, SystemInfo::GetAvailableInternalStorage);
        Ask(known->TotalExternalStorage, SystemInfo::GetTotalExternalStorage);
        Ask(known->TotalInternalStorage, SystemInfo::GetTotalInternalStorage);
        known->TimezoneOffset = TimezoneOffsetOf(engine::Clock::UtcOffsetSeconds());
    }
    facts = *known;
    facts.DeviceLanguageCode = LanguageCodeOf(phone.Language());
    facts.installId = Trim(installId).empty() ? "{{INSTALL_ID_NOT_AVAILABLE}}" : installId;
}

}  // namespace analytics
