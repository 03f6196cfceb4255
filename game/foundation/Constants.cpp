#include "game/foundation/Constants.h"

#include "engine/base/Files.h"
#include "game/foundation/Texts.h"

namespace foundation {

std::map<std::string, std::string> ReadBuildSettings(std::string_view text) {
    std::map<std::string, std::string> settings;
    if (text.starts_with("\uFEFF")) text.remove_prefix(3);  // some editors begin a file with it
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = Trim(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        const size_t equals = line.find('=');
        if (line.starts_with('#') || equals == line.npos) continue;
        settings.insert_or_assign(std::string(Trim(line.substr(0, equals))),
                                  std::string(Trim(line.substr(equals + 1))));
    }
    return settings;
}

namespace {

std::string Setting(const std::string& name) {
    static const std::map<std::string, std::string> settings = [] {
        const char* path = getenv("GARDEN_SETTINGS");
        const char* home = getenv("HOME");
        const auto text =
            engine::Files::Read(path ? path : std::string(home ? home : "") + "/.config/garden/build-settings");
        if (path && !text) {  // else the game would play in a world of its own, and nobody notice
            fmt::print(stderr, "$GARDEN_SETTINGS names '{}', which can't be read\n", path);
            std::_Exit(1);
        }
        return ReadBuildSettings(text.value_or(""));
    }();
    auto found = settings.find(name);
    return found != settings.end() ? found->second : "";
}

}  // namespace

#define SETTING(name) const std::string Constants::name = Setting(#name)

SETTING(SHARED_GAME_SECRET);
SETTING(HMAC_SIGNATURE_SECRET);
SETTING(GAME_SERVICE_URL);
SETTING(GAME_SERVICE_CERTIFICATE);
SETTING(LEGAL_PAGES_URL);
const std::string Constants::GAME_ID = "hollow-mere";
const std::string Constants::GAME_URL_SCHEME = "hollowmere";
const std::string Constants::DASHBOARD_GAME_NAME = "hollow-mere";
SETTING(CROSS_PROMOTION_GAME_ID);
const std::string Constants::VISTEL_MAP_AREA_DEPENDENCIES_VERSION = "OptimizeSurfaceRestored";
SETTING(AUTOMATIC_ASSETBUNDLES_HOST);
const std::string Constants::AUTOMATIC_ASSETBUNDLES_GAME_NAME = "hollow-mere";
SETTING(USER_SETTINGS_BACKUP_URL);
SETTING(PUSH_SERVICE_APP_ID);
const std::string Constants::CORVANE_ANALYTICS_APP_ID = "hollowmere";
SETTING(SECOND_COLLECTOR_URL);
SETTING(STAGING_COLLECTOR_URL);
SETTING(CRASH_ATTACHMENTS_URL);
SETTING(LIVE_OPS_URL);
SETTING(CRASH_TELEMETRY_APP_ID);
SETTING(CRASH_TELEMETRY_SYMBOL_UPLOAD_TOKEN);
SETTING(ATTRIBUTION_DEV_KEY);
SETTING(ATTRIBUTION_APP_ID);
SETTING(ATTRIBUTION_BRANDED_DOMAIN);
SETTING(ATTRIBUTION_SHORT_LINK_DOMAIN);
SETTING(AD_MEDIATION_APP_KEY);
SETTING(AD_NETWORK_APP_KEY);
const std::string Constants::AD_QUALITY_APP_KEY =
    Setting("AD_QUALITY_APP_KEY").empty() ? AD_NETWORK_APP_KEY : Setting("AD_QUALITY_APP_KEY");
SETTING(AD_NETWORK_APPLICATION_IDENTIFIER);
SETTING(INTERSTITIAL_ADUNIT);
SETTING(REWARDED_VIDEO_ADUNIT);
SETTING(ITUNES_ID);
SETTING(ANDROID_PUBLIC_KEY);
const std::string Constants::ANDROID_MIN_SDK = "24";
const std::string Constants::ANDROID_TARGET_SDK = "35";
const std::string Constants::ANDROID_COMPILE_SDK = "35";
const std::string Constants::ANDROID_BUILD_TOOLS = "30.0.2";

#undef SETTING

void ConstantsProvider::AddConstantRepository(const Type& type) {
    for (auto& member : type.OwnMembers()) {
        if (!member.IsStatic()) continue;
        if (member.type != &TypeOf<std::string>)
            throw std::logic_error(fmt::format("{}::{} is no text", type.FullName(), member.name));
        member.Read(nullptr, [&](const void* value) {
            if (!constants.emplace(member.name, *static_cast<const std::string*>(value)).second)
                throw std::logic_error(fmt::format("There are two constants with the name {}", member.name));
        });
    }
}

void ConstantsProvider::AddConstantRepositories(const std::vector<const Type*>& types) {
    for (auto* type : types) AddConstantRepository(*type);
}

const std::string& ConstantsProvider::GetConstantValue(std::string_view constantName) const {
    if (constants.empty())
        throw std::logic_error(
            "No constant providers registered. Make sure to invoke method ConstantsProvider.AddConstantRepository to "
            "add at least one constants type!");
    auto found = constants.find(constantName);
    if (found == constants.end())
        throw std::logic_error(fmt::format("Could not find a constant with name {}", constantName));
    return found->second;
}

std::string Constants::LegalPage(std::string_view page) {
    return fmt::format("{}/legal/{}.html", LEGAL_PAGES_URL, page);
}

}  // namespace foundation
