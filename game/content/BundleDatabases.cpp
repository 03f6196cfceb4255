#include "game/content/BundleDatabases.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "game/foundation/JsonSerializer.h"

namespace content {

AssetBundleUrlDatabase& AssetBundleUrlDatabase::Load(std::string_view resource) {
    auto database = engine::Resources::Load<AssetBundleUrlDatabase>(resource);
    if (!database) throw std::runtime_error("AssetBundleUrlDatabase could not be created");
    database->Initialize();
    return *database;
}

void AssetBundleUrlDatabase::Initialize() {
    places.clear();
    for (size_t i = 0; i < entries.size(); ++i)
        if (auto [other, isNew] = places.emplace(entries[i].AssetId, i); !isNew)
            throw std::invalid_argument(fmt::format("Bundles '{}' and '{}' have one id: {}",
                                                    entries[other->second].Filename, entries[i].Filename,
                                                    entries[i].AssetId));
}

const AssetBundleDatabaseEntry* AssetBundleUrlDatabase::Find(int32_t assetId) const {
    auto place = places.find(assetId);
    return place != places.end() ? &entries[place->second] : nullptr;
}

const AssetBundleDatabaseEntry& AssetBundleUrlDatabase::GetEntry(const AssetIdentifier& asset) const {
    if (auto* entry = Find(asset.GetHashCode())) return *entry;
    throw std::out_of_range(fmt::format("'{}' has no bundle '{}'", name, asset.id));
}

void UrlDatabaseRegistry::RegisterDatabase(AssetBundleUrlDatabase& database) {
    database.Initialize();
    registered.emplace_back(&database);
    RegisteredUrlsChanged.Raise();
}

void UrlDatabaseRegistry::UnregisterDatabase(AssetBundleUrlDatabase& database) {
    auto place = std::ranges::find_if(registered, [&](auto& one) { return one.Get() == &database; });
    if (place != registered.end()) registered.erase(place);
    RegisteredUrlsChanged.Raise();
}

const AssetBundleDatabaseEntry* UrlDatabaseRegistry::Find(const AssetIdentifier& asset) const {
    const int32_t id = asset.GetHashCode();
    for (auto& database : registered)
        if (auto* entry = database ? database->Find(id) : nullptr; entry && !refused.contains(entry->Filename))
            return entry;
    return embedded ? embedded->Find(id) : nullptr;
}

const AssetBundleDatabaseEntry& UrlDatabaseRegistry::GetEntry(const AssetIdentifier& asset) const {
    if (auto* entry = Find(asset)) return *entry;
    throw std::out_of_range("No entry found in any database for asset ID " + asset.id);
}

bool UrlDatabaseRegistry::IsMadeWithGame(const AssetIdentifier& asset) const {
    auto* own = embedded ? embedded->Find(asset.GetHashCode()) : nullptr;
    return own && own->Filename == GetEntry(asset).Filename;
}

bool UrlDatabaseRegistry::CameWithGame(const AssetIdentifier& asset) const {
    return embedded && embedded->Find(asset.GetHashCode());
}

bool UrlDatabaseRegistry::Refuse(const AssetIdentifier& asset) const {
    if (!CameWithGame(asset) || IsMadeWithGame(asset)) return false;
    refused.insert(GetEntry(asset).Filename);
    return true;
}

std::vector<AssetBundleDatabaseEntry> UrlDatabaseRegistry::Entries() const {
    std::vector<AssetBundleDatabaseEntry> all;
    std::unordered_map<int32_t, size_t> places;
    auto add = [&](const Handle<AssetBundleUrlDatabase>& database) {
        if (!database) return;
        for (auto& entry : database->Entries()) {
            if (refused.contains(entry.Filename)) continue;
            auto [place, isNew] = places.emplace(entry.AssetId, all.size());
            if (isNew) {
                all.push_back(entry);
            } else {
                all[place->second] = entry;
            }
        }
    };
    add(embedded);
    for (auto& database : registered) add(database);
    return all;
}

// ---- Addresses ----

bool LocalBundles::IsBundleLocal(const AssetBundleDatabaseEntry& entry) {
    if (!database) {
        const auto text = engine::Resources::ReadFile("LocalBundlesDatabase", ".json");
        database = JsonSerializer::Decode<LocalBundlesDatabase>(text.value_or("")).value_or(LocalBundlesDatabase());
    }
    return Contains(database->Filenames, entry.Filename);
}

AssetIdentifierUrlGetter::AssetIdentifierUrlGetter(const UrlDatabaseRegistry& databases, LocalBundles& localBundles,
                                                   AutomaticAssetBundlesParameters server)
    : databases(databases), localBundles(localBundles), server(std::move(server)) {}

std::string AssetIdentifierUrlGetter::GetUrl(const AssetIdentifier& asset) const {
    auto& entry = databases.GetEntry(asset);
    return localBundles.IsBundleLocal(entry) ? GetLocalUrl(entry.Filename) : GetCloudUrl(entry.Filename);
}

std::string AssetIdentifierUrlGetter::GetCloudUrl(std::string_view filename) const {
    if (!server.Host.starts_with("https://")) return "";
    return fmt::format("{}/{}/{}", server.Host, server.GameName, filename);
}

std::string AssetIdentifierUrlGetter::GetLocalUrl(std::string_view filename) {
    std::string name(filename);
    if (const auto digest = DigestIn(filename); !digest.empty())
        name.erase(static_cast<size_t>(digest.data() - filename.data()), digest.size() + 1);
    return fmt::format("jar:file://{}!/assets/{}", engine::Files::AssetFolder(), name);
}

}  // namespace content
