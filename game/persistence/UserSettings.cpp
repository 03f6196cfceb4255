#include "game/persistence/UserSettings.h"

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/scene/Application.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/persistence/PlayersRecord.h"

namespace persistence {

using engine::Application;
using engine::Files;

static const Category category = "UserSettings";
constexpr const char* versionKey = "_settingsVersion";
constexpr int dataVersion = 0;

static std::string StorageKey(bool isPublic) {
    return isPublic ? "UserSettingsManagerLocalPublicUserSettings" : "UserSettingsManagerLocalPrivateUserSettings";
}

// A record that has become public, or private, after a table was written stands in the other one there.
static const Json& Find(const auto& record, const Json& privateTable, const Json& publicTable) {
    const Json &now = record.isPublic ? publicTable : privateTable,
               &before = record.isPublic ? privateTable : publicTable;
    return now[record.name].IsNull() ? before[record.name] : now[record.name];
}

// ---- Saved.h ----

std::vector<const Type*>& SavedTypes() {
    static std::vector<const Type*> all;
    return all;
}

void* FindRecord(UserSettings& settings, const Type& record) {
    if (void* found = settings.Get(record)) return found;
    throw std::logic_error(fmt::format("{} has no RECORD(\"…\")", record.Name()));
}
void SaveRecords(UserSettings& settings) { settings.SaveLocalSettings(); }
std::string PlayerHere(const UserSettings& settings) { return settings.Player(); }
bool IsOnDisk(ILocalStorage& storage) {
    storage.Flush();
    return storage.Trouble() == StorageTrouble::None;
}

bool ReadRecord(const ILocalStorageString& text, const Type& type, void* record, const std::string& name) {
    try {
        const auto json = JsonSerializer::ParseText(text.Load());
        if (!json || json->IsNull()) return false;
        JsonSerializer::DecodeValue(type, record, *json);
        return true;
    } catch (const JsonException& error) {
        Log::Error(category, "'{}' can't be read and starts anew: {}", name, error.what());
        return false;
    }
}

void WriteRecord(ILocalStorageString& text, const Type& type, const void* record) {
    text.Save(JsonSerializer::EncodeText(type, record, true));
}

DeviceText::DeviceText(ILocalStorage& storage, const std::string& domain, const std::string& key)
    : name(domain + key), text(storage.Signed(domain, key)) {}
bool DeviceText::Exists() const { return text->Exists(); }
void DeviceText::Delete() const { text->Delete(); }

// ---- All records ----

static UserSettings* instance = nullptr;

UserSettings* UserSettings::Instance() { return instance; }

UserSettings::~UserSettings() {
    SaveLocalSettingsForAllTypes();  // also what has changed while flows and other systems ended
    if (instance == this) instance = nullptr;
}

UserSettings::UserSettings(ILocalStorage& storage, UserSettingsInitializationData initialization)
    : storage(storage),
      initialization(std::move(initialization)),
      storedCloudCopy(storage.Signed("", "UserSettingsManagerCachedCloudUserSettings")),
      storedPlayers(storage, "UserSettingsManager", "Players"),
      players(storedPlayers.Load()) {
    instance = this;
    for (auto* type : Type::Marked("Record")) Add(*type);
    Load();
    NotePlayer();

    frameEnd = On(Application::LateUpdates, [this](engine::Late group) {
        if (group != engine::Late::Save) return;
        Application::IsPaused() ? SaveLocalSettingsForAllTypes() : ApplyPendingSave();
    });
}

void UserSettings::Add(const Type& type) {
    if (!places.emplace(&type, 0).second) return;
    auto* mark = type.Find("Record");
    for (size_t i = 2; i < mark->arguments.size(); ++i) {  // their merge comes first
        const auto all = Type::Marked("Record");
        auto first = std::ranges::find(all, mark->Text(i), [](auto* one) { return one->Find("Record")->Text(); });
        if (first == all.end()) throw std::logic_error(fmt::format("'{}' is no record", mark->Text(i)));
        Add(**first);
    }
    const bool isPublic = mark->Number(1);
    const std::string name(mark->Text());
    if (Contains(records, name, &Record::name)) throw std::logic_error(fmt::format("Two records are named '{}'", name));
    places[&type] = records.size();
    records.push_back({&type, name, isPublic, storage.Signed(StorageKey(isPublic) + "_", name)});
}

// ---- Reading ----

void UserSettings::Load() {
    try {
        cloudCopy = JsonSerializer::Decode<CloudUserSettings>(storedCloudCopy->Load());
        if (cloudCopy && initialization.versionConverter)
            initialization.versionConverter(cloudCopy->Private, cloudCopy->Public);
    } catch (const JsonException& error) {
        Log::Error(category, "The copy of the account's settings can't be read: {}", error.what());
    }
    Json tables[2];
    if (std::ranges::none_of(records, [](auto& record) { return record.stored->Exists(); })) {
        // Earlier versions kept all records in two texts.
        for (const bool isPublic : {false, true})
            tables[isPublic] =
                JsonSerializer::ParseText(storage.Signed(StorageKey(isPublic), "")->Load()).value_or(Json());
        if (!tables[0].IsObject()) {
            for (auto& record : records) record.live = record.type->Create();
            if (initialization.defaultSettingsHandler) initialization.defaultSettingsHandler(*this);
            return;
        }
        Log::Info(category, "Taking over the records of an earlier version");
        savePending = true;
    }
    for (auto& record : records) {
        const auto before = storage.Signed(StorageKey(!record.isPublic) + "_", record.name);
        if (!record.stored->Exists() && !before->Exists()) continue;
        record.written = (record.stored->Exists() ? record.stored : before)->Load();
        auto json = JsonSerializer::ParseText(record.written);
        if (!json && !record.written.empty()) json = record.written;  // no JSON: a text, which no record is
        if (json) {
            tables[record.isPublic][record.name] = std::move(*json);
        } else if (auto& copy = InCloudCopy(record); copy.IsObject()) {
            // A fresh record would go up to the account and be lost there too.
            Log::Error(category, "Record '{}' is taken from the copy of the account's settings", record.name);
            tables[record.isPublic][record.name] = copy;
            savePending = true;
        }
    }
    if (initialization.versionConverter) initialization.versionConverter(tables[0], tables[1]);
    for (auto& record : records) {
        record.live = ReadStored(record, Find(record, tables[0], tables[1]));
        record.wasFetched = savePending;
    }
}

// A record that does not fit keeps all of it that does.
std::shared_ptr<void> UserSettings::ReadStored(const Record& record, const Json& json) {
    auto made = record.type->Create();
    if (json.IsNull()) return made;
    try {
        JsonSerializer::ApplyObject(*record.type, made.get(), json);
        return made;
    } catch (const std::exception& error) {
        Log::Error(category, "Record '{}' can't be read as it is; what fits is kept, the old text is put aside. {}",
                   record.name, error.what());
    }
    storage.Unsigned("UserSettingsUnreadable_", record.name)->Save(record.written);
    made = record.type->Create();
    try {
        if (auto& copy = InCloudCopy(record); copy.IsObject())
            JsonSerializer::ApplyObject(*record.type, made.get(), copy);
    } catch (const std::exception&) {
        made = record.type->Create();
    }
    for (auto& entry : json.Entries()) {
        auto tried = record.type->Create();
        try {
            JsonSerializer::ApplyObject(*record.type, tried.get(), Json::Object{entry});
            JsonSerializer::ApplyObject(*record.type, made.get(), Json::Object{entry});
        } catch (const std::exception&) {
            Log::Error(category, "Lost '{}' of record '{}'", entry.first, record.name);
        }
    }
    return made;
}

const Json& UserSettings::InCloudCopy(const Record& record) const {
    static const Json none;
    return cloudCopy ? Find(record, cloudCopy->Private, cloudCopy->Public) : none;
}

void* UserSettings::Get(const Type& type) {
    const auto place = places.find(&type);
    if (place == places.end()) return nullptr;
    records[place->second].wasFetched = true;
    return records[place->second].live.get();
}

void UserSettings::Reset(const Type& type) {
    if (!Get(type)) return;
    records[places.at(&type)].live = type.Create();
}

// ---- Writing ----

bool UserSettings::Save(Record& record) {
    record.wasFetched = false;
    try {
        const Json table = JsonSerializer::EncodeValue(*record.type, record.live.get());
        if (initialization.dataValidation) initialization.dataValidation(table);
        std::string text = JsonSerializer::WriteText(table);
        if (text == record.written) return false;
        record.stored->Save(text);
        record.written = std::move(text);
        return true;
    } catch (const std::exception& error) {  // the others are saved all the same
        record.wasFetched = true;            // and this one is tried again with them
        Log::Error(category, "Record '{}' can't be saved: {}", record.name, error.what());
        return false;
    }
}

void UserSettings::ApplyPendingSave() {
    if (!std::exchange(savePending, false)) return;
    bool wroteAny = false;
    for (auto& record : records)
        if (record.wasFetched) wroteAny |= Save(record);
    if (wroteAny) SettingsSaved.Raise();
}

void UserSettings::SaveLocalSettingsForAllTypes() {
    for (auto& record : records) record.wasFetched = true;
    savePending = true;
    ApplyPendingSave();
}

// ---- With the account's copy ----

void UserSettings::SetCloudCopy(std::optional<CloudUserSettings> copy) {
    cloudCopy = std::move(copy);
    storedCloudCopy->Save(cloudCopy ? JsonSerializer::Encode(*cloudCopy) : "");
    NotePlayer();
}

// The progress that is here belongs to this account from now on.
void UserSettings::NotePlayer() {
    if (!cloudCopy || cloudCopy->UserId.empty()) return;
    const auto known = players.ByUser.find(cloudCopy->UserId);
    if (known != players.ByUser.end() && known->second == players.Now) return;
    players.ByUser[cloudCopy->UserId] = players.Now;
    storedPlayers.Save(players);
}

// Puts away what is here, and gives what the next one has left here before.
std::optional<UserSettings::LeftHere> UserSettings::ChangePlayer(const std::string& userId) {
    const auto known = players.ByUser.find(userId);
    const std::string next = known == players.ByUser.end() ? userId : known->second;
    if (next == players.Now) return std::nullopt;
    const auto leftBy = [this](const std::string& player) {
        return storage.Signed("UserSettingsManagerLeftBy", player);
    };
    LeftHere left{.Copy = cloudCopy};
    UserSettingsToHashTable(left.Private, left.Public);
    leftBy(players.Now)->Save(JsonSerializer::Encode(left));
    players.Now = next;
    storedPlayers.Save(players);
    auto his = JsonSerializer::Decode<LeftHere>(leftBy(next)->Load());
    leftBy(next)->Delete();
    return his && his->Copy && his->Copy->UserId == userId ? std::move(his) : std::nullopt;
}

void UserSettings::ReplaceByCloud(CloudUserSettings copy) {
    Json tables[2] = {copy.Private, copy.Public};
    if (auto his = ChangePlayer(copy.UserId)) {
        tables[0] = std::move(his->Private);
        tables[1] = std::move(his->Public);
        copy = std::move(*his->Copy);
    }
    if (initialization.versionConverter) initialization.versionConverter(tables[0], tables[1]);
    SetCloudCopy(std::move(copy));  // first: what can't be read is taken from there
    for (auto& record : records) {
        record.live = ReadStored(record, Find(record, tables[0], tables[1]));
        record.wasFetched = true;
    }
    SaveLocalSettings();
}

void UserSettings::MergeFromCloud(CloudUserSettings newest, const CloudUserSettings* last) {
    Json tables[2] = {newest.Private, newest.Public};
    if (initialization.versionConverter) initialization.versionConverter(tables[0], tables[1]);
    static const Json none;
    for (auto& record : records) {
        const Json& theirs = Find(record, tables[0], tables[1]);
        const Json& before = last ? Find(record, last->Private, last->Public) : none;
        if (!theirs.IsObject()) continue;
        try {
            Merge(record, theirs, before);
        } catch (const std::exception& error) {
            Log::Error(category, "Record '{}' can't be merged and stays as it is: {}", record.name, error.what());
        }
    }
    SetCloudCopy(std::move(newest));
    SaveLocalSettings();
    SettingsMerged.Raise();
}

// In a copy: a rule that fails half-way leaves nothing behind.
void UserSettings::Merge(Record& record, const Json& newest, const Json& last) {
    const Type& type = *record.type;
    auto theirs = type.Create(), before = last.IsObject() ? type.Create() : nullptr, merged = type.Create();
    JsonSerializer::ApplyObject(type, theirs.get(), newest);
    if (before) JsonSerializer::ApplyObject(type, before.get(), last);
    type.Assign(merged.get(), record.live.get());
    type.facts->merge(merged.get(), theirs.get(), before.get());
    type.Assign(record.live.get(), merged.get());
    record.wasFetched = true;
}

// ---- As a whole ----

void UserSettings::UserSettingsToHashTable(Json& privateSettings, Json& publicSettings) const {
    for (auto* table : {&privateSettings, &publicSettings}) *table = Json::Object{{versionKey, dataVersion}};
    for (auto& record : records)
        (record.isPublic ? publicSettings : privateSettings)[record.name] =
            JsonSerializer::EncodeValue(*record.type, record.live.get());
}

bool UserSettings::Restore(const Json& publicSettings, const Json& privateSettings) {
    if (!publicSettings.IsObject() || !privateSettings.IsObject()) return false;
    std::vector<std::shared_ptr<void>> restored;
    for (auto& record : records) {
        restored.push_back(record.type->Create());
        auto& json = Find(record, privateSettings, publicSettings);
        try {
            if (json.IsObject()) JsonSerializer::ApplyObject(*record.type, restored.back().get(), json);
        } catch (const JsonException& error) {
            Log::Error(category, "Record '{}' of the settings to restore can't be read: {}", record.name, error.what());
            return false;
        }
    }
    for (size_t i = 0; i < records.size(); ++i) {
        records[i].live = std::move(restored[i]);
        records[i].wasFetched = true;
    }
    SaveLocalSettings();
    return true;
}

bool UserSettings::Restore(const std::string& userSettingsJson) {
    const auto document = JsonSerializer::ParseText(userSettingsJson);
    return document && Restore((*document)["publicSettings"], (*document)["privateSettings"]);
}

void UserSettings::ReadRawData(const Type& type, void* record, const std::string& userSettingsJson) const {
    const auto place = places.find(&type);
    const auto document = JsonSerializer::ParseText(userSettingsJson);
    if (place == places.end() || !document) return;
    const Record& known = records[place->second];
    const Json& json = Find(known, (*document)["privateSettings"], (*document)["publicSettings"]);
    auto read = type.Create();
    try {
        if (json.IsObject()) JsonSerializer::ApplyObject(type, read.get(), json);
        type.Assign(record, read.get());
    } catch (const JsonException& error) {
        Log::Error(category, "Record '{}' of the given settings can't be read: {}", known.name, error.what());
    }
}

// ---- Commands ----

static UserSettings& Running() {
    if (auto* settings = UserSettings::Instance()) return *settings;
    throw std::logic_error("no game is running");
}

static Json AllSettings() {
    Json privateSettings, publicSettings;
    Running().UserSettingsToHashTable(privateSettings, publicSettings);
    return Json::Object{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}};
}

std::string SettingsToString() { return AllSettings().Write(); }

std::string RestoreFromString(const std::string& userSettingsJson) {
    if (!Running().Restore(userSettingsJson)) throw std::runtime_error("Failed to import user settings.");
    return "Successfully imported user settings.";
}

// As the service keeps a player's settings, but nobody's.
std::string ExportUserSettings() {
    const std::string path = Files::DataFolder() + "/UserSettingsExport.json", nobody(24, '0');
    Json document = AllSettings();
    for (const char* id : {"_id", "user"}) document[id] = nobody;
    for (const char* version : {"version", "__v"}) document[version] = 0;
    Files::Write(path, document.WriteIndented());
    return path;
}

std::string ImportUserSettings() {
    const std::string path = Files::DataFolder() + "/UserSettingsToImport.json";
    const auto text = Files::Read(path);
    if (!text) throw std::runtime_error("File not found: " + path);
    if (!Running().Restore(*text)) throw std::runtime_error("Failed to import user settings from file.");
    Running().ApplyPendingSave();
    return "Successfully imported user settings from file.";
}

}  // namespace persistence
