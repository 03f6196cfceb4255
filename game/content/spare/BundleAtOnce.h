#pragma once

// A bundle at once, by its identifier: from the game's package, or from what was fetched. Nothing is fetched for it.
//
//     if (bundles.IsReadyToLoad(chapter)) auto opened = bundles.Load(chapter);    // whoever gets it unloads it
//
// Both throw if no database knows the asset.

#include "engine/assets/Bundle.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/BundleDatabases.h"

namespace content {

class SynchronousAssetBundleLoader {
public:
    SynchronousAssetBundleLoader(AssetBundleDownloader& downloader, const AssetIdentifierUrlGetter& urls,
                                 const ExistenceQuerier& existence)
        : downloader(downloader), urls(urls), existence(existence) {}

    bool IsReadyToLoad(const AssetIdentifier& asset) const { return existence.IsAssetBundleCached(asset); }
    std::shared_ptr<engine::Bundle> Load(const AssetIdentifier& asset) const {  // none if it is not there, or broken
        const std::string url = urls.GetUrl(asset);
        return url.starts_with("https://") ? downloader.LoadAssetBundle(url).assetBundle
                                           : engine::Bundle::Open(engine::Bundle::Packaged(url));
    }

private:
    AssetBundleDownloader& downloader;
    const AssetIdentifierUrlGetter& urls;
    const ExistenceQuerier& existence;
};

}  // namespace content
