#include "service/Backups.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "service/Players.h"
#include "service/Service.h"

namespace service {

using engine::WebAnswer;
using engine::WebQuestion;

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
            if (type == "Inventory") one.Items.emplace_back(item["itemId"].Text(), item["amount"].Int());
            if (type == "season-pass") one.Items.emplace_back(type, 1);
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

void Backups::Save(const std::string& player, int64_t now, const std::string& packed) {
    constexpr int64_t days = 30, day = 86'400;
    file.Do("INSERT OR REPLACE INTO backup VALUES (?, ?, ?, ?)", player, DayOf(now), now, engine::ToBase64(packed));
    file.Do("DELETE FROM backup WHERE player = ? AND time < ?", player, now - days * day);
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

// ---- Where they come from ----

static WebAnswer Told(int code) { return {200, {}, fmt::format(R"({{"returnCode":{}}})", code)}; }

static WebAnswer Take(Service& service, const WebQuestion& question) {
    if (question.form.size() != 3) return Told(-1);
    const auto &sender = question.form[0], &game = question.form[1], &settings = question.form[2];
    const Json signedWords = Json::Object{
        {sender.name, sender.content}, {game.name, game.content}, {settings.name, engine::ToBase64(settings.content)}};
    const std::string signature = engine::ToHex(engine::HmacSha256(service.GameSecret(), signedWords.Write()));
    if (!engine::SameDigest(signature, question.Header("x-corvane-backup-signature"))) return Told(-10);
    constexpr size_t mostBytes = 8 << 20;
    if (!engine::Gunzip(settings.content, mostBytes)) return Told(-7);

    const auto lock = service.Lock();
    engine::Database::Transaction whole(service.file);
    std::string device = sender.content;
    if (sender.name == "installId")
        device =
            service.file
                .Find("SELECT id FROM record WHERE type = 'Device' AND json_extract(text, '$.record.installId') = ?",
                      sender.content)
                .value_or("");
    const auto known = service.records.Find<Device>(device);
    if (!known) return Told(-3);
    Backups(service.file)
        .Save(known->User.empty() ? device : known->User, static_cast<int64_t>(service.clock.Now()), settings.content);
    whole.Commit();
    return Told(0);
}

void AddBackups(Service& service) {
    service.file.Do(
        "CREATE INDEX IF NOT EXISTS deviceOfInstall ON record (json_extract(text, '$.record.installId')) WHERE type = "
        "'Device'");
    service.OnPath("/backup/save", [&](const WebQuestion& question) { return Take(service, question); });
}

}  // namespace service
