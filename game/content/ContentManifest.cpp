#include "game/content/ContentManifest.h"

namespace content {

namespace {

std::string InternalName(std::string_view name) {
    name.remove_prefix(name.rfind('/') + 1);
    return std::string(name.substr(0, name.rfind('.')));
}

}  // namespace

engine::Bundle* BundleAssetLoader::OpenBundle() {
    if (bundle) return bundle.get();
    bundle = open();
    if (auto database = UrlDatabase())
        for (auto* observer : observers) observer->HandleUrlDatabaseLoaded(*database);
    return bundle.get();
}

Handle<AssetBundleUrlDatabase> BundleAssetLoader::UrlDatabase() const {
    return bundle ? bundle->Load<AssetBundleUrlDatabase>(InternalName(NameOf<AssetBundleUrlDatabase>())) : nullptr;
}

Handle<engine::Asset> BundleAssetLoader::Load(const Type& type, const std::string& name) {
    if (auto found = loaded.find(name); found != loaded.end()) return found->second;
    auto* from = OpenBundle();
    return loaded[name] = from ? from->AssetSource::Load(type, InternalName(name)) : nullptr;
}

Routine<Handle<engine::Asset>> BundleAssetLoader::LoadAsync(const Type* type, std::string name) {
    if (auto found = loaded.find(name); found != loaded.end()) co_return found->second;
    if (!OpenBundle()) co_return nullptr;
    const auto from = bundle;
    auto request = std::make_shared<engine::AssetRequest>(from, *type, InternalName(name));
    co_await request;
    const auto asset = request->Get<engine::Asset>();
    if (from == bundle) loaded[name] = asset;  // else another manifest has come meanwhile
    co_return asset;
}

void BundleAssetLoader::Reset() {
    loaded.clear();
    if (auto database = UrlDatabase())
        for (auto* observer : observers) observer->HandleUrlDatabaseUnloaded(*database);
    if (auto closed = std::exchange(bundle, nullptr)) closed->Unload(false);
}

}  // namespace content
