/*
 * Keeps the world's time as the machine's uptime plus `started`, noted in the table `fact`. The
 * constructor takes the noted start again if the machine has stayed on; else it makes a new one
 * from UTC plus what was travelled. `Keep` notes the present time, and the next start does not
 * fall below it unless it was far ahead of a believable clock. `BringBack` works on other tables,
 * whose times beyond a given now it pulls back.
 */
#include "service/WorldClock.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "game/foundation/Logging.h"

namespace service {

using engine::Database;

static const Category category = "Service";

// Where it reads the same as before, the machine has been on since, or asleep.
static std::string ThisStart() {
    if (engine::Clock::IsVirtual()) return fmt::format("virtual {}", getpid());
    return engine::Files::Read("/proc/sys/kernel/random/boot_id").value_or("");
}

std::string InLog(double time) { return engine::DateTime::FromUnix(time).Format("yyyy-MM-dd HH:mm"); }

static double NumberOf(Database& file, std::string_view fact) {
    double value = 0;
    file.Each("SELECT value FROM fact WHERE name = ?", [&](const engine::Row& row) { value = row.Number(0); }, fact);
    return value;
}

static bool HasBeenOnSince(Database& file) {
    // The second half fails when the constructor has gone back in time and `Keep` has not run
    // since: `time` is then still the old one, and the next start decides anew.
    return file.Find("SELECT value FROM fact WHERE name = 'start'") == ThisStart() &&
           NumberOf(file, "started") + engine::Clock::Uptime() >= NumberOf(file, "time");
}

// Ask before a `WorldClock` is made on the same file: its constructor notes the present start,
// after which the machine normally counts as having been on.
double WorldClock::DaysOfRest(Database& file) {
    file.Do("CREATE TABLE IF NOT EXISTS fact (name TEXT PRIMARY KEY, value)");
    const double told = NumberOf(file, "time"), utc = static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000;
    return told == 0 || HasBeenOnSince(file) ? 0 : (utc + NumberOf(file, "travelled") - told) / engine::oneDay;
}

WorldClock::WorldClock(Database& file) : file(file) {
    file.Do("CREATE TABLE IF NOT EXISTS fact (name TEXT PRIMARY KEY, value)");
    travelled = NumberOf(file, "travelled");
    started = NumberOf(file, "started");
    const double uptime = engine::Clock::Uptime(), told = NumberOf(file, "time");
    if (HasBeenOnSince(file)) return;

    constexpr double littleAhead = 3600;
    constexpr double release = 1'772'323'200;  // 1 March 2026: a clock that says less has lost its battery
    const double utc = static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000;
    // With nothing travelled, 12:30 noted and 12:00 on the clock, the world goes on from 12:30;
    // with 14:00 noted, it goes back to 12:00.
    const bool wasClockAhead = told > utc + travelled + littleAhead && utc > release;
    if (wasClockAhead)
        Log::Warning(category,
                     "Time goes back from {} to {}, since the machine's clock says so. What was noted until then: "
                     "docs/service.md, \"Its time\"",
                     InLog(told), InLog(utc + travelled));
    // Less the uptime, since `Now` adds it again.
    started = (wasClockAhead ? utc + travelled : std::max(told, utc + travelled)) - uptime;
    KeepStart();
}

double WorldClock::Now() const { return started + engine::Clock::Uptime(); }

void WorldClock::Travel(double seconds) {
    // `started` serves as long as the machine stays on; `travelled` carries the jump over a
    // restart, where UTC knows nothing of it.
    started += seconds;
    travelled += seconds;
    file.Do("INSERT OR REPLACE INTO fact VALUES ('travelled', ?)", travelled);
    KeepStart();
    Keep();
}

void WorldClock::KeepStart() {
    file.Do("INSERT OR REPLACE INTO fact VALUES ('start', ?)", ThisStart());
    file.Do("INSERT OR REPLACE INTO fact VALUES ('started', ?)", started);
}

void WorldClock::Keep() { file.Do("INSERT OR REPLACE INTO fact VALUES ('time', ?)", Now()); }

void BringBack(Database& file, int64_t now) {
    Database::Transaction whole(file);
    for (auto [table, time] : {std::pair("message", "time"),
                               {"plea", "time"},
                               {"help", "time"},
                               {"gift", "time"},
                               {"entry", "time"},
                               {"removal", "time"},
                               {"knock", "time"},
                               {"declined", "time"},
                               {"hardLevel", "time"},
                               {"attempt", "time"},
                               {"member", "since"},
                               {"member", "seen"},
                               {"team", "lived"}})
        file.Do(fmt::format("UPDATE {0} SET {1} = ?1 WHERE {1} > ?1", table, time), now);
    file.Do("UPDATE deed SET time = ?1 WHERE time > ?1 + 86400", now);  // planned, but never for later than that
    // `json_extract` fails on malformed text; the `CASE` gives NULL for it instead, and such a row
    // is left alone.
    file.Do(
        "UPDATE record SET text = json_set(text, '$.firstSeen', ?1) WHERE type IN ('Device', 'User', 'Profile') AND "
        "CASE WHEN json_valid(text) THEN json_extract(text, '$.firstSeen') END > ?1",
        now);
    const auto latest = file.Find("SELECT max(time) FROM backup");
    const int64_t ahead = latest ? std::stoll("0" + *latest) - now : 0;
    // Must come before the update, whose `OR REPLACE` could let a copy from ahead push out one of
    // the same day that is as good or better.
    file.Do(
        "DELETE FROM backup WHERE time > ?1 AND EXISTS (SELECT 1 FROM backup AS other WHERE other.player = "
        "backup.player AND other.time <= ?1 AND other.day = date(backup.time - ?2, 'unixepoch') AND other.level >= "
        "backup.level)",
        now, ahead);
    // With now on day 10 and copies from days 40 and 42, `ahead` is 32 days and they land on days
    // 8 and 10. Both expressions read the old `time`, as SQL sets the columns together.
    file.Do("UPDATE OR REPLACE backup SET day = date(time - ?2, 'unixepoch'), time = time - ?2 WHERE time > ?1", now,
            ahead);
    whole.Commit();
}

}  // namespace service
