#pragma once

// Which places of all maps the web lacks, for who publishes them. What SproutworkSetup calls local comes with the game.
//
//     for (auto& bundle : GetNonUploadedAreas(assets, [&](auto& one) { return existence.DoesAssetBundleExist(one); })) …

#include "game/content/VistelAssetLoader.h"
#include "game/map/AreaScenes.h"

namespace map {

std::vector<std::string> GetNonUploadedAreas(content::IVistelAssetLoader& assets,
                                             const std::function<bool(const content::AssetIdentifier&)>& exists);

}  // namespace map
