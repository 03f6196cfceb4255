#include "engine/database/Database.h"

#include <sqlite3.h>

#include <filesystem>

#include "engine/base/Log.h"

namespace engine {

// "disk I/O error" alone may be a full disk, or a broken one.
static std::string Describe(sqlite3* file) {
    const int code = sqlite3_errcode(file) & 0xff, cause = sqlite3_system_errno(file);
    if (code == SQLITE_BUSY)
        return fmt::format("'{}' is locked, since a game or another program has it open",
                           sqlite3_db_filename(file, "main"));
    if (cause == 0 || (code != SQLITE_IOERR && code != SQLITE_CANTOPEN)) return sqlite3_errmsg(file);
    return fmt::format("{} ({})", sqlite3_errmsg(file), std::generic_category().message(cause));
}

DatabaseError::DatabaseError(sqlite3* file, std::string_view statement)
    : std::runtime_error(fmt::format("{}: {}", Describe(file), statement)), code(sqlite3_errcode(file)) {}
bool DatabaseError::IsDamage() const { return code == SQLITE_CORRUPT || code == SQLITE_NOTADB; }

Database::Database(const std::string& path) {
    std::error_code ignored;
    if (path != ":memory:") std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(path.c_str(), &opened);
    file.reset(opened);  // also one that failed
    if (result != SQLITE_OK) throw DatabaseError(opened, path);
    std::filesystem::permissions(path, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write,
                                 ignored);
    sqlite3_busy_timeout(opened, 5000);
    Do("PRAGMA journal_mode = WAL");
    Do("PRAGMA synchronous = NORMAL");
}

void Database::Closed::operator()(sqlite3* file) const { sqlite3_close(file); }
void Database::Closed::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

sqlite3_stmt* Database::Prepare(std::string_view text) {
    if (auto known = prepared.find(text); known != prepared.end()) return known->second.get();
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(file.get(), text.data(), static_cast<int>(text.size()), &statement, nullptr) != SQLITE_OK)
        throw DatabaseError(file.get(), text);
    prepared[std::string(text)].reset(statement);
    return statement;
}

void Database::Bind(sqlite3_stmt* statement, int place, int64_t value) { sqlite3_bind_int64(statement, place, value); }
void Database::Bind(sqlite3_stmt* statement, int place, double value) { sqlite3_bind_double(statement, place, value); }
void Database::Bind(sqlite3_stmt* statement, int place, std::string_view value) {
    // A text without a place in memory would be bound as null.
    sqlite3_bind_text64(statement, place, value.data() ? value.data() : "", value.size(), SQLITE_STATIC, SQLITE_UTF8);
}

bool Database::Running::Next() {
    const int result = sqlite3_step(statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE) throw DatabaseError(file.file.get(), sqlite3_sql(statement));
    return result == SQLITE_ROW;
}
Database::Running::~Running() {
    sqlite3_reset(statement);
    sqlite3_clear_bindings(statement);
}

int64_t Database::Changes() const { return sqlite3_total_changes64(file.get()); }

void Database::Transaction::Commit() {
    file.Do("COMMIT");
    isOpen = false;
}

Database::Transaction::~Transaction() {
    if (!isOpen || sqlite3_get_autocommit(file.file.get())) return;  // some failures have ended it already
    try {
        file.Do("ROLLBACK");
    } catch (const DatabaseError& error) {
        LogError("A change could not be taken back: {}", error.what());
    }
}

bool Row::IsNull(int column) const { return sqlite3_column_type(statement, column) == SQLITE_NULL; }
int64_t Row::Int(int column) const { return sqlite3_column_int64(statement, column); }
double Row::Number(int column) const { return sqlite3_column_double(statement, column); }
std::string Row::Text(int column) const {
    auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    return text ? std::string(text, static_cast<size_t>(sqlite3_column_bytes(statement, column))) : std::string();
}
std::string Row::Name(int column) const { return sqlite3_column_name(statement, column); }
int Row::Count() const { return sqlite3_column_count(statement); }

}  // namespace engine
