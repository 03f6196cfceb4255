#pragma once

// For `upgrade` of a LiveFeature whose newer layouts have only added members, or that still reads the older names:
//
//     LiveFeature<…> event{needs.features, {.type = "wheel-of-fortune", .metaVersion = 3, .upgrade = StaysAsItIs}};

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace liveops {

inline std::optional<Json> StaysAsItIs(Json meta, int /*fromVersion*/) { return meta; }

}  // namespace liveops
