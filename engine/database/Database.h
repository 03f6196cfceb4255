#pragma once

// An SQLite file.
//
//     Database file(folder + "/world.db");
//     file.Do("CREATE TABLE IF NOT EXISTS event (time INTEGER, name TEXT)");
//     Database::Transaction all(file);
//     file.Do("INSERT INTO event VALUES (?, ?)", now, name);
//     all.Commit();                                                        // without it nothing has happened
//     file.Each("SELECT name FROM event WHERE time > ?", [&](const Row& row) { names.push_back(row.Text(0)); }, since);
//
// A statement's text is prepared once. After a crash or a kill the file holds what was committed. One thread at a time.

struct sqlite3;
struct sqlite3_stmt;

namespace engine {

class DatabaseError : public std::runtime_error {
public:
    DatabaseError(sqlite3* file, std::string_view statement);
    const int code;         // SQLite's own
    bool IsDamage() const;  // else the file may well be sound: locked, without room, somebody else's
};

class Row {
public:
    explicit Row(sqlite3_stmt* statement) : statement(statement) {}
    bool IsNull(int column) const;
    int64_t Int(int column) const;
    double Number(int column) const;
    std::string Text(int column) const;
    std::string Name(int column) const;
    int Count() const;

private:
    sqlite3_stmt* const statement;
};

class Database {
public:
    // Makes it and its folder; nobody else may read it. ":memory:" is gone with this object.
    explicit Database(const std::string& path);
    Database(const Database&) = delete;

    template <class... Values> void Do(std::string_view text, const Values&... values) {
        Each(text, [](const Row&) {}, values...);
    }
    template <class Take, class... Values> void Each(std::string_view text, Take take, const Values&... values) {
        Running running{*this, Prepare(text)};
        int place = 0;
        (Bind(running.statement, ++place, values), ...);
        while (running.Next()) take(Row(running.statement));
    }
    template <class... Values> std::optional<std::string> Find(std::string_view text, const Values&... values) {
        std::optional<std::string> found;
        Each(text, [&](const Row& row) { found = row.Text(0); }, values...);
        return found;
    }
    int64_t Changes() const;  // rows that have changed since it was opened

    class Transaction {
    public:
        explicit Transaction(Database& file) : file(file) { file.Do("BEGIN IMMEDIATE"); }
        ~Transaction();
        Transaction(const Transaction&) = delete;
        void Commit();

    private:
        Database& file;
        bool isOpen = true;
    };

private:
    struct Running {
        Database& file;
        sqlite3_stmt* statement;
        bool Next();
        ~Running();
    };
    sqlite3_stmt* Prepare(std::string_view text);
    static void Bind(sqlite3_stmt* statement, int place, int64_t value);
    static void Bind(sqlite3_stmt* statement, int place, double value);
    static void Bind(sqlite3_stmt* statement, int place, std::string_view value);
    template <std::integral I> static void Bind(sqlite3_stmt* statement, int place, I value) {
        Bind(statement, place, static_cast<int64_t>(value));
    }

    struct Closed {
        void operator()(sqlite3* file) const;
        void operator()(sqlite3_stmt* statement) const;
    };
    std::unique_ptr<sqlite3, Closed> file;
    std::map<std::string, std::unique_ptr<sqlite3_stmt, Closed>, std::less<>> prepared;  // they go before the file
};

}  // namespace engine
