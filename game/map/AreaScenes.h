#pragma once

// A map is cut into areas, each a scene in a bundle of its own. They come when the camera sees them, or while it rests if there
// is room for them anyway, and stay as long as there is.
//
//     if (areas.IsAreaLoaded("Orchard")) …
//     On loaded{areas.SceneDidLoad, [this](Object& area) { … }};
//
// The build writes a database for each map, from its areas in assets/bundles.

#include "engine/base/Asset.h"
#include "engine/base/Math.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/Routine.h"
#include "game/map/Performance.h"

namespace content {
class DownloadRequestFactory;
class ExistenceQuerier;
}  // namespace content
namespace engine {
class AddedScene;
class Bundle;
class Object;
class PictureHaste;
class Texture;
}  // namespace engine

namespace map {

class MapCamera;

struct MapAreaSceneInfo {
    FIELD() std::string areaName;
    FIELD() content::AssetIdentifier assetBundleId;
    FIELD() Rect seenAt;              // all that is drawn of it, on the map's pictures
    FIELD() float videoRamUsage = 0;  // megabytes
    FIELD() std::vector<std::string> props;
};

// How far the camera may go on a map, and the name under which it remembers its place there.
struct MapBoundsInfo {
    std::string zoneId;
    Rect bounds;       // on the map's pictures
    Vec2 start{0, 0};  // what is seen first
    const std::string& MapId() const { return zoneId; }
};

class ASSET() MapAreaSceneDatabase : public engine::DataAsset {
public:
    FIELD() std::string mapID;
    FIELD() std::vector<MapAreaSceneInfo> areaScenes;
    FIELD() Rect bounds;

    const MapAreaSceneInfo* GetAreaByName(std::string_view areaName) const;
    MapBoundsInfo GetMapBoundsInfo() const { return {mapID, bounds}; }
};

// Fetches the bundles of the map.
class IMapAreaDownloader {
public:
    virtual ~IMapAreaDownloader() = default;
    Event<const content::AssetIdentifier&, const std::string&> DownloadError;  // and why
    virtual bool IsAreaDownloaded(const content::AssetIdentifier& area) const = 0;
    using Bundle = std::shared_ptr<engine::Bundle>;
    virtual Routine<Bundle> DownloadArea(content::AssetIdentifier area, std::function<void(float)> onProgress = {}) = 0;
    // It can't be shown: true if the next one will be another, see DownloadRequestFactory.
    virtual Routine<bool> Refuse(content::AssetIdentifier) { co_return false; }
};

class MapAreaDownloader final : public IMapAreaDownloader {
public:
    MapAreaDownloader(content::DownloadRequestFactory& requests, content::ExistenceQuerier& existence)
        : requests(requests), existence(existence) {}
    bool IsAreaDownloaded(const content::AssetIdentifier& area) const override;
    Routine<Bundle> DownloadArea(content::AssetIdentifier area, std::function<void(float)> onProgress) override;
    Routine<bool> Refuse(content::AssetIdentifier area) override;

private:
    content::DownloadRequestFactory& requests;
    content::ExistenceQuerier& existence;
};

// One area of the loaded map.
class MapAreaScene {
public:
    explicit MapAreaScene(const MapAreaSceneInfo& info) : Info(info) {}
    const MapAreaSceneInfo& Info;
    Event<float> LoadingProgressChanged;
    bool Visible() const { return isVisible; }
    bool IsLoaded() const { return root != nullptr; }
    bool IsLoading() const { return isLoading; }
    float LoadingProgress() const { return progress; }

private:
    friend class MapAreaSceneController;
    void SetProgress(float to);
    std::vector<Handle<engine::Texture>> Pictures() const;
    bool isVisible = false, isLoading = false;
    float progress = 0;
    std::shared_ptr<engine::Bundle> bundle;
    std::shared_ptr<engine::AddedScene> scene;
    std::shared_ptr<engine::PictureHaste> haste;  // until its pictures are there
    Handle<Object> root;
    Fiber fiber;
};

class MapAreaSceneController {
public:
    struct Services {
        IMapAreaDownloader& downloader;
        const PerformanceConfigGetter& performance;
        std::function<void(Object&)> areaLoaded, areaUnloads;  // before anybody else hears of it
    };
    explicit MapAreaSceneController(Services needs);
    ~MapAreaSceneController() { Unload(); }

    Event<Object&> SceneDidLoad, SceneWillUnload;  // the area's root
    Event<MapAreaScene&> SceneLoadingStarted, SceneLoadingEnded;
    Event<> MemoryShort;                             // what is seen needs more than there is for it
    Event<const std::string&> MapAreaAssetsDidLoad;  // the area's name; it looks as it should now

    void Initialize(MapCamera& camera);
    void Load(Handle<MapAreaSceneDatabase> database);
    void Unload();
    const MapAreaSceneDatabase* Database() const { return database.Get(); }

    // True while an area that the camera sees is on its way from the device; with the progress of the slowest.
    bool IsLoading(float* minProgress = nullptr) const;
    bool IsStreaming() const;  // anything is on its way
    int LoadsInProgress() const { return loads; }
    int DownloadsInProgress() const { return downloads; }
    bool IsAreaLoaded(std::string_view areaName) const;
    MapAreaScene* TryGetAreaSceneFromName(std::string_view areaName) const;
    void UnloadInvisibleAreas();  // memory is low

private:
    static constexpr float retryPause = 5;  // seconds
    void UpdateVisibilities();
    Routine<> KeepLoaded(MapAreaScene& area);
    Routine<> LoadArea(MapAreaScene& area);
    Routine<> LoadBundle(MapAreaScene& area);
    Routine<> LoadScene(MapAreaScene& area);
    void UnloadArea(MapAreaScene& area);
    void MakeRoom(float megabytes);
    bool MayComeAhead(const MapAreaScene& area) const;
    bool IsResting() const;  // the camera
    bool MaySoonBeSeen(const MapAreaScene& area) const;
    float Usage() const;

    const Services needs;
    Handle<MapCamera> camera;
    Handle<MapAreaSceneDatabase> database;
    std::vector<std::unique_ptr<MapAreaScene>> scenes;
    int downloads = 0, loads = 0;
    double lastMoved = 0;  // the camera
    bool isMemoryLow = false;
    On moved, lowMemory;
};

}  // namespace map
