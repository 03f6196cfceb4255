#include "game/features/account/consent/AppTracking.h"

#include "engine/types/Tables.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"

namespace features::consent {

Routine<> AppTracking::Ask() {
    using Status = platform::TrackingAuthorizationStatus;
    const Status status = platform::SystemInfo::GetTrackingAuthorizationStatus();
    const std::string name(engine::TypeOf<Status>.NameOf(static_cast<int>(status)));
    if (status < Status::Restricted) {  // no answer: he is asked again
        Log::Info("AppTracking", "TrackingAuthorizationStatus={0} is not valid.", name);
        co_return;
    }
    stored.Save({.IsRequestAllowed = false});
    needs.analytics.LogEvent(TrackingAuthorizationCompletedEvent{name});
    needs.personalData.Update();  // the number that advertisements know him by may be part of it now
}

}  // namespace features::consent
