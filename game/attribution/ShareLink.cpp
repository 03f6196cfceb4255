/*
 * Puts an optional message on the line above a link and passes both to the device's share plugin;
 * if that plugin is not found, nothing is sent.
 */
#include "game/attribution/ShareLink.h"

#include "engine/device/Plugin.h"
#include "game/foundation/Logging.h"

namespace attribution {

using engine::Json;

void ShareLinkFiltered(const std::string& link, const std::string& subject, const std::string& messagePrefix,
                       const std::optional<std::vector<std::string>>& androidAllowedPackages, bool androidDebug) {
    if (link.empty()) return Log::Warning("Attribution", "[ShareUtil] Empty link — nothing to share.");
    Json packages;
    // No list leaves packages a default Json, while an empty list becomes an empty array.
    if (androidAllowedPackages) packages = Json::Array(androidAllowedPackages->begin(), androidAllowedPackages->end());
    if (auto* share = engine::Plugin::Find("org.corvane.share.ShareBridge"))
        share->Call("shareTextFiltered", Json(), subject, messagePrefix.empty() ? link : messagePrefix + "\n" + link,
                    packages, androidDebug);
}

}  // namespace attribution
