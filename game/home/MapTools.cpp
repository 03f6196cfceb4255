#include "game/home/MapTools.h"

#include "engine/graphics/Device.h"
#include "engine/render/Overlay.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Texts.h"
#include "game/map/ChooseProp.h"
#include "game/map/Definitions.h"
#include "game/map/Pictures.h"

namespace home {

MapTools::MapTools(MainMapStateFactory& maps, map::IMapAreaDownloader& downloader, analytics::IAnalytics& analytics,
                   const map::PerformanceConfigGetter& performance)
    : performance(performance),
      created(maps.StateCreated,
              [this, &analytics](MainMapState& state) {
                  shown = &state;
                  left = On(state.MainScreenLost, [this] { choice.Terminate(); });
                  memoryShort = On(state.GetMap().AreaSceneController.MemoryShort, [&analytics] {
                      analytics.LogEvent(
                          analytics::ClientErrorEvent{.errorName = "MapAreaSceneControllerFailedToUnloadEnough"});
                  });
              }),
      failed(downloader.DownloadError, [&analytics](auto& area, auto& error) {
          analytics.LogEvent(AreaDownloadFailedEvent{.AreaName = area.GetFilenameId(), .Error = error});
      }) {}

static double Rounded(float number) { return std::round(static_cast<double>(number) * 100) / 100; }

std::string MapTools::DescribeAreas() const {
    if (!shown) return "There is no map yet";
    auto& areas = shown->GetMap().AreaSceneController;
    std::string list;
    float sum = 0, seen = 0;
    int countSeen = 0;
    if (auto* database = areas.Database())
        for (auto& info : database->areaScenes) {
            auto* area = areas.TryGetAreaSceneFromName(info.areaName);
            if (!area || (!area->IsLoaded() && !area->IsLoading())) continue;
            sum += info.videoRamUsage;
            if (area->Visible()) {
                ++countSeen;
                seen += info.videoRamUsage;
            }
            list += fmt::format(
                "\n   {} : {}mb - Visible:{} {}", info.areaName, Rounded(info.videoRamUsage),
                TrueOrFalse(area->Visible()),
                area->IsLoaded() ? "(Loaded)" : fmt::format("(Loading) {:.0f}%", area->LoadingProgress() * 100));
        }
    const float most = performance.MaximumMemory();
    return fmt::format(
        "Scenes {}mb / {}mb ({}%)\nCurrent Database:{}\nVisible Scenes:{}\nVisible Memory:{}\n"
        "Streaming:{} Areas loads:{} Areas downloading:{}\nScenes:{}",
        Rounded(sum), Rounded(most), most > 0 ? Rounded(sum / most * 100) : 0, shown->GetMap().CurrentMap, countSeen,
        Rounded(seen), TrueOrFalse(areas.IsStreaming()), areas.LoadsInProgress(), areas.DownloadsInProgress(), list);
}

void MapTools::ShowOverlay(bool isShown) {
    using engine::Overlay;
    drawing = isShown ? On(Overlay::Drawing,
                           [this] {
                               constexpr float height = 16;
                               const Vec2 place = engine::Device::ScreenSize() * Vec2(0.05f, 0.1f);
                               const std::string text = DescribeAreas();
                               const Vec2 size = Overlay::Measure(text, height);
                               Overlay::Box({place.x, place.y, size.x, size.y}, {0.2f, 0.2f, 0.2f, 0.6f});
                               Overlay::Text(place, text, height);
                           })
                      : On();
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

std::string MapTools::ChooseProp(const std::string& propId, std::optional<int> look) {
    auto* choosing = shown ? shown->GetChoosePropController() : nullptr;
    if (!choosing) return "The map is not on the screen";
    auto& areas = shown->GetMap().AreasService;
    if (auto* prop = areas.GetMapComponent<map::MapProp>(propId)) {
        if (look) {
            if (!prop->SetCurrentVariation(*look)) return fmt::format("It has no look {}", *look);
            FiberCtrl::Pool.Run(prop->WaitForBuildAnimation(), true);
            return {};
        }
        choice.Start([=, this](this auto) -> Routine<> {
            co_await shown->GetUI().HideUI();
            co_await choosing->ChooseProp({.prop = *prop});
            co_await shown->GetUI().ShowUI();
        }());
        return {};
    }
    return fmt::format("One of: {}", fmt::join(ChoosableProps(), " "));
}

std::vector<std::string> ChoosableProps() {
    std::vector<std::string> ids;
    for (auto* prop : engine::Scene::FindAll<map::MapProp>())
        if (prop->FirstPickableVariation() && !map::IdOf(*prop).empty()) ids.push_back(map::IdOf(*prop));
    return ids;
}

std::string ListAreas(const MapTools& tools) { return tools.DescribeAreas(); }
void ShowAreas(MapTools& tools) { tools.ShowAreas(); }
void ShowAreaOverlay(MapTools& tools) { tools.ShowOverlay(true); }
void HideAreaOverlay(MapTools& tools) { tools.ShowOverlay(false); }
std::string ChooseProp(MapTools& tools, const std::string& prop, std::optional<int> look) {
    return tools.ChooseProp(prop, look);
}

}  // namespace home
