#include "service/Backups.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/backend/Support.h"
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

int ProgressCopy::Level() const { return static_cast<int>(RecordOf(Data, "userProgression")["progress"].Int()) + 1; }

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
            if (!backend::Backup::IsGift(type)) continue;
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
        "day)) "
        "WITHOUT ROWID");
}

static int LevelIn(const std::string& packed) {
    return ProgressCopy{.Data = engine::Gunzip(packed).value_or("")}.Level();
}

void Backups::Save(const std::string& player, int64_t now, const std::string& packed) {
    // What has got lost today doesn't take the place of what was there this morning.
    const auto today = file.Find("SELECT packed FROM backup WHERE player = ? AND day = ?", player, DayOf(now));
    if (today && LevelIn(engine::FromBase64(*today).value_or("")) > LevelIn(packed)) return;
    file.Do("INSERT OR REPLACE INTO backup VALUES (?, ?, ?, ?)", player, DayOf(now), now, engine::ToBase64(packed));
    file.Do("DELETE FROM backup WHERE player = ? AND time < ?", player, now - 30 * engine::oneDay);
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
    service.On(backend::SaveProgressCopy, [&](Asked& asked, const backend::SaveProgressCopyParameters& wanted) {
        if (!service.HasRoom()) throw Refusal(ReturnCode::UnexpectedError, "The disk is nearly full");
        constexpr size_t mostBytes = 8 << 20;
        const auto packed = engine::FromBase64(wanted.UserSettings);
        if (!packed || !engine::Gunzip(*packed, mostBytes))
            throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "This is no copy of a progress");
        Backups(service.file).Save(OwnerOf(asked), asked.now, *packed);
        return backend::NullResult();
    });
}

}  // namespace service
