#include "game/map/Map.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/graphics/PictureFile.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"

namespace map {

static const Category category = "Map";

// ---- The map ----

static void SetLayer(Object& area) {
    auto* own = area.Get<MapObjectCustomLayer>();
    area.SetLayerBelow(own ? own->customLayer : Map::Layer);
}

MapCamera& Map::MakeCamera(const Services& needs) {
    auto& setup = SproutworkSetup::Get();
    if (!setup.defaultObjectsTemplate) throw std::logic_error("The map's setup has no default objects");
    Object& objects = setup.defaultObjectsTemplate->Create();
    SetLayer(objects);
    auto* camera = objects.FindBelow<MapCamera>(engine::Inactive::Include);
    if (!camera) throw std::logic_error("The map's default objects have no camera");
    camera->SetStorage(needs.storage);
    needs.areas.AddArea(objects);
    return *camera;
}

Map::Map(Services needs)
    : AreasService(needs.areas),
      Props(needs.props),
      Camera(MakeCamera(needs)),
      PostProcess(*Camera.CachedCamera()),
      InputArea(MapInputArea::Create(*Camera.CachedCamera(), Camera.MaxOrthoSize)),
      CameraController(InputArea, Camera),
      ClickableManager(InputArea, Camera),
      TileRenderer(Camera),
      AreaSceneController({.downloader = needs.downloader,
                           .performance = needs.performance,
                           .areaLoaded = [this](Object& area) { AddArea(area); },
                           .areaUnloads = [this](Object& area) { RemoveArea(area); }}) {
    PostProcess.MapResolutionDownScale = needs.performance->MapResolutionDownScale;
    Log::Info("VistelMapLOD", [&] {
        const auto& chosen = needs.performance.Get();
        return fmt::format(
            "VISTEL MAP PERFORMANCE SETTINGS:\n MaxSimultaneousAreaLoads:{}\n MaxSimultaneousAreaDownloads:{}\n "
            "LimitToOneMapLoadingTaskAtATime:{}\n MapResolutionDownScale:{}",
            chosen.MaxSimultaneousAreaLoads, chosen.MaxSimultaneousAreaDownloads,
            TrueOrFalse(chosen.LimitToOneMapLoadingTaskAtATime), chosen.MapResolutionDownScale);
    });
    CameraController.SetEnabled(true);  // stops the map under a finger; the ClickableManager first sees how fast it was
    AreaSceneController.Initialize(Camera);
    Object* objects = &Camera.GetObject();
    while (objects->Parent()) objects = objects->Parent();
    InitializeMapComponents(*objects, this);
    Navigation.Unload();  // who waits for ways waits for the first map
    SetVisible(false);
}

void Map::SetVisible(bool visible) {
    isVisible = visible;
    AreasService.SetVisible(visible);
    TileRenderer.SetVisible(visible);
}

bool Map::IsLoading(float& progress) const {
    return AreaSceneController.IsLoading(&progress) || IsGroundComing || !TileRenderer.IsComplete();
}

// By the real clock: frames are long meanwhile, and game time counts only a part of them.
Routine<> Map::WaitForAreas(float mostSeconds, std::function<void(float)> onProgress) const {
    float progress = 0, highest = 0;
    const double start = engine::Clock::RealTime();
    for (; (IsLoading(progress) || engine::HasScreenHoles()) && engine::Clock::RealTime() - start < mostSeconds;
         co_await Frame{}) {
        highest = std::max(highest, progress);
        if (onProgress) onProgress(highest);
    }
}

void Map::SetInteractionEnabled(bool enabled) {
    InputArea.SetEnabled(enabled);
    ClickableManager.Enabled = enabled;
    CameraController.SetEnabled(enabled);
}

void Map::AddArea(Object& area) {
    SetLayer(area);
    if (auto* place = area.Get<MapArea>()) place->SetOpen(place->isOpen);
    InitializeMapComponents(area, this);
    AreasService.AddArea(area);
    Props.AddArea(area);
    ClickableManager.AddArea(area);
    for (auto* thing : area.FindAllBelow<MapDisablable>(engine::Inactive::Include))
        if (const auto known = switched.find(IdOf(*thing)); known != switched.end()) thing->Switch(known->second);
    area.SetActive(isVisible);
}

void Map::Switch(const std::string& id, bool isOn) {
    switched[id] = isOn;
    if (auto* thing = AreasService.GetMapComponent<MapDisablable>(id)) thing->Switch(isOn);
}

void Map::RemoveArea(Object& area) {
    Props.RemoveArea(area);
    AreasService.RemoveArea(area);
}

// ---- Loading ----

void MapLoader::LoadRootObjects(const std::string& mapId) {
    const auto database = assets.LoadAsset<RootObjectsDatabase>();
    if (!database) return;
    for (auto& [mapID, object] : database->rootObjects)
        if (object && (mapID.empty() || mapID == mapId)) {
            Object& made = object->Create();
            rootObjects.emplace_back(made);
            map.AddArea(made);
        }
}

Routine<> MapLoader::LoadGround(std::string mapId) {
    const content::AssetIdentifier bundle{GroundOf(mapId), {}};
    map.IsGroundComing = downloader.IsAreaDownloaded(bundle);
    OnExit came{[this] { map.IsGroundComing = false; }};
    map.TileRenderer.Load(co_await downloader.DownloadArea(bundle));
}

// Without a line it can't come now, but people play on. Without any network it is not even asked for: each failure is told.
Routine<> MapLoader::KeepAskingForGround(std::string mapId) {
    constexpr float pause = 5;  // seconds, as for places
    while (!map.TileRenderer.IsLoaded()) {
        co_await Wait{pause};
        if (engine::Phone::Get().Reachability() != 0 || downloader.IsAreaDownloaded({GroundOf(mapId), {}}))
            co_await LoadGround(mapId);
    }
}

void MapLoader::Empty() {
    ground.Terminate();
    map.CurrentMap.clear();
    map.switched.clear();
    for (auto& object : std::exchange(rootObjects, {}))
        if (object) {
            map.RemoveArea(*object);
            object->Destroy();
        }
    map.AreaSceneController.Unload();
    map.TileRenderer.Unload();
    map.Navigation.Unload();
    engine::Resources::UnloadUnused();
}

Routine<> MapLoader::LoadMap(std::string mapId) {
    while (isBusy) co_await Frame{};
    if (map.CurrentMap == mapId) co_return;
    if (!map.CurrentMap.empty()) co_await UnloadMap();
    isBusy = true;
    bool isWhole = false;
    OnExit end{[&] {
        isBusy = false;
        if (!isWhole) Empty();  // cut short: the next one begins anew
    }};
    const auto database =
        co_await assets.LoadAssetAsync<MapAreaSceneDatabase>(content::NameOf<MapAreaSceneDatabase>(mapId));
    if (!database) Log::Error(category, "There is no map '{}'", mapId);
    map.CurrentMap = mapId;
    map.CurrentBounds = database ? database->GetMapBoundsInfo() : MapBoundsInfo{mapId};
    if (const auto setup = assets.LoadAsset<MapsSetup>())
        if (auto* definition = setup->GetMapDefinition(mapId)) map.CurrentBounds.start = definition->start;
    const auto collisions =
        co_await assets.LoadAssetAsync<MapCollisionsAsset>(content::NameOf<MapCollisionsAsset>(mapId));
    map.Navigation.Load(collisions ? *collisions : MapCollisionsAsset());
    co_await LoadGround(mapId);
    ground.Start(KeepAskingForGround(mapId));
    map.Camera.SwitchMap(map.CurrentBounds);
    LoadRootObjects(mapId);
    map.AreaSceneController.Load(database);
    isWhole = true;
    MapLoaded.Raise(mapId);
}

Routine<> MapLoader::UnloadMap() {
    while (isBusy) co_await Frame{};
    Empty();
    MapUnloaded.Raise();
}

}  // namespace map
