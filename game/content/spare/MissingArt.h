#pragma once

// The art of a gift for who can't go on without it, or has nobody who reads reports: a missing one throws, or is in the log.

#include "game/content/GameItemAssets.h"
#include "game/foundation/Logging.h"

namespace content {

inline composition::PrerequisiteList GetPrerequisitesOrThrow(const GameItemAssets& art, const std::string& item) {
    if (art.GetAssets(item).empty())
        throw std::invalid_argument(fmt::format("Could not find game item for '{}'!", item));
    return art.GetPrerequisites(item);
}

inline composition::PrerequisiteList GetPrerequisitesOrLog(const GameItemAssets& art, const std::string& item) {
    if (!art.GetAssets(item).empty()) return art.GetPrerequisites(item);
    Log::Error("GameItemAssetsPrerequisites", "Could not find game item for '{}'!", item);
    return {};
}

}  // namespace content
