#pragma once

// The player's progress: one record for each feature, kept on the device. Features fetch theirs by Saved (Saved.h), and need
// no more; here is how all of them are read, written, copied and restored.

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "game/persistence/Saved.h"

namespace persistence {

// The same records as the player's account keeps them, for all his devices.
struct CloudUserSettings {
    KEY("_id") std::string CloudId;
    KEY("userId") std::string UserId;
    KEY("version") int Version = 0;
    KEY("privateSettings") Json Private = Json::Object{};
    KEY("publicSettings") Json Public = Json::Object{};
};

struct UserSettingsInitializationData {
    std::function<void(UserSettings&)> defaultSettingsHandler;               // once, for a new player
    std::function<void(Json& priv, Json& publicSettings)> versionConverter;  // mends old tables before they are read
    std::function<void(const Json& record)> dataValidation;  // throws if a record must not be written like this
};

class UserSettings {
public:
    explicit UserSettings(ILocalStorage& storage, UserSettingsInitializationData initialization = {});
    ~UserSettings();
    UserSettings(const UserSettings&) = delete;

    Event<> SettingsSynced;  // with the player's copy elsewhere
    Event<> SettingsMerged;  // all records have met those of another device, and nothing of it was sent yet
    Event<> SettingsSaved;   // at least one record was written

    template <class T> T* GetSettings() {  // none if T is no record
        return static_cast<T*>(Get(TypeOf<T>));
    }
    const void* GetSettings(const Type& type) { return Get(type); }
    template <class T> void ResetSettings() { Reset(TypeOf<T>); }
    void SaveLocalSettings() { savePending = true; }  // at the end of this frame
    void ApplyPendingSave();
    void SaveLocalSettingsForAllTypes();  // now, and whether or not somebody has asked for a record

    // All records as tables, by name; and back. What is missing or can't be read changes nothing at all.
    void UserSettingsToHashTable(Json& privateSettings, Json& publicSettings) const;
    bool Restore(const Json& publicSettings, const Json& privateSettings);
    bool Restore(const std::string& userSettingsJson);  // {"privateSettings": …, "publicSettings": …}
    template <class T> T GetSettingsFromRawData(const std::string& userSettingsJson) const {
        T record{};
        ReadRawData(TypeOf<T>, &record, userSettingsJson);
        return record;
    }

    // What this device saw of the account's copy last, and so the state that its own changes are based on.
    const std::optional<CloudUserSettings>& CloudCopy() const { return cloudCopy; }
    void SetCloudCopy(std::optional<CloudUserSettings> copy);
    // Each record takes over what has happened elsewhere since `last`, then `newest` is the copy. A record that can't be
    // merged stays as it is here. RECORD("a", false, "b") is merged after "b".
    void MergeFromCloud(CloudUserSettings newest, const CloudUserSettings* last);
    // Somebody else goes on with his own progress. What was here waits until its owner comes back: not all of it may have
    // been sent.
    void ReplaceByCloud(CloudUserSettings copy);

    // Tells apart whose progress has been on this device: empty for the first one, whatever accounts he has had since.
    const std::string& Player() const { return players.Now; }

    static UserSettings* Instance();  // the latest one; for code that no container builds

private:
    friend void* FindRecord(UserSettings& settings, const Type& record);
    struct Record {
        const Type* type;
        std::string name;
        bool isPublic;
        std::unique_ptr<ILocalStorageString> stored;
        std::shared_ptr<void> live;
        std::string written;      // as it was saved last
        bool wasFetched = false;  // since then: only such a record can have changed
    };

    struct Players {
        KEY("now") std::string Now;
        KEY("byUser") std::map<std::string, std::string> ByUser;
    };

    // A progress whose owner is away.
    struct LeftHere {
        KEY("copy") std::optional<CloudUserSettings> Copy;
        KEY("private") Json Private;
        KEY("public") Json Public;
    };

    void Add(const Type& type);
    void Load();
    void NotePlayer();
    std::optional<LeftHere> ChangePlayer(const std::string& userId);
    const Json& InCloudCopy(const Record& record) const;
    void Merge(Record& record, const Json& newest, const Json& last);
    std::shared_ptr<void> ReadStored(const Record& record, const Json& json);
    void* Get(const Type& type);
    void Reset(const Type& type);
    bool Save(Record& record);
    void ReadRawData(const Type& type, void* record, const std::string& userSettingsJson) const;

    ILocalStorage& storage;
    const UserSettingsInitializationData initialization;
    const std::unique_ptr<ILocalStorageString> storedCloudCopy;
    const DeviceRecord<Players> storedPlayers;
    Players players;
    std::optional<CloudUserSettings> cloudCopy;
    std::vector<Record> records;
    std::unordered_map<const Type*, size_t> places;
    bool savePending = false;
    On frameEnd;
};
using IUserSettings = UserSettings;

// The whole of it as a text, or as a file in the player's data folder, and back.
COMMAND("SettingsToString", "Prints user settings as a string") std::string SettingsToString();
COMMAND("RestoreFromString", "Restores user settings from a string") std::string RestoreFromString(
    const std::string& userSettingsJson);
COMMAND("ExportUserSettings", "Export user settings to a file") std::string ExportUserSettings();
COMMAND("ImportUserSettings", "Import user settings from file") std::string ImportUserSettings();

}  // namespace persistence
