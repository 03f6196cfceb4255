#pragma once

// The content manifest: one bundle with the databases of the story and the map, by which all else of them is found.
//
//     auto tasks = assets.LoadAsset<TaskInfoDatabase>();                          // "TaskInfoDatabase.asset"
//     auto tiles = co_await assets.LoadAssetAsync<MapTileDatabase>(NameOf<MapTileDatabase>(mapId));
//
// Names are looked up without folder and extension; what is missing is none. Each asset is read once. The bundle comes
// with the game, from assets/bundles/ExternalAssets_StoryContent_ContentManifest. A newer one may be listed as
// "ContentManifest": it takes over while the screen changes (ContentManifestTransition), or at the next start.

#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetIdentifier.h"
#include "game/content/BundleDatabases.h"
#include "game/content/UpdateableBundle.h"
#include "game/content/VistelAssetLoader.h"
#include "game/foundation/Constants.h"
#include "game/foundation/HookList.h"

namespace foundation {
class FullScreenManager;
class ILocalStorage;
class ILocalStorageString;
struct ChangeInfo;
}  // namespace foundation

namespace content {

// Who is told of the manifest's own list of bundles.
class IUrlDatabaseObserver {
public:
    virtual ~IUrlDatabaseObserver() = default;
    virtual void HandleUrlDatabaseLoaded(AssetBundleUrlDatabase& database) = 0;
    virtual void HandleUrlDatabaseUnloaded(AssetBundleUrlDatabase& database) = 0;
};

class UrlDatabaseRegistrator : public IUrlDatabaseObserver {
public:
    explicit UrlDatabaseRegistrator(UrlDatabaseRegistry& registry) : registry(registry) {}
    void HandleUrlDatabaseLoaded(AssetBundleUrlDatabase& database) override { registry.RegisterDatabase(database); }
    void HandleUrlDatabaseUnloaded(AssetBundleUrlDatabase& database) override { registry.UnregisterDatabase(database); }

private:
    UrlDatabaseRegistry& registry;
};

// Opens the bundle at the first load.
class BundleAssetLoader : public IVistelAssetLoader {
public:
    using Open = std::function<std::shared_ptr<engine::Bundle>()>;
    BundleAssetLoader(Open open, std::vector<IUrlDatabaseObserver*> observers)
        : open(std::move(open)), observers(std::move(observers)) {}
    // The next load opens the bundle that is current then. What somebody still holds of the former one stays true.
    void Reset();

protected:
    Handle<engine::Asset> Load(const Type& type, const std::string& name) override;
    Routine<Handle<engine::Asset>> LoadAsync(const Type* type, std::string name) override;

private:
    engine::Bundle* OpenBundle();
    Handle<AssetBundleUrlDatabase> UrlDatabase() const;

    const Open open;
    const std::vector<IUrlDatabaseObserver*> observers;
    struct Content {
        std::shared_ptr<engine::Bundle> bundle;
        std::map<std::string, Handle<engine::Asset>> loaded;  // by the name as asked; none too
    };
    Content content;
    std::vector<Content> former;
};

// ---- Which one is used ----

struct DevicePrefsState {
    KEY("enableDownloadedBundles") bool EnableDownloadedBundles = false;
};

class BundleLocator : public UpdateableBundle {
public:
    static constexpr auto EmbeddedBundle = "ExternalAssets_StoryContent_ContentManifest.assetbundle";
    static constexpr auto DownloadedBundle = "ContentManifest";
    BundleLocator(ManualAssetBundlesHandler& listed, AssetBundleDownloader& downloader, ILocalStorage& storage);

    // For good: the player has come to content that did not come with the game.
    void EnableDownloadedManifests();

    // Throws if it lacks a database that the game's own has, or has one that this game can't read.
    void Check(engine::Bundle& manifest) const override;

private:
    const std::shared_ptr<ILocalStorageString> stored;
};

// While nobody sees the screen. Whoever holds what came from the manifest drops it in the first hook, and gets it anew in
// the second.
class ContentManifestTransition {
public:
    ContentManifestTransition(BundleLocator& locator, BundleAssetLoader& assets, FullScreenManager& screens);

    std::function<bool(const ChangeInfo&)> CanApplyNewManifestOnTransition;  // never, until somebody says so
    HookList<> NewManifestWillLoad, NewManifestLoaded;

private:
    Routine<> Apply(ChangeInfo change);
    BundleLocator& locator;
    BundleAssetLoader& assets;
    On midChange;
};

// By which people know a manifest again. The game's own needs none.
class ASSET() ManifestRevisionAsset : public engine::DataAsset {
public:
    FIELD() std::string revision;
};

// Events that depend on what the story and the map are made of.
struct EVENT() BasicManifestEvent {
    DESCRIPTION("Name of assetbundle containing content manifest") std::string ContentManifestFilename;
    DESCRIPTION("URL of assetbundle containing content manifest") std::string ContentManifestUrl;
    DESCRIPTION("Revision of the build used to generate the content manifest") std::string ContentManifestRevision;
};

class ContentRevision {
public:
    ContentRevision(const BundleLocator& locator, BundleAssetLoader& assets, std::string ownRevision)
        : locator(locator), assets(assets), ownRevision(std::move(ownRevision)) {}
    std::string Get() const;
    std::string Describe() const;  // with the file that it came in

private:
    const BundleLocator& locator;
    BundleAssetLoader& assets;
    const std::string ownRevision;
};

struct VistelContentManifestSystem : composition::SystemComposer {
    struct Needs {
        UrlDatabaseRegistry& urlDatabaseRegistry;
        analytics::IAnalytics& analytics;
        IBuildProperties& build;
        ManualAssetBundlesHandler& bundles;
        AssetBundleDownloader& downloader;
        ILocalStorage& storage;
        FullScreenManager& screens;
    } needs;
    UrlDatabaseRegistrator registrator{needs.urlDatabaseRegistry};
    PROVIDES BundleLocator locator{needs.bundles, needs.downloader, needs.storage};
    PROVIDES BundleAssetLoader assetLoader{[this] { return locator.Open(); }, {&registrator}};
    PROVIDES ContentManifestTransition transition{locator, assetLoader, needs.screens};
    PROVIDES ContentRevision revision{locator, assetLoader, std::to_string(needs.build.GetBuildId())};
    composition::Step events{[this] { DescribeInEvents(); }};
    void DescribeInEvents() const;
};

}  // namespace content
