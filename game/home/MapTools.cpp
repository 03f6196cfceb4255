#include "game/home/MapTools.h"

#include "engine/render/Renderer.h"
#include "game/analytics/Analytics.h"
#include "game/map/ChooseProp.h"
#include "game/map/Definitions.h"
#include "game/map/Pictures.h"

namespace home {

MapTools::MapTools(MainMapStateFactory& maps, map::IMapAreaDownloader& downloader, analytics::IAnalytics& analytics)
    : created(maps.StateCreated,
              [this, &analytics](MainMapState& state) {
                  shown = &state;
                  memoryShort = On(state.GetMap().AreaSceneController.MemoryShort, [&analytics] {
                      analytics.LogEvent(
                          analytics::ClientErrorEvent{.errorName = "MapAreaSceneControllerFailedToUnloadEnough"});
                  });
              }),
      failed(downloader.DownloadError, [&analytics](auto& area, auto& error) {
          analytics.LogEvent(AreaDownloadFailedEvent{.AreaName = area.GetFilenameId(), .Error = error});
      }) {}

std::string MapTools::DescribeAreas() const {
    if (!shown) return "There is no map yet";
    auto& areas = shown->GetMap().AreaSceneController;
    std::string list;
    float sum = 0;
    if (auto* database = areas.Database())
        for (auto& info : database->areaScenes) {
            auto* area = areas.TryGetAreaSceneFromName(info.areaName);
            if (!area || (!area->IsLoaded() && !area->IsLoading())) continue;
            sum += info.videoRamUsage;
            list +=
                fmt::format("{}: {:.0f} MB{}{}\n", info.areaName, info.videoRamUsage, area->Visible() ? ", seen" : "",
                            area->IsLoaded() ? "" : fmt::format(", {:.0f} %", area->LoadingProgress() * 100));
        }
    return list + fmt::format("{} takes {:.0f} MB", shown->GetMap().CurrentMap, sum);
}

void MapTools::ShowAreas() {
    if (!outlines.empty()) {
        for (auto& one : std::exchange(outlines, {}))
            if (one) one->Destroy();
        return;
    }
    auto* database = shown ? shown->GetMap().AreaSceneController.Database() : nullptr;
    if (!database) return;
    static const Handle<engine::Material> white = new engine::Material();
    for (auto& area : database->areaScenes) {
        auto& object = engine::Object::Create("Bounds of " + area.areaName);
        object.layer = map::Map::Layer;
        const auto& view = map::ClientGameSetup::Get();
        const Rect& at = area.seenAt;
        object.transform.SetRotation(view.Rotation());
        object.transform.SetPosition(view.OnGround({at.x, at.y}));
        auto& frame = object.Add<engine::MeshRenderer>();
        constexpr float line = 8;
        for (const Rect& side : {Rect{0, 0, at.width, line}, Rect{0, at.height - line, at.width, line},
                                 Rect{0, 0, line, at.height}, Rect{at.width - line, 0, line, at.height}})
            frame.mesh.AddQuad(side, {0, 0, 1, 1}, engine::Pixel());
        frame.material = white;
        frame.sortingLayer = map::GetSortingLayer(map::MapZLayer::Overlay, false);
        outlines.emplace_back(object);
    }
}

std::string MapTools::ChooseProp(const std::string& propId) {
    auto* choosing = shown ? shown->GetChoosePropController() : nullptr;
    if (!choosing) return "The map is not on the screen";
    auto& areas = shown->GetMap().AreasService;
    if (auto* prop = areas.GetMapComponent<map::MapProp>(propId)) {
        FiberCtrl::Pool.Run(
            [=, this](this auto) -> Routine<> {
                co_await shown->GetUI().HideUI();
                co_await choosing->ChooseProp({.prop = *prop});
                co_await shown->GetUI().ShowUI();
            }(),
            false);
        return {};
    }
    std::string all = "One of:";
    for (auto* prop : areas.IterateComponents<map::MapProp>())
        if (prop->FirstPickableVariation()) all += " " + map::IdOf(*prop);
    return all;
}

std::string ListAreas(const MapTools& tools) { return tools.DescribeAreas(); }
void ShowAreas(MapTools& tools) { tools.ShowAreas(); }
std::string ChooseProp(MapTools& tools, const std::string& prop) { return tools.ChooseProp(prop); }

}  // namespace home
