#pragma once

// What this device remembers: named texts and numbers, in one file of the player's data folder.
//
//     auto timers = preferences.Signed("Timing", "Timers");    // reads as none once somebody else has changed it
//     timers->Save(text);
//     preferences.SetInt("ShopVisits", preferences.GetInt("ShopVisits") + 1);
//
// All is in memory; what a frame has changed goes to the file together at the frame's end. After a crash or a kill the
// file holds the last such frame or the one before it, never half of one; after a power cut, one of the last seconds. Of a
// file that can't be read any more the game goes back to how it was at the last start.

#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "engine/scene/Application.h"
#include "game/foundation/Constants.h"
#include "game/foundation/LocalStorage.h"

struct sqlite3;

namespace persistence {

// The tag of a signed text, with its name as the salt: without the secret nobody can make one that fits.
std::string CreateHash(std::string_view value, std::string_view salt, std::string_view secret);

class Preferences final : public ILocalStorage {
public:
    explicit Preferences(std::string folder = engine::Files::DataFolder(),
                         std::string secretOfBuild = Constants::SHARED_GAME_SECRET);
    ~Preferences() override;
    Preferences(const Preferences&) = delete;

    std::unique_ptr<ILocalStorageString> Signed(std::string domain, std::string key) override;
    std::unique_ptr<ILocalStorageString> Unsigned(std::string domain, std::string key) override;
    void Flush() override;  // now, before the frame's end
    bool IsSaved() const override { return changed.empty() && !isUnread; }
    StorageTrouble Trouble() const override;

    bool GetBool(const std::string& name, bool otherwise = false) const { return GetInt(name, otherwise) == 1; }
    void SetBool(const std::string& name, bool value) { SetInt(name, value); }
    int GetInt(const std::string& name, int otherwise = 0) const;
    void SetInt(const std::string& name, int value) { Set(name, static_cast<int64_t>(value)); }
    float GetFloat(const std::string& name, float otherwise = 0) const;
    void SetFloat(const std::string& name, float value) { Set(name, static_cast<double>(value)); }
    std::string GetString(const std::string& name, std::string otherwise = {}) const;
    void SetString(const std::string& name, std::string value) { Set(name, std::move(value)); }
    // The text with a tag that only the game can make. One that does not fit is put aside, and reads as none.
    std::string GetSignedString(const std::string& name, std::string otherwise = {});
    void SetSignedString(const std::string& name, std::string value);
    bool HasKey(const std::string& name) const { return values.contains(HashName(name)); }
    void DeleteKey(const std::string& name);
    void DeleteAll();

    const std::string& HashName(const std::string& name) const;  // how the file names it

private:
    using Value = std::variant<int64_t, double, std::string>;
    using Values = std::unordered_map<std::string, Value>;  // by hashed name
    class Text;

    void Start(const std::string& secretOfBuild);
    bool FindSecret(const std::string& ofBuild);
    std::optional<Values> Open(int mostMilliseconds);  // what the file holds; none: it can't be read
    std::string Read(sqlite3* from, Values& to);
    std::optional<Values> ReadAside(const std::string& place);
    void KeepCopy();
    void Replace(const Values& all, const std::string& damage);
    void Complain(const std::string& error);
    void Close();
    void Write(int mostMilliseconds);  // waits for the file so long, if somebody else writes to it
    void CheckPoint();

    void Set(const std::string& name, Value value);
    template <class T> const T* Find(const std::string& name) const;

    const std::string folder, path, copy;
    // The key of signed texts: the build's secret at the first start, or a random one if it had none. It stays in use, whatever
    // later builds have, since with another key all that was stored would read as missing.
    std::string secret;
    sqlite3* file = nullptr;
    Values values;
    std::unordered_set<std::string> changed;
    mutable std::unordered_map<std::string, std::string> hashes;
    bool isUnread = false;  // the file holds what this run does not know, and must not write over
    bool hasFailed = false, wasReplaced = false;
    double nextTry = 0;  // after a failure
    int pagesOfLog = 0;
    double lastCheckPoint = 0;
    std::shared_ptr<engine::Background> checkPoint;
    On frameEnd;
};

}  // namespace persistence
