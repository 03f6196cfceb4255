#include "engine/device/Preferences.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <condition_variable>
#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"

namespace engine {

namespace {

using Value = std::variant<std::monostate, std::string, int, float>;  // nothing: deleted
using Values = std::unordered_map<std::string, Value>;

constexpr auto timeBetweenSyncs = std::chrono::seconds(5);

// The file and its writer. In SQLite's write-ahead log a transaction is whole or absent, without waiting for the disk;
// a checkpoint waits.
class Store {
public:
    Store(const std::string& path, Values& values) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        if (!Open(path, values)) {
            const std::string aside = path + ".damaged-" + DateTime::UtcNow().Format("yyyyMMdd-HHmmss");
            LogError("The preferences can't be read. They are kept in {}, and the game starts afresh.", aside);
            Close();
            Files::Rename(path, aside);
            for (const char* part : {"-wal", "-shm"})
                if (Files::Exists(path + part)) Files::Rename(path + part, aside + part);
            values.clear();
            if (!Open(path, values)) throw std::runtime_error("Can't write preferences to " + path);
        }
        thread = std::jthread([this](std::stop_token stop) { Work(stop); });
    }
    ~Store() {
        thread.request_stop();
        thread.join();
        Close();
    }

    void Add(Values changes) {
        std::lock_guard lock(guard);
        for (auto& [key, value] : changes) waiting.insert_or_assign(key, std::move(value));
        changed.notify_all();
    }
    void Sync() {
        std::unique_lock lock(guard);
        const int mine = ++syncsAsked;
        changed.notify_all();
        synced.wait(lock, [&] { return syncsDone >= mine; });
    }

private:
    bool Run(const char* statement) {
        return sqlite3_exec(database, statement, nullptr, nullptr, nullptr) == SQLITE_OK;
    }

    bool Open(const std::string& path, Values& values) {
        const int file = open(path.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);  // sign-in tokens are in it
        if (file < 0) throw std::runtime_error("Can't open " + path);
        close(file);
        const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_FULLMUTEX;
        if (sqlite3_open_v2(path.c_str(), &database, flags, nullptr) != SQLITE_OK) return false;
        const bool isReady = Run("pragma locking_mode = exclusive") && Run("pragma journal_mode = wal") &&
                             Run("pragma synchronous = normal") &&
                             Run("create table if not exists preferences (key text primary key, value) without rowid");
        if (sqlite3_errcode(database) == SQLITE_BUSY)
            throw std::runtime_error("The game is running already: it holds " + path);
        if (!isReady) return false;
        sqlite3_stmt* rows = nullptr;
        sqlite3_prepare_v2(database, "select key, value from preferences", -1, &rows, nullptr);
        auto text = [&](int column) {
            auto* start = static_cast<const char*>(sqlite3_column_blob(rows, column));
            return std::string(start ? start : "", static_cast<size_t>(sqlite3_column_bytes(rows, column)));
        };
        int result;
        while ((result = sqlite3_step(rows)) == SQLITE_ROW) {
            Value& value = values[text(0)];
            const int type = sqlite3_column_type(rows, 1);
            if (type == SQLITE_INTEGER)
                value = sqlite3_column_int(rows, 1);
            else if (type == SQLITE_FLOAT)
                value = static_cast<float>(sqlite3_column_double(rows, 1));
            else
                value = text(1);
        }
        sqlite3_finalize(rows);
        sqlite3_prepare_v2(database, "replace into preferences values (?, ?)", -1, &replace, nullptr);
        sqlite3_prepare_v2(database, "delete from preferences where key = ?", -1, &remove, nullptr);
        return result == SQLITE_DONE && replace && remove;
    }
    void Close() {
        sqlite3_finalize(std::exchange(replace, nullptr));
        sqlite3_finalize(std::exchange(remove, nullptr));
        sqlite3_close(std::exchange(database, nullptr));
    }

    bool Write(const Values& changes) {
        if (!Run("begin")) return false;
        for (auto& [key, value] : changes) {
            sqlite3_stmt* statement = std::holds_alternative<std::monostate>(value) ? remove : replace;
            sqlite3_bind_text(statement, 1, key.data(), static_cast<int>(key.size()), SQLITE_STATIC);
            if (auto* text = std::get_if<std::string>(&value))
                sqlite3_bind_text(statement, 2, text->data(), static_cast<int>(text->size()), SQLITE_STATIC);
            else if (auto* whole = std::get_if<int>(&value))
                sqlite3_bind_int(statement, 2, *whole);
            else if (auto* real = std::get_if<float>(&value))
                sqlite3_bind_double(statement, 2, *real);
            const int result = sqlite3_step(statement);
            sqlite3_reset(statement);
            if (result != SQLITE_DONE) return Run("rollback"), false;
        }
        return Run("commit") || (Run("rollback"), false);
    }

    void Work(std::stop_token stop) {
        bool isDirty = false, hasFailed = false;
        auto lastSync = std::chrono::steady_clock::now();
        std::unique_lock lock(guard);
        for (;;) {
            auto wanted = [&] { return (!waiting.empty() && !hasFailed) || syncsAsked > syncsDone; };
            if (isDirty || hasFailed)
                changed.wait_until(lock, stop, lastSync + timeBetweenSyncs, wanted);
            else
                changed.wait(lock, stop, wanted);

            Values changes = std::exchange(waiting, {});
            const int syncs = syncsAsked;
            lock.unlock();
            const bool isWritten = changes.empty() || Write(changes);
            if (!isWritten && !hasFailed) LogError("Can't write the preferences: {}", sqlite3_errmsg(database));
            hasFailed = !isWritten;
            isDirty |= isWritten && !changes.empty();
            const auto now = std::chrono::steady_clock::now();
            if (syncs > syncsDone || stop.stop_requested() || now >= lastSync + timeBetweenSyncs) {
                if (isDirty) sqlite3_wal_checkpoint_v2(database, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
                isDirty = false;
                lastSync = now;
            }
            lock.lock();
            if (!isWritten) waiting.merge(changes);  // tried again later, unless there is a newer value
            syncsDone = std::max(syncsDone, syncs);
            synced.notify_all();
            if (stop.stop_requested() && (waiting.empty() || hasFailed)) return;
        }
    }

    sqlite3* database = nullptr;
    sqlite3_stmt *replace = nullptr, *remove = nullptr;
    std::mutex guard;
    std::condition_variable_any changed, synced;
    Values waiting;
    int syncsAsked = 0, syncsDone = 0;
    std::jthread thread;
};

struct State {
    Values values, changes;
    std::unique_ptr<Store> store;
    On frameEnded{Application::LateUpdates, [](Late phase) {
                      if (phase == Late::Flush) Preferences::EndFrame();
                  }};
    On paused{Application::PauseChanged, [](bool isPaused) {
                  if (isPaused) Preferences::Flush();
              }};
    On quitting{Application::Quitting, [] { Preferences::Flush(); }};

    explicit State(const std::string& file) {
        if (!file.empty()) store = std::make_unique<Store>(file, values);
    }
    ~State() {
        if (store && !changes.empty()) store->Add(std::move(changes));
    }
    void Change(const std::string& key, Value value) {
        auto& present = values[key];
        if (present == value) return;
        present = value;
        if (store) changes.insert_or_assign(key, std::move(value));
    }
};

std::unique_ptr<State> current;

State& Current() {
    if (!current) current = std::make_unique<State>(Clock::IsVirtual() ? "" : Files::DataFolder() + "/preferences.db");
    return *current;
}

template <class T> T Get(const std::string& key, T missing) {
    auto& values = Current().values;
    auto found = values.find(key);
    auto* value = found == values.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : missing;
}

}  // namespace

void Preferences::Open(const std::string& file) {
    current.reset();
    current = std::make_unique<State>(file);
}

void Preferences::Set(const std::string& key, std::string text) { Current().Change(key, std::move(text)); }
void Preferences::Set(const std::string& key, int number) { Current().Change(key, number); }
void Preferences::Set(const std::string& key, float number) { Current().Change(key, number); }

std::string Preferences::GetText(const std::string& key, std::string missing) { return Get(key, std::move(missing)); }
int Preferences::GetInt(const std::string& key, int missing) { return Get(key, missing); }
float Preferences::GetFloat(const std::string& key, float missing) { return Get(key, missing); }

bool Preferences::Has(const std::string& key) {
    auto& values = Current().values;
    auto found = values.find(key);
    return found != values.end() && !std::holds_alternative<std::monostate>(found->second);
}

void Preferences::Delete(const std::string& key) {
    if (Has(key)) Current().Change(key, {});
}

void Preferences::DeleteAll() {
    for (auto& [key, value] : Values(Current().values)) Delete(key);
}

Json Preferences::ToJson() {
    std::map<std::string, Json> sorted;
    for (auto& [key, value] : Current().values) {
        if (auto* text = std::get_if<std::string>(&value))
            sorted[key] = *text;
        else if (auto* whole = std::get_if<int>(&value))
            sorted[key] = *whole;
        else if (auto* real = std::get_if<float>(&value))
            sorted[key] = static_cast<double>(*real);
    }
    return Json::Object(sorted.begin(), sorted.end());
}

void Preferences::EndFrame() {
    State& state = Current();
    if (state.store && !state.changes.empty()) state.store->Add(std::exchange(state.changes, {}));
}

void Preferences::Flush() {
    EndFrame();
    if (Current().store) Current().store->Sync();
}

}  // namespace engine
