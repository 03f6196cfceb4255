/*
 * Finds levels by database id and index, loads them, and gathers what statistics and features ask
 * about them. A proxy holds just the id and the index: each question goes through the collection
 * to the database, from there to the stub, and on to the level's file if the stub can't answer.
 * The collection applies overrides first, then asks for downloaded databases, then takes the
 * game's own. Both the overrides and the download source are shared by all lookups, so a change to
 * them takes effect for proxies that already exist. Groups are laid flat when a database is
 * loaded, which is why a single index is enough everywhere else.
 */
#include "game/levelplay/Levels.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/Tutorial.h"
#include "game/match3/Level.h"
#include "game/platform/SystemInfo.h"

namespace levelplay {

using match3::LevelDifficulty;

std::string ToString(LevelDifficulty difficulty) {
    return std::string(engine::TypeOf<LevelDifficulty>.NameOf(static_cast<int>(difficulty)));
}

// Text that can't be decoded ends as std::monostate, so a damaged entry costs its metadata but
// doesn't stop the caller.
template <class T> static LevelMetaData Decode(const std::string& json) {
    try {
        if (auto data = JsonSerializer::Decode<T>(json)) return *data;
    } catch (const JsonException& error) {
        Log::Error("LevelPlay", "Can't read what is told of a level: {}", error.what());
    }
    return {};
}

LevelMetaData LevelStub::MetaData() const {
    if (metaClassType == "NormalLevelMetaData") return Decode<NormalLevelMetaData>(metaDataAsJson);
    if (metaClassType == "GateMetaData") return Decode<GateMetaData>(metaDataAsJson);
    if (metaClassType == "RewardLevelMetaData") return RewardLevelMetaData();
    if (metaClassType == "DummyLevelMetaData") return DummyLevelMetaData();
    return {};
}

// A dot counts only in the last part of the path: "Levels/001.json" becomes "Levels/001", but
// "v1.2/001" stays as it is.
static std::string_view WithoutExtension(std::string_view path) {
    const size_t dot = path.rfind('.');
    return dot == path.npos || path.find('/', dot) != path.npos ? path : path.substr(0, dot);
}

std::string LevelStub::AssetName() const {
    const std::string_view path = WithoutExtension(assetResourcePath);
    // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole path is the name.
    return std::string(path.substr(path.rfind('/') + 1));
}

match3::Level& LevelStub::Load(engine::Bundle* from) const {
    if (assetResourcePath.empty())
        throw std::runtime_error(
            "AssetResourcePath is empty. Something went wrong during serialization of the related ILevelCollection.");
    // The leading slash is part of the match, so a path must have a folder before "resources".
    // "assets/resources/Levels/001.json" is loaded as "Levels/001".
    static constexpr std::string_view resources = "/resources/";
    const size_t start = assetResourcePath.find(resources);
    if (start == std::string::npos)
        throw std::runtime_error(
            "Trying to resource load a level asset which is not located within a resource folder! path=" +
            assetResourcePath);
    const std::string_view path =
        WithoutExtension(std::string_view(assetResourcePath).substr(start + resources.size()));
    const auto level = from ? from->Load<match3::Level>(path) : engine::Resources::Load<match3::Level>(path);
    if (!level) throw std::runtime_error("Failed loading level!");
    return *level;
}

// Groups may have groups.
static void LayFlat(std::vector<LevelStub>& stubs, engine::AssetSource* source) {
    // Places are given before anything is inserted, so entries behind a gate keep their count
    // within their own list.
    for (int place = 0; auto& stub : stubs) stub.placeInCollection = place++;
    // The size is read anew on each round, and inserted entries come right after their gate, so
    // the loop reaches them next and opens groups within groups too.
    for (size_t i = 0; i < stubs.size(); ++i) {
        if (stubs[i].group.empty()) continue;
        // Taking the path out of the stub marks the group as dealt with. If it can't be loaded,
        // the gate stays in the list with no levels after it.
        const std::string path = std::exchange(stubs[i].group, {});
        const auto* group = source ? static_cast<LevelGroupAsset*>(source->Load(engine::TypeOf<LevelGroupAsset>, path))
                                   : engine::Resources::Load<LevelGroupAsset>(path).Get();
        if (!group) {
            Log::Error("LevelPlay", "Failed loading the levels of '{}'", path);
            continue;
        }
        // A copy, because the group asset itself must keep its own paths and places.
        std::vector<LevelStub> inner = group->levelStubs;
        // Refers into the vector that grows below; it must not be used after the insert.
        const std::string& above = stubs[i].collectionPath;
        for (int place = 0; auto& stub : inner) {
            stub.collectionPath = above.empty() ? group->analyticsDescriptor : above + "/" + group->analyticsDescriptor;
            stub.placeInCollection = place++;
        }
        stubs.insert(stubs.begin() + static_cast<std::ptrdiff_t>(i) + 1, inner.begin(), inner.end());
    }
}

void LevelDatabase::AfterLoad() {
    // Groups are opened before the folder is listed, so entries from the folder keep -1 as their
    // place in the collection.
    LayFlat(levelStubs, engine::AssetSource::Reading());
    if (folder.empty()) return;
    auto* source = engine::AssetSource::Reading();
    for (auto& path : source ? source->List(folder) : engine::Resources::List(folder)) {
        // Human numbers go on from the entries already there: in an empty list the first file gets
        // 1, and after three entries the next gets 4.
        levelStubs.push_back({.assetResourcePath = "assets/resources/" + path + ".json",
                              .humanNumber = static_cast<int>(levelStubs.size()) + 1});
    }
}

LevelDifficulty LevelDatabase::GetLevelDifficulty(int index) const {
    // A gate is sorted out by its metadata before any level is loaded, so it counts as normal even
    // if its path leads to a hard level.
    if (!ValidateLevelIndex(index) || std::holds_alternative<GateMetaData>(levelStubs[index].MetaData()))
        return LevelDifficulty::Normal;
    const auto level = LevelProxy(Id(), index).GetLevelAsset();
    return level && level->difficulty != LevelDifficulty::Unspecified ? level->difficulty : LevelDifficulty::Normal;
}

// "Main_levels_27_4f0c.assetbundle" is revision 27: the last number of the part before the last one.
static std::optional<int> RevisionIn(std::string_view file) {
    // With three underscores or more, at least two are left after the cut below, so there is a
    // separator in front of the piece to be read.
    if (std::ranges::count(file, '_') < 3) return std::nullopt;
    file = file.substr(0, file.rfind('_'));
    file.remove_prefix(file.find_last_of("_-") + 1);
    int revision = 0;
    const auto [end, error] = std::from_chars(file.data(), file.data() + file.size(), revision);
    // The whole piece must be a number: "27b" gives nothing. As '-' is a separator too, no sign is
    // left to read, so a revision can't be negative and -1 is free to mean none.
    return error == std::errc() && end == file.data() + file.size() ? std::optional(revision) : std::nullopt;
}

// A bundle whose file name holds no revision gives -1; without bundle information the version code
// of the app stands in.
int LevelDatabase::DatabaseRevision() const {
    return AssetBundleInfo ? RevisionIn(AssetBundleInfo->Filename).value_or(-1)
                           : platform::SystemInfo::GetVersionCode();
}

std::string LevelDatabase::Version() const {
    if (!AssetBundleInfo) return fmt::format("LevelDatabase-android-{}.assetbundle", DatabaseRevision());
    return RevisionIn(AssetBundleInfo->Filename) ? fmt::format("LevelDatabase {}", DatabaseRevision())
                                                 : AssetBundleInfo->Filename;
}

// Empty until it is set; lookups then use the game's own databases alone.
static LevelDatabaseCollection::Source downloaded;

void LevelDatabaseCollection::SetDownloaded(Source source) { downloaded = std::move(source); }

// The transparent comparison lets a string_view be looked up without making a string of it.
static std::map<std::string, std::string, std::less<>> otherIds;

void LevelDatabaseCollection::OverrideId(std::string targetId, std::string newId) {
    // A second override for the same id replaces the first.
    otherIds[std::move(targetId)] = std::move(newId);
}
void LevelDatabaseCollection::ClearOverrides() { otherIds.clear(); }

Handle<LevelDatabase> LevelDatabaseCollection::GetLevelDatabase(std::string_view id) {
    // Overrides aren't followed further: with A to B and B to C, asking for A gives B. The id now
    // views the text in the map, and the download source is asked for the new id as well.
    if (const auto other = otherIds.find(id); other != otherIds.end()) id = other->second;
    if (auto newer = downloaded ? downloaded(id) : nullptr) return newer;
    const std::string assetName = LevelDatabase::GetAssetName(id);
    auto database = engine::Resources::Load<LevelDatabase>(assetName);
    if (!database) {
        Log::Error("LevelPlay", "[LevelDatabaseCollection] Cant find Level database in asset bundle {}", assetName);
        Missing.Raise(assetName);
    }
    return database;
}

LevelDatabase& LevelDatabaseCollection::Get(std::string_view id) {
    const auto database = GetLevelDatabase(id);
    // Names the id that was asked for, even if an override led elsewhere.
    if (!database) throw std::runtime_error(fmt::format("No level database found for id: {}", id));
    return *database;
}

LevelProxy::LevelProxy(match3::Level& single) : single(&single) {}

std::string LevelProxy::DisplayName() const { return single ? single->title : std::to_string(HumanNumber()); }

Handle<LevelDatabase> LevelProxy::Root() const {
    // A proxy without a database stops here, so asking it anything neither logs an error nor
    // raises Missing.
    return database.empty() ? nullptr : LevelDatabaseCollection::GetLevelDatabase(database);
}

// The pointer leads into the database's own list: use it at once and don't keep it.
const LevelStub* LevelProxy::Stub() const {
    const auto root = Root();
    return root && root->ValidateLevelIndex(index) ? &root->levelStubs[index] : nullptr;
}

int LevelProxy::HumanNumber() const {
    const auto* stub = Stub();
    return stub ? stub->humanNumber : -1;
}

std::string LevelProxy::LevelAssetName() const {
    const auto* stub = Stub();
    return stub ? stub->AssetName() : "Invalid";
}

LevelDifficulty LevelProxy::Difficulty() const {
    const auto root = Root();
    return root ? root->GetLevelDifficulty(index) : LevelDifficulty::Normal;
}

std::string LevelProxy::LevelType() const {
    const auto level = GetLevelAsset();
    // The default comes from a fresh level, so it is written down in one place only.
    return level ? level->type : match3::Level().type;
}

LevelMetaData LevelProxy::MetaData() const {
    const auto* stub = Stub();
    return stub ? stub->MetaData() : LevelMetaData();
}

LevelLocationData LevelProxy::LocationData() const {
    const auto root = Root();
    if (!root) return {};
    // Without bundle information, the file name and the address stay empty.
    const auto from = root->AssetBundleInfo ? *root->AssetBundleInfo : content::AssetBundleInfo{};
    return {root->Id(), root->name, root->DatabaseRevision(), from.Filename, from.Url};
}

match3::Level& LevelProxy::LevelAsset() const {
    if (single) return *single;
    const auto* stub = Stub();
    if (!stub) throw std::runtime_error("Level Proxy is invalid, unable to load!");
    // The stub was found, so there is a database; its bundle is null for one that came with the
    // game, and the stub then loads from the resources.
    return stub->Load(Root()->AssetBundle.get());
}

// Turns the runtime errors of loading into an empty handle; exceptions of other kinds pass
// through.
Handle<match3::Level> LevelProxy::GetLevelAsset() const {
    try {
        return &LevelAsset();
    } catch (const std::runtime_error&) {
        return nullptr;
    }
}

bool LevelProxy::HasTutorial() const { return static_cast<bool>(TutorialFlow::Find(*this)); }

// Of all that the player meets there, so also of what it explains.
static std::string HashOf(const LevelProxy& level) {
    // Without a lesson the board's hash is used unchanged; with one, both are hashed together, so
    // a new text alone makes a new hash. LevelAsset throws here if the level can't be loaded, and
    // so does Create.
    const std::string board = level.LevelAsset().contentHash, lesson = TutorialFlow::TextOf(level);
    return lesson.empty() ? board : engine::ToHex(engine::Md5(board + lesson));
}

LevelAnalyticsData LevelAnalyticsData::Create(const LevelProxy& level) {
    const LevelLocationData location = level.LocationData();
    return {.databaseAssetBundleName = location.AssetBundleName,
            .databaseAssetBundleUrl = location.AssetBundleUrl,
            .levelDatabaseName = location.Name,
            .levelDatabaseRevision = location.Revision,
            .levelFilename = level.LevelAssetName(),
            .levelHash = HashOf(level),
            .levelNumber = level.HumanNumber(),
            .levelDifficulty = ToString(level.Difficulty()),
            .isHard = level.Difficulty() != LevelDifficulty::Normal};
}

ILevelProxyFilter LevelIsNotTutorialFilter() {
    return [](auto& level) { return !level.HasTutorial(); };
}
ILevelProxyFilter MinimumLevelIndexFilter(int minimumLevelIndex) {
    // The bound itself is included, as it is in the maximum filter.
    return [=](auto& level) { return level.Index() >= minimumLevelIndex; };
}
ILevelProxyFilter MaximumLevelIndexFilter(int maximumLevelIndex) {
    return [=](auto& level) { return level.Index() <= maximumLevelIndex; };
}
ILevelProxyFilter DifficultLevelFilter() {
    // Difficulty stands in the level's file, so this loads each level it is asked about.
    return [](auto& level) { return level.Difficulty() == LevelDifficulty::Hard; };
}

}  // namespace levelplay
