#pragma once

// Where bundles lie.
//
//     if (databases.IdExists(chapter)) auto address = urls.GetUrl(chapter);    // in the game's package or on the web
//
// The build writes a database with a row for every bundle: the hash of its identifier and the name of its file. Content
// that arrives later brings databases of its own, which are registered while they are in use.

#include "engine/base/Asset.h"
#include "engine/base/Event.h"
#include "game/content/AssetIdentifier.h"

namespace content {

struct AssetBundleDatabaseEntry {
    FIELD() int32_t AssetId = 0;  // the identifier's hash
    FIELD() std::string Filename;
    FIELD() int FromDay = 0;  // of the player: then it is fetched ahead
    // For people and tools.
    FIELD() bool IsLocal = false;
    FIELD() std::string Batch;
    FIELD() std::string FirstAssetName;
};

class ASSET() AssetBundleUrlDatabase : public engine::DataAsset {
public:
    static AssetBundleUrlDatabase& Load(std::string_view resource);  // ready for use; throws if there is none

    void Initialize();  // throws if two rows have one hash
    bool IdExists(const AssetIdentifier& asset) const { return Find(asset.GetHashCode()); }
    const AssetBundleDatabaseEntry& GetEntry(const AssetIdentifier& asset) const;  // throws if there is none
    const AssetBundleDatabaseEntry* Find(int32_t assetId) const;
    const std::vector<AssetBundleDatabaseEntry>& Entries() const { return entries; }

    FIELD() std::vector<AssetBundleDatabaseEntry> entries;

private:
    std::unordered_map<int32_t, size_t> places;
};

// The game's own database and those that are registered now. A database whose bundle is unloaded no longer counts.
class UrlDatabaseRegistry {
public:
    explicit UrlDatabaseRegistry(AssetBundleUrlDatabase& embedded) : embedded(&embedded) {}

    Event<> RegisteredUrlsChanged;
    void RegisterDatabase(AssetBundleUrlDatabase& database);
    void UnregisterDatabase(AssetBundleUrlDatabase& database);

    // The first registered database that knows the asset answers, the game's own comes last.
    bool IdExists(const AssetIdentifier& asset) const { return Find(asset); }
    const AssetBundleDatabaseEntry& GetEntry(const AssetIdentifier& asset) const;  // throws if there is none
    bool IsMadeWithGame(const AssetIdentifier& asset) const;                       // and not a later version
    bool CameWithGame(const AssetIdentifier& asset) const;                         // in some version
    // Its later version is of no use to this game: until its end the one counts that it was made with. False if there is none.
    bool Refuse(const AssetIdentifier& asset) const;
    // One row for each hash. Unlike above, the last registered database wins.
    std::vector<AssetBundleDatabaseEntry> Entries() const;

private:
    const AssetBundleDatabaseEntry* Find(const AssetIdentifier& asset) const;
    const Handle<AssetBundleUrlDatabase> embedded;
    std::vector<Handle<AssetBundleUrlDatabase>> registered;
    mutable std::set<std::string> refused;  // files
};

struct LocalBundlesDatabase {
    KEY("filenames") std::vector<std::string> Filenames;
};

// Which bundles come with the game.
class LocalBundles {
public:
    bool IsBundleLocal(const AssetBundleDatabaseEntry& entry);

private:
    std::optional<LocalBundlesDatabase> database;  // read when first asked
};

struct AutomaticAssetBundlesParameters {
    std::string Host;  // of the content server: https, without a slash at its end
    std::string GameName;
};

class AssetIdentifierUrlGetter {
public:
    AssetIdentifierUrlGetter(const UrlDatabaseRegistry& databases, LocalBundles& localBundles,
                             AutomaticAssetBundlesParameters server);

    std::string GetUrl(const AssetIdentifier& asset) const;  // throws if no database knows it
    // Empty without a server that is reached by https: bundles from elsewhere could be anybody's.
    std::string GetCloudUrl(std::string_view filename) const;
    static std::string GetLocalUrl(std::string_view filename);  // there it has no digest

    std::function<int()> PlayersDay = [] { return std::numeric_limits<int>::max(); };  // for whoever counts his days
    bool IsDue(const AssetBundleDatabaseEntry& bundle) const { return bundle.FromDay <= PlayersDay(); }
    bool IsDue(const AssetIdentifier& asset) const {
        return !databases.IdExists(asset) || IsDue(databases.GetEntry(asset));
    }
    bool IsMadeWithGame(const AssetIdentifier& asset) const { return databases.IsMadeWithGame(asset); }
    bool Refuse(const AssetIdentifier& asset) const { return databases.Refuse(asset); }

private:
    const UrlDatabaseRegistry& databases;
    LocalBundles& localBundles;
    const AutomaticAssetBundlesParameters server;
};

}  // namespace content
