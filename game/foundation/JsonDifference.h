#pragma once

// Where two JSON objects differ, each place as a path such as "publicSettings.profile.name".
//
//     if (HashtableDifference::AnyDifference(cloud, local)) …
//     Json toChange, toRemove;
//     HashtableDifference::CollectDiffPaths(cloud, local, "publicSettings.", toChange, toRemove);
//
// Lists count as one value, and so do objects with a dot in a key, which no path could tell from a step. Plain values are
// equal when they are written alike: 5 is 5.0, and "5".

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace foundation {

using engine::Json;

struct HashtableDifference {
    static bool AnyDifference(const Json& currentTable, const Json& newTable);
    // Adds path and new value of what is new or other, and path and true of what is gone.
    static void CollectDiffPaths(const Json& currentTable, const Json& newTable, const std::string& rootPath,
                                 Json& pathsToChange, Json& pathsToRemove);
    // Makes these changes, one after the other. Objects on the way are made where they are missing.
    static void Apply(Json& table, const Json& pathsToChange, const Json& pathsToRemove);
};

}  // namespace foundation
