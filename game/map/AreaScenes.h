#pragma once

// A map is cut into areas, each a scene in a bundle of its own. They are there while the camera sees them, and as long
// afterwards as there is room for them.
//
//     if (areas.IsAreaLoaded("Orchard")) …
//     On assets{areas.MapAreaAssetsDidLoad, [this](const std::string& area) { … }};
//
// The build writes a database for each map, from its areas in assets/bundles.

#include "engine/render/Renderer.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/Routine.h"
#include "game/map/Areas.h"

namespace map {

struct MapAreaScenePropInfo {
    FIELD() std::string id;
    FIELD() std::vector<int> variations;
};

// One area, for one class of devices.
struct MapAreaSceneInfo {
    FIELD() std::string areaName;
    FIELD() content::AssetIdentifier assetBundleId;
    FIELD() Vec3 boundsMin{0, 0, 0};  // a box round all that is drawn of it
    FIELD() Vec3 boundsMax{0, 0, 0};
    FIELD() float videoRamUsageMin = 0;  // megabytes, without what comes later
    FIELD() float videoRamUsageMax = 0;
    FIELD() std::vector<MapAreaScenePropInfo> props;
    FIELD() std::string lod;

    engine::Bounds WorldBounds() const { return {boundsMin, boundsMax}; }
};

// How far the camera may go on a map, and the name under which it remembers its place there.
struct MapBoundsInfo {
    FIELD() std::string zoneId;
    FIELD() Vec3 boundsMin{0, 0, 0};
    FIELD() Vec3 boundsMax{0, 0, 0};

    const std::string& MapId() const { return zoneId; }
    engine::Bounds WorldBounds() const { return {boundsMin, boundsMax}; }
};

class ASSET() MapAreaSceneDatabase : public engine::DataAsset {
public:
    FIELD() std::string mapID;
    FIELD() std::vector<MapAreaSceneInfo> areaScenes;  // for all classes of devices
    FIELD() std::vector<MapBoundsInfo> subAreaBounds;
    FIELD() Vec3 worldMin{0, 0, 0};
    FIELD() Vec3 worldMax{0, 0, 0};

    void Initialize(std::string lodId);  // from now on only the areas of this class
    std::vector<const MapAreaSceneInfo*> AreaScenes() const;
    const MapAreaSceneInfo* GetAreaByName(std::string_view areaName) const;
    MapBoundsInfo GetMapBoundsInfo() const;

private:
    std::optional<std::string> currentLod;
};

// Told of the root object of each area that has come, and before it goes.
struct AreaEvents {
    Event<Object&> AreaLoaded, AreaUnloaded;
};

class MapAreaSceneController {
public:
    explicit MapAreaSceneController(const MapAreasService& areas) : areas(areas) {}

    Event<Object&> SceneDidLoad, SceneWillUnload;
    Event<const MapAreaSceneInfo&> SceneLoadingStarted, SceneLoadingEnded;
    Event<const std::string&> MapAreaAssetsDidLoad;  // the area's name; it looks as it should now

    // True while an area that the camera sees is still to come; with the progress of the slowest.
    bool IsLoading(float* minProgress = nullptr) const;
    bool IsAreaLoaded(std::string_view areaName) const;

private:
    const MapAreasService& areas;
};
using IMapAreaSceneController = MapAreaSceneController;

}  // namespace map
