#include "game/map/spare/UploadedAreas.h"

#include "game/map/Definitions.h"

namespace map {

std::vector<std::string> GetNonUploadedAreas(content::IVistelAssetLoader& assets,
                                             const std::function<bool(const content::AssetIdentifier&)>& exists) {
    std::vector<std::string> missing;
    const auto maps = assets.LoadAsset<MapsSetup>();
    for (auto& map : maps ? maps->MapIDs() : std::vector<std::string>()) {
        const auto database = assets.LoadAsset<MapAreaSceneDatabase>(content::NameOf<MapAreaSceneDatabase>(map));
        for (auto& area : database ? database->areaScenes : std::vector<MapAreaSceneInfo>())
            if (!SproutworkSetup::Get().streamingSettings.IsAreaLocal(area.areaName) && !exists(area.assetBundleId))
                missing.push_back(area.assetBundleId.GetFilenameId());
    }
    return missing;
}

}  // namespace map
