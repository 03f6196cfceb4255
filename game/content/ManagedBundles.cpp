#include "game/content/ManagedBundles.h"

#include "game/foundation/Logging.h"

namespace content {

static const Category category = "ManagedAssetBundles";

On ManagedAssetBundleManager::Register(const std::string& name, std::function<void(const Bundle&)> handler) {
    auto& one = managed[name];
    if (one.bundle.expired()) one.url.clear();
    if (const Bundle open = one.bundle.lock()) handler(open);
    On registration(one.HandOver, std::move(handler));
    Load();
    return registration;
}

void ManagedAssetBundleManager::ReloadAll() {
    for (auto& [name, one] : managed)
        if (listed.AvailableAssetBundles().contains(name)) one.url.clear();
    Load();
}

// The names of bundles that have to be opened, first of those that need no download.
std::vector<std::string> ManagedAssetBundleManager::FindNewer() {
    std::vector<std::string> newer;
    for (auto& [name, one] : managed) {
        if (!one.HandOver.HasHandlers()) continue;
        const auto found = listed.AvailableAssetBundles().find(name);
        if (found == listed.AvailableAssetBundles().end()) {
            one.bundle.reset();  // some may still show it, but nobody else gets it
            if (!std::exchange(one.url, "").empty()) one.HandOver.Raise(nullptr);
        } else if (const std::string& url = found->second.Url; url != one.url && !failed.contains(url)) {
            newer.insert(downloader.IsAssetBundleCached(url) ? newer.begin() : newer.end(), name);
        }
    }
    return newer;
}

Routine<> ManagedAssetBundleManager::LoadAll() {
    for (;;) {
        while (isPaused()) co_await Frame{};
        const std::vector<std::string> queue = FindNewer();
        if (queue.empty()) co_return;
        Log::Info(category, "[AssetBundleManager](ProcessAssetbundleQueue) {} in queue", queue.size());
        const std::string& name = queue.front();
        const std::string url = listed.AvailableAssetBundles().at(name).Url;
        const DownloadResult result = co_await downloader.DownloadAssetBundle(url, name);
        if (!result.Success()) {
            Log::Info(category,
                      "AssetBundleManager/LoadAssetBundles - failed to load asset bundle - AssetBundle={}, Error={}",
                      name, result.error);
            failed.insert(url);
            continue;
        }
        while (isPaused()) co_await Frame{};
        auto& one = managed[name];
        one.url = url;
        one.bundle = result.assetBundle;
        Log::Info(category, "AssetBundleManager/LoadAssetBundles - asset bundle loaded - AssetBundle= {}, URL={}", name,
                  url);
        one.HandOver.Raise(result.assetBundle);
    }
}

}  // namespace content
