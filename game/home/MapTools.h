#pragma once

// What a developer asks the running garden, and what it tells of its places.

#include "game/analytics/Events.h"
#include "game/home/HomeScreen.h"

namespace map {
class IMapAreaDownloader;
}

namespace home {

struct EVENT("areaDownloadFailed", "Map") AreaDownloadFailedEvent : analytics::BasicEvent {
    std::string AreaName, Error;
};

class MapTools {
public:
    MapTools(MainMapStateFactory& maps, map::IMapAreaDownloader& downloader, analytics::IAnalytics& analytics);

    std::string DescribeAreas() const;  // those in memory
    std::string ChooseProp(const std::string& propId);
    void ShowAreas();  // or no longer

private:
    std::vector<Handle<engine::Object>> outlines;
    map::IMapController* shown = nullptr;
    On memoryShort, created, failed;
};

struct MapToolsSystem : composition::SystemComposer {
    struct Needs {
        MainMapStateFactory& maps;
        map::IMapAreaDownloader& downloader;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES MapTools tools{needs.maps, needs.downloader, needs.analytics};
};

COMMAND("areas", "Lists the places of the map that are in memory") std::string ListAreas(const MapTools& tools);
COMMAND("areas.show", "Draws a frame round all that is seen of each place; once more takes them away") void ShowAreas(
    MapTools& tools);
COMMAND("choose", "Lets choose how a thing on the map looks: choose Fountain") std::string ChooseProp(
    MapTools& tools, const std::string& prop = {});

}  // namespace home
