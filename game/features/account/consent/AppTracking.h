#pragma once

// May advertisements follow the player? One kind of phone asks him that itself, once, when a game wants to know. This one has no
// such question, so it is never due here.

#include "game/features/account/consent/Consent.h"
#include "game/features/account/consent/PersonalData.h"
#include "game/platform/DeviceUtils.h"
#include "game/platform/SystemInfo.h"

namespace features::consent {

struct EVENT("trackingAuthorizationCompleted") TrackingAuthorizationCompletedEvent {
    REQUIRED std::string TrackingAuthorizationStatus;  // Restricted, Denied, Authorized
};

struct AppTracking : composition::SystemComposer {
    struct Needs {
        PlayerConsents& consents;
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
        PersonalData& personalData;
    } needs;
    struct PersistableState {
        KEY("isRequestAllowed") bool IsRequestAllowed = true;  // until he has answered
    };
    const persistence::DeviceRecord<PersistableState> stored{
        needs.storage, "CorvaneModules.AppTracking.AdvertisementIdAccess", "IsMoreRequestsAllowed"};
    composition::Step registration{[this] {
        needs.consents.Add({.Priority = 0,
                            .ShouldShow =
                                [this] {
                                    return IsDue(platform::SystemInfo::GetDeviceType(),
                                                 platform::SystemInfo::GetOperatingSystemVersion());
                                },
                            .Show = [this] { return Ask(); }});
    }};
    Routine<> Ask();
    bool IsDue(const std::string& deviceType, const platform::VersionName& system) const {
        return deviceType == "iOS" && stored.Load().IsRequestAllowed &&
               system.IsGreaterThanOrEquals(platform::VersionName("14.5"));
    }
};

}  // namespace features::consent
