#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/analytics/Definitions.h"
#include "game/backend/Signature.h"
#include "service/Limits.h"
#include "service/Service.h"

// What the game tells of itself arrives in pools of many events. A pool whose answer got lost comes again; it is known by
// its signature, so each event is counted once. All is kept for a month.

namespace service {

using engine::WebAnswer;
using engine::WebQuestion;

namespace {

enum Code { NoError = 0, MissingBody = -1, MissingHeaders = -3, InvalidSignature = -5 };

WebAnswer Told(Code code) { return {200, {}, fmt::format(R"({{"rc":{}}})", static_cast<int>(code))}; }

void MakeTables(Service& service) {
    engine::Database& file = service.file;
    file.Do("CREATE TABLE IF NOT EXISTS pool (signature TEXT PRIMARY KEY, device TEXT) WITHOUT ROWID");
    file.Do("CREATE TABLE IF NOT EXISTS event (device TEXT, name TEXT, time REAL, session INTEGER, record TEXT)");
    file.Do("CREATE TABLE IF NOT EXISTS counted (device TEXT, name TEXT, count INTEGER)");
    for (const char* table : {"pool", "event"}) {
        if (file.Find(fmt::format("SELECT name FROM pragma_table_info('{}') WHERE name = 'arrived'", table))) continue;
        file.Do(fmt::format("ALTER TABLE {} ADD COLUMN arrived INTEGER", table));
        file.Do(fmt::format("UPDATE {} SET arrived = ?", table), service.clock.Now());
        file.Do(fmt::format("CREATE INDEX {0}Arrived ON {0} (arrived)", table));
    }
}

// The counts stay true: what goes is taken off them.
void ForgetOldEvents(Service& service) {
    constexpr double aMonth = 30 * oneDay;
    engine::Database& file = service.file;
    const double old = service.clock.Now() - aMonth;
    if (!file.Find("SELECT 1 FROM pool WHERE arrived < ? LIMIT 1", old)) return;
    file.Do(
        "INSERT INTO counted SELECT device, name, -count(*) FROM event WHERE arrived < ? AND device != 'UNKNOWN' "
        "GROUP BY device, name",
        old);
    const auto last = file.Find("SELECT max(rowid) FROM counted");
    file.Do("INSERT INTO counted SELECT '', name, sum(count) FROM counted GROUP BY name");
    if (last) file.Do("DELETE FROM counted WHERE rowid <= ?", std::stoll(*last));
    for (const char* table : {"pool", "event"}) file.Do(fmt::format("DELETE FROM {} WHERE arrived < ?", table), old);
}

}  // namespace

void AddEvents(Service& service) {
    MakeTables(service);
    // Those of events, and of how often each was told.
    for (const char* path : {"/collect/", "/count/"}) {
        service.OnPath(path, [&service, path](const WebQuestion& question) {
            const std::string signature = question.Header("x-corvane-analytics-signature");
            const std::string device = question.Header(backend::installIdHeader);
            if (signature.empty()) return Told(MissingHeaders);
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
            service.file.Do("INSERT OR IGNORE INTO pool VALUES (?, ?, ?)", signature, device, now);
            if (service.file.Changes() == before) return Told(NoError);
            for (const Json& count : std::as_const(body)["eventCounts"].Items())
                service.file.Do("INSERT INTO counted VALUES (?, ?, ?)", device, count["eventName"].Text(),
                                count["eventCount"].Int());
            for (const Json& event : std::as_const(body)["eventList"].Items())
                service.file.Do("INSERT INTO event VALUES (?, ?, ?, ?, ?, ?)", device, event["eventName"].Text(),
                                event["eventTimestamp"].Number(), event["sessionId"].Int(), event.Write(), now);
            ForgetOldEvents(service);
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
            const auto time = engine::DateTime::FromUnix(row.Number(2)).Format("yyyy-MM-dd HH:mm:ss");
            lines += fmt::format("{}  {}  {}\n", time, row.Text(1), Describe(row.Text(1), row.Text(3)));
        },
        name, count);
    return lines;
}

std::string Service::DescribeMissingEvents() {
    const auto lock = Lock();
    if (!file.Find("SELECT 1 FROM counted LIMIT 1")) return "The game has not told yet how many there were.";
    std::string lines;
    file.Each(
        "SELECT name, sum(told), sum(arrived) FROM (SELECT name, count AS told, 0 AS arrived FROM counted "
        "UNION ALL SELECT name, 0, 1 FROM event WHERE device != 'UNKNOWN') "
        "GROUP BY name HAVING sum(told) != sum(arrived) ORDER BY name",
        [&](const engine::Row& row) {
            lines += fmt::format("{}: {} were told, {} have arrived\n", row.Text(0), row.Int(1), row.Int(2));
        });
    return lines;
}

}  // namespace service
