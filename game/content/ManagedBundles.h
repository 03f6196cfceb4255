#pragma once

// Keeps bundles that the service lists open for who asks for them, and hands each newer version over. They are opened one after
// the other, and never while a level is played.
//
//     On art = managed.Register("EventArt", [this](auto& newest) { bundle = newest; });
//
// None is handed over once the service does not list it any more. A bundle closes when the last one has let go of it.

#include "game/backend/WebQueue.h"
#include "game/content/ListedBundles.h"

namespace content {

class ManagedAssetBundleManager {
public:
    ManagedAssetBundleManager(std::function<bool()> isPaused, AssetBundleDownloader& downloader,
                              ManualAssetBundlesHandler& listed)
        : isPaused(std::move(isPaused)),
          downloader(downloader),
          listed(listed),
          updated(listed.AvailableAssetBundlesUpdated, [this] { Load(); }) {}

    using Bundle = std::shared_ptr<engine::Bundle>;
    On Register(const std::string& name, std::function<void(const Bundle&)> handler);
    void ReloadAll();  // hands over anew what has not changed, too

private:
    struct Managed {
        Event<const Bundle&> HandOver;
        std::string url;  // of the version that was handed over last
        std::weak_ptr<engine::Bundle> bundle;
    };
    void Load() {
        failed.clear();
        if (loading.IsTerminated()) loading.Start(LoadAll());
    }
    Routine<> LoadAll();
    std::vector<std::string> FindNewer();

    const std::function<bool()> isPaused;
    AssetBundleDownloader& downloader;
    ManualAssetBundlesHandler& listed;
    std::map<std::string, Managed> managed;  // by name
    std::set<std::string> failed;            // addresses; tried again with the next list
    Fiber loading;
    On updated;
};

struct ManagedAssetBundleSystem : composition::SystemComposer {
    struct Needs {
        backend::CloudRequestBlocker& levels;
        AssetBundleDownloader& downloader;
        ManualAssetBundlesHandler& listed;
    } needs;
    PROVIDES ManagedAssetBundleManager managedAssetBundleManager{
        [this] { return needs.levels.ShouldRequestsBeBlocked(); }, needs.downloader, needs.listed};
};

}  // namespace content
