#pragma once

// The map that the player decorates. Read this first.
//
//     Definitions.h, AreaScenes.h    which maps there are, and the areas that each is cut into
//     Components.h, Areas.h          the objects of the areas, and how they are found by their ids
//     Pictures.h                     what is seen of them
//     Props.h, PropsModel.h          things with several looks, and which one the player has chosen
//     ChooseProp.h                   how he chooses
//     MapCamera.h                    from where it all is looked at
//     Moveables.h, Animatables.h     who walks and plays on it
//
// There is one map object for the whole run; a MapLoader fills it with one map of the game, and empties it again. It is
// hidden while the player is elsewhere.

#include "game/map/AreaScenes.h"
#include "game/map/Areas.h"
#include "game/map/MapCamera.h"
#include "game/map/Navigation.h"
#include "game/map/PropsModel.h"

namespace map {

class Map {
public:
    static constexpr int Layer = 19;

    struct Needs {
        MapAreasService& areas;
        MapPropController& props;
        ILocalStorage& storage;
    };
    explicit Map(Needs needs);

    MapAreasService& AreasService;
    MapPropController& Props;
    MapAreaSceneController AreaSceneController;
    MapNavigationMesh Navigation;
    Handle<MapCamera> Camera;

    std::string CurrentMap;  // the id of the loaded map; empty without one
    MapBoundsInfo CurrentBounds;

    bool Visible() const { return AreasService.Visible(); }
    void SetVisible(bool visible) { AreasService.SetVisible(visible); }
    bool InteractionEnabled() const { return isInteractive; }
    void SetInteractionEnabled(bool enabled) { isInteractive = enabled; }  // whether touches reach it

    // An area from a template or a scene that has been loaded: from now on its objects are the map's.
    void AddArea(Object& area);
    void RemoveArea(Object& area);

private:
    bool isInteractive = true;
};

// What stands on the screen before the map: buttons and counters.
class IMapUI {
public:
    virtual ~IMapUI() = default;
    virtual Routine<> HideUI() = 0;
    virtual Routine<> ShowUI() = 0;
    virtual engine::Camera* UICamera() const = 0;  // none while there are no buttons
};

class ChoosePropController;

// The map with what stands before it, for those who play something on it.
class IMapController {
public:
    virtual ~IMapController() = default;
    virtual IMap& GetMap() = 0;
    virtual IMapUI& UI() = 0;
    virtual ChoosePropController* GetChoosePropController() = 0;  // none while another screen is shown
    Event<float> Stepped;                                         // each frame of the map, with its seconds
};
using IMainMapController = IMapController;

// Fills the map. One load or unload at a time: who comes meanwhile waits for its end.
class IMapLoader {
public:
    virtual ~IMapLoader() = default;
    Event<const std::string&> MapLoaded;
    Event<> MapUnloaded;
    virtual Routine<> LoadMap(std::string mapId) = 0;  // ends at once if it is there
    virtual Routine<> UnloadMap() = 0;
};

}  // namespace map
