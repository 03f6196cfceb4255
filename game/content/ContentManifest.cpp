#include "game/content/ContentManifest.h"

#include "engine/assets/Bundle.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/persistence/Saved.h"

namespace content {

namespace {

std::string InternalName(std::string_view name) {
    name.remove_prefix(name.rfind('/') + 1);
    return std::string(name.substr(0, name.rfind('.')));
}

}  // namespace

engine::Bundle* BundleAssetLoader::OpenBundle() {
    if (content.bundle) return content.bundle.get();
    content.bundle = open();
    if (auto database = UrlDatabase())
        for (auto* observer : observers) observer->HandleUrlDatabaseLoaded(*database);
    return content.bundle.get();
}

Handle<AssetBundleUrlDatabase> BundleAssetLoader::UrlDatabase() const {
    return content.bundle ? content.bundle->Load<AssetBundleUrlDatabase>(InternalName(NameOf<AssetBundleUrlDatabase>()))
                          : nullptr;
}

Handle<engine::Asset> BundleAssetLoader::Load(const Type& type, const std::string& name) {
    if (auto found = content.loaded.find(name); found != content.loaded.end()) return found->second;
    auto* from = OpenBundle();
    return content.loaded[name] = from ? from->AssetSource::Load(type, InternalName(name)) : nullptr;
}

Routine<Handle<engine::Asset>> BundleAssetLoader::LoadAsync(const Type* type, std::string name) {
    if (auto found = content.loaded.find(name); found != content.loaded.end()) co_return found->second;
    if (!OpenBundle()) co_return nullptr;
    const auto from = content.bundle;
    auto request = std::make_shared<engine::AssetRequest>(from, *type, InternalName(name));
    co_await request;
    const auto asset = request->Get<engine::Asset>();
    if (from == content.bundle) content.loaded[name] = asset;  // else another manifest has come meanwhile
    co_return asset;
}

void BundleAssetLoader::Reset() {
    if (auto database = UrlDatabase())
        for (auto* observer : observers) observer->HandleUrlDatabaseUnloaded(*database);
    if (content.bundle) former.push_back(std::exchange(content, {}));
    content.loaded.clear();
}

// ---- Which one is used ----

static std::shared_ptr<ILocalStorageString> StoredPrefs(ILocalStorage& storage) {
    return storage.Unsigned("VistelContentManifest", "DevicePrefsState");
}

static bool AreDownloadsEnabled(ILocalStorageString& stored) {
    DevicePrefsState prefs;
    persistence::ReadRecord(stored, TypeOf<DevicePrefsState>, &prefs, "The content's preferences");
    return prefs.EnableDownloadedBundles;
}

BundleLocator::BundleLocator(ManualAssetBundlesHandler& listed, AssetBundleDownloader& downloader,
                             ILocalStorage& storage)
    : UpdateableBundle(listed, downloader, DownloadedBundle, EmbeddedBundle,
                       AreDownloadsEnabled(*StoredPrefs(storage))),
      stored(StoredPrefs(storage)) {}

// Whoever publishes it may take the wrong file, and with one database less the garden would lie in ruins. Its list of bundles
// has to be sound, too.
void BundleLocator::Check(engine::Bundle& manifest) const {
    const auto own = engine::Bundle::Open(engine::Bundle::Packaged(EmbeddedBundle));
    for (auto& name : own ? own->List() : std::vector<std::string>())
        if (own->ReadFile(name, ".json") && !manifest.Load<engine::DataAsset>(name))
            throw std::runtime_error(fmt::format("it has no {} for this game", name));
    manifest.UnloadUnused();  // some are needed much later
    const std::string list = InternalName(NameOf<AssetBundleUrlDatabase>());
    if (const auto database = manifest.Load<AssetBundleUrlDatabase>(list))
        database->Initialize();
    else if (manifest.Contains(list))
        throw std::runtime_error("its list of bundles can't be read");
    if (!manifest.Load<ManifestRevisionAsset>(InternalName(NameOf<ManifestRevisionAsset>())))
        Log::Error("ContentManifest", "Manifest bundle does not contain a revision file");
}

void BundleLocator::EnableDownloadedManifests() {
    if (std::exchange(takesDownloaded, true)) return;
    const DevicePrefsState prefs{.EnableDownloadedBundles = true};
    persistence::WriteRecord(*stored, TypeOf<DevicePrefsState>, &prefs);
}

ContentManifestTransition::ContentManifestTransition(BundleLocator& locator, BundleAssetLoader& assets,
                                                     FullScreenManager& screens)
    : locator(locator),
      assets(assets),
      midChange(screens.MidChange.Register([this](ChangeInfo change) { return Apply(change); })) {}

Routine<> ContentManifestTransition::Apply(ChangeInfo change) {
    if (!CanApplyNewManifestOnTransition || !CanApplyNewManifestOnTransition(change)) co_return;
    if (!locator.ApplyChange()) co_return;
    co_await NewManifestWillLoad.InvokeAll();
    assets.Reset();
    co_await NewManifestLoaded.InvokeAll();
}

std::string ContentRevision::Get() const {
    const auto named = assets.LoadAsset<ManifestRevisionAsset>();
    if (named) return named->revision;
    const bool isOwn = !locator.GetSource().IsDownloaded;
    return isOwn ? ownRevision : "";  // a downloaded one has another, whether it says so or not
}

std::string ContentRevision::Describe() const {
    const std::string& url = locator.GetSource().Url;
    return url.empty() ? Get() : fmt::format("{} ({})", Get(), url.substr(url.rfind('/')));
}

void VistelContentManifestSystem::DescribeInEvents() const {
    needs.analytics.RegisterDecorator<BasicManifestEvent>([this](auto& event) {
        event.ContentManifestFilename = locator.GetSource().Filename;
        event.ContentManifestUrl = locator.GetSource().Url;
        event.ContentManifestRevision = revision.Get();
    });
}

}  // namespace content
