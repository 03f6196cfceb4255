#include "service/Service.h"

#include <unistd.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "game/backend/Signature.h"
#include "game/foundation/Logging.h"
#include "service/Contests.h"
#include "service/Players.h"
#include "service/Teams.h"

namespace service {

using engine::Database;
using engine::WebAnswer;
using engine::WebQuestion;

static const Category category = "Service";

// ---- Time ----

// Where it reads the same as before, the machine has been on since, or asleep.
static std::string ThisStart() {
    if (engine::Clock::IsVirtual()) return fmt::format("virtual {}", getpid());
    return engine::Files::Read("/proc/sys/kernel/random/boot_id").value_or("");
}

WorldClock::WorldClock(Database& file) : file(file) {
    file.Do("CREATE TABLE IF NOT EXISTS fact (name TEXT PRIMARY KEY, value)");
    auto fact = [&](std::string_view name) {
        double value = 0;
        file.Each(
            "SELECT value FROM fact WHERE name = ?", [&](const engine::Row& row) { value = row.Number(0); }, name);
        return value;
    };
    travelled = fact("travelled");
    started = fact("started");
    const double uptime = engine::Clock::Uptime(), told = fact("time");
    if (file.Find("SELECT value FROM fact WHERE name = 'start'") == ThisStart() && started + uptime >= told) return;

    constexpr double littleAhead = 3600;
    constexpr double release = 1'772'323'200;  // 1 March 2026: a clock that says less has lost its battery
    const double utc = static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000;
    const bool wasClockAhead = told > utc + travelled + littleAhead && utc > release;
    started = (wasClockAhead ? utc + travelled : std::max(told, utc + travelled)) - uptime;
    KeepStart();
}

double WorldClock::Now() const { return started + engine::Clock::Uptime(); }

void WorldClock::Travel(double seconds) {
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

// ---- Records ----

Records::Records(Database& file) : file(file) {
    file.Do("CREATE TABLE IF NOT EXISTS record (type TEXT, id TEXT, text TEXT, PRIMARY KEY (type, id)) WITHOUT ROWID");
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

Service::Service(const std::string& path, std::string secret)
    : contentFolder(path.substr(0, path.rfind('/') + 1) + "content"), file(path), gameSecret(std::move(secret)) {
    // What a device was told last, for the case that it did not hear it.
    file.Do(
        "CREATE TABLE IF NOT EXISTS told (device TEXT, question TEXT, answer TEXT, isLost INTEGER, "
        "PRIMARY KEY (device, question)) WITHOUT ROWID");
    if (!file.Find("SELECT name FROM pragma_table_info('told') WHERE name = 'until'")) {
        file.Do("ALTER TABLE told ADD COLUMN changed TEXT");   // records, a line for each
        file.Do("ALTER TABLE told ADD COLUMN until INTEGER");  // null: it has no end
    }
    if (gameSecret.empty()) {
        file.Do("INSERT OR IGNORE INTO fact VALUES ('secret', ?)", NewId());
        gameSecret = *file.Find("SELECT value FROM fact WHERE name = 'secret'");
    }
    OnPath(travelPath, [this](const WebQuestion& question) -> WebAnswer {
        const std::string signature = backend::Sign(travelPath, question.body, "", gameSecret, "");
        if (!engine::SameDigest(signature, question.Header(backend::signatureHeader))) return {403, {}, ""};
        const double seconds = std::strtod(question.body.c_str(), nullptr);
        constexpr double tenYears = 10 * 365 * 86400.0;
        if (!(seconds >= 0 && seconds <= tenYears)) return {400, {}, ""};
        const auto lock = Lock();
        clock.Travel(seconds);
        return {};
    });
    schedule = std::make_unique<ScheduleInForce>(*this);
    AddPlayers(*this);
    AddProgress(*this);
    AddLiveContent(*this);
    AddEvents(*this);
    AddGifts(*this);
    AddSupport(*this);
    AddSupportPictures(*this);
    AddBackups(*this);
    AddBundles(*this);
    teams = std::make_unique<Teams>(*this);
    contests = std::make_unique<Contests>(*this);
}
Service::~Service() = default;

std::string Service::Folder() const {
    const size_t end = contentFolder.rfind('/');
    return end == contentFolder.npos ? engine::Files::CacheFolder() : contentFolder.substr(0, end);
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

WebAnswer Service::Answer(const WebQuestion& question) {
    if (question.body.size() > mostBytesOfQuestion) return {413, {}, ""};
    const std::string_view path = std::string_view(question.path).substr(0, question.path.find('?'));
    for (auto& [place, answer] : paths)
        if (path.starts_with(place)) return answer(question);
    const auto lock = Lock();
    const auto call = calls.find(path);
    if (call == calls.end()) return {404, {}, ""};
    Database::Transaction whole(file);
    Json told = AnswerCall(call->second, path, question);
    clock.Keep();
    whole.Commit();

    WebAnswer answer{200, {{"Content-Type", "application/json"}}, ""};
    if (told["returnCode"].Int() < 0) LogRefusal(path, told);
    if (const std::string id = told["installId"].Text(); !id.empty())
        answer.headers.emplace_back(backend::installIdHeader, id);
    told.Erase("installId");
    answer.body = JsonSerializer::WriteText(told);
    return answer;
}

// The same words once a minute: a phone that is refused asks again.
void Service::LogRefusal(std::string_view path, const Json& told) {
    std::string words = fmt::format("{} is refused: {} {}", path, told["returnCode"].Int(), told["errorInfo"].Text());
    if (words == lastRefusal && clock.Now() < refusedAt + 60) return;
    refusedAt = clock.Now();
    Log::Info(category, "{} {}", engine::DateTime::FromUnix(refusedAt).Format("yyyy-MM-dd HH:mm:ss"), words);
    lastRefusal = std::move(words);
}

// What the signer must know, and who he is. A phone may have logged out, or not have heard that it is logged in: then it
// names nobody, and whoever plays there now is not the one who did.
std::string Service::SecretOf(const Call& call, Asked& asked) const {
    const std::string& named = asked.context["userId"].Text();
    const auto user = records.Get<Device>(asked.device).User == named ? records.Find<User>(named) : std::nullopt;
    if (user) asked.user = named;
    if (call.auth != Auth::User) return asked.device;
    if (!user) throw Refusal(ReturnCode::AuthenticationFailed, "This user has not logged in on this device");
    return user->Record.AuthSecret;
}

Json Service::AnswerCall(const Call& call, std::string_view endpoint, const WebQuestion& question) {
    const auto body = JsonSerializer::ParseText(question.body);
    if (!body || !body->IsObject()) return Refused(ReturnCode::InvalidOrMissingDataInBody, "This is no JSON object");
    Asked asked{.device = (*body)["context"]["deviceUid"].Text(), .now = static_cast<int64_t>(clock.Now())};
    asked.context = (*body)["context"];
    const std::string& nonce = (*body)["nonceValue"].Text();
    Json answer;
    try {
        if (asked.device.empty()) throw Refusal(ReturnCode::MissingDeviceInContext, "Which device is this?");
        const std::string signature = backend::Sign(endpoint, question.body, SecretOf(call, asked), gameSecret, nonce);
        if (!engine::SameDigest(signature, question.Header(backend::signatureHeader)))
            throw Refusal(ReturnCode::AuthenticationFailed, "The signature is wrong");
    } catch (const Refusal& refusal) {
        return Refused(refusal.code, refusal.what());
    }
    // The device knows this service from a world that is gone: it goes on in this one.
    if (call.auth == Auth::Device && !records.Find<Device>(asked.device)) MeetDevice(*this, asked);

    Session session = records.Get<Session>(asked.device);
    if (session.Id.empty()) session.Id = NewId();
    if (nonce == session.Value || (!nonce.empty() && nonce == session.SecondValue)) {
        // Whoever knows the last answer's value has heard it. The second value is for those who have not.
        if (nonce == session.Value)
            file.Do("DELETE FROM told WHERE device = ? AND NOT isLost", asked.device);
        else
            file.Do("UPDATE told SET isLost = 1 WHERE device = ?", asked.device);
        answer = AnswerOnce(call, asked, endpoint, *body);
        session.Value = NewId();
        session.SecondValue.clear();
    } else {
        answer = Refused(ReturnCode::AuthenticationFailedInvalidNonce, "This was signed for another moment");
        if (session.SecondValue.empty()) session.SecondValue = NewId();
    }
    records.Save(asked.device, session);
    answer["nonce"] = Json::Object{{"session", session.Id},
                                   {"value", session.SecondValue.empty() ? session.Value : session.SecondValue}};
    answer["time"] = asked.now;
    if (!asked.metaData.IsNull()) answer["metaData"] = asked.metaData;
    if (!asked.context.Has("installId")) answer["installId"] = records.Get<Device>(asked.device).Record.InstallId;
    return answer;
}

// Unless the device has asked this before, and did not hear the answer.
Json Service::AnswerOnce(const Call& call, Asked& asked, std::string_view endpoint, const Json& body) {
    Json essence = body;
    for (const char* changing : {"nonceSession", "nonceValue", "cnonce", "context"}) essence.Erase(changing);
    const std::string question = engine::ToHex(engine::Sha256(std::string(endpoint) + asked.user + essence.Write()));
    if (const auto lost = file.Find(
            "SELECT answer FROM told WHERE device = ? AND question = ? AND isLost AND (until IS NULL OR until > ?)",
            asked.device, question, asked.now)) {
        file.Do("UPDATE told SET isLost = 0 WHERE device = ? AND question = ?", asked.device, question);
        return Json::Parse(*lost);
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
    if (file.Changes() == before) return answer;
    ForgetLostAnswers(asked.device);
    constexpr int64_t someMinutes = 600;
    file.Do("INSERT OR REPLACE INTO told VALUES (?, ?, ?, 0, ?, NULLIF(?, 0))", asked.device, question, answer.Write(),
            fmt::format("{}", fmt::join(records.changed, "\n")),
            call.ifLost == IfLost::UntilHeard ? 0 : asked.now + someMinutes);
    return answer;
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
