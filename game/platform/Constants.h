#pragma once

// What a build is given from outside: ids, addresses and keys, found by name.
//
//     constants.GetConstantValue("GAME_ID")
//
// The environment replaces a value by its name. What has none here has none in the program either: secrets and the
// maker's own addresses are given only that way, and an empty one switches off what needs it. Never log them.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace platform {

struct CONSTANTS Constants {
    std::string GAME_ID = "hollow-mere";
    std::string DASHBOARD_GAME_NAME = "hollow-mere";
    std::string CORVANE_ANALYTICS_APP_ID = "hollowmere";
    std::string GAME_URL_SCHEME = "hollowmere";
    std::string AUTOMATIC_ASSETBUNDLES_GAME_NAME = "hollow-mere";
    std::string VISTEL_MAP_AREA_DEPENDENCIES_VERSION = "OptimizeSurfaceRestored";
    std::string ANDROID_MIN_SDK = "24";
    std::string ANDROID_TARGET_SDK = "35";
    std::string ANDROID_COMPILE_SDK = "35";
    std::string ANDROID_BUILD_TOOLS = "30.0.2";

    // Addresses, https.
    std::string AUTOMATIC_ASSETBUNDLES_HOST, CRASH_ATTACHMENTS_URL, USER_SETTINGS_BACKUP_URL;

    // Ids at stores and services.
    std::string PUSH_SERVICE_APP_ID, CROSS_PROMOTION_GAME_ID, ITUNES_ID, ATTRIBUTION_APP_ID, CRASH_TELEMETRY_APP_ID;
    std::string AD_NETWORK_APPLICATION_IDENTIFIER, INTERSTITIAL_ADUNIT, REWARDED_VIDEO_ADUNIT;

    // Secrets.
    std::string SHARED_GAME_SECRET, HMAC_SIGNATURE_SECRET, ATTRIBUTION_DEV_KEY, ANDROID_PUBLIC_KEY;
    std::string AD_MEDIATION_APP_KEY, AD_NETWORK_APP_KEY;
};

// The texts of all classes marked CONSTANTS.
class ConstantsProvider {
public:
    ConstantsProvider();
    const std::string& GetConstantValue(std::string_view name) const;  // throws for an unknown name

private:
    std::map<std::string, std::string, std::less<>> values;
};
using IConstantsProvider = ConstantsProvider;

}  // namespace platform
