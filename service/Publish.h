#pragma once

// Gives what this build shows to the games that were installed before it: texts, levels, the fair's board, and the story
// with its places.
//
//     build/release/garden-service --publish [FOLDER]        the folder of the service's world
//
// The service of this build runs already: an older one doesn't know which games refuse what is new. No game has to be closed,
// since each asks for the list when it is opened. Bundles are named by what they hold, so a game fetches only what differs from
// its own, and those of former builds stay for games that still look for them. Publish each build that players get.

#include "game/foundation/JsonSerializer.h"

namespace service {

// What lies in the folder "content" of a world, beside the bundles.
struct PublishedContent {
    static constexpr auto file = "published.json";
    KEY("version") int Version = 0;                             // of the game; a newer one has newer content of its own
    KEY("bundles") std::map<std::string, std::string> Bundles;  // the file of each that is known by name
};

void Publish(const std::string& folder);
// Keeps the bundles that games of this build fetch, also if nobody publishes it: the next build doesn't bring them any more.
void KeepContent(const std::string& folder);

}  // namespace service
