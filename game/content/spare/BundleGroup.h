#pragma once

// Many small bundles of one kind that the service lists, such as pictures for the loading screen. None is needed, each is
// welcome: they are fetched one after the other, and whoever wants one takes what is there.
//
//     BundleGroup pictures{bundles, downloader, "LoadingScreens"};
//     pictures.Want({"Harvest", "Snow"});                        // listed as "LoadingScreensHarvest", …; now or one day
//     if (auto snow = pictures.Load<Template>("Snow", "SnowLoadingScreenForeground")) Show(snow->Create());
//     pictures.Unload("Snow", true);

#include "engine/assets/Bundle.h"
#include "game/content/ListedBundles.h"

namespace content {

class BundleGroup {
public:
    BundleGroup(ManualAssetBundlesHandler& bundles, AssetBundleDownloader& downloader, std::string baseId)
        : bundles(bundles), downloader(downloader), baseId(std::move(baseId)) {}

    void Want(const std::vector<std::string>& names);  // also tries again what has failed
    bool IsCached(const std::string& name) const { return bundles.GetCachedAssetBundleInfo(baseId + name).has_value(); }

    // None if the bundle has not come, or has no such asset; its folder does not matter. It stays open until it is unloaded.
    template <class T> Handle<T> Load(const std::string& name, std::string_view asset) {
        auto* bundle = Open(name);
        return bundle ? bundle->Load<T>(asset.substr(asset.rfind('/') + 1)) : nullptr;
    }
    void Unload(const std::string& name, bool withObjects);

private:
    void Download() {
        isAskedAgain = true;
        if (download.IsTerminated()) download.Start(DownloadAll());
    }
    Routine<> DownloadAll();
    engine::Bundle* Open(const std::string& name);

    ManualAssetBundlesHandler& bundles;
    AssetBundleDownloader& downloader;
    const std::string baseId;
    std::vector<std::string> wanted;
    std::map<std::string, std::shared_ptr<engine::Bundle>> open;
    bool isAskedAgain = false;  // since it began to look
    Fiber download;
    On listed{bundles.AvailableAssetBundlesUpdated, [this] { Download(); }};
};

}  // namespace content
