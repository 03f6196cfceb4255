#pragma once

// Offers to send a link to somebody: the phone asks the player by which app.
//
//     ShareLink("https://…", "Join me!", "Join me in the game!");
//     ShareLinkFiltered(link, title, words, {"com.example.chat"});    // only by these, as the phone names them

#include "game/foundation/Names.h"

namespace attribution {

void ShareLinkFiltered(const std::string& link, const std::string& subject, const std::string& messagePrefix,
                       const std::optional<std::vector<std::string>>& androidAllowedPackages,
                       bool androidDebug = false);

inline void ShareLink(const std::string& link, const std::string& subject, const std::string& messagePrefix) {
    ShareLinkFiltered(link, subject, messagePrefix, std::nullopt);
}

}  // namespace attribution
