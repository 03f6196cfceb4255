#include "game/content/UpdateableBundle.h"

#include "engine/assets/Bundle.h"
#include "game/content/ListedBundles.h"
#include "game/foundation/Logging.h"

namespace content {

UpdateableBundle::UpdateableBundle(ManualAssetBundlesHandler& listed, AssetBundleDownloader& downloader, std::string id,
                                   std::string embedded, bool takesDownloaded)
    : takesDownloaded(takesDownloaded),
      listed(listed),
      downloader(downloader),
      id(std::move(id)),
      embedded(std::move(embedded)) {
    listed.RegisterForAutomaticDownload(this->id, [this] { Updated.Raise(); });
    source = Select();
}

BundleSource UpdateableBundle::Select() const {
    const auto downloaded = takesDownloaded ? listed.GetCachedAssetBundleInfo(id) : std::nullopt;
    return downloaded ? BundleSource{true, downloaded->Filename, downloaded->Url} : BundleSource{false, embedded, ""};
}

bool UpdateableBundle::ApplyChange() {
    const bool isOther = IsChangePending();
    if (isOther) source = Select();
    return isOther;
}

std::shared_ptr<engine::Bundle> UpdateableBundle::Open() const {
    if (source.IsDownloaded) {
        const DownloadResult downloaded = downloader.LoadAssetBundle(source.Url, id);
        std::string error = downloaded.error;
        try {
            if (downloaded.Success()) {
                Check(*downloaded.assetBundle);
                return downloaded.assetBundle;
            }
        } catch (const std::exception& fault) {
            error = fault.what();
            downloaded.assetBundle->Unload(true);
        }
        Log::Error("ManualAssetBundles", "'{}' can't be used: {}", id, error);
    }
    return engine::Bundle::Open(engine::Bundle::Packaged(embedded));
}

}  // namespace content
