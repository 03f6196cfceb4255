#pragma once

// What is fixed for a build of the game: names, addresses, and accounts at other services.
//
//     Constants::GAME_ID                                    // for code that is part of the game
//     constants.GetConstantValue("GAME_ID")                 // for code that only knows the name
//
// Secrets, addresses and accounts are no part of the source. They come from a file of lines such as
//
//     SHARED_GAME_SECRET=…
//
// which $GARDEN_SETTINGS names, or else ~/.config/garden/build-settings. Without it they are empty, and what needs them
// does nothing. Never write one of them to the log.

#include "engine/base/Asset.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace foundation {

struct CONSTANTS Constants {
    static const std::string SHARED_GAME_SECRET;  // signs requests, and what the device keeps
    static const std::string HMAC_SIGNATURE_SECRET;
    static const std::string GAME_SERVICE_URL;          // empty: the game brings its own service
    static const std::string GAME_SERVICE_CERTIFICATE;  // a file, if nobody else vouches for it
    static const std::string LEGAL_PAGES_URL;
    static std::string LegalPage(std::string_view page);  // the address of "tos" or "privacy"

    static const std::string GAME_ID;
    static const std::string GAME_URL_SCHEME;
    static const std::string DASHBOARD_GAME_NAME;
    static const std::string CROSS_PROMOTION_GAME_ID;
    static const std::string VISTEL_MAP_AREA_DEPENDENCIES_VERSION;

    static const std::string AUTOMATIC_ASSETBUNDLES_HOST;
    static const std::string AUTOMATIC_ASSETBUNDLES_GAME_NAME;
    static const std::string USER_SETTINGS_BACKUP_URL;
    static const std::string PUSH_SERVICE_APP_ID;
    static const std::string CORVANE_ANALYTICS_APP_ID;
    static const std::string SECOND_COLLECTOR_URL;  // also takes events: half of the phones begin with it
    // Hears of events what some phones tell, for who tries something there.
    static const std::string STAGING_COLLECTOR_URL;
    static const std::string CRASH_ATTACHMENTS_URL;
    static const std::string LIVE_OPS_URL;  // there people look at what games have sent; with a slash at its end
    static const std::string CRASH_TELEMETRY_APP_ID;
    static const std::string CRASH_TELEMETRY_SYMBOL_UPLOAD_TOKEN;  // for the build, which sends what names the calls
    static const std::string ATTRIBUTION_DEV_KEY;
    static const std::string ATTRIBUTION_APP_ID;
    static const std::string ATTRIBUTION_BRANDED_DOMAIN;     // of links by which players invite others
    static const std::string ATTRIBUTION_SHORT_LINK_DOMAIN;  // behind it stands the form of such a link

    static const std::string AD_MEDIATION_APP_KEY;
    static const std::string AD_NETWORK_APP_KEY;
    static const std::string AD_QUALITY_APP_KEY;  // the same one, unless it has its own
    static const std::string AD_NETWORK_APPLICATION_IDENTIFIER;
    static const std::string INTERSTITIAL_ADUNIT;
    static const std::string REWARDED_VIDEO_ADUNIT;

    static const std::string ITUNES_ID;
    static const std::string ANDROID_PUBLIC_KEY;
    static const std::string ANDROID_MIN_SDK;
    static const std::string ANDROID_TARGET_SDK;
    static const std::string ANDROID_COMPILE_SDK;
    static const std::string ANDROID_BUILD_TOOLS;

    // This is a build for the store.
    template <class T> static T Select(T /*localBuildValue*/, T /*adhocBuildValue*/, T appStoreBuildValue) {
        return appStoreBuildValue;
    }
};

// The lines "NAME=value" of a settings file; those that are empty or begin with # are passed over.
std::map<std::string, std::string> ReadBuildSettings(std::string_view text);

// The static texts of all classes marked CONSTANTS, by name.
class ConstantsProvider {
public:
    void AddConstantRepository(const Type& type);  // throws where a name is taken or a value is no text
    void AddConstantRepositories(const std::vector<const Type*>& types);
    const std::string& GetConstantValue(std::string_view constantName) const;  // throws for a name that nobody has

private:
    std::map<std::string, std::string, std::less<>> constants;
};
using IConstantsProvider = ConstantsProvider;

class ASSET("BuildProperties") BuildProperties : public DataAsset {
public:
    int GetBuildId() const { return buildId; }

private:
    FIELD() int buildId = -1;  // written into the asset by whoever builds a release
};
using IBuildProperties = BuildProperties;

}  // namespace foundation
