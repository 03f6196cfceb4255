#pragma once

// What a feature shows, if it is not packed with the game but arrives later, in a bundle of its own:
//
//     FeatureBundle assets{needs.bundles, "PiggyBankAssets"};                       // assets/bundles/PiggyBankAssets
//     On boot{needs.life.BootCompleted, [this] { assets.StartDownload(); }};
//     On foreground{needs.life.ApplicationWillEnterForeground, [this] { assets.StartDownload(); }};
//
//     if (assets.AreAssetsReady()) co_await Show(assets.Create<PiggyBankView>("Views/PiggyBankView"));
//
// Until it is there the feature does nothing; MapButton waits for it by itself.

#include "engine/scene/Template.h"
#include "game/content/AssetBundleDownloader.h"

namespace features {

class FeatureBundle {
public:
    FeatureBundle(const content::DownloadRequestFactory& requests, std::string id)
        : requests(requests), identifier{std::move(id)} {}
    ~FeatureBundle();

    Event<> AssetsDownloaded;
    bool AreAssetsReady() const { return bundle != nullptr; }
    void StartDownload();  // unless it is there, or under way; what has failed is tried again

    // Throws if the bundle has not arrived, or has no such template.
    Handle<engine::Template> GetTemplate(const std::string& path) const;
    template <class T> T& Create(const std::string& path) const { return GetTemplate(path)->Create<T>(); }

private:
    Routine<> Download();
    const content::DownloadRequestFactory& requests;
    const content::AssetIdentifier identifier;
    std::shared_ptr<engine::Bundle> bundle;
    Fiber download;
};

}  // namespace features
