#pragma once

// The map that the player decorates. Read this first.
//
//     Definitions.h, AreaScenes.h    which maps there are, and the areas that each is cut into
//     Components.h, Areas.h          the objects of the areas, and how they are found by their ids
//     Pictures.h, Tiles.h            what is seen of them, and of the ground
//     Props.h, PropsModel.h          things with several looks, and which one the player has chosen
//     ChooseProp.h                   how he chooses
//     MapCamera.h, Touches.h         from where it all is looked at, and what fingers do
//     Lighting.h, Lights.h           the time of day, and what shines at night
//     PostProcess.h, Profiles.h      how all of it comes to the screen
//     Moveables.h, Animatables.h     who walks and plays on it; AnimationPersistence.h keeps that over a restart
//     Figures.h, Residents.h         people and animals, and how they spend their days
//     Locations.h                    doors to other maps
//
// There is one map object for the whole run; the MapLoader fills it with one map of the game, and empties it again. It
// is hidden while the player is elsewhere.

#include "game/content/StreamingAsset.h"
#include "game/map/AreaScenes.h"
#include "game/map/Areas.h"
#include "game/map/MapController.h"
#include "game/map/Navigation.h"
#include "game/map/PostProcess.h"
#include "game/map/PropsModel.h"
#include "game/map/Tiles.h"
#include "game/map/Touches.h"

namespace map {

class Map {
public:
    static constexpr int Layer = 19;

    struct Services {
        MapAreasService& areas;
        MapPropController& props;
        ILocalStorage& storage;
        IMapAreaDownloader& downloader;
        const PerformanceConfigGetter& performance;
    };
    explicit Map(Services needs);
    Map(const Map&) = delete;

    MapAreasService& AreasService;
    MapPropController& Props;
    MapCamera& Camera;
    MapCameraPostProcess PostProcess;
    MapInputArea& InputArea;
    MapCameraController CameraController;
    MapClickableManager ClickableManager;
    MapNavigationMesh Navigation;
    MapTileRenderer TileRenderer;
    MapAreaSceneController AreaSceneController;

    std::string CurrentMap;  // the id of the loaded map; empty without one
    MapBoundsInfo CurrentBounds;
    bool IsGroundComing = false;            // from the device, which takes a moment
    bool IsStoryPlaying = false;            // people and animals belong to it then
    Event<const std::string&> DoorEntered;  // to the map of this id

    bool Visible() const { return isVisible; }
    void SetVisible(bool visible);
    bool IsLoading(float& progress) const;  // something that the camera sees is still to come
    // Also for all pictures of what is shown. The progress only rises.
    Routine<> WaitForAreas(float mostSeconds, std::function<void(float)> onProgress = {}) const;
    bool InteractionEnabled() const { return InputArea.IsEnabled(); }
    void SetInteractionEnabled(bool enabled);  // whether touches reach it

    // An area from a template or a scene that has been loaded: from now on its objects are the map's.
    void AddArea(Object& area);
    void RemoveArea(Object& area);

    // A thing with a MapDisablable. One whose place is still to come, or comes again, is so from then on.
    void Switch(const std::string& id, bool isOn);

private:
    friend class MapLoader;
    MapCamera& MakeCamera(const Services& needs);
    bool isVisible = true;
    std::map<std::string, bool> switched;  // on this map, by their ids
};

// Fills the map. One load or unload at a time: who comes meanwhile waits for its end.
class IMapLoader {
public:
    virtual ~IMapLoader() = default;
    Event<const std::string&> MapLoaded;
    Event<> MapUnloaded;
    virtual Routine<> LoadMap(std::string mapId) = 0;  // ends at once if it is there
    virtual Routine<> UnloadMap() = 0;
};

class MapLoader final : public IMapLoader {
public:
    MapLoader(Map& map, content::IVistelAssetLoader& assets, IMapAreaDownloader& downloader)
        : map(map), assets(assets), downloader(downloader) {}
    Routine<> LoadMap(std::string mapId) override;
    Routine<> UnloadMap() override;

private:
    void LoadRootObjects(const std::string& mapId);
    Routine<> LoadGround(std::string mapId);
    Routine<> KeepAskingForGround(std::string mapId);
    void Empty();
    Map& map;
    content::IVistelAssetLoader& assets;
    IMapAreaDownloader& downloader;
    std::vector<Handle<Object>> rootObjects;
    bool isBusy = false;
    Fiber ground;  // until it has come
};

struct VistelMapSystem : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        ConfigurationService& configuration;
        content::IVistelAssetLoader& assets;
        content::DownloadRequestFactory& requests;
        content::ExistenceQuerier& existence;
        MapPropController& props;
        content::DownloadController& figures;  // by which people come
        performance::DeviceTier& tier;
    } needs;
    PROVIDES PerformanceConfigGetter performance{needs.configuration, needs.tier.GetTier().CurrentTier};
    PROVIDES MapAreaDownloader downloader{needs.requests, needs.existence};
    PROVIDES MapAreasService areasService{needs.assets};
    PROVIDES Map map{{areasService, needs.props, needs.storage, downloader, performance}};
    PROVIDES MapLoader mapLoader{map, needs.assets, downloader};
};

}  // namespace map
