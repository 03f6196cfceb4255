#pragma once

// Who gets bundles, and who knows which there are.

#include "engine/assets/Bundle.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/BundleDatabases.h"

namespace content {

// How a bundle's request reaches the web; on another thread.
engine::BundleRequest::Fetching FetchFromWeb(const std::string& address, const std::string& file);
void CheckAgain(const std::string& file);  // one that was fetched; it goes if it is no longer what its name promises

struct AssetBundleSystem : composition::SystemComposer {
    composition::Step web{[] {
        engine::BundleRequest::SetFetch(FetchFromWeb);
        engine::BundleCache::Doubted = CheckAgain;
    }};
    PROVIDES DownloadStatsTracker statsTracker;
    PROVIDES AssetBundleDownloader assetBundleDownloader{statsTracker};
};

struct AutomaticAssetBundlesSystem : composition::SystemComposer {
    struct Needs {
        AssetBundleDownloader& downloader;
        AutomaticAssetBundlesParameters parameters;
    } needs;
    PROVIDES UrlDatabaseRegistry urlDatabaseRegistry{AssetBundleUrlDatabase::Load("AutomaticAssetBundleUrlDatabase")};
    LocalBundles localBundles;
    PROVIDES AssetIdentifierUrlGetter assetIdentifierUrlGetter{urlDatabaseRegistry, localBundles, needs.parameters};
    PROVIDES DownloadRequestFactory requestFactory{needs.downloader, assetIdentifierUrlGetter};
    PROVIDES ExistenceQuerier existenceQuerier{urlDatabaseRegistry, localBundles};
};

}  // namespace content
