#include "game/persistence/Preferences.h"

#include <sqlite3.h>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Logging.h"

// The file is an SQLite database with a write-ahead log: a frame's changes are one transaction, appended without
// waiting for the disk. When the log has grown, a thread of its own carries it over into the database.

namespace persistence {

using engine::Application;
using engine::Files;

static const Category category = "CorvanePrefs";
constexpr size_t tagLength = 64;
constexpr int mostPagesOfLog = 1000;
constexpr double secondsToNextTry = 5;

std::string SharedGameSecret(const std::string& folder) {
    const std::string path = folder + "/secret";
    if (auto known = Files::Read(path); known && !known->empty()) return *known;
    if (!Constants::SHARED_GAME_SECRET.empty()) return Constants::SHARED_GAME_SECRET;
    const std::string fresh = engine::NewUuid() + engine::NewUuid();
    try {
        Files::Write(path, fresh);
    } catch (const std::exception& error) {  // the game can be played all the same
        Log::Error(category, "Nothing can be kept: {}", error.what());
    }
    return fresh;
}

namespace {

struct DatabaseError : std::runtime_error {
    explicit DatabaseError(sqlite3* file) : std::runtime_error(sqlite3_errmsg(file)), code(sqlite3_errcode(file)) {}
    const int code;
};

bool IsDamage(const std::exception& error) {
    auto* found = dynamic_cast<const DatabaseError*>(&error);
    return found && (found->code == SQLITE_CORRUPT || found->code == SQLITE_NOTADB);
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

Preferences::Preferences(std::string folder) : path(folder + "/preferences.db"), secret(SharedGameSecret(folder)) {
    Open();
    frameEnd = On(Application::LateUpdates, [this](engine::Late group) {
        if (group == engine::Late::Flush && engine::Clock::RealTime() >= nextTry) Write(0);
    });
    paused = On(Application::PauseChanged, [this] { Flush(); });
    quitting = On(Application::Quitting, [this] { Flush(); });
}

Preferences::~Preferences() {
    Flush();
    Close();
}

void Preferences::Open() {
    std::string damage;
    for (const bool alone : {false, true}) {  // alone, the file is readable also from a full disk
        try {
            if (Load(alone)) return;
            damage = "unreadable pages";
        } catch (const std::exception& error) {
            if (IsDamage(error)) damage = error.what();
            Log::Error(category, "{}: {}", path, error.what());
        }
        if (!damage.empty()) break;
        Close();
    }
    if (damage.empty()) return Log::Error(category, "Nothing that happens now can be saved");
    // What could be read goes into a fresh file; the damaged one stays for whoever can make more of it.
    Close();
    Log::Error(category, "The preferences are damaged ({}): {} values could be kept, the old file lies beside the new",
               damage, values.size());
    const auto kept = std::exchange(values, {});
    try {
        for (const char* end : {"", "-wal", "-shm"})
            if (Files::Exists(path + end)) Files::Rename(path + end, path + ".damaged" + end);
        Load(false);
    } catch (const std::exception& error) {
        Close();
        Log::Error(category, "Nothing that happens now can be saved: {}", error.what());
    }
    values = kept;
    for (auto& [name, value] : values) changed.insert(name);
    Flush();
}

bool Preferences::Load(bool alone) {
    if (!Files::Exists(path)) Files::Write(path, {});  // readable for the player alone
    if (sqlite3_open(path.c_str(), &file) != SQLITE_OK) throw DatabaseError(file);
    sqlite3_busy_timeout(file, 2000);
    if (alone) Execute(file, "PRAGMA locking_mode = EXCLUSIVE");
    Execute(file,
            "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 0;"
            "CREATE TABLE IF NOT EXISTS preferences (name TEXT PRIMARY KEY, value)");
    sqlite3_wal_hook(
        file,
        [](void* pages, sqlite3*, const char*, int count) {
            *static_cast<int*>(pages) = count;
            return SQLITE_OK;
        },
        &pagesOfLog);
    bool isWhole = true;
    for (const char* direction : {"", " DESC"}) {  // round a damaged place from both sides
        try {
            Statement all(file, fmt::format("SELECT name, value FROM preferences ORDER BY rowid{}", direction).c_str());
            while (all.Step()) {
                Value value = all.Text(1);
                if (all.Kind(1) == SQLITE_INTEGER) value = all.Whole(1);
                if (all.Kind(1) == SQLITE_FLOAT) value = all.Real(1);
                values.insert_or_assign(all.Text(0), std::move(value));
            }
            if (isWhole) break;
        } catch (const std::exception& error) {
            if (!IsDamage(error)) throw;
            isWhole = false;
        }
    }
    return isWhole;
}

void Preferences::Close() {
    sqlite3_close(file);
    file = nullptr;
}

void Preferences::Flush() { Write(2000); }

void Preferences::Write(int mostMilliseconds) {
    if (changed.empty() || !file) return;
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
        CheckPoint();
    } catch (const std::exception& error) {
        if (!sqlite3_get_autocommit(file)) sqlite3_exec(file, "ROLLBACK", nullptr, nullptr, nullptr);
        auto* found = dynamic_cast<const DatabaseError*>(&error);
        if (found && found->code == SQLITE_BUSY && mostMilliseconds == 0) return;  // in the next frame
        nextTry = engine::Clock::RealTime() + secondsToNextTry;
        if (!std::exchange(hasFailed, true))
            Log::Error(category, "{} values are not saved yet: {}", changed.size(), error.what());
    }
}

// The first write to an emptied log waits for the disk; it is done here too, so that no frame has to.
void Preferences::CheckPoint() {
    if (pagesOfLog < mostPagesOfLog || (checkPoint && !checkPoint->IsDone())) return;
    checkPoint = engine::Background::Run([path = path] {
        sqlite3* own = nullptr;
        if (sqlite3_open(path.c_str(), &own) == SQLITE_OK &&
            sqlite3_wal_checkpoint_v2(own, nullptr, SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr) == SQLITE_OK)
            sqlite3_exec(own, "PRAGMA user_version = 1", nullptr, nullptr, nullptr);
        sqlite3_close(own);
    });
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

std::string Preferences::TagOf(std::string_view value, const std::string& name) const {
    std::string message(value);
    return engine::ToHex(engine::HmacSha256(secret, message += name));
}

void Preferences::SetSignedString(const std::string& name, std::string value) {
    value += TagOf(value, name);
    Set(name, std::move(value));
}

std::string Preferences::GetSignedString(const std::string& name, std::string otherwise) {
    auto* stored = Find<std::string>(name);
    if (!stored || stored->size() < tagLength) return otherwise;
    const std::string_view all = *stored, value = all.substr(0, all.size() - tagLength);
    if (engine::SameDigest(TagOf(value, name), all.substr(value.size()))) return std::string(value);
    Log::Warning(category, "'{}' was changed from outside and is not used; its text is kept aside", name);
    SetString(name + ".refused", *stored);
    DeleteKey(name);
    return otherwise;
}

}  // namespace persistence
