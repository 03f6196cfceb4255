#include "game/content/ContentManifest.h"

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

BundleLocator::BundleLocator(ManualAssetBundlesHandler& bundles, ILocalStorage& storage)
    : bundles(bundles), stored(storage.Unsigned("VistelContentManifest", "DevicePrefsState")) {
    persistence::ReadRecord(*stored, TypeOf<DevicePrefsState>, &prefs, "The content's preferences");
    source = FindValidSource();
    bundles.RegisterForAutomaticDownload(DownloadedBundle, [this] { Updated.Raise(); });
}

BundleSource BundleLocator::FindValidSource() const {
    const auto downloaded =
        prefs.EnableDownloadedBundles ? bundles.GetCachedAssetBundleInfo(DownloadedBundle) : std::nullopt;
    return downloaded ? BundleSource{true, downloaded->Filename, downloaded->Url} : BundleSource{false, EmbeddedBundle};
}

bool BundleLocator::CheckForNewSource() {
    const bool isOther = WillSourceChange();
    if (isOther) source = FindValidSource();
    return isOther;
}

// One that can't be read must not keep the player from the garden.
std::shared_ptr<engine::Bundle> BundleLocator::Open() const {
    if (source.IsDownloaded)
        if (auto downloaded = bundles.GetAssetBundle(DownloadedBundle)) return downloaded->EngineBundle;
    return engine::Bundle::Open(engine::Bundle::Packaged(EmbeddedBundle));
}

void BundleLocator::EnableDownloadedManifests() {
    if (std::exchange(prefs.EnableDownloadedBundles, true)) return;
    persistence::WriteRecord(*stored, TypeOf<DevicePrefsState>, &prefs);
}

ContentManifestTransition::ContentManifestTransition(BundleLocator& locator, BundleAssetLoader& assets,
                                                     FullScreenManager& screens)
    : locator(locator),
      assets(assets),
      midChange(screens.MidChange.Register([this](ChangeInfo change) { return Apply(change); })) {}

Routine<> ContentManifestTransition::Apply(ChangeInfo change) {
    if (!CanApplyNewManifestOnTransition || !CanApplyNewManifestOnTransition(change)) co_return;
    if (!locator.CheckForNewSource()) co_return;
    co_await NewManifestWillLoad.InvokeAll();
    assets.Reset();
    co_await NewManifestLoaded.InvokeAll();
}

std::string ContentRevision::Get() const {
    const auto named = assets.LoadAsset<ManifestRevisionAsset>();
    return named ? named->revision : ownRevision;
}

std::string ContentRevision::Describe() const {
    const std::string& url = locator.GetSource().Url;
    return url.empty() ? Get() : fmt::format("{} ({})", Get(), url.substr(url.rfind('/')));
}

}  // namespace content
