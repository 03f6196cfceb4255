#pragma once

// From one map to another: through a door on the map, or from a list of places.
//
//     piece HouseDoor 881,0,-227 +MapDoor mapID=House opensOnDay=2      # it is shut before this day of the story
//     piece SignHill 877,0,0 +MapDoor mapID=Hill opensWith=Main/5/Arbor # it is not there before this task
//     locations.SwitchLocation("Main");                                 // behind a covered screen
//
// A map that is not on the device yet is fetched first; who does not want to wait stays where he is.

#include "game/content/RequiredDownloads.h"
#include "game/map/Definitions.h"
#include "game/map/Map.h"

namespace foundation {
class FlowStack;
class FullScreenManager;
class IFlow;
}  // namespace foundation

namespace map {

class COMPONENT() REQUIRES(map::MapObjectID) MapDoor : public MapComponent, public IMapClickableListener {
public:
    FIELD() std::string mapID;
    FIELD() std::string opensWith;
    FIELD() int opensOnDay = 0;
    bool isShut = false;  // until then
    bool IsOpen() const;  // an old gate has to be mended first
    void OnClickDown() override;
    void OnClicked() override;

private:
    double pressedAt = 0;
};

class MainMapLocationSwitch {
public:
    struct Services {
        FlowStack& flows;
        FullScreenManager& screens;
        Map& map;
        IMapLoader& loader;
        content::IVistelAssetLoader& assets;
        content::RequiredDownloads& downloads;
    };
    explicit MainMapLocationSwitch(Services services);

    // Nothing while one is under way. Until he is there nothing else comes up on the map, and no story begins.
    void SwitchLocation(const std::string& destinationMapId);
    Routine<> Load(std::string mapId);  // behind a screen that somebody else covers, until it can be seen
    const std::string& GetCurrentMapId() const { return services.map.CurrentMap; }
    bool IsCurrentlyOnMainMap() const { return GetCurrentMapId() == MapsSetup::DefaultMapID; }

private:
    static constexpr double MaxWaitTime = 5;  // seconds until the new map is shown as far as it is there
    Routine<> Change(std::string destination);
    content::PrerequisiteList SeenFirst(const std::string& mapId) const;

    const Services services;
    std::string mapToSwitchTo;
    std::weak_ptr<IFlow> change;  // under way
    On midChange, entered;
};

struct MapPrefsState {
    KEY("id") std::string LastMapID = MapsSetup::DefaultMapID;
};

// The map on which the player has last finished a task of the main story.
class MapPersistence {
public:
    MapPersistence(ILocalStorage& storage, const Map& map) : storage(storage), map(map) {}
    void Save();
    std::string GetLastMapId() const;

private:
    ILocalStorage& storage;
    const Map& map;
};

struct VistelMapPersistenceSystemComposer : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        Map& map;
    } needs;
    PROVIDES MapPersistence persistence{needs.storage, needs.map};
};

struct MainMapLocationSystem : composition::SystemComposer {
    struct Needs {
        FlowStack& flows;
        FullScreenManager& screens;
        Map& map;
        IMapLoader& loader;
        content::IVistelAssetLoader& assets;
        content::RequiredDownloads& downloads;
    } needs;
    PROVIDES MainMapLocationSwitch locationSwitch{
        {needs.flows, needs.screens, needs.map, needs.loader, needs.assets, needs.downloads}};
};

}  // namespace map
