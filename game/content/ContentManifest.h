#pragma once

// The content manifest: one bundle with the databases of the story and the map, by which all else of them is found.
//
//     auto tasks = assets.LoadAsset<TaskInfoDatabase>();                          // "TaskInfoDatabase.asset"
//     auto tiles = co_await assets.LoadAssetAsync<MapTileDatabase>(NameOf<MapTileDatabase>(mapId));
//
// Names are looked up without folder and extension; what is missing is none. Each asset is read once. The bundle comes
// with the game, from assets/bundles/ExternalAssets_StoryContent_ContentManifest.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/AssetLoader.h"
#include "game/foundation/Constants.h"

namespace content {

// The asset of a class, or that of the class for one map or character.
template <class T> std::string NameOf(std::string_view of = {}) {
    return of.empty() ? fmt::format("{}.asset", TypeOf<T>.Name()) : fmt::format("{}_{}.asset", TypeOf<T>.Name(), of);
}

class IVistelAssetLoader {
public:
    virtual ~IVistelAssetLoader() = default;

    template <class T> Handle<T> LoadAsset(const std::string& name = NameOf<T>()) {
        return dynamic_cast<T*>(Load(TypeOf<T>, name).Get());
    }
    // The same without stopping the game meanwhile.
    template <class T> Routine<Handle<T>> LoadAssetAsync(std::string name = NameOf<T>()) {
        const Handle<engine::Asset> asset = co_await LoadAsync(&TypeOf<T>, std::move(name));
        co_return dynamic_cast<T*>(asset.Get());
    }

protected:
    virtual Handle<engine::Asset> Load(const Type& type, const std::string& name) = 0;
    virtual Routine<Handle<engine::Asset>> LoadAsync(const Type* type, std::string name) {
        co_return Load(*type, name);
    }
};

// Assets that a test or a tool has made.
class AuthoredAssets : public IVistelAssetLoader {
public:
    template <class T> T& Add(const std::string& name = NameOf<T>()) {
        auto made = std::make_unique<T>();
        T& asset = *made;
        asset.name = name.substr(0, name.find('.'));
        assets[name] = std::move(made);
        return asset;
    }

protected:
    Handle<engine::Asset> Load(const Type&, const std::string& name) override {
        auto found = assets.find(name);
        return found == assets.end() ? nullptr : found->second.get();
    }

private:
    std::map<std::string, std::unique_ptr<engine::Asset>> assets;
};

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
    ~BundleAssetLoader() override { Reset(); }
    void Reset();  // forgets everything; the next load opens the bundle that is current then

protected:
    Handle<engine::Asset> Load(const Type& type, const std::string& name) override;
    Routine<Handle<engine::Asset>> LoadAsync(const Type* type, std::string name) override;

private:
    engine::Bundle* OpenBundle();
    Handle<AssetBundleUrlDatabase> UrlDatabase() const;

    const Open open;
    const std::vector<IUrlDatabaseObserver*> observers;
    std::shared_ptr<engine::Bundle> bundle;
    std::map<std::string, Handle<engine::Asset>> loaded;  // by the name as asked; none too
};

// Events that depend on what the story and the map are made of.
struct EVENT() BasicManifestEvent : analytics::BasicEvent {
    std::string ContentManifestFilename, ContentManifestUrl, ContentManifestRevision;
};

struct VistelContentManifestSystem : composition::SystemComposer {
    static constexpr auto EmbeddedBundle = "ExternalAssets_StoryContent_ContentManifest.assetbundle";
    struct Needs {
        UrlDatabaseRegistry& urlDatabaseRegistry;
        analytics::IAnalytics& analytics;
        IBuildProperties& build;
    } needs;
    UrlDatabaseRegistrator registrator{needs.urlDatabaseRegistry};
    PROVIDES BundleAssetLoader assetLoader{
        [] { return engine::Bundle::Open(engine::Bundle::Packaged(EmbeddedBundle)); }, {&registrator}};
    composition::Step events{[this] {
        needs.analytics.RegisterDecorator<BasicManifestEvent>([this](auto& event) {
            event.ContentManifestFilename = EmbeddedBundle;
            event.ContentManifestUrl = engine::Bundle::Packaged(EmbeddedBundle);
            event.ContentManifestRevision = std::to_string(needs.build.GetBuildId());
        });
    }};
};
using VistelContentManifestSystemBuilder = VistelContentManifestSystem;

}  // namespace content
