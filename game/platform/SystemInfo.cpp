#include "game/platform/SystemInfo.h"

#include "engine/base/Files.h"
#include "game/platform/Activity.h"

namespace platform {

namespace {

engine::Plugin& Info() {
    static engine::Plugin& plugin = *AndroidPluginManager::GetPlugin("org.corvane.SystemInfo");
    return plugin;
}
std::string Text(const char* method) { return Info().Call<std::string>(method); }

}  // namespace

std::string SystemInfo::GetDevice() { return Text("getDevice"); }
std::string SystemInfo::GetModel() { return Text("getModel"); }
std::string SystemInfo::GetManufacturer() { return Text("getManufacturer"); }
std::string SystemInfo::GetDeviceId() { return Text("uniqueGlobalDeviceIdentifier"); }
std::string SystemInfo::GetAndroidId() { return Text("getAndroidId"); }
std::string SystemInfo::GetAppSetId() { return Text("getAppSetId"); }
std::string SystemInfo::GetTypeAllocationCode() { return Text("getTypeAllocationCode"); }
std::string SystemInfo::GetDeviceOperatingSystemVersion() { return Text("getOperatingSystemVersion"); }
std::string SystemInfo::GetCurrentLocale() { return Text("getCurrentLocale"); }
std::string SystemInfo::GetLocaleCountryCode() { return Text("getLocaleCountryCode"); }
std::string SystemInfo::GetTimeZoneId() { return Text("getStandardizedTimeZoneId"); }
std::string SystemInfo::GetSystemLanguage() {
    const auto language = static_cast<int>(engine::Phone::Get().Language());
    return std::string(engine::TypeOf<engine::SystemLanguage>.NameOf(language));
}
std::string SystemInfo::GetAdvertisingIdType() { return Text("getAdvertisingIdType"); }
std::string SystemInfo::GetPackageName() { return Text("getPackageName"); }
std::string SystemInfo::GetVersionName() { return Text("getPackageVersionName"); }
int SystemInfo::GetVersionCode() {
    static const int code = Info().Call<int>("getPackageVersionCode");
    return code;
}

bool SystemInfo::IsHuawei() { return engine::ToLower(GetManufacturer()) == "huawei"; }

bool SystemInfo::IsKindleFire() {
    const std::string model = engine::Phone::Get().manufacturer + " " + engine::Phone::Get().model;
    return GetManufacturer() == "Amazon" && (model == "Amazon Kindle Fire" || model.starts_with("Amazon KF"));
}

bool SystemInfo::GetAdTrackingEnabled() {
    return !Info().Call<bool>("getIsAdvertisingInfoAvailable") || Info().Call<bool>("getIsAdTrackingEnabled");
}
std::string SystemInfo::GetAdvertisingId() {
    return Info().Call<bool>("getIsAdvertisingInfoAvailable") ? Text("getAdvertisingId") : std::string();
}

int64_t SystemInfo::GetAvailableStorage() { return Info().Call<int64_t>("getAvailableStorage"); }
int64_t SystemInfo::GetAvailableInternalStorage() { return Info().Call<int64_t>("getAvailableInternalStorageSize"); }
int64_t SystemInfo::GetTotalInternalStorage() { return Info().Call<int64_t>("getTotalInternalStorageSize"); }
int64_t SystemInfo::GetAvailableExternalStorage() { return Info().Call<int64_t>("getAvailableExternalStorageSize"); }
int64_t SystemInfo::GetTotalExternalStorage() { return Info().Call<int64_t>("getTotalExternalStorageSize"); }

void SystemInfo::Update() { Info().Call("update"); }

int SystemInfo::ParseMajorVersion(std::string_view version) {
    const size_t dot = version.find('.');
    return ParseIntOrZero(dot > 0 ? version.substr(0, dot) : version);
}
int SystemInfo::ParseMinorVersion(std::string_view version) {
    const size_t last = version.rfind('.');
    if (last != version.npos && last > 0) version = version.substr(0, last);
    return ParsePatchVersion(version);
}
int SystemInfo::ParsePatchVersion(std::string_view version) {
    const size_t last = version.rfind('.');
    return ParseIntOrZero(last != version.npos && last > 0 ? version.substr(last + 1) : version);
}
std::string SystemInfo::ParseMajorAndMinorVersion(std::string_view version) {
    return fmt::format("{}.{}", ParseMajorVersion(version), ParseMinorVersion(version));
}

std::optional<VersionName> SystemInfo::ParseOperatingSystem(std::string_view description) {
    // The last "OS " with digits behind it and a " /" after them.
    for (size_t at = description.rfind("OS "); at != description.npos;
         at = at ? description.rfind("OS ", at - 1) : description.npos) {
        std::string_view number = description.substr(at + 3);
        number = number.substr(0, number.find_first_not_of("0123456789."));
        if (number.empty() || description.find(" /", at + 3 + number.size()) == description.npos) continue;
        for (auto part : number | std::views::split('.') | std::views::take(3))
            if (part.empty() || part.size() > 9) return std::nullopt;  // no number, or one that is too large
        return VersionName(std::string(number));
    }
    return std::nullopt;
}

VersionName SystemInfo::GetOperatingSystemVersion() {
    return ParseOperatingSystem(engine::Phone::Get().operatingSystem).value_or(VersionName("0.0.1"));
}

}  // namespace platform
