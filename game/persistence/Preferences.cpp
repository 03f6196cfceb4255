#include "game/persistence/Preferences.h"

#include <sqlite3.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "game/foundation/Logging.h"

// The file is an SQLite database with a write-ahead log: a frame's changes are one transaction, appended without
// waiting for the disk. Every few seconds a thread of its own carries the log over into the database, and waits until
// both are on the disk.
//
// All values are in memory too. So a file that turns out to be damaged, at the start or later, is replaced by a new one
// with all that could be read; what could not is taken from a copy of the last good start. What only fails for a while (a
// lock, a full disk, missing rights) is never replaced.

namespace persistence {

using engine::Application;
using engine::Files;

static const Category category = "CorvanePrefs";
constexpr size_t tagLength = 64;
constexpr int mostPagesOfLog = 1000;
constexpr double secondsToCheckPoint = 5, secondsToNextTry = 5;
constexpr int patience = 2000;  // milliseconds, where nobody looks at a frame
constexpr const char* secretName = "SecretOfSignedTexts";

namespace {

struct DatabaseError : std::runtime_error {
    explicit DatabaseError(sqlite3* file) : std::runtime_error(sqlite3_errmsg(file)), code(sqlite3_errcode(file)) {}
    const int code;
};

int CodeOf(const std::exception& error) {
    auto* found = dynamic_cast<const DatabaseError*>(&error);
    return found ? found->code : SQLITE_IOERR;
}

// A single wrong byte can also show as an unknown version, a missing table, or a file that may only be read.
bool IsDamage(const std::exception& error, const std::string& path) {
    static constexpr int certain[] = {SQLITE_CORRUPT,    SQLITE_NOTADB,   SQLITE_ERROR,
                                      SQLITE_CONSTRAINT, SQLITE_MISMATCH, SQLITE_FORMAT};
    const int code = CodeOf(error);
    if (code != SQLITE_READONLY) return Contains(certain, code);
    const std::string folder = std::filesystem::path(path).parent_path();
    return access(path.c_str(), W_OK) == 0 && access(folder.c_str(), W_OK) == 0;
}

bool IsMissing(const std::string& path) {  // not so what lies in a folder that can't be read
    std::error_code error;
    return std::filesystem::status(path, error).type() == std::filesystem::file_type::not_found;
}

class Statement {
public:
    Statement(sqlite3* file, const char* text) : file(file) {
        if (sqlite3_prepare_v2(file, text, -1, &statement, nullptr) != SQLITE_OK) Fail();
    }
    ~Statement() { sqlite3_finalize(statement); }
    Statement(const Statement&) = delete;

    void Bind(int place, int64_t value) { sqlite3_bind_int64(statement, place, value); }
    void Bind(int place, double value) { sqlite3_bind_double(statement, place, value); }
    void Bind(int place, const std::string& value) {
        sqlite3_bind_text(statement, place, value.data(), static_cast<int>(value.size()), SQLITE_STATIC);
    }
    bool Step() {  // true: a row
        const int result = sqlite3_step(statement);
        if (result != SQLITE_ROW && result != SQLITE_DONE) Fail();
        if (result == SQLITE_DONE) sqlite3_reset(statement);
        return result == SQLITE_ROW;
    }
    std::string Text(int column) const {
        auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
        return text ? std::string(text, sqlite3_column_bytes(statement, column)) : std::string();
    }
    int Kind(int column) const { return sqlite3_column_type(statement, column); }
    int64_t Whole(int column) const { return sqlite3_column_int64(statement, column); }
    double Real(int column) const { return sqlite3_column_double(statement, column); }

private:
    [[noreturn]] void Fail() const { throw DatabaseError(file); }
    sqlite3* const file;
    sqlite3_stmt* statement = nullptr;
};

void Execute(sqlite3* file, const char* text) {
    if (sqlite3_exec(file, text, nullptr, nullptr, nullptr) != SQLITE_OK) throw DatabaseError(file);
}

// Closed again by whoever has opened it.
sqlite3* Connect(const std::string& path, int mostMilliseconds) {
    sqlite3* file = nullptr;
    if (sqlite3_open_v2(path.c_str(), &file, SQLITE_OPEN_READWRITE, nullptr) != SQLITE_OK) {
        const DatabaseError error(file);
        sqlite3_close(file);
        throw error;
    }
    sqlite3_busy_timeout(file, mostMilliseconds);
    return file;
}

constexpr const char* createTable = "CREATE TABLE IF NOT EXISTS preferences (name TEXT PRIMARY KEY, value)";

}  // namespace

// ---- One text ----

class Preferences::Text final : public ILocalStorageString {
public:
    Text(Preferences& preferences, std::string name, bool isSigned)
        : preferences(preferences), name(std::move(name)), isSigned(isSigned) {}
    void Save(const std::string& data) override {
        isSigned ? preferences.SetSignedString(name, data) : preferences.SetString(name, data);
    }
    std::string Load() const override {
        return isSigned ? preferences.GetSignedString(name) : preferences.GetString(name);
    }
    bool Exists() const override { return preferences.HasKey(name); }
    void Delete() override { preferences.DeleteKey(name); }

private:
    Preferences& preferences;
    const std::string name;
    const bool isSigned;
};

std::unique_ptr<ILocalStorageString> Preferences::Signed(std::string domain, std::string key) {
    return std::make_unique<Text>(*this, domain + key, true);
}
std::unique_ptr<ILocalStorageString> Preferences::Unsigned(std::string domain, std::string key) {
    return std::make_unique<Text>(*this, domain + key, false);
}

// ---- The file ----

Preferences::Preferences(std::string folder, std::string secretOfBuild)
    : folder(std::move(folder)), path(this->folder + "/preferences.db"), copy(path + ".copy") {
    Start(secretOfBuild);
    frameEnd = On(Application::LateUpdates, [this](engine::Late group) {
        if (group != engine::Late::Flush) return;
        if (Application::IsPaused()) {  // there may be no other frame
            Flush();
            if (IsSaved()) Log::Info(category, "All is saved to the disk before the pause");
            return;
        }
        if (engine::Clock::RealTime() >= nextTry) Write(0);
        if (engine::Clock::MachineTime() >= lastCheckPoint + secondsToCheckPoint || pagesOfLog >= mostPagesOfLog)
            CheckPoint();
    });
}

Preferences::~Preferences() {
    Write(patience);
    while (checkPoint && !checkPoint->IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Close();
}

void Preferences::Start(const std::string& secretOfBuild) {
    const std::string rescued = path + ".rescued";
    if (!IsMissing(path)) {
        Files::Delete(rescued);
    } else if (Files::Exists(rescued)) {  // killed while a damaged file was replaced
        Files::Delete(path + "-wal");
        Files::Rename(rescued, path);
    }
    auto stored = Open(patience);
    if (!stored) stored = ReadAside(path);
    isUnread = !stored && !IsMissing(path) && Files::Length(path) != 0;
    if (stored) values = std::move(*stored);
    if (isUnread || !FindSecret(secretOfBuild)) {
        Close();
        isUnread = true;
        values.clear();
        secret = engine::NewUuid();
        Log::Error(category, "What was saved can't be read now. It is left alone, and nothing new is saved.");
    }
    Write(patience);
    if (file) KeepCopy();
}

std::optional<Preferences::Values> Preferences::Open(int mostMilliseconds) {
    for (const bool alone : {false, true}) {  // alone, the file is readable also on a full disk
        Values stored;
        std::string damage;
        try {
            if (IsMissing(path)) Files::Write(path, {});  // readable for the player alone
            file = Connect(path, mostMilliseconds);
            if (alone) Execute(file, "PRAGMA locking_mode = EXCLUSIVE");
            damage = Read(file, stored);
            if (damage.empty() && stored.empty() && Files::Exists(copy)) damage = "nothing is left";
            if (damage.empty()) return stored;
        } catch (const std::exception& error) {
            Complain(error.what());
            if (IsDamage(error, path)) damage = error.what();
        }
        if (!damage.empty()) {
            Close();
            if (auto before = ReadAside(copy)) stored.merge(*before);
            Replace(stored, damage);
            return stored;
        }
        Close();
    }
    return std::nullopt;
}

// Gives what is wrong with the file, if anything is.
std::string Preferences::Read(sqlite3* from, Values& to) {
    Execute(from, "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 0");
    Execute(from, createTable);
    sqlite3_wal_hook(
        from,
        [](void* pages, sqlite3*, const char*, int count) {
            *static_cast<int*>(pages) = count;
            return SQLITE_OK;
        },
        &pagesOfLog);
    std::string damage;
    for (const char* direction : {"", " DESC"}) {  // round a damaged place from both sides
        try {
            Statement all(from, fmt::format("SELECT name, value FROM preferences ORDER BY rowid{}", direction).c_str());
            while (all.Step()) {
                Value value = all.Text(1);
                if (all.Kind(1) == SQLITE_INTEGER) value = all.Whole(1);
                if (all.Kind(1) == SQLITE_FLOAT) value = all.Real(1);
                to.insert_or_assign(all.Text(0), std::move(value));
            }
            if (damage.empty()) break;
        } catch (const std::exception& error) {
            if (!IsDamage(error, path)) throw;
            damage = error.what();
        }
    }
    if (!damage.empty()) return damage;
    Statement check(from, "PRAGMA integrity_check(1)");  // what can be read may still not be writable
    return check.Step() && check.Text(0) != "ok" ? check.Text(0) : "";
}

// Of a file that stays as it is, also in a folder that can't be written.
std::optional<Preferences::Values> Preferences::ReadAside(const std::string& place) {
    if (IsMissing(place)) return std::nullopt;
    const std::string aside = fmt::format("{}/garden-{}.db", std::filesystem::temp_directory_path().string(), getpid());
    std::optional<Values> stored;
    try {
        for (const char* end : {"", "-wal"})
            if (auto bytes = Files::Read(place + end)) Files::Write(aside + end, *bytes);
        file = Connect(aside, 0);
        Read(file, stored.emplace());
    } catch (const std::exception& error) {
        Log::Error(category, "{}: {}", place, error.what());
        stored.reset();
    }
    Close();
    for (const char* end : {"", "-wal", "-shm"}) Files::Delete(aside + end);
    return stored;
}

// A file that is cut or emptied later takes no more than this run from a player who has no account.
void Preferences::KeepCopy() {
    checkPoint = engine::Background::Run([path = path, copy = copy] {
        sqlite3* own = Connect(path, 0);
        sqlite3_int64 size = 0;
        const std::unique_ptr<unsigned char, void (*)(void*)> bytes(sqlite3_serialize(own, "main", &size, 0),
                                                                    sqlite3_free);
        sqlite3_close(own);
        if (bytes) Files::Write(copy, {reinterpret_cast<const char*>(bytes.get()), static_cast<size_t>(size)});
    });
}

// A new file takes the place of the damaged one, which stays for whoever can make more of it. At every moment one of
// them is whole and can be found.
void Preferences::Replace(const Values& all, const std::string& damage) {
    Close();
    const std::string rescued = path + ".rescued", old = path + ".damaged";
    sqlite3* fresh = nullptr;
    try {
        Files::Write(rescued, {});
        fresh = Connect(rescued, patience);
        Execute(fresh, "BEGIN");
        Execute(fresh, createTable);
        {
            Statement write(fresh,
                            "INSERT INTO preferences VALUES (?, ?)");  // while it lives, the file can't be closed
            for (auto& [name, value] : all) {
                write.Bind(1, name);
                std::visit([&](auto& held) { write.Bind(2, held); }, value);
                write.Step();
            }
        }
        Execute(fresh, "COMMIT");
        sqlite3_close(std::exchange(fresh, nullptr));
        for (const char* end : {"", "-wal", "-shm"})
            if (Files::Exists(path + end)) Files::Rename(path + end, old + end);
        Files::Rename(rescued, path);
        file = Connect(path, patience);
        Values ignored;
        Read(file, ignored);
        Log::Error(category,
                   "The preferences were damaged ({}): {} values could be kept, the old file lies beside the new",
                   damage, all.size());
    } catch (const std::exception& error) {
        Complain(error.what());
        sqlite3_close(fresh);
        Close();
    }
}

// Tells it once until all is saved again.
void Preferences::Complain(const std::string& error) {
    nextTry = engine::Clock::RealTime() + secondsToNextTry;
    if (!std::exchange(hasFailed, true))
        Log::Error(category, "{}: {}. What happens now is not saved yet.", path, error);
}

void Preferences::Close() {
    sqlite3_close(file);
    file = nullptr;
}

void Preferences::Flush() {
    Write(patience);
    CheckPoint();
}

StorageTrouble Preferences::Trouble() const {
    return isUnread ? StorageTrouble::Unread : hasFailed ? StorageTrouble::Unsaved : StorageTrouble::None;
}

void Preferences::Write(int mostMilliseconds) {
    if (changed.empty() || isUnread) return;
    if (!file) {  // it could not be opened before
        auto stored = Open(0);
        if (!file) return;
        for (auto* all : {&values, &*stored})
            for (auto& [name, value] : *all) changed.insert(name);
    }
    try {
        sqlite3_busy_timeout(file, mostMilliseconds);
        Execute(file, "BEGIN IMMEDIATE");
        Statement write(
            file, "INSERT INTO preferences VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value");
        Statement erase(file, "DELETE FROM preferences WHERE name = ?");
        for (auto& name : changed) {
            const auto found = values.find(name);
            Statement& statement = found == values.end() ? erase : write;
            statement.Bind(1, name);
            if (found != values.end()) std::visit([&](auto& value) { write.Bind(2, value); }, found->second);
            statement.Step();
        }
        Execute(file, "COMMIT");
        changed.clear();
        hasFailed = false;
    } catch (const std::exception& error) {
        if (!sqlite3_get_autocommit(file)) sqlite3_exec(file, "ROLLBACK", nullptr, nullptr, nullptr);
        if (CodeOf(error) == SQLITE_BUSY && mostMilliseconds == 0) return;  // in the next frame
        if (!IsDamage(error, path) || std::exchange(wasReplaced, true)) return Complain(error.what());
        Replace(values, error.what());
        if (file) changed.clear();
    }
}

// The first write to an emptied log waits for the disk; it is done here too, so that no frame has to.
void Preferences::CheckPoint() {
    if (pagesOfLog == 0 || (checkPoint && !checkPoint->IsDone())) return;
    pagesOfLog = 0;
    lastCheckPoint = engine::Clock::MachineTime();
    checkPoint = engine::Background::Run([path = path] {
        sqlite3* own = Connect(path, 0);
        if (sqlite3_wal_checkpoint_v2(own, nullptr, SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr) == SQLITE_OK)
            sqlite3_exec(own, "PRAGMA user_version = 1", nullptr, nullptr, nullptr);
        sqlite3_close(own);
    });
}

// ---- The key of signed texts ----

// All that the player has hangs on it, so it is kept twice: in a file of its own, and among the values, signed with
// itself. The second is the one that fits them, if there are two. False: there is a key, but it can't be read now.
bool Preferences::FindSecret(const std::string& ofBuild) {
    const std::string place = folder + "/secret";
    const auto beside = Files::Read(place);
    if (auto* kept = Find<std::string>(secretName); kept && kept->size() > tagLength) {
        secret = kept->substr(0, kept->size() - tagLength);
        if (GetSignedString(secretName) != secret) secret.clear();
    }
    if (secret.empty() && !beside && !IsMissing(place)) return false;
    if (secret.empty()) secret = beside.value_or("");
    if (secret.empty()) secret = ofBuild;
    if (secret.empty()) secret = engine::NewUuid() + engine::NewUuid();
    if (GetSignedString(secretName) != secret) SetSignedString(secretName, secret);
    try {
        if (beside != secret) Files::Write(place, secret);
    } catch (const std::exception& error) {
        Log::Warning(category, "The key has no second copy: {}", error.what());
    }
    return true;
}

// ---- Values ----

const std::string& Preferences::HashName(const std::string& name) const {
    auto [place, isNew] = hashes.try_emplace(name);
    if (isNew) place->second = engine::ToHex(engine::Md5(name));
    return place->second;
}

void Preferences::Set(const std::string& name, Value value) {
    const std::string& hashed = HashName(name);
    values.insert_or_assign(hashed, std::move(value));
    changed.insert(hashed);
}

void Preferences::DeleteKey(const std::string& name) {
    const std::string& hashed = HashName(name);
    if (values.erase(hashed)) changed.insert(hashed);
}

void Preferences::DeleteAll() {
    for (auto& [name, _] : std::exchange(values, {})) changed.insert(name);
    Files::Delete(copy);
}

template <class T> const T* Preferences::Find(const std::string& name) const {
    const auto found = values.find(HashName(name));
    return found == values.end() ? nullptr : std::get_if<T>(&found->second);
}

int Preferences::GetInt(const std::string& name, int otherwise) const {
    auto* value = Find<int64_t>(name);
    return value ? static_cast<int>(*value) : otherwise;
}
float Preferences::GetFloat(const std::string& name, float otherwise) const {
    auto* value = Find<double>(name);
    return value ? static_cast<float>(*value) : otherwise;
}
std::string Preferences::GetString(const std::string& name, std::string otherwise) const {
    auto* value = Find<std::string>(name);
    return value ? *value : otherwise;
}

// Earlier texts were signed in pieces of so many UTF-16 units, where a character of two units that lies across a border
// reads as two unknown ones.
static std::string InPieces(std::string_view text) {
    constexpr size_t pieceLength = 4096;
    if (text.size() <= pieceLength || std::ranges::none_of(text, [](unsigned char c) { return c >= 0xF0; }))
        return std::string(text);
    const std::u16string units = engine::ToUtf16(text);
    std::string joined;
    for (size_t at = 0; at < units.size(); at += pieceLength) joined += engine::ToUtf8(units.substr(at, pieceLength));
    return joined;
}

std::string CreateHash(std::string_view value, std::string_view salt, std::string_view secret) {
    return engine::ToHex(engine::HmacSha256(secret, InPieces(value) + InPieces(salt)));
}

void Preferences::SetSignedString(const std::string& name, std::string value) {
    value += CreateHash(value, name, secret);
    Set(name, std::move(value));
}

std::string Preferences::GetSignedString(const std::string& name, std::string otherwise) {
    auto* stored = Find<std::string>(name);
    if (!stored || stored->size() < tagLength) return otherwise;
    const std::string_view all = *stored, value = all.substr(0, all.size() - tagLength);
    if (engine::SameDigest(CreateHash(value, name, secret), all.substr(value.size()))) return std::string(value);
    Log::Warning(category, "'{}' was changed from outside and is not used; its text is kept aside", name);
    SetString(name + ".refused", *stored);
    DeleteKey(name);
    return otherwise;
}

}  // namespace persistence
