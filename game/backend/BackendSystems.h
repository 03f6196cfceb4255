#pragma once

// The systems by which the game talks to its service.
//
//   Backend.h              how to call it
//   CloudRequestRunner.h   what happens on the way
//   DeviceRegistration.h   how the service comes to know this device
//   Accounts.h, LiveContent.h   what it can be asked
//
// And the rest of the web: WebQueue.h for plain requests, UrlCache.h for files worth keeping.

#include "game/backend/CloudRequestRunner.h"
#include "game/backend/DeviceRegistration.h"
#include "game/backend/UrlCache.h"
#include "game/backend/WebQueue.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Constants.h"
#include "game/platform/SystemInfo.h"

namespace backend {

using composition::Step;
using composition::SystemComposer;

struct CorvaneGwsCoreSystem : SystemComposer {
    struct Needs {
        GwsCoreSetupData setup;
        ILocalStorage& storage;
        platform::InstallId& installId;
        platform::InstallTime& installTime;
    } needs;
    PROVIDES PersistableCloudUrlCache changedUrl{needs.storage};
    PROVIDES CloudRequestRunner cloudRequestRunner{Chosen(), needs.storage, needs.installId};
    PROVIDES TargetingParameters targetingParameters;
    Step phone{[this] {
        targetingParameters.RegisterTargetingParametersProvider([this] {
            using platform::SystemInfo;
            return Json::Object{
                {"deviceLanguage", SystemInfo::GetSystemLanguage()},
                {"secondsSinceInstall", needs.installTime.GetSecondsSinceFirstInstall()},
                {"localeCountryCode", SystemInfo::GetLocaleCountryCode()},
                {"currentLocale", SystemInfo::GetCurrentLocale()},
                {"deviceId", cloudRequestRunner.deviceUid},
                {"store", SystemInfo::GetStore()},
            };
        });
    }};

    GwsCoreSetupData Chosen() const {
        GwsCoreSetupData chosen = needs.setup;
        if (!changedUrl.GetCloudUrl().empty()) chosen.cloudUrl = changedUrl.GetCloudUrl();
        return chosen;
    }
};

struct BuildIdContextProviderSystem : SystemComposer {
    struct Needs {
        Backend& backend;
        IBuildProperties& buildProperties;
    } needs;
    Step buildId{[this] {
        needs.backend.AddContext("buildId", [this] { return std::to_string(needs.buildProperties.GetBuildId()); });
    }};
};

struct DeviceSynchronizationSystem : SystemComposer {
    struct Needs {
        Backend& backend;
        TargetingParameters& targeting;
        ILocalStorage& storage;
        platform::InstallId& installId;
        IPushNotification* push;
    } needs;
    PROVIDES DeviceRegistrator deviceRegistrator{needs.backend, needs.storage, needs.installId, needs.push};
    Step registration{[this] {
        needs.targeting.RegisterTargetingParametersProvider([this]() -> Json {
            const CloudDevice* device = deviceRegistrator.GetDevice();
            return device ? Json::Object{{"countryCode", device->CountryCode}} : Json::Object{};
        });
        needs.backend.SetDeviceRegistrator([this] { return deviceRegistrator.CreateOrUpdateDevice(); });
        FiberCtrl::Pool.Run(deviceRegistrator.CreateOrUpdateDevice(), false);
    }};
};

struct CloudClientRequestBlockerSystem : SystemComposer {
    PROVIDES CloudRequestBlocker cloudRequestBlocker;
    PROVIDES CorvaneRequestConfiguration corvaneRequestConfiguration{
        .pauseRequests = [this] { return cloudRequestBlocker.ShouldRequestsBeBlocked(); }};
};

struct CorvaneRequestSystem : SystemComposer {
    struct Needs {
        CorvaneRequestConfiguration configuration;
    } needs;
    PROVIDES CorvaneRequest corvaneRequest{needs.configuration};
};

struct CorvaneRequestDiagnosticsSystem : SystemComposer {
    struct Needs {
        CorvaneRequest& requests;
        analytics::IAnalytics& analytics;
        ConfigurationService& configuration;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    RequestStatisticsReporter reporter{needs.requests, needs.analytics,
                                       needs.configuration.GetConfiguration<RequestDiagnosticsConfig>(), needs.life,
                                       platform::SystemInfo::GetDeviceId()};
};

struct UrlCachingSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
        composition::Prerequisites& prerequisites;
    } needs;
    PROVIDES UrlCachingService urlCachingService{needs.storage, needs.analytics};
    UrlCachingPrerequisiteResolver resolver{urlCachingService.Create("prerequisites")};
    Step start{[this] {
        needs.prerequisites.RegisterResolver<UrlCacherPrerequisite>(resolver);
        urlCachingService.DeleteExpiredFiles();
    }};
};

}  // namespace backend
