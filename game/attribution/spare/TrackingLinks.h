#pragma once

// Addresses by which the service that knows where players come from counts who has seen, or pressed, an advertisement for
// another game of ours; and what else it says of a link.

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace attribution {

struct CampaignInfo {
    std::string ID, RequestId, CreativeName;
};
struct AdvertisingInfo {  // for a service that wants to know it
    std::string GroupContext;
    std::optional<CampaignInfo> Campaign;
};

inline std::string GetClickTrackingUrl(const std::string& service, const std::string& game,
                                       const std::string& /*token*/ = {}, const AdvertisingInfo& = {}) {
    return service + game;
}
inline std::string GetImpressionTrackingUrl(const std::string& service, const std::string& game,
                                            const std::string& /*token*/ = {}, const AdvertisingInfo& = {}) {
    return service + game;
}

// Whether the player had to install the game before the link could open it. Reads what Attribution::DeepLinkReceived gives.
inline bool IsDeferred(const engine::Json& link) {
    const engine::Json& told = link["is_deferred"];
    const std::string text = engine::ToLower(foundation::Trim(told.Text()));
    if (told.IsText() && text != "true" && text != "false")
        Log::Error("Attribution", "Error parsing is_deferred: {}", told.Text());
    return told.Bool() || told.Number() != 0 || text == "true";
}

}  // namespace attribution
