#pragma once

// By which others know a purchase; filled by who knows them.

#include "game/analytics/Events.h"

namespace analytics {

inline constexpr const char* phonesStore = "google";  // the IAPProvider of what was not sold on the web

struct EVENT() TransactionIds {
    PERSONALDATA std::optional<std::string> AdvertisingId;               // of the phone, if the player allows it
    PERSONALDATA std::optional<std::string> MobileMeasurementPartnerId;  // of who knows where players come from
    std::optional<std::string> EconomyChangeId;  // empty for purchases outside of the game's economy
};

}  // namespace analytics
