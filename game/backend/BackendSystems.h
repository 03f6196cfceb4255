#pragma once

// The systems by which the game talks to its service.
//
//   Backend.h              how to call it
//   CloudRequestRunner.h   what happens on the way
//   DeviceRegistration.h   how the service comes to know this device
//   Accounts.h, LiveContent.h   what it can be asked

#include "game/backend/CloudRequestRunner.h"
#include "game/backend/DeviceRegistration.h"
#include "game/composition/Container.h"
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
    PROVIDES CloudRequestRunner cloudRequestRunner{needs.setup, needs.storage, needs.installId};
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
};
using CorvaneGwsCoreSystemBuilder = CorvaneGwsCoreSystem;

struct BuildIdContextProviderSystem : SystemComposer {
    struct Needs {
        Backend& backend;
        IBuildProperties& buildProperties;
    } needs;
    Step buildId{[this] {
        needs.backend.AddContext("buildId", [this] { return std::to_string(needs.buildProperties.GetBuildId()); });
    }};
};
using BuildIdContextProviderSystemComposer = BuildIdContextProviderSystem;

struct DeviceSynchronizationSystem : SystemComposer {
    struct Needs {
        CloudRequestRunner& backend;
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
using DeviceSynchronizationSystemBuilder = DeviceSynchronizationSystem;

}  // namespace backend
