#pragma once

// What a developer asks the running garden, and what it tells of its places.

#include "game/analytics/Events.h"
#include "game/home/HomeScreen.h"

namespace map {
class IMapAreaDownloader;
class PerformanceConfigGetter;
}  // namespace map

namespace home {

struct EVENT("areaDownloadFailed", "Map") AreaDownloadFailedEvent {
    DESCRIPTION("The area that failed to download") std::string AreaName;
    DESCRIPTION("The reason") std::string Error;
};

class MapTools {
public:
    MapTools(MainMapStateFactory& maps, map::IMapAreaDownloader& downloader, analytics::IAnalytics& analytics,
             const map::PerformanceConfigGetter& performance);

    std::string DescribeAreas() const;  // those in memory
    std::string ChooseProp(const std::string& propId, std::optional<int> look);
    void ShowAreas();  // or no longer
    void ShowOverlay(bool isShown);

private:
    const map::PerformanceConfigGetter& performance;
    std::vector<Handle<engine::Object>> outlines;
    map::IMapController* shown = nullptr;
    Fiber choice;  // while the map is on the screen
    On memoryShort, left, created, failed, drawing;
};

struct MapToolsSystem : composition::SystemComposer {
    struct Needs {
        MainMapStateFactory& maps;
        map::IMapAreaDownloader& downloader;
        analytics::IAnalytics& analytics;
        map::PerformanceConfigGetter& performance;
    } needs;
    PROVIDES MapTools tools{needs.maps, needs.downloader, needs.analytics, needs.performance};
};

COMMAND("areas", "Lists the places of the map that are in memory") std::string ListAreas(const MapTools& tools);
COMMAND("areas.show", "Draws a frame round all that is seen of each place; once more takes them away") void ShowAreas(
    MapTools& tools);
COMMAND("MapAreaSceneDebug.Show", "Show Scene info overlay") void ShowAreaOverlay(MapTools& tools);
COMMAND("MapAreaSceneDebug.Hide", "Hide Scene info overlay") void HideAreaOverlay(MapTools& tools);
ENUMVALUES("ChoosableProps") std::vector<std::string> ChoosableProps();  // of those that are on the map now
COMMAND("ChooseProp",
        "Choose a MapProp variation: ChooseProp Fountain. With its number it comes at once: ChooseProp Fountain 2")
std::string
ChooseProp(MapTools& tools, SCHEMAENUM("ChoosableProps") const std::string& prop = {}, std::optional<int> look = {});

}  // namespace home
