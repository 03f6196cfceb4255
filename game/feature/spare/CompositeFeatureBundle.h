#pragma once

// Several bundles as one, for a feature that needs them all. None does so yet.

#include "game/feature/FeatureBundle.h"

namespace features {

class CompositeFeatureBundle {
public:
    explicit CompositeFeatureBundle(std::vector<FeatureBundle*> bundles);

    Event<> AssetsDownloaded;  // all are there
    bool AreAssetsReady() const { return std::ranges::all_of(bundles, &FeatureBundle::AreAssetsReady); }
    float DownloadProgress() const;
    void StartDownload() {
        for (auto* one : bundles) one->StartDownload();
    }

private:
    const std::vector<FeatureBundle*> bundles;
    std::vector<On> downloaded;
};

}  // namespace features
