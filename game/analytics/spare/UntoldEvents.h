#pragma once

// Events that the service knows and that this game has no reason to tell: values of another kind of phone, and what can't happen
// here.

#include "game/analytics/Events.h"

namespace analytics {

struct EVENT("requiredParamMissing", "CorvaneAnalytics") RequiredParamMissing {  // such an event doesn't build here
    std::string MissingEventName, MissingParamName, MissingEventType;
};

// Logs whenever the SKAdNetwork conversion value changes.
struct EVENT("sKAdNetworkConversionValueUpdated") SKAdNetworkConversionValueUpdatedEvent {
    int ConversionValue = 0;  // 0 to 63: by it another kind of phone sums up a player's first days
    std::string Provider;     // who handles that
};

}  // namespace analytics
