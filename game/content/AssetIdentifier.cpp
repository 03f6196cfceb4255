#include "game/content/AssetIdentifier.h"

#include <wctype.h>

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/base/StableHash.h"
#include "engine/base/Text.h"
#include "game/foundation/JsonSerializer.h"

namespace content {

// ---- Identifiers ----

bool AssetIdentifier::IsValid() const {
    return !id.empty() && std::ranges::none_of(tags, [](auto& tag) { return tag.empty(); });
}

int32_t AssetIdentifier::GetHashCode() const {
    auto hashOf = [](const std::string& text) { return StableHash(std::u16string_view(ToUtf16(text))); };
    int32_t hash = hashOf(id);
    for (auto& tag : tags) hash ^= hashOf(tag);
    return hash;
}

std::string AssetIdentifier::GetFilenameId() const {
    std::vector<std::u16string> sorted;
    for (auto& tag : tags) sorted.push_back(ToUtf16(tag));
    std::ranges::sort(sorted);
    std::string name = GetFilenameFriendlyName(id);
    for (auto& tag : sorted) name += "-" + GetFilenameFriendlyName(ToUtf8(tag));
    return name;
}

std::string GetFilenameFriendlyName(std::string_view name) {
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    static const wctype_t combining = wctype_l("combining", unicode);
    std::u16string units = ToUtf16(name);
    for (auto& unit : units)
        if (unit != '_' && !iswalnum_l(unit, unicode) && !iswctype_l(unit, combining, unicode)) unit = '_';
    return ToUtf8(units);
}

std::string_view DigestIn(std::string_view filename) {
    const size_t end = filename.rfind('.'), begin = end ? filename.rfind('.', end - 1) : filename.npos;
    if (end == filename.npos || begin == filename.npos || end - begin != 17) return "";
    const std::string_view digest = filename.substr(begin + 1, 16);
    return digest.find_first_not_of("0123456789abcdef") == digest.npos ? digest : "";
}

// ---- Databases ----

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
        if (auto* entry = database ? database->Find(id) : nullptr) return entry;
    return embedded ? embedded->Find(id) : nullptr;
}

const AssetBundleDatabaseEntry& UrlDatabaseRegistry::GetEntry(const AssetIdentifier& asset) const {
    if (auto* entry = Find(asset)) return *entry;
    throw std::out_of_range("No entry found in any database for asset ID " + asset.id);
}

std::vector<AssetBundleDatabaseEntry> UrlDatabaseRegistry::Entries() const {
    std::vector<AssetBundleDatabaseEntry> all;
    std::unordered_map<int32_t, size_t> places;
    auto add = [&](const Handle<AssetBundleUrlDatabase>& database) {
        if (!database) return;
        for (auto& entry : database->Entries()) {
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
    return std::ranges::find(database->Filenames, entry.Filename) != database->Filenames.end();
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
