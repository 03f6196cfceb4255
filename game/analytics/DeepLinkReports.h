#pragma once

// A link that has opened the game, and whether somebody knew what to do with it.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/platform/DeepLinks.h"

namespace analytics {

// Logged whenever the game is activated from a deep-link URL
struct EVENT("deepLink", "DeepLinking") DeepLinkEvent {
    REQUIRED std::string deepLinkUrl;  // as it was received
    REQUIRED bool hasHandler = false;  // somebody is registered for its domain
};

struct DeepLinkReports : composition::SystemComposer {
    struct Needs {
        platform::DeepLinksController& links;
        IAnalytics& analytics;
    } needs;
    On opened{needs.links.LinkOpened, [this](const std::string& url, bool hasHandler) {
                  needs.analytics.LogEvent(DeepLinkEvent{.deepLinkUrl = url, .hasHandler = hasHandler});
              }};
};

}  // namespace analytics
