#include "game/levelplay/DownloadedLevels.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"

namespace levelplay {

void ManagedLevelBundles::Downloaded() {
    isNewerThere = true;
    if (!isPlaying) UpdateLevelDatabases();
}

void ManagedLevelBundles::FlowEnded() {
    isPlaying = false;
    if (isNewerThere) UpdateLevelDatabases();
}

// What is still shown of a level stays until it has gone.
static void Close(const Handle<LevelDatabase>& database) {
    if (database) std::exchange(database->AssetBundle, nullptr)->Unload(false);
}

void ManagedLevelBundles::UpdateLevelDatabases() {
    isNewerThere = false;
    for (auto& [id, database] : std::exchange(databases, {})) Close(database);
    needs.levels.ProgressChanged.Raise();  // who had won all of them may go on
}

Routine<> ManagedLevelBundles::DoWithout(std::string id) {
    co_await Frame{};  // who reports it still asks where the level came from
    const auto found = databases.find(id);
    if (found == databases.end() || !found->second) co_return;
    Close(std::exchange(found->second, nullptr));
    Log::Error("Levels", "The game's own levels take the place of those of the bundle '{}'", id);
    needs.levels.ProgressChanged.Raise();
}

// None as well for what the game has to take from its own package.
Handle<LevelDatabase> ManagedLevelBundles::Find(std::string_view id) {
    if (!Contains(Managed, id)) return nullptr;
    auto known = databases.find(id);
    if (known == databases.end()) known = databases.emplace(id, Load(std::string(id))).first;
    return known->second;
}

Handle<LevelDatabase> ManagedLevelBundles::Load(const std::string& id) {
    const auto bundle = needs.bundles.GetAssetBundle(id);
    if (!bundle) return nullptr;
    auto database = bundle->EngineBundle->Load<LevelDatabase>(LevelDatabase::GetAssetName(id));
    if (!database || database->NumberOfAvailableLevels() == 0) {
        Log::Error("Levels", "The downloaded bundle '{}' has no levels", id);
        TellOfMissing(LevelDatabase::GetAssetName(id));
        bundle->EngineBundle->Unload(true);
        return nullptr;
    }
    database->AssetBundle = bundle->EngineBundle;
    database->AssetBundleInfo = std::make_shared<content::AssetBundleInfo>(bundle->Info);
    TakeTexts(*database);
    return database;
}

void ManagedLevelBundles::TakeTexts(const LevelDatabase& database) const {
    needs.texts.UpdateTranslations(content::TextsOf(*database.AssetBundle));
}

void ManagedLevelBundles::TellOfMissing(const std::string& asset) {
    if (!told.insert(asset).second) return;
    needs.analytics.LogEvent(analytics::ClientErrorEvent{
        .errorName = "[LevelDatabaseCollection] Cant find Level database in asset bundle ", .data0 = asset});
}

}  // namespace levelplay
