#pragma once

// Features may ask for streaming assets before they show, as for all else that is fetched.

#include "game/composition/Prerequisites.h"
#include "game/composition/SystemComposer.h"
#include "game/content/BundleDatabases.h"
#include "game/content/StreamingAsset.h"

namespace content {

struct StreamingAssetPrerequisite : composition::Prerequisite {
    using Prerequisite::Prerequisite;
};

class StreamingAssetPrerequisiteResolver : public composition::IPrerequisiteResolver {
public:
    explicit StreamingAssetPrerequisiteResolver(DownloadController& controller) : controller(controller) {}
    bool Exists(const composition::Prerequisite& prerequisite) const override {
        return controller.DoesAssetBundleExist(prerequisite.identifier);
    }
    bool IsResolved(const composition::Prerequisite& prerequisite) const override {
        return controller.IsAssetCached(prerequisite.identifier);
    }
    Routine<> Resolve(std::shared_ptr<composition::Prerequisite> prerequisite,
                      std::function<void(float)> onProgress) override {
        co_await controller.Get(prerequisite->identifier).Download(std::move(onProgress));
    }

private:
    DownloadController& controller;
};

struct StreamingAssetsSystem : composition::SystemComposer {
    struct Needs {
        DownloadRequestFactory& requests;
        UrlDatabaseRegistry& databases;
        ExistenceQuerier& existence;
        composition::Prerequisites& prerequisites;
    } needs;
    PROVIDES DownloadController downloadController{needs.requests, needs.existence};
    On reload{needs.databases.RegisteredUrlsChanged, [this] { downloadController.ReloadAllAssets(); }};
    StreamingAssetPrerequisiteResolver resolver{downloadController};
    composition::Step registration{
        [this] { needs.prerequisites.RegisterResolver<StreamingAssetPrerequisite>(resolver); }};
};

}  // namespace content
