#pragma once

// For tools that run the map without downloads, and put its places there themselves: all of them count as here, and none comes.

#include "game/map/AreaScenes.h"

namespace map {

class MapAreaEditorDownloader final : public IMapAreaDownloader {
public:
    bool IsAreaDownloaded(const content::AssetIdentifier&) const override { return true; }
    Routine<Bundle> DownloadArea(content::AssetIdentifier, std::function<void(float)>) override { co_return nullptr; }
};

}  // namespace map
