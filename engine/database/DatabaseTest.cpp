#include "engine/database/Database.h"

#include <unistd.h>

#include "engine/base/Files.h"

using namespace engine;

TEST(DatabaseTest, KeepsWhatWasCommitted) {
    const std::string folder = fmt::format("{}/database-{}", testing::TempDir(), getpid());
    {
        Database file(folder + "/below/test.db");
        file.Do("CREATE TABLE item (name TEXT, amount INTEGER, weight REAL)");
        file.Do("INSERT INTO item VALUES (?, ?, ?)", std::string("co\0in", 5), 5, 0.5);
        file.Do("INSERT INTO item VALUES (?, ?, ?)", "", int64_t(1) << 40, 1.0);
        Database::Transaction kept(file);
        file.Do("DELETE FROM item WHERE name = ?", "");
        kept.Commit();
        Database::Transaction forgotten(file);
        file.Do("DELETE FROM item");
        EXPECT_THROW(file.Do("INSERT INTO nothing VALUES (1)"), DatabaseError);
    }
    Database file(folder + "/below/test.db");
    std::string rows;
    file.Each(
        "SELECT * FROM item WHERE amount < ?",
        [&](const Row& row) {
            rows +=
                fmt::format("{}={} {}={} {}", row.Name(0), row.Text(0).size(), row.Name(1), row.Int(1), row.Number(2));
        },
        100);
    EXPECT_EQ(rows, "name=5 amount=5 0.5");
    EXPECT_EQ(file.Find("SELECT name FROM item WHERE amount = ?", 6), std::nullopt);
    Files::Delete(folder);
}
