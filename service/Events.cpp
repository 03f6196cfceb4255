#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/analytics/Definitions.h"
#include "game/backend/Signature.h"
#include "service/Limits.h"
#include "service/Service.h"

// What the game tells of itself arrives in pools of many events. A pool whose answer got lost comes again; it is known by
// its signature, so each event is counted once. All is kept for a month.
//
// The game also tells how many there were, day by day, some time after the events themselves.

namespace service {

using engine::WebAnswer;
using engine::WebQuestion;

namespace {

// After TryLater, phones keep what they have told, and tell it again.
enum Code { NoError = 0, MissingBody = -1, MissingHeaders = -3, InvalidSignature = -5, TryLater = -1000 };

WebAnswer Told(Code code) { return {200, {}, fmt::format(R"({{"rc":{}}})", static_cast<int>(code))}; }

void MakeTables(Service& service) {
    engine::Database& file = service.file;
    file.Do("CREATE TABLE IF NOT EXISTS pool (signature TEXT PRIMARY KEY, device TEXT) WITHOUT ROWID");
    file.Do("CREATE TABLE IF NOT EXISTS event (device TEXT, name TEXT, time REAL, session INTEGER, record TEXT)");
    if (!file.Find("SELECT name FROM pragma_table_info('counted') WHERE name = 'day'"))
        file.Do("DROP TABLE IF EXISTS counted");  // counts without a day can't be compared with events
    file.Do("CREATE TABLE IF NOT EXISTS counted (device TEXT, name TEXT, day TEXT, count INTEGER)");
    file.Do("CREATE INDEX IF NOT EXISTS countedDay ON counted (day)");
    for (const char* table : {"pool", "event"}) {
        if (file.Find(fmt::format("SELECT name FROM pragma_table_info('{}') WHERE name = 'arrived'", table))) continue;
        file.Do(fmt::format("ALTER TABLE {} ADD COLUMN arrived INTEGER", table));
        file.Do(fmt::format("UPDATE {} SET arrived = ?", table), service.clock.Now());
        file.Do(fmt::format("CREATE INDEX {0}Arrived ON {0} (arrived)", table));
    }
}

std::string DayOf(double time) { return engine::DateTime::FromUnix(time).Format("yyyy-MM-dd"); }

// From this day on, no event has been forgotten yet.
std::string OldestCounted(double now) { return DayOf(now - 28 * oneDay); }

void AddCounts(Service& service, const std::string& device, const Json& counts, double now) {
    constexpr int64_t most = 1'000'000;  // nobody does anything so often in a day
    const std::string& day = counts["eventDate"].Text();
    const std::string last = DayOf(now + oneDay);
    if (day.size() > last.size()) return;                // it is written beside each count
    if (day < OldestCounted(now) || day > last) return;  // or the phone's clock is wrong
    for (const Json& count : counts["eventCounts"].Items())
        service.file.Do("INSERT INTO counted VALUES (?, ?, ?, ?)", device, count["eventName"].Text(), day,
                        std::clamp<int64_t>(count["eventCount"].Int(), 0, most));
}

constexpr int64_t bytesOfRow = 200;  // beside its longest text

// A whole day of all players is over at once. So each report takes along twice as much as it has brought, but at least one of
// each kind, and nobody waits for the rest.
void ForgetOldEvents(Service& service, double now, int64_t brought) {
    constexpr double aMonth = 30 * oneDay;
    const auto forget = [&](const char* oldest, const auto& since) {
        for (int64_t left = 2 * brought; left > 0;) {
            const auto bytes = service.file.Find(oldest, since);
            if (!bytes) return;
            left -= bytesOfRow + std::stoll(*bytes);
        }
    };
    forget("DELETE FROM pool WHERE signature = (SELECT signature FROM pool WHERE arrived < ? LIMIT 1) RETURNING 0",
           now - aMonth);
    forget(
        "DELETE FROM event WHERE rowid = (SELECT rowid FROM event WHERE arrived < ? LIMIT 1) RETURNING length(record)",
        now - aMonth);
    forget("DELETE FROM counted WHERE rowid = (SELECT rowid FROM counted WHERE day < ? LIMIT 1) RETURNING length(name)",
           OldestCounted(now));
}

// What has gone leaves its room within the file, and not on the disk: else a disk that events have filled would take none again.
// Once the disk is nearly full, only players get this room.
bool MayAddEvents(Service& service) {
    constexpr int mostPagesOfReport = 256;
    return service.HasRoomForEvents() ||
           (!service.IsNearlyFull() && std::stoi(*service.file.Find("PRAGMA freelist_count")) >= mostPagesOfReport);
}

}  // namespace

void AddEvents(Service& service) {
    MakeTables(service);
    // Those of events, and of how often each was told.
    for (const char* path : {"/collect/", "/count/"}) {
        service.OnPath(path, [&service, path](const WebQuestion& question) {
            const std::string signature = question.Header("x-corvane-analytics-signature");
            const std::string device = question.Header(backend::installIdHeader);
            constexpr size_t longestId = 100;  // it is written beside each event
            if (signature.empty() || device.size() > longestId) return Told(MissingHeaders);
            if (!engine::SameDigest(signature, engine::ToHex(engine::HmacSha256(service.GameSecret(), question.body))))
                return Told(InvalidSignature);
            Json body;
            try {
                body = ReadQuestion(path, question.body);
            } catch (const Refusal&) {
                return Told(MissingBody);
            }

            const auto lock = service.Lock();
            engine::Database::Transaction whole(service.file);
            const int64_t before = service.file.Changes();
            const double now = service.clock.Now();
            if (!MayAddEvents(service)) {
                ForgetOldEvents(service, now, std::ssize(question.body));
                whole.Commit();
                return Told(TryLater);
            }
            service.file.Do("INSERT OR IGNORE INTO pool VALUES (?, ?, ?)", signature, device, now);
            if (service.file.Changes() == before) return Told(NoError);
            AddCounts(service, device, body, now);
            for (const Json& event : std::as_const(body)["eventList"].Items())
                service.file.Do("INSERT INTO event VALUES (?, ?, ?, ?, ?, ?)", device, event["eventName"].Text(),
                                event["eventTimestamp"].Number(), event["sessionId"].Int(), event.Write(), now);
            ForgetOldEvents(service, now, std::ssize(question.body) + bytesOfRow * (service.file.Changes() - before));
            whole.Commit();
            return Told(NoError);
        });
    }
}

// By the names that the game's code has, if the event is one that this program knows.
static std::string Describe(const std::string& name, const std::string& record) {
    const auto known = analytics::Definitions().find(name);
    const Json event = Json::Parse(record);
    if (known == analytics::Definitions().end() || known->second.hash != event["eventSchemaHash"].Text()) return record;
    std::string text;
    const Json parameters = known->second.Decode(event);
    for (auto& [parameter, value] : parameters.Entries()) text += fmt::format(" {}={}", parameter, value.Write());
    return text.empty() ? "" : text.substr(1);
}

std::string Service::DescribeEvents(int count, const std::string& name) {
    const auto lock = Lock();
    std::string lines;
    file.Each(
        "SELECT * FROM (SELECT rowid, name, time, record FROM event WHERE ?1 IN ('', name) "
        "ORDER BY rowid DESC LIMIT ?2) ORDER BY rowid",
        [&](const engine::Row& row) {
            constexpr double latest = 253'402'300'799;  // any phone may say any time, and a date has four digits
            const auto time = engine::DateTime::FromUnix(std::clamp(row.Number(2), 0., latest));
            lines += fmt::format("{}  {}  {}\n", time.Format("yyyy-MM-dd HH:mm:ss"), PlainLine(row.Text(1)),
                                 PlainLine(Describe(row.Text(1), row.Text(3))));
        },
        name, count);
    return lines;
}

// Whoever left before his phone told how many there were has more than that, which hides nothing of his other days.
std::string Service::DescribeMissingEvents() {
    const auto lock = Lock();
    if (!file.Find("SELECT 1 FROM counted LIMIT 1")) return "The game has not told yet how many there were.";
    std::string lines;
    file.Each(
        "SELECT name, sum(told), sum(came) FROM (SELECT name, sum(told) AS told, sum(came) AS came FROM "
        "(SELECT device, name, day, count AS told, 0 AS came FROM counted WHERE day >= ? "
        "UNION ALL SELECT device, name, date(time, 'unixepoch'), 0, 1 FROM event) "
        "GROUP BY device, name, day HAVING sum(told) > sum(came)) GROUP BY name ORDER BY name",
        [&](const engine::Row& row) {
            lines += fmt::format("{}: {} were told, {} have arrived\n", PlainLine(row.Text(0)), row.Int(1), row.Int(2));
        },
        OldestCounted(clock.Now()));
    return lines;
}

}  // namespace service
