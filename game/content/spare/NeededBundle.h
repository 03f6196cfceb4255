#pragma once

// A listed bundle for who can't go on without it: one that is here but can't be read throws, and says by which upload it came.
// None if it is not here yet.

#include "game/content/ListedBundles.h"

namespace content {

inline std::optional<ManualAssetBundle> GetAssetBundleOrThrow(ManualAssetBundlesHandler& bundles,
                                                              const std::string& id) {
    const auto info = bundles.GetCachedAssetBundleInfo(id);  // a broken one is gone after the look into it
    auto bundle = bundles.GetAssetBundle(id);
    if (info && !bundle)
        throw std::runtime_error(
            fmt::format("'{}' can't be read\nURL: {}\nFilename: {}\nUpdated At: {}\nExternal ID: {}", id, info->Url,
                        info->Filename, info->UpdatedAt, info->ExternalId));
    return bundle;
}

}  // namespace content
