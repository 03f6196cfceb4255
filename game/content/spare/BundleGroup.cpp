#include "game/content/spare/BundleGroup.h"

#include "engine/base/Collections.h"

namespace content {

void BundleGroup::Want(const std::vector<std::string>& names) {
    for (auto& name : names)
        if (!Contains(wanted, name)) wanted.push_back(name);
    Download();
}

Routine<> BundleGroup::DownloadAll() {
    while (std::exchange(isAskedAgain, false)) {
        for (size_t i = 0; i < wanted.size(); ++i) {  // more may be wanted meanwhile
            const std::string id = baseId + wanted[i];
            const auto& list = bundles.AvailableAssetBundles();
            const auto found = list.find(id);
            if (found == list.end()) continue;
            const std::string url = found->second.Url;
            if (!downloader.IsAssetBundleCached(url)) co_await downloader.DownloadAssetBundleIntoCache(url, id);
        }
    }
}

engine::Bundle* BundleGroup::Open(const std::string& name) {
    if (auto known = open.find(name); known != open.end()) return known->second.get();
    const auto bundle = bundles.GetAssetBundle(baseId + name);
    return bundle ? (open[name] = bundle->EngineBundle).get() : nullptr;
}

void BundleGroup::Unload(const std::string& name, bool withObjects) {
    if (auto known = open.extract(name)) known.mapped()->Unload(withObjects);
}

}  // namespace content
