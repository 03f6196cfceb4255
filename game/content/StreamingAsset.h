#pragma once

// A large asset that lies alone in a bundle of its own and is fetched when somebody needs it: a story's picture, the
// ground of a map, a character.
//
//     FIELD() StreamingAsset picture;                         // authored as the id of its bundle: "picture": "Letter"
//
//     picture.AssetChanged = [this] { frame.texture = picture.GetAsset<Texture>(); };
//     picture.Load();                                         // calls at once if it is there already
//     picture.Unload();                                       // or when the StreamingAsset goes away
//
// Until it has come, the resource of that name stands in for it, if there is one. All who use one id share one bundle;
// it is released with its last user, and what came from the web stays in the cache.

#include "engine/base/Asset.h"
#include "game/content/AssetBundleDownloader.h"

namespace content {

class DownloadController;

struct AssetReference {
    FIELD() std::string guid;
    bool IsValid() const { return !guid.empty(); }
};

class StreamingAsset {
public:
    StreamingAsset() = default;
    explicit StreamingAsset(std::string guid) : source{std::move(guid)} {}
    // A copy names the same asset, but has not loaded it.
    StreamingAsset(const StreamingAsset& other) : source(other.source), isLocal(other.isLocal) {}
    StreamingAsset& operator=(const StreamingAsset& other) {
        Unload();
        source = other.source;
        isLocal = other.isLocal;
        return *this;
    }

    FIELD() AssetReference source;
    FIELD() bool isLocal = false;  // comes with the game

    std::function<void()> AssetChanged;  // it has come, has gone, or is another one

    template <class T = engine::Asset> Handle<T> GetAsset() const { return dynamic_cast<T*>(Asset().Get()); }
    void Load();
    void Unload() { use.End(); }
    void StartDownload();  // into the cache only
    bool IsDownloaded() const;

private:
    Handle<engine::Asset> Asset() const;
    On use;
};

// What is known of one id: its bundle while somebody uses it, or its download.
class DownloadingAsset : public std::enable_shared_from_this<DownloadingAsset> {
public:
    DownloadingAsset(DownloadController& controller, const std::string& guid, bool isLocal);

    const Handle<engine::Asset>& Asset() const { return asset; }
    [[nodiscard]] On Load(std::function<void()> assetChanged);  // in use for as long as the result lives
    // The same in two steps, for who may let go of it as soon as he is told.
    [[nodiscard]] On Use(std::function<void()> assetChanged);
    void Begin();
    void Reload();
    Routine<std::string> Download(std::function<void(float)> onProgress);  // gives the error, or nothing

private:
    friend class DownloadController;
    struct User;
    void StartDownload();
    Routine<> DownloadAsset();
    void SetAsset(Handle<engine::Asset> to);
    void UnloadIfUnused();
    void UnloadAsset();

    DownloadController& controller;
    const AssetIdentifier identifier;
    const bool isLocal;
    Event<> changed;
    int users = 0;
    Handle<engine::Asset> asset;
    std::shared_ptr<engine::Bundle> bundle;
    float progress = 0;
    std::string lastError;
    Fiber runner;
};

class DownloadController {
public:
    DownloadController(const DownloadRequestFactory& requests, const ExistenceQuerier& existence)
        : requests(requests), existence(existence) {
        instance = this;
    }
    ~DownloadController() {
        if (instance == this) instance = nullptr;
    }
    DownloadController(const DownloadController&) = delete;
    // The latest one; assets that name others have no container.
    static DownloadController* Instance() { return instance; }

    static constexpr int MaxDownloads = 3;  // from the web at a time

    DownloadingAsset& Get(const std::string& guid, bool isLocal = false);
    Handle<engine::Asset> GetAsset(const std::string& guid) const;
    bool IsAssetCached(const std::string& guid) const;
    bool DoesAssetBundleExist(const std::string& guid) const { return existence.DoesAssetBundleExist({guid, {}}); }
    void ReloadAllAssets();  // those in use: other bundles are known now
    std::string DescribeLoadedAssets() const;

private:
    friend class DownloadingAsset;
    const DownloadRequestFactory& requests;
    const ExistenceQuerier& existence;
    int downloadsInProgress = 0;
    std::map<std::string, std::shared_ptr<DownloadingAsset>> assets;
    static inline DownloadController* instance = nullptr;
};

COMMAND("streamingAssets", "Lists the streaming assets that are loaded") std::string ListStreamingAssets();

}  // namespace content
