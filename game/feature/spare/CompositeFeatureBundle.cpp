#include "game/feature/spare/CompositeFeatureBundle.h"

namespace features {

CompositeFeatureBundle::CompositeFeatureBundle(std::vector<FeatureBundle*> all) : bundles(std::move(all)) {
    for (auto* one : bundles)
        downloaded.emplace_back(one->AssetsDownloaded, [this] {
            if (AreAssetsReady()) AssetsDownloaded.Raise();
        });
}

float CompositeFeatureBundle::DownloadProgress() const {
    float sum = 0;
    for (auto* one : bundles) sum += one->DownloadProgress();
    return bundles.empty() ? 1 : sum / static_cast<float>(bundles.size());
}

}  // namespace features
