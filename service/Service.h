#pragma once

// What the game's server does. Read this first.
//
//     Service service(folder + "/world.db");
//     engine::WebAnswer answer = service.Answer(question);             // from any thread; one question after the other
//
// It runs inside the game (InGame.h) or as a program of its own that several games share (Main.cpp): the same questions,
// the same answers. All it knows lies in one file, and each question is one transaction there: a service that is killed
// has answered or not, never half.
//
// An endpoint is answered by a function, with the records that the game uses too. They stand together by what they are
// about: Players.cpp, Progress.cpp …
//
//     service.On(backend::CreateTeam, [&](Asked& asked, const CreateTeamParameters& wanted) {
//         if (wanted.Name.empty()) throw Refusal(ReturnCode::ValidationError, "A team needs a name");
//         return CreateTeamResult{…};
//     });
//
// An answer may get lost on its way. The game then asks again, and is answered what it was answered before: nothing is
// given or taken twice, and no endpoint has to care but those whose answers are too long to be kept (IfLost). That holds for
// some minutes, unless the endpoint says otherwise, and until the device has changed the same records by another question:
// then the same words are a new wish.
//
// Whoever asks may be anybody who has the game. Limits.h refuses what is too much; who asks is certain, since a device has a
// secret that only it and the service know, and another one for the user who has logged in there.

#include "engine/database/Database.h"
#include "engine/device/WebRequest.h"
#include "game/backend/Endpoint.h"
#include "game/foundation/JsonSerializer.h"
#include "service/FairLock.h"
#include "service/Limits.h"
#include "service/WorldClock.h"

namespace service {

using backend::Auth;
using backend::Endpoint;
using backend::ReturnCode;

// Ends a question: what it has changed is taken back, and the game is told why.
struct Refusal : std::runtime_error {
    Refusal(ReturnCode code, const std::string& text) : std::runtime_error(text), code(code) {}
    const ReturnCode code;
};

// A question, and what is certain about who asks.
struct Asked {
    std::string device;                     // its uid
    std::string user;                       // who has logged in there, and says so; empty if nobody has
    int64_t now = 0;                        // seconds since 1970
    Json context;                           // what the game says of itself
    bool wasDone = false;                   // by this very question, whose answer got lost: he wants to hear it
    ReturnCode code = ReturnCode::NoError;  // of the answer
};

// How long an answer that got lost stands for acting again.
enum class IfLost {
    Minutes,     // the player asks again, or never
    UntilHeard,  // the game itself asks again, word for word, until it has heard the answer
    MadeAnew,    // the same, but its answer is long and not kept: whoever gives it knows by Asked::wasDone
};

// What the service keeps: records by their type and an id.
class Records {
public:
    explicit Records(engine::Database& file);
    template <class T> std::optional<T> Find(std::string_view id) const {
        const auto text = file.Find("SELECT text FROM record WHERE type = ? AND id = ?", NameOf<T>(), id);
        return text ? JsonSerializer::Decode<T>(*text) : std::nullopt;
    }
    template <class T> T Get(std::string_view id) const { return Find<T>(id).value_or(T{}); }
    template <class T> void Save(std::string_view id, const T& record) {
        NoteChange(NameOf<T>(), id);
        file.Do("INSERT OR REPLACE INTO record VALUES (?, ?, ?)", NameOf<T>(), id, JsonSerializer::Encode(record));
    }
    template <class T> void Delete(std::string_view id) {
        NoteChange(NameOf<T>(), id);
        file.Do("DELETE FROM record WHERE type = ? AND id = ?", NameOf<T>(), id);
    }

    template <class T> int64_t Bytes(std::string_view id) const {
        int64_t bytes = 0;
        file.Each(
            "SELECT length(CAST(text AS BLOB)) FROM record WHERE type = ? AND id = ?",
            [&](const engine::Row& row) { bytes = row.Int(0); }, NameOf<T>(), id);
        return bytes;
    }

    // What this question has changed; also for tables of their own.
    void NoteChange(std::string_view type, std::string_view id) { changed.insert(fmt::format("{} {}", type, id)); }
    std::set<std::string> changed;

private:
    template <class T> static std::string_view NameOf() { return engine::TypeOf<T>.Name(); }
    engine::Database& file;
};

class Contests;
class ScheduleInForce;
class Teams;
struct Session;

class Service {
public:
    static constexpr size_t mostBytesOfQuestion = 16 << 20;
    static constexpr const char* gameSettings = "game-settings";  // in the world's folder: what games must be told
    static constexpr const char* inUse = "in-use";                // there, too: locked while a service runs by itself

    // The game signs with a secret that both know; without one the service makes its own, which stays that of its folder.
    explicit Service(const std::string& path, std::string gameSecret = {});
    ~Service();

    engine::WebAnswer Answer(const engine::WebQuestion& question);
    const std::string& GameSecret() const { return gameSecret; }
    std::string address;              // by which games reach it; for what it tells them to fetch
    bool letsTimePass = false;        // for who asks it to: by travelPath
    uintmax_t leavesFree = 0;         // bytes of the disk
    bool HasRoom() const;             // else nothing large is taken by which anybody could fill the disk
    bool IsNearlyFull() const;        // half of that is gone, too: nobody new comes in
    bool HasRoomForEvents() const;    // and new phones' pictures; while they fill the disk, players still have room
    const std::string contentFolder;  // what was published for them; see Publish.h
    std::string Folder() const;       // of this world; of one in memory, where things may go at any time
    double Now();
    void Travel(double seconds);
    // From the next pass on, for all games. A setting of null is as it comes with the game again, and with {} all are. Gives
    // what is in force then, also without any settings.
    Json Configure(const std::string& module, const Json& settings = {});
    void LogFailure(const std::exception& why);  // one a minute: games ask again and again
    void CompareClocks();                        // for who runs it: the log says if the machine's has left the world's
    void BuyOnTheWeb(const std::string& device, const std::string& product, double euros = 4.99);
    std::string DescribeEvents(int count, const std::string& name);  // a line for each; all names if it is empty

    std::string DescribeMissingEvents();  // where the game's counts differ from what has arrived

    // ---- For those who answer ----
    std::string NewId();  // random; on a virtual clock the same in every run
    template <class Parameters, class Result, class F> void On(Endpoint<Parameters, Result> endpoint, F answer) {
        On(endpoint, IfLost::Minutes, std::move(answer));
    }
    template <class Parameters, class Result, class F>
    void On(Endpoint<Parameters, Result> endpoint, IfLost ifLost, F answer) {
        calls[endpoint.path] = {endpoint.auth, ifLost, [answer](Asked& asked, const Json& body) {
                                    const Result result = answer(asked, JsonSerializer::FromJson<Parameters>(body));
                                    return JsonSerializer::ToJson(result);
                                }};
    }
    // Reads what takes long, and needs nothing that the service keeps, while others are answered: the answer gets what this
    // makes of the question.
    void ReadAhead(std::string_view path, std::function<Json(Json question)> read) {
        calls.find(path)->second.read = std::move(read);
    }
    // What is no call of the game, such as a file; for all that lies below this path. Several may be asked at once: who
    // needs what the service keeps holds the Lock.
    using PathHandler = std::function<engine::WebAnswer(const engine::WebQuestion&)>;
    void OnPath(std::string path, PathHandler answer) { paths.emplace_back(std::move(path), std::move(answer)); }

    // Somebody's account is gone, and what his phones were told may hold all of his progress. Each question that comes from now on
    // takes a look at one such answer.
    void LookForCopiesOfProgress() { lookedAt = {}; }

    std::unique_lock<FairLock> Lock() { return std::unique_lock(answering); }

    engine::Database file;
    Records records{file};
    WorldClock clock{file};
    std::unique_ptr<ScheduleInForce> schedule;
    std::unique_ptr<Teams> teams;
    std::unique_ptr<Contests> contests;
    FairLock reading;  // what takes long to read is read one by one: that leaves the other cores to everybody else

private:
    void ShortenKeys(const std::string& path);  // of a world of an earlier version
    bool HasFree(uintmax_t bytes) const;
    struct Call {
        Auth auth = Auth::Device;
        IfLost ifLost = IfLost::Minutes;
        std::function<Json(Asked&, const Json& body)> answer;
        std::function<Json(Json)> read = [](Json question) { return question; };
    };
    Json ReadInTurn(std::string_view path, const std::string& text);
    void LogRefusal(std::string_view path, const Json& told);
    Json AnswerCall(const Call& call, std::string_view endpoint, const engine::WebQuestion& question, const Json& body);
    void FindUser(Asked& asked) const;
    void CheckDevice(const std::string& uid) const;
    using HasSigned = std::function<bool(std::string_view secret)>;
    void CheckSigner(const Call& call, const Asked& asked, Session& session, const HasSigned& hasSigned);
    void CheckUser(const Asked& asked, const HasSigned& hasSigned);
    Json AnswerOnce(const Call& call, Asked& asked, std::string_view endpoint, const Json& body);
    void ForgetLostAnswers(const std::string& device);  // that are about what has just changed
    void ForgetOldAnswers();                            // whose time is over
    void ForgetCopyOfProgress();  // one of those that nobody needs, such as earlier versions have left with each change
    void KeepNewestAnswers(const std::string& device);  // of those that have an end

    std::pair<std::string, std::string> lookedAt;  // device and question of the last answer that might have been one
    FairLock answering;
    struct Refusals {
        double toldAt = 0;
        int count = 0;  // since then
    };
    std::map<std::pair<std::string, int64_t>, Refusals> refusals;  // by endpoint and code
    double failedAt = 0;
    double clockDifference = 0;  // as it was told last
    std::string gameSecret;
    std::map<std::string, Call, std::less<>> calls;
    std::vector<std::pair<std::string, PathHandler>> paths;
};

// By which games know the world in this folder; empty if none has begun there.
std::string SecretOfGames(const std::string& folder);

// A folder of files that comes with the game, joined into one object; null if there is none, or it can't be read.
Json PackagedFiles(const std::string& path);

// The file whose name is the path's last part, from the first of these folders that has it. Whoever asks with `takesFiles`
// gets its place, in a header of the answer, and reads it in pieces: "70 world/content/Pond.assetbundle" from byte 70 on.
inline constexpr std::string_view takesFiles = "x-garden-takes-files", fileToSend = "x-garden-file";
engine::WebAnswer HandOut(const engine::WebQuestion& question, const std::vector<std::string>& folders);

// Lets time pass for all who play in this world, if the service allows it: the body says how many seconds, signed with the
// game's secret alone, which every copy of the game has.
inline constexpr const char* travelPath = "/service/travel";

inline constexpr const char* crashesPath = "/crash-attachments";

// Who answers what.
void AddPlayers(Service& service);
void DeleteUsersAgain(Service& service);  // whom a world knows that has gone back to a copy
void AddProgress(Service& service);
void AddLiveContent(Service& service);
void AddEvents(Service& service);
void AddCrashes(Service& service);
void AddGifts(Service& service);
void AddSupport(Service& service);
void AddSupportPictures(Service& service);
void AddBackups(Service& service);
void AddBundles(Service& service);

}  // namespace service
