#include "game/features/account/consent/AppTracking.h"

#include "game/analytics/Analytics.h"

namespace features::consent {

Routine<> AppTracking::Ask() {
    stored.Save({.IsRequestAllowed = false});
    static constexpr std::array names{"NotDetermined", "Restricted", "Denied", "Authorized"};
    const auto status = static_cast<int>(platform::SystemInfo::GetTrackingAuthorizationStatus());
    if (status > 0)
        needs.analytics.LogEvent(TrackingAuthorizationCompletedEvent{names.at(static_cast<size_t>(status))});
    co_return;
}

}  // namespace features::consent
