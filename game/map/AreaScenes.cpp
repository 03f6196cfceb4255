#include "game/map/AreaScenes.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/graphics/PictureFile.h"
#include "engine/scene/AddedScene.h"
#include "engine/scene/Application.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/foundation/Logging.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"
#include "game/ui/Sprite.h"

namespace map {

static const Category category = "MapAreas";

const MapAreaSceneInfo* MapAreaSceneDatabase::GetAreaByName(std::string_view areaName) const {
    auto found = std::ranges::find(areaScenes, areaName, &MapAreaSceneInfo::areaName);
    return found == areaScenes.end() ? nullptr : &*found;
}

// ---- Bundles ----

bool MapAreaDownloader::IsAreaDownloaded(const content::AssetIdentifier& area) const {
    return existence.DoesAssetBundleExist(area) && existence.IsAssetBundleCached(area);
}

Routine<IMapAreaDownloader::Bundle> MapAreaDownloader::DownloadArea(content::AssetIdentifier area,
                                                                    std::function<void(float)> onProgress) {
    if (!existence.DoesAssetBundleExist(area)) {
        DownloadError.Raise(area, "No such bundle is known");
        co_return nullptr;
    }
    const auto request = requests.CreateRequest(area);
    const auto result = co_await request.Download(std::move(onProgress));
    if (!result.Success()) DownloadError.Raise(area, result.error);
    co_return result.assetBundle;
}

Routine<bool> MapAreaDownloader::Refuse(content::AssetIdentifier area) { return requests.Refuse(std::move(area)); }

// ---- One area ----

// For the live profiler: how long this takes with each place.
static ProfiledStretch Profiled(const std::string& what, const MapAreaScene& area) {
    const std::string file = area.Info.assetBundleId.GetFilenameId();
    return {what, file, what, what + "_" + file};
}

void MapAreaScene::SetProgress(float to) {
    progress = to;
    LoadingProgressChanged.Raise(to);
}

std::vector<Handle<engine::Texture>> MapAreaScene::Pictures() const {
    auto* place = root ? root->Get<MapArea>() : nullptr;
    return place && place->atlas ? place->atlas->textures : std::vector<Handle<engine::Texture>>();
}

// Those that it shows and that lie on no page: else the first look at the garden would wait for all of them.
static Routine<> LoadFurtherPictures(const MapArea& place) {
    const auto bundle = place.bundle;
    const auto files = place.FilesInUse();
    for (auto& file : files) co_await bundle->LoadAsync<engine::Texture>(file);
}

Routine<> MapAreaSceneController::KeepLoaded(MapAreaScene& area) {
    for (;; co_await Frame{}) {
        if (!area.IsLoaded() && (area.isVisible || MayComeAhead(area))) {
            co_await LoadArea(area);
            if (isMemoryLow && !area.isVisible) UnloadArea(area);
            MakeRoom(0);  // the player may have gone on meanwhile
            if (area.IsLoaded()) co_await LoadFurtherPictures(*area.root->Get<MapArea>());
        }
        if (area.IsLoaded() && area.root->IsActive() && MaySoonBeSeen(area)) engine::ExpectPictures(area.Pictures());
        if (area.haste && std::ranges::none_of(area.Pictures(), [](auto& one) { return one && one->isArriving; }))
            area.haste = nullptr;
    }
}

// While the player looks there it goes on until it has come, so that its place says all the time that it is on its way.
Routine<> MapAreaSceneController::LoadArea(MapAreaScene& area) {
    MakeRoom(area.Info.videoRamUsage);  // as long as it does not count itself
    area.isLoading = true;
    area.SetProgress(0);
    SceneLoadingStarted.Raise(area);
    OnExit ended{[&] {
        area.isLoading = false;
        SceneLoadingEnded.Raise(area);
    }};
    do {
        co_await LoadBundle(area);
        if (area.bundle) co_await LoadScene(area);
        if (area.IsLoaded()) co_return;
        const auto unusable = std::exchange(area.bundle, nullptr);
        if (unusable) unusable->Unload(true);
        area.SetProgress(0);
        if (unusable && co_await needs.downloader.Refuse(area.Info.assetBundleId)) continue;
        do {  // without a network it could only fail again, and each failure is told
            co_await Wait{retryPause};
        } while (area.isVisible && engine::Phone::Get().Reachability() == 0 &&
                 !needs.downloader.IsAreaDownloaded(area.Info.assetBundleId));
    } while (area.isVisible);
}

Routine<> MapAreaSceneController::LoadBundle(MapAreaScene& area) {
    const int most = std::max(needs.performance->MaxSimultaneousAreaDownloads, 0);
    while (needs.performance->LimitToOneMapLoadingTaskAtATime
               ? IsStreaming()
               : downloads > most && !needs.downloader.IsAreaDownloaded(area.Info.assetBundleId))
        co_await Frame{};
    ++downloads;
    OnExit done{[&] { --downloads; }};
    // What lies on the device comes at once, and then tells how far it is in memory.
    const bool isOnDevice = needs.downloader.IsAreaDownloaded(area.Info.assetBundleId);
    area.bundle = co_await needs.downloader.DownloadArea(area.Info.assetBundleId, [&](float part) {
        if (!isOnDevice) area.SetProgress(part);
    });
}

// The large pictures of which all others are cut.
static std::vector<std::string> PagesOf(engine::Bundle& bundle) {
    auto paths = bundle.List();
    std::erase_if(paths, [&](auto& path) {
        return path.contains('/') || path.starts_with("Scenes") || !bundle.ReadFile(path, ".json");
    });
    return paths;
}

Routine<> MapAreaSceneController::LoadScene(MapAreaScene& area) {
    const int most = needs.performance->MaxSimultaneousAreaLoads;
    while (needs.performance->LimitToOneMapLoadingTaskAtATime ? IsStreaming() : most > 0 && loads >= most)
        co_await Frame{};
    const auto loading = Profiled("LoadMapArea", area);
    ++loads;
    OnExit done{[&] { --loads; }};
    const auto haste =
        needs.performance->EnableHighPriorityBackgroundLoading ? std::make_shared<engine::PictureHaste>() : nullptr;
    {  // These first and in the background, or else the scene would read them at once.
        const auto reading = Profiled("LoadMapAreaAtlases", area);
        const auto pages = PagesOf(*area.bundle);
        for (size_t i = 0; i < pages.size(); ++i) {
            co_await area.bundle->LoadAsync<engine::Texture>(pages[i]);
            area.SetProgress(std::max(area.progress, static_cast<float>(i + 1) / static_cast<float>(pages.size() + 1)));
        }
    }
    const auto names = area.bundle->Scenes();
    auto scene =
        names.empty() ? nullptr : engine::AddedScene::Load(area.bundle, names[0].substr(names[0].rfind('/') + 1));
    if (scene) co_await scene;
    auto* root = scene && scene->IsLoaded() ? scene->Root()->FindBelow<MapArea>(engine::Inactive::Include) : nullptr;
    if (!root) {
        Log::Error(category, "'{}' has no area", area.Info.areaName);
        if (scene) scene->Unload();
        co_return;
    }
    area.scene = scene;
    root->bundle = area.bundle;
    area.root = root->GetObject();
    area.haste = haste;
    area.SetProgress(1);
    needs.areaLoaded(*area.root);
    SceneDidLoad.Raise(*area.root);
    MapAreaAssetsDidLoad.Raise(area.Info.areaName);
}

void MapAreaSceneController::UnloadArea(MapAreaScene& area) {
    if (area.root) {
        SceneWillUnload.Raise(*area.root);
        needs.areaUnloads(*area.root);
    }
    area.root = nullptr;
    if (auto scene = std::exchange(area.scene, nullptr)) scene->Unload();
    if (auto bundle = std::exchange(area.bundle, nullptr)) bundle->Unload(true);
}

// ---- All of them ----

MapAreaSceneController::MapAreaSceneController(Services needs)
    : needs(std::move(needs)), lowMemory(engine::Application::LowMemory, [this] {
          isMemoryLow = true;
          UnloadInvisibleAreas();
          engine::Resources::UnloadUnused();
      }) {}

void MapAreaSceneController::Initialize(MapCamera& seenBy) {
    camera = seenBy;
    moved = On(camera->Moved, [this] {
        lastMoved = engine::Clock::Time();
        UpdateVisibilities();
    });
}

void MapAreaSceneController::Load(Handle<MapAreaSceneDatabase> loaded) {
    Unload();
    database = loaded;
    if (!database) return;
    for (auto& info : database->areaScenes) scenes.push_back(std::make_unique<MapAreaScene>(info));
    UpdateVisibilities();
    for (auto& scene : scenes) scene->fiber.Start(KeepLoaded(*scene));
}

void MapAreaSceneController::Unload() {
    for (auto& scene : scenes) {
        scene->fiber.Terminate();
        UnloadArea(*scene);
    }
    scenes.clear();
    database = nullptr;
}

void MapAreaSceneController::UpdateVisibilities() {
    if (camera)
        for (auto& scene : scenes) scene->isVisible = camera->Sees(scene->Info.seenAt);
}

float MapAreaSceneController::Usage() const {
    float sum = 0;
    for (auto& scene : scenes)
        if (scene->IsLoaded() || scene->IsLoading()) sum += scene->Info.videoRamUsage;
    return sum;
}

// Those that are furthest away go first. What the camera sees stays, whatever it takes.
void MapAreaSceneController::MakeRoom(float megabytes) {
    const float most = needs.performance.MaximumMemory();
    const Vec2 middle = camera ? camera->View().Center() : Vec2(0);
    while (Usage() + megabytes > most) {
        MapAreaScene* furthest = nullptr;
        auto distance = [&](auto& scene) { return glm::distance(scene.Info.seenAt.Center(), middle); };
        for (auto& scene : scenes)
            if (scene->IsLoaded() && !scene->isVisible && (!furthest || distance(*scene) > distance(*furthest)))
                furthest = scene.get();
        if (!furthest) {
            if (megabytes > 0 && needs.performance.TellsIfMemoryIsShort()) MemoryShort.Raise();
            return;
        }
        UnloadArea(*furthest);
    }
}

bool MapAreaSceneController::IsResting() const {
    constexpr double rest = 0.6;  // seconds
    return engine::Clock::Time() - lastMoved > rest;
}

// Its pictures need some frames to come back, and a map that is dragged goes far in them.
bool MapAreaSceneController::MaySoonBeSeen(const MapAreaScene& area) const {
    const float reach = IsResting() ? 100 : 600;
    const Rect& place = area.Info.seenAt;
    return camera &&
           camera->Sees({place.x - reach, place.y - reach, place.width + 2 * reach, place.height + 2 * reach});
}

// An area that arrives takes a moment of the main thread, which shows while the map moves. One at a time, from the device.
bool MapAreaSceneController::MayComeAhead(const MapAreaScene& area) const {
    return !isMemoryLow && !IsStreaming() && IsResting() &&
           Usage() + area.Info.videoRamUsage <= needs.performance.MaximumMemory() &&
           needs.downloader.IsAreaDownloaded(area.Info.assetBundleId);
}

void MapAreaSceneController::UnloadInvisibleAreas() {
    for (auto& scene : scenes)
        if (scene->IsLoaded() && !scene->isVisible) UnloadArea(*scene);
}

bool MapAreaSceneController::IsLoading(float* minProgress) const {
    if (minProgress) *minProgress = 1;
    bool isLoading = false;
    for (auto& scene : scenes) {
        if (scene->isVisible && scene->IsLoaded())
            isLoading |= std::ranges::any_of(scene->Pictures(),
                                             [](auto& one) { return one && (IsPictureAway(*one) || one->isArriving); });
        if (!scene->isVisible || scene->IsLoaded() || !needs.downloader.IsAreaDownloaded(scene->Info.assetBundleId))
            continue;
        isLoading = true;
        if (minProgress) *minProgress = std::min(*minProgress, scene->progress);
    }
    return isLoading;
}

bool MapAreaSceneController::IsStreaming() const { return downloads > 0 || loads > 0; }

MapAreaScene* MapAreaSceneController::TryGetAreaSceneFromName(std::string_view areaName) const {
    for (auto& scene : scenes)
        if (scene->Info.areaName == areaName) return scene.get();
    return nullptr;
}

bool MapAreaSceneController::IsAreaLoaded(std::string_view areaName) const {
    auto* scene = TryGetAreaSceneFromName(areaName);
    return scene && scene->IsLoaded();
}

}  // namespace map
