#pragma once

// Which levels there are, and how the game names one before it is loaded.
//
// A level database lists the levels of one kind in the order in which they are played. It is a data asset, named after
// its id: Mainleveldatabase holds what the play button plays. A proxy names one level by its database and its place
// there; the level itself is read when somebody asks for it.
//
//     LevelDatabase& main = LevelDatabaseCollection::Get("Main");
//     LevelProxy fifth("Main", 4);
//     if (fifth.IsValid()) simulation.LoadLevel(fifth.LevelAsset(), seed);

#include "engine/base/Asset.h"
#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace content {
struct AssetBundleInfo;
}
namespace engine {
class Bundle;
}
namespace match3 {
class Level;
enum class LevelDifficulty;
}  // namespace match3

namespace levelplay {

std::string ToString(match3::LevelDifficulty difficulty);  // "Hard" …

// What a database tells of an entry without loading it. Besides levels, it may list gates and rewards between them.
struct NormalLevelMetaData {
    KEY("difficulty") int Difficulty = 0;
};
struct GateMetaData {
    KEY("gateIndex") int gateIndex = 0;
    KEY("levelCount") int levelCount = 0;
};
struct RewardLevelMetaData {};
struct DummyLevelMetaData {};
using LevelMetaData =
    std::variant<std::monostate, NormalLevelMetaData, GateMetaData, RewardLevelMetaData, DummyLevelMetaData>;

// An entry of a database.
struct LevelStub {
    FIELD() std::string metaClassType;      // "GateMetaData" …, or nothing
    FIELD() std::string metaDataAsJson;     // its members
    FIELD() std::string assetResourcePath;  // from the project's folder: "assets/resources/Levels/001.json"
    FIELD() int humanNumber = -1;           // as the player counts
    FIELD() std::string group;              // of a gate: a LevelGroupAsset, whose levels follow it
    std::string collectionPath;             // "gate" within that group, "gate/gate" further down
    int placeInCollection = -1;

    LevelMetaData MetaData() const;  // std::monostate if there is none, or none that can be read
    std::string AssetName() const;   // "001"
    // Throws if there is no such level, or a damaged one.
    match3::Level& Load(engine::Bundle* from) const;  // none: the game's own
};

// Levels of their own within a database. They are laid among the others as it is read, so one index finds each.
class ASSET() LevelGroupAsset : public engine::DataAsset {
public:
    FIELD() std::string analyticsDescriptor = "gate";
    FIELD() std::vector<LevelStub> levelStubs;
};

class ASSET() LevelDatabase : public engine::DataAsset {
public:
    FIELD() std::string folder;                 // either all levels of this folder, by name,
    FIELD() std::vector<LevelStub> levelStubs;  // or these
    void AfterLoad() override;

    static std::string GetAssetName(std::string_view id) { return std::string(id) + "leveldatabase"; }
    std::string Id() const { return name.substr(0, name.size() - GetAssetName("").size()); }  // "Main"

    int NumberOfAvailableLevels() const { return static_cast<int>(levelStubs.size()); }
    bool ValidateLevelIndex(int index) const { return index >= 0 && index < NumberOfAvailableLevels(); }
    int GetHumanNumber(int index) const { return ValidateLevelIndex(index) ? levelStubs[index].humanNumber : -1; }
    // As the level's file has it; normal if that tells nothing.
    match3::LevelDifficulty GetLevelDifficulty(int index) const;
    int DatabaseRevision() const;  // that of the game; one that has come later has its own in the name of its file
    std::string Version() const;   // the same in words; of a file with another name, that name

    // Of one that was downloaded.
    std::shared_ptr<engine::Bundle> AssetBundle;
    std::shared_ptr<content::AssetBundleInfo> AssetBundleInfo;
};

// All databases, by id. They are not to be kept: ask again, so that a newer one can take its place.
class LevelDatabaseCollection {
public:
    static Handle<LevelDatabase> GetLevelDatabase(std::string_view id);  // none, and an error in the log, if unknown
    static LevelDatabase& Get(std::string_view id);                      // or throws
    // Whoever asks for the one gets the other from now on.
    static void OverrideId(std::string targetId, std::string newId);
    static void ClearOverrides();

    // Those that have come after the game was built go before its own; see DownloadedLevels.h.
    using Source = std::function<Handle<LevelDatabase>(std::string_view id)>;
    static void SetDownloaded(Source source);
    static inline Event<const std::string&> Missing;  // the asset that wasn't there
};

// Where a level comes from, for statistics.
struct LevelLocationData {
    std::string Identifier, Name;  // "Main", "Mainleveldatabase"
    int Revision = 0;
    std::string AssetBundleName, AssetBundleUrl;  // empty for what comes with the game
};

class LevelProxy {
public:
    LevelProxy() = default;
    LevelProxy(std::string database, int index) : database(std::move(database)), index(index) {}
    explicit LevelProxy(match3::Level& single);  // in no database; the caller keeps it

    bool IsValid() const { return single || Stub(); }
    const std::string& Database() const { return database; }  // "Main"
    int Index() const { return index; }
    int HumanNumber() const;  // -1 if it isn't valid
    std::string DisplayName() const;
    std::string LevelAssetName() const;     // "Invalid" if it is that
    std::string LevelType() const;          // "Default" unless the level's file says otherwise
    static constexpr auto Bonus = "Bonus";  // a type: without rules for its moves
    match3::LevelDifficulty Difficulty() const;
    LevelMetaData MetaData() const;
    LevelLocationData LocationData() const;
    bool HasTutorial() const;
    LevelProxy PreviousLevel() const { return {database, index - 1}; }
    LevelProxy NextLevel() const { return {database, index + 1}; }

    match3::Level& LevelAsset() const;            // throws if it can't be loaded
    Handle<match3::Level> GetLevelAsset() const;  // none then

    friend bool operator==(const LevelProxy&, const LevelProxy&) = default;

private:
    Handle<LevelDatabase> Root() const;
    const LevelStub* Stub() const;

    std::string database;
    int index = -1;
    Handle<match3::Level> single;
};

// What statistics tell of a level. Throws if it can't be loaded.
struct LevelAnalyticsData {
    std::string databaseAssetBundleName, databaseAssetBundleUrl, levelDatabaseName;
    int levelDatabaseRevision = 0;
    std::string levelFilename, levelHash;
    int levelNumber = 0;
    std::string levelDifficulty;
    bool isHard = false;

    static LevelAnalyticsData Create(const LevelProxy& level);
};

// By these, features choose among levels.
using ILevelProxyFilter = std::function<bool(const LevelProxy&)>;
ILevelProxyFilter LevelIsNotTutorialFilter();
ILevelProxyFilter MinimumLevelIndexFilter(int minimumLevelIndex);
ILevelProxyFilter MaximumLevelIndexFilter(int maximumLevelIndex);
ILevelProxyFilter DifficultLevelFilter();  // hard ones, but not those that are harder still

}  // namespace levelplay
