#include "service/Service.h"

#include <filesystem>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "game/backend/Signature.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Logging.h"
#include "service/Contests.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/Teams.h"

namespace service {

using engine::Database;
using engine::WebAnswer;
using engine::WebQuestion;

static const Category category = "Service";

// ---- Records ----

Records::Records(Database& file) : file(file) {
    file.Do("CREATE TABLE IF NOT EXISTS record (type TEXT, id TEXT, text TEXT, PRIMARY KEY (type, id))");
}

Json PackagedFiles(const std::string& path) {
    try {
        if (auto text = engine::Resources::ReadFile(path, ".json")) return Json::Parse(*text, path);
    } catch (const std::exception& error) {
        Log::Error(category, "{}", error.what());
    }
    return {};
}

// ---- Answers ----

// If a world had to be put aside, the games that played in it still have its secret, and the new one must know them.
std::string SecretOfGames(const std::string& folder) {
    auto settings = ReadBuildSettings(engine::Files::Read(folder + "/" + Service::gameSettings).value_or(""));
    return settings["SHARED_GAME_SECRET"];
}

// Earlier versions made these tables WITHOUT ROWID. There SQLite reads whole rows, of up to a megabyte, to compare their keys. A
// service that is killed meanwhile, or has no room for it, still has the old table.
static void ShortenKeysOf(const std::string& table, Database& file, bool hasRoom) {
    const auto old = file.Find("SELECT sql FROM sqlite_schema WHERE name = ? AND sql LIKE '%) WITHOUT ROWID'", table);
    if (!old) return;
    if (!hasRoom)
        return Log::Warning(category, "The world's table '{}' stays as it was: the disk has no room to make it over",
                            table);
    Log::Info(category, "The world's table '{}' is made over, once", table);
    try {
        file.Do("PRAGMA journal_mode = DELETE");  // else all would be written twice, and need as much room again
        file.Do("PRAGMA synchronous = FULL");
        Database::Transaction whole(file);
        file.Do(fmt::format("ALTER TABLE {} RENAME TO former", table));
        file.Do(old->substr(0, old->rfind(" WITHOUT ROWID")));
        file.Do(fmt::format("INSERT INTO {} SELECT * FROM former", table));
        file.Do("DROP TABLE former");
        whole.Commit();
    } catch (const engine::DatabaseError& error) {
        Log::Error(category, "The world's table '{}' stays as it was, and all wait longer: {}", table, error.what());
    }
    try {
        file.Do("PRAGMA journal_mode = WAL");
    } catch (const engine::DatabaseError& error) {  // somebody else reads it just now
        Log::Error(category, "The world is written slowly until the next start: {}", error.what());
    }
    file.Do("PRAGMA synchronous = NORMAL");
}

void Service::ShortenKeys(const std::string& path) {
    constexpr uintmax_t forPlayers = 3ull << 30;
    std::error_code isInMemory;
    const uintmax_t size = std::filesystem::file_size(path, isInMemory);
    const bool hasRoom = isInMemory || HasFree(2 * size + forPlayers);  // for both: the first takes some of it
    for (const char* table : {"record", "told"}) ShortenKeysOf(table, file, hasRoom);
}

Service::Service(const std::string& path, std::string secret)
    : contentFolder(path.substr(0, path.rfind('/') + 1) + "content"), file(path), gameSecret(std::move(secret)) {
    // What a device was told last, for the case that it did not hear it.
    file.Do(
        "CREATE TABLE IF NOT EXISTS told (device TEXT, question TEXT, answer TEXT, isLost INTEGER, "
        "PRIMARY KEY (device, question))");
    if (!file.Find("SELECT name FROM pragma_table_info('told') WHERE name = 'until'")) {
        file.Do("ALTER TABLE told ADD COLUMN changed TEXT");   // records, a line for each
        file.Do("ALTER TABLE told ADD COLUMN until INTEGER");  // null: it has no end
    }
    ShortenKeys(path);
    file.Do("CREATE INDEX IF NOT EXISTS toldUntil ON told (until) WHERE until IS NOT NULL");
    ForgetOldAnswers();
    if (gameSecret.empty()) {
        const std::string known = SecretOfGames(Folder());
        file.Do("INSERT OR IGNORE INTO fact VALUES ('secret', ?)", known.empty() ? NewId() : known);
        gameSecret = *file.Find("SELECT value FROM fact WHERE name = 'secret'");
    }
    OnPath(travelPath, [this](const WebQuestion& question) -> WebAnswer {
        if (!letsTimePass) return {403, {}, ""};
        const std::string signature = backend::Sign(travelPath, question.body, "", gameSecret, "");
        if (!engine::SameDigest(signature, question.Header(backend::signatureHeader))) return {403, {}, ""};
        const double seconds = std::strtod(question.body.c_str(), nullptr);
        constexpr double aCentury = 100 * 365 * 86400.0;  // there is no way back, and dates have an end
        const auto lock = Lock();
        if (!(seconds >= 0 && clock.Travelled() + seconds <= aCentury)) return {400, {}, ""};
        clock.Travel(seconds);
        return {};
    });
    schedule = std::make_unique<ScheduleInForce>(*this);
    AddPlayers(*this);
    AddProgress(*this);
    AddLiveContent(*this);
    AddEvents(*this);
    AddCrashes(*this);
    AddGifts(*this);
    AddSupport(*this);
    AddSupportPictures(*this);
    AddBackups(*this);
    AddBundles(*this);
    teams = std::make_unique<Teams>(*this);
    contests = std::make_unique<Contests>(*this);
    if (!file.Find("SELECT value FROM fact WHERE name = 'time'")) {
        BringBack(file, static_cast<int64_t>(clock.Now()));
        clock.Keep();
    }
    DeleteUsersAgain(*this);
}
Service::~Service() = default;

std::string Service::Folder() const {
    const size_t end = contentFolder.rfind('/');
    return end == contentFolder.npos ? engine::Files::CacheFolder() : contentFolder.substr(0, end);
}

bool Service::HasRoom() const { return HasFree(leavesFree); }
bool Service::IsNearlyFull() const { return !HasFree(leavesFree / 2); }
bool Service::HasRoomForEvents() const { return HasFree(leavesFree / 2 * 3); }
bool Service::HasFree(uintmax_t bytes) const {
    std::error_code unknown;
    const auto space = std::filesystem::space(Folder(), unknown);
    return unknown || space.available >= bytes;
}

double Service::Now() {
    const auto lock = Lock();
    return clock.Now();
}
void Service::Travel(double seconds) {
    const auto lock = Lock();
    clock.Travel(seconds);
}

std::string Service::NewId() {
    if (!engine::Clock::IsVirtual()) return engine::NewUuid();
    file.Do("INSERT INTO fact VALUES ('ids', 1) ON CONFLICT DO UPDATE SET value = value + 1");
    std::string id = engine::ToHex(engine::Md5(*file.Find("SELECT value FROM fact WHERE name = 'ids'")));
    for (const size_t at : {20, 16, 12, 8}) id.insert(at, "-");
    return id;
}

static Json Refused(ReturnCode code, std::string_view why) {
    return Json::Object{{"returnCode", static_cast<int>(code)}, {"errorInfo", why}};
}

// Each new phone hears the first two, and whoever plays on two phones the last.
static bool IsOrdinary(const Json& told) {
    const auto code = static_cast<ReturnCode>(told["returnCode"].Int());
    return code == ReturnCode::AuthenticationFailedInvalidNonce || code == ReturnCode::ProfileMissing ||
           code == ReturnCode::NotLatestVersion;
}

Json Service::ReadInTurn(std::string_view path, const std::string& text) {
    const bool isLong = text.size() > static_cast<size_t>(Measure().kilobytes) << 10;
    const auto turn = isLong ? reading.Enter() : std::unique_lock<FairLock>();
    if (isLong && !turn) throw Refusal(ReturnCode::UnexpectedError, "Many bring much just now");
    return ReadQuestion(path, text);
}

WebAnswer Service::Answer(const WebQuestion& question) {
    if (question.body.size() > mostBytesOfQuestion) return {413, {}, ""};
    const std::string_view path = std::string_view(question.path).substr(0, question.path.find('?'));
    for (auto& [place, answer] : paths)
        if (path.starts_with(place)) return answer(question);
    const auto call = calls.find(path);
    if (call == calls.end()) return {404, {}, ""};
    Json body, told;
    try {
        body = call->second.read(ReadInTurn(path, question.body));  // while others are answered
    } catch (const Refusal& refusal) {
        told = Refused(refusal.code, refusal.what());
    }
    auto lock = Lock();
    if (body.IsObject()) {
        schedule->Look();
        ForgetCopyOfProgress();
        Database::Transaction whole(file);
        told = AnswerCall(call->second, path, question, body);
        clock.Keep();
        whole.Commit();
    }

    WebAnswer answer{200, {{"Content-Type", "application/json"}}, ""};
    if (told["returnCode"].Int() < 0 && !IsOrdinary(told)) LogRefusal(path, told);
    lock.unlock();  // a long answer is written while others are answered
    if (const std::string id = told["installId"].Text(); !id.empty())
        answer.headers.emplace_back(backend::installIdHeader, id);
    told.Erase("installId");
    answer.body = JsonSerializer::WriteText(told);
    return answer;
}

// Whoever is refused asks again, and anybody may do so as often as he likes: one line a minute stands for all whom an endpoint
// refuses with the same code.
void Service::LogRefusal(std::string_view path, const Json& told) {
    constexpr int mostCharacters = 200, mostLines = 100;
    const double now = clock.Now();
    const auto isRecent = [&](const Refusals& one) { return now < one.toldAt + 60; };
    const int64_t code = told["returnCode"].Int();
    Refusals& same = refusals[{std::string(path), code}];
    ++same.count;
    if (isRecent(same) || std::ranges::count_if(refusals | std::views::values, isRecent) >= mostLines) return;
    // The words may be the phone's own.
    const std::string why = PlainLine(engine::FirstCharacters(told["errorInfo"].Text(), mostCharacters));
    Log::Info(category, "{} is refused{}: {} {}", path, same.count > 1 ? fmt::format(" {} times", same.count) : "",
              code, why);
    same = {.toldAt = now};
}

void Service::LogFailure(const std::exception& why) {
    const auto lock = Lock();
    if (clock.Now() < failedAt + 60) return;
    failedAt = clock.Now();
    Log::Error(category, "Games get no answer: {}", why.what());
}

void Service::CompareClocks() {
    constexpr double much = 300;
    const auto lock = Lock();
    const double machine = static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000 + clock.Travelled();
    if (std::abs(clock.Now() - machine - clockDifference) < much) return;
    clockDifference = clock.Now() - machine;
    Log::Warning(category, "It is {} for players. The machine's clock says {}{}", InLog(clock.Now()), InLog(machine),
                 std::abs(clockDifference) < much ? " again" : ". Which one counts: docs/service.md, \"Its time\"");
}

// Things of devices and users lie in one place, so no device is called like a user. Its id also comes to the desk.
void Service::CheckDevice(const std::string& uid) const {
    constexpr size_t longest = 100;
    if (uid.empty()) throw Refusal(ReturnCode::MissingDeviceInContext, "Which device is this?");
    const bool isPlain = std::ranges::all_of(uid, [](char c) { return c >= ' ' && c <= '~'; });
    if (!isPlain || uid.size() > longest || records.Find<User>(uid))
        throw Refusal(ReturnCode::InvalidDeviceInContext, "This is no device");
    if (IsNearlyFull() && !records.Find<Device>(uid))
        throw Refusal(ReturnCode::UnexpectedError, "The disk has no room for anybody new");
}

// A phone may have logged out, or not have heard that it is logged in: then it names nobody, and whoever plays there now is
// not the one who did.
void Service::FindUser(Asked& asked) const {
    const std::string& named = asked.context["userId"].Text();
    if (!named.empty() && UserOn(records, records.Get<Device>(asked.device)) == named) asked.user = named;
}

// At first a device signs with its uid. With each answer to that it is given a secret; once it has signed with one, nothing
// else will do.
void Service::CheckSigner(const Call& call, const Asked& asked, Session& session, const HasSigned& hasSigned) {
    if (call.auth == Auth::User) return CheckUser(asked, hasSigned);
    if (!session.Secret.empty() && hasSigned(session.Secret)) {
        session.KnowsSecret = true;
        return;
    }
    if (!hasSigned(asked.device)) throw Refusal(ReturnCode::AuthenticationFailed, "The signature is wrong");
    if (session.KnowsSecret)
        throw Refusal(ReturnCode::InvalidDeviceInContext, "This device has a secret, and this was signed without it");
}

// A login from before there was a secret for each has the user's, until it has used its own.
void Service::CheckUser(const Asked& asked, const HasSigned& hasSigned) {
    if (asked.user.empty())
        throw Refusal(ReturnCode::AuthenticationFailed, "This user has not logged in on this device");
    Device device = records.Get<Device>(asked.device);
    const std::string former =
        device.Secret.empty() ? records.Get<User>(asked.user).Record.AuthSecret : device.FormerSecret;
    if (!device.Secret.empty() && hasSigned(device.Secret)) {
        if (!std::exchange(device.FormerSecret, {}).empty()) records.Save(asked.device, device);
    } else if (former.empty() || !hasSigned(former)) {
        throw Refusal(ReturnCode::AuthenticationFailed, "The signature is wrong");
    }
}

Json Service::AnswerCall(const Call& call, std::string_view endpoint, const WebQuestion& question, const Json& body) {
    Asked asked{.device = body["context"]["deviceUid"].Text(), .now = static_cast<int64_t>(clock.Now())};
    asked.context = body["context"];
    const std::string& nonce = body["nonceValue"].Text();
    Session session;
    Json answer;
    try {
        CheckDevice(asked.device);
        FindUser(asked);
        session = records.Get<Session>(asked.device);
        CheckSigner(call, asked, session, [&](std::string_view secret) {
            return engine::SameDigest(backend::Sign(endpoint, question.body, secret, gameSecret, nonce),
                                      question.Header(backend::signatureHeader));
        });
    } catch (const Refusal& refusal) {
        return Refused(refusal.code, refusal.what());
    }
    // The device knows this service from a world that is gone: it goes on in this one.
    if (call.auth == Auth::Device && !records.Find<Device>(asked.device)) MeetDevice(*this, asked);

    if (session.Id.empty()) session.Id = NewId();
    if (nonce == session.Value || (!nonce.empty() && nonce == session.SecondValue)) {
        // Whoever knows the last answer's value has heard it. The second value is for those who have not.
        if (nonce == session.Value)
            file.Do("DELETE FROM told WHERE device = ? AND NOT isLost", asked.device);
        else
            file.Do("UPDATE told SET isLost = 1 WHERE device = ? AND NOT isLost", asked.device);
        answer = AnswerOnce(call, asked, endpoint, body);
        session.Value = NewId();
        session.SecondValue.clear();
        if (call.auth != Auth::User && !session.KnowsSecret)
            answer["deviceSecret"] = session.Secret = engine::NewUuid();  // whoever had the last one hasn't used it
    } else {
        answer = Refused(ReturnCode::AuthenticationFailedInvalidNonce, "This was signed for another moment");
        if (session.SecondValue.empty()) session.SecondValue = NewId();
    }
    records.Save(asked.device, session);
    answer["nonce"] = Json::Object{{"session", session.Id},
                                   {"value", session.SecondValue.empty() ? session.Value : session.SecondValue}};
    answer["time"] = asked.now;
    if (!asked.context.Has("installId")) answer["installId"] = records.Get<Device>(asked.device).Record.InstallId;
    return answer;
}

// Whoever only looks is told how things are now: others may have changed them since he asked first.
static bool OnlyLooks(std::string_view endpoint) {
    const std::string_view name = endpoint.substr(endpoint.rfind('/') + 1);
    return name.starts_with("get") || name == "search";
}

// Stands for an answer that is made anew. The former version tells it as it is, and the phone asks once more.
static std::string NoAnswer() { return Refused(ReturnCode::ClientConnectionError, "The answer got lost").Write(); }

// Unless the device has asked this before, and did not hear the answer.
Json Service::AnswerOnce(const Call& call, Asked& asked, std::string_view endpoint, const Json& body) {
    Json essence = body;
    for (const char* changing : {"nonceSession", "nonceValue", "cnonce", "context"}) essence.Erase(changing);
    const std::string question = engine::ToHex(engine::Sha256(std::string(endpoint) + asked.user + essence.Write()));
    if (const auto lost = file.Find(
            "SELECT answer FROM told WHERE device = ? AND question = ? AND isLost AND (until IS NULL OR until > ?)",
            asked.device, question, asked.now)) {
        file.Do("UPDATE told SET isLost = 0 WHERE device = ? AND question = ?", asked.device, question);
        if (call.ifLost != IfLost::MadeAnew && !lost->empty()) return Json::Parse(*lost);
        asked.wasDone = true;
    }

    Json answer;
    records.changed.clear();
    const int64_t before = file.Changes();
    file.Do("SAVEPOINT answer");
    try {
        answer = call.answer(asked, body);
    } catch (const Refusal& refusal) {
        answer = Refused(refusal.code, refusal.what());
    } catch (const JsonException& problem) {  // of the question
        answer = Refused(ReturnCode::InvalidOrMissingDataInBody, problem.what());
    }
    const bool hasActed = !answer.Has("returnCode");
    if (!hasActed) file.Do("ROLLBACK TO answer");
    file.Do("RELEASE answer");
    if (!hasActed) return answer;
    answer["returnCode"] = static_cast<int>(asked.code);
    if (file.Changes() == before || OnlyLooks(endpoint)) return answer;
    ForgetLostAnswers(asked.device);
    constexpr int64_t someMinutes = 600;
    file.Do("INSERT OR REPLACE INTO told VALUES (?, ?, ?, 0, ?, NULLIF(?, 0))", asked.device, question,
            call.ifLost == IfLost::MadeAnew ? NoAnswer() : answer.Write(),
            fmt::format("{}", fmt::join(records.changed, "\n")),
            call.ifLost == IfLost::Minutes ? asked.now + someMinutes : 0);
    ForgetOldAnswers();
    KeepNewestAnswers(asked.device);
    return answer;
}

void Service::ForgetOldAnswers() { file.Do("DELETE FROM told WHERE until <= ?", static_cast<int64_t>(clock.Now())); }

// They may be thousands, each of a megabyte, and all wait meanwhile.
void Service::ForgetCopyOfProgress() {
    std::optional<std::pair<std::string, std::string>> next;
    file.Each(
        "SELECT device, question FROM told WHERE (device, question) > (?, ?) ORDER BY device, question LIMIT 1",
        [&](const engine::Row& row) { next.emplace(row.Text(0), row.Text(1)); }, lookedAt.first, lookedAt.second);
    if (!next) return;
    lookedAt = std::move(*next);
    // The one that was created, at version 1, is still needed, unless its player is gone.
    file.Do(
        "DELETE FROM told WHERE device = ? AND question = ? AND until IS NULL AND "
        "CASE WHEN json_valid(answer) THEN json_extract(answer, '$.userSettings.version') > "
        "(SELECT count(*) FROM record WHERE type = 'User' AND id = json_extract(answer, '$.userSettings.userId')) END",
        lookedAt.first, lookedAt.second);
}

// Else a phone that says each time that it has heard nothing would fill the disk.
void Service::KeepNewestAnswers(const std::string& device) {
    constexpr int64_t mostBytes = 100'000;
    int64_t bytes = 0;
    std::vector<std::string> old;
    file.Each(
        "SELECT question, length(CAST(answer AS BLOB)) FROM told WHERE device = ? AND until IS NOT NULL "
        "ORDER BY isLost, until DESC",
        [&](const engine::Row& row) {
            const bool isNewest = bytes == 0;
            bytes += row.Int(1);
            if (bytes > mostBytes && !isNewest) old.push_back(row.Text(0));
        },
        device);
    for (auto& question : old) file.Do("DELETE FROM told WHERE device = ? AND question = ?", device, question);
}

void Service::ForgetLostAnswers(const std::string& device) {
    std::vector<std::string> outdated;
    file.Each(
        "SELECT question, changed FROM told WHERE device = ? AND isLost",
        [&](const engine::Row& row) {
            const std::string lines = row.Text(1);
            for (auto line : lines | std::views::split('\n'))
                if (records.changed.contains(std::string(line.begin(), line.end())))
                    return outdated.push_back(row.Text(0));
        },
        device);
    for (auto& question : outdated) file.Do("DELETE FROM told WHERE device = ? AND question = ?", device, question);
}

}  // namespace service
