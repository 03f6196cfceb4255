#include "service/Backups.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/backend/Support.h"
#include "game/backend/SupportGifts.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/Service.h"

namespace service {

static std::string DayOf(int64_t time) {
    return engine::DateTime::FromUnix(static_cast<double>(time)).Format("yyyy-MM-dd");
}

// ---- What is in one ----

static Json RecordOf(const std::string& data, const char* name) {
    const auto all = JsonSerializer::ParseText(data);
    return all ? (*all)["privateSettings"][name] : Json();
}

static int LevelIn(const Json& all) {
    constexpr int64_t beyondAll = 1'000'000;
    const int64_t won = all["privateSettings"]["userProgression"]["progress"].Int();
    return static_cast<int>(std::clamp<int64_t>(won, 0, beyondAll)) + 1;
}

int ProgressCopy::Level() const { return LevelIn(JsonSerializer::ParseText(Data).value_or(Json())); }

int ProgressCopy::Coins() const {
    const Json inventory = RecordOf(Data, "in");
    return static_cast<int>(inventory["it"]["Coin"].Int());
}

std::map<std::string, ProgressCopy::Order> ProgressCopy::Bought() const {
    std::map<std::string, Order> all;
    for (const Json& order : RecordOf(Data, "iap")["b"].Items()) {
        Order& one = all[order["o"].Text()];
        one.Time = order["t"].Int();
        for (const Json& item : order["i"].Items()) {
            const std::string& type = item["itemType"].Text();
            if (!backend::Backup::IsGift(type) || backend::IsTime(item["itemId"].Text())) continue;
            if (type == "season-pass")
                one.Items.emplace_back(type, 1);
            else
                one.Items.emplace_back(item["itemId"].Text(), item["amount"].Int());
        }
    }
    return all;
}

// ---- Where they are ----

Backups::Backups(engine::Database& file) : file(file) {
    file.Do(
        "CREATE TABLE IF NOT EXISTS backup (player TEXT, day TEXT, time INTEGER, packed TEXT, PRIMARY KEY (player, "
        "day))");
}

PackedCopy::PackedCopy(const std::string& packed) : UserSettings(engine::ToBase64(packed)) {
    constexpr size_t mostBytes = 1 << 20;
    const std::string text = engine::Gunzip(packed, mostBytes).value_or("");
    const auto all = MayBeRead(text) ? JsonSerializer::ParseText(text) : std::nullopt;
    if (!all || !all->IsObject())
        throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "This is no copy of a progress");
    Level = LevelIn(*all);
}

bool Backups::KnowsLevels() const {
    return file.Find("SELECT name FROM pragma_table_info('backup') WHERE name = 'level'").has_value();
}

// Of earlier copies nobody asks for the level.
static std::map<std::pair<std::string, std::string>, int> LevelsOfLatest(engine::Database& file) {
    std::map<std::pair<std::string, std::string>, int> levels;
    file.Each(
        "SELECT player, day, packed FROM backup AS one WHERE day = (SELECT max(day) FROM backup WHERE player = "
        "one.player)",
        [&](const engine::Row& row) {
            try {
                levels[{row.Text(0), row.Text(1)}] = PackedCopy(engine::FromBase64(row.Text(2)).value_or("")).Level;
            } catch (const Refusal&) {
                // Games would not take it either.
            }
        });
    return levels;
}

void Backups::AddLevels() {
    if (KnowsLevels()) return;
    engine::Database::Transaction whole(file);
    file.Do("ALTER TABLE backup ADD COLUMN level INTEGER");
    file.Do("CREATE INDEX backupOfLevel ON backup (level)");
    for (auto& [copy, level] : LevelsOfLatest(file))
        file.Do("UPDATE backup SET level = ? WHERE player = ? AND day = ?", level, copy.first, copy.second);
    whole.Commit();
}

void Backups::Save(const std::string& player, int64_t now, const PackedCopy& copy) {
    // What has got lost today doesn't take the place of what was there this morning.
    if (file.Find("SELECT day FROM backup WHERE player = ? AND day = ? AND level > ?", player, DayOf(now), copy.Level))
        return;
    file.Do("INSERT OR REPLACE INTO backup (player, day, time, packed, level) VALUES (?, ?, ?, ?, ?)", player,
            DayOf(now), now, copy.UserSettings, copy.Level);
    file.Do("DELETE FROM backup WHERE player = ? AND time < ?", player, now - 30 * engine::oneDay);
}

std::vector<std::pair<std::string, std::string>> Backups::AtLevel(int level) const {
    if (!KnowsLevels()) throw std::runtime_error("The levels are known once this version of the service has started");
    const Records records(file);
    std::vector<std::pair<std::string, std::string>> found, recent;
    file.Each(
        "SELECT player, day, time FROM backup AS one WHERE level = ? AND "
        "day = (SELECT max(day) FROM backup WHERE player = one.player) ORDER BY day DESC, player",
        [&](const engine::Row& row) {
            const std::string player = row.Text(0);
            const bool isOld = HadPlayedForADay(records, player, row.Int(2));
            (isOld ? found : recent).emplace_back(player, row.Text(1));
        },
        level);
    std::ranges::move(recent, std::back_inserter(found));
    return found;
}

std::vector<ProgressCopy> Backups::Of(const std::string& player) const {
    std::vector<ProgressCopy> all;
    file.Each(
        "SELECT day, time, packed FROM backup WHERE player = ? ORDER BY day DESC",
        [&](const engine::Row& row) {
            if (auto data = engine::Gunzip(engine::FromBase64(row.Text(2)).value_or("")))
                all.push_back({row.Text(0), row.Int(1), std::move(*data)});
        },
        player);
    return all;
}

void Backups::Move(const std::string& from, const std::string& to) {
    file.Do("UPDATE OR IGNORE backup SET player = ? WHERE player = ?", to, from);
    Delete(from);
}
void Backups::Delete(const std::string& player) { file.Do("DELETE FROM backup WHERE player = ?", player); }

void AddBackups(Service& service) {
    Backups(service.file).AddLevels();
    constexpr const char* path = backend::SaveProgressCopy.path;
    service.On(Endpoint<PackedCopy>{path}, [&](Asked& asked, const PackedCopy& copy) {
        CheckRoom(service);
        Backups(service.file).Save(OwnerOf(asked), asked.now, copy);
        return backend::NullResult();
    });
    service.ReadAhead(path, [&](Json question) {
        const auto turn = service.reading.Enter();  // ten kilobytes may unpack to a megabyte
        if (!turn) throw Refusal(ReturnCode::UnexpectedError, "Many bring much just now");
        const PackedCopy copy(engine::FromBase64(question["userSettings"].Text()).value_or(""));
        question["level"] = copy.Level;
        return question;
    });
}

}  // namespace service
