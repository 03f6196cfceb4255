#include "game/feature/FeatureBundle.h"

#include "game/foundation/Logging.h"

namespace features {

FeatureBundle::FeatureBundle(const content::DownloadRequestFactory& requests,
                             composition::ApplicationLifeCycleEvents& life, Choice chosen)
    : requests(requests),
      chosen(std::move(chosen)),
      boot(life.BootCompleted, [this] { StartDownload(); }),
      foreground(life.ApplicationWillEnterForeground, [this] { StartDownload(); }) {}

void FeatureBundle::Close() {
    if (bundle) std::exchange(bundle, nullptr)->Unload(false);  // what was made of it may still be on screen
}

void FeatureBundle::StartDownload() {
    if (download.IsTerminated()) download.Start(Download());
}

Routine<> FeatureBundle::Download() {
    while (!AreAssetsReady()) {  // another one may have been chosen meanwhile
        const std::string id = chosen();
        content::DownloadResult result;
        try {
            result = co_await requests.CreateRequest({id, {}}).Download();
        } catch (const std::exception& error) {  // no database knows it
            result.error = error.what();
        }
        if (!result.Success()) {
            Log::Warning("Features", "'{}' did not arrive, so its feature waits: {}", id, result.error);
            co_return;
        }
        Close();
        openId = id;
        bundle = result.assetBundle;
        AssetsDownloaded.Raise();
    }
}

Handle<engine::Template> FeatureBundle::GetTemplate(const std::string& path) const {
    if (!AreAssetsReady())
        throw std::logic_error(fmt::format("'{}' is wanted before the bundle '{}' was downloaded", path, chosen()));
    auto found = bundle->Load<engine::Template>(path);
    if (!found) throw std::logic_error(fmt::format("There is no '{}' in the bundle '{}'", path, openId));
    return found;
}

}  // namespace features
