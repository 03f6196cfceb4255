// The game's service as a program of its own, so that several games share a world.

#include <fcntl.h>
#include <malloc.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <charconv>
#include <csignal>
#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Logging.h"
#include "service/InGame.h"
#include "service/Publish.h"
#include "service/SignIn.h"
#include "service/Support.h"
#include "service/https/Https.h"

static const foundation::Category category = "Service";
static constexpr const char* help =
    "garden-service [FOLDER [PORT [ADDRESS]]]\n"
    "                                     what it knows lies in the folder: $GARDEN_WORLD, or "
    "~/.local/share/garden-world;\n"
    "                                     players find it at the address, if another server stands before it\n"
    "garden-service --publish [FOLDER]    gives this build's content to games that were installed before\n"
    "garden-service support               what players have written to the team\n"
    "garden-service support PLAYER        the same, of one: the beginning of his id, his name, or \"next\"\n"
    "garden-service support ID TEXT [GIFT=AMOUNT …]        an answer, by the beginning of his id alone\n"
    "garden-service support gifts         what can be sent with it\n"
    "garden-service support level=57      whose latest copy of a progress has this level\n"
    "\n"
    "It writes a file by which games find it:  GARDEN_SETTINGS=FOLDER/game-settings ./play\n";

static int ReadPort(std::string_view text) {
    int port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    if (error != std::errc() || end != text.data() + text.size() || port < 0 || port > 65535)
        throw std::runtime_error(fmt::format("'{}' is no port", text));
    return port;
}

static std::string ReadAddress(std::string text) {
    constexpr std::string_view scheme = "https://";
    while (text.ends_with('/')) text.pop_back();
    if (!text.starts_with(scheme) || text.size() <= scheme.size())
        throw std::runtime_error(fmt::format("'{}' is no address such as https://garden.example", text));
    return text;
}

// Two services would each have a clock of their own. The lock goes with the program.
static void Occupy(const std::string& folder) {
    std::filesystem::create_directories(folder);
    const int file = open((folder + "/" + service::Service::inUse).c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0)
        throw std::runtime_error("Another service has the world in " + folder);
}

static void AllowManyConnections() {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
}

// Else each line's thread has memory of its own, and gives back what is large after each question. To read a large progress takes
// nearly twice as long then, while everybody waits.
static void KeepMemory() {
    mallopt(M_ARENA_MAX, 4);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

static void CheckSignIn(const std::string& folder) {
    std::string mistake;
    try {
        mistake = service::SignInKeys(folder).FindMistake();
    } catch (const std::exception& error) {
        mistake = error.what();
    }
    if (!mistake.empty()) foundation::Log::Error(category, "Nobody can sign in by sign-in.json: {}", mistake);
}

// Each line of the log begins with the time that players have, or the machine's until there is a world.
static std::atomic<double> worldIsAhead = 0;
static double MachineTime() { return static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000; }
static std::string TimeOfLine() {
    return engine::DateTime::FromUnix(MachineTime() + worldIsAhead).Format("yyyy-MM-dd HH:mm:ss ");
}

namespace {

// Whoever changes the schedule, the keys for signing in, or the machine's clock, reads at once what comes of it, and not when the
// next player asks. So does whoever lets the disk fill up.
class Watch {
public:
    explicit Watch(service::Service& world) : world(world) {}
    void Look() {
        {
            const auto lock = world.Lock();
            world.schedule->Look();
        }
        worldIsAhead = world.Now() - MachineTime();
        world.CompareClocks();
        KeepTime();
        const int64_t written = engine::Files::WrittenAt(world.Folder() + "/sign-in.json");
        if (std::exchange(keysWritten, written) != written) CheckSignIn(world.Folder());
        LookAtDisk();
    }

private:
    // Also if nobody plays: else a machine that starts anew would seem to have rested.
    void KeepTime() {
        if (world.Now() < keepsTime) return;
        keepsTime = world.Now() + tenMinutes;
        try {
            const auto lock = world.Lock();
            world.clock.Keep();
        } catch (const engine::DatabaseError& error) {  // such as a full disk
            world.LogFailure(error);
        }
        malloc_trim(0);  // what a crowd has needed
    }
    void LookAtDisk() {
        if (world.HasRoomForEvents()) {  // for a moment, perhaps
            tellsOfDisk = std::min(tellsOfDisk, world.Now() + tenMinutes);
        } else if (world.Now() >= tellsOfDisk) {
            tellsOfDisk = world.Now() + engine::oneDay;
            foundation::Log::Warning(category,
                                     "The disk is nearly full: events only take the place of old ones, and soon no new "
                                     "progress or pictures are taken");
        }
    }

    service::Service& world;
    int64_t keysWritten = 0;
    double tellsOfDisk = 0;  // again
    double keepsTime = 0;
    static constexpr double tenMinutes = 600;
};

}  // namespace

// No thread that begins from now on hears them: they wait until somebody asks.
static sigset_t HoldSignalsToEnd() {
    sigset_t ends;
    sigemptyset(&ends);
    for (const int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);
    return ends;
}

static void ListenAndWatch(service::HttpsServer& server, Watch& watch, const sigset_t& ends) {
    std::atomic<bool> hasEnded = false;
    const std::jthread listening([&](const std::stop_token& end) {
        const std::stop_callback stop(end, [&] { server.Stop(); });
        server.Listen();
        hasEnded = true;
    });
    constexpr timespec aSecond{.tv_sec = 1, .tv_nsec = 0};
    while (!hasEnded && sigtimedwait(&ends, nullptr, &aSecond) < 0) {
        watch.Look();
        engine::MainThread::RunPosted();
    }
    engine::MainThread::RunPosted();
}

static void KeepContent(const service::Service& world) {
    if (!world.HasRoom()) return;
    try {
        service::KeepContent(world.Folder());
    } catch (const std::exception& error) {
        foundation::Log::Error(category, "Games of this build may miss content after the next update: {}",
                               error.what());
    }
}

// By another one it would refuse all who have played here, and they become strangers to it.
static void CheckSecret(const std::string& folder) {
    const std::string known = service::SecretOfGames(folder), &wanted = accounts::Constants::SHARED_GAME_SECRET;
    if (!known.empty() && !wanted.empty() && known != wanted)
        throw std::runtime_error(fmt::format(
            "{0}/{1} has another SHARED_GAME_SECRET than the build settings. Start it with GARDEN_SETTINGS={0}/{1}",
            folder, service::Service::gameSettings));
}

// For most who play there, days that a wrong clock has jumped over would be gone: presents, contests, what they have paid for.
static void CheckClock(const std::string& world) {
    engine::Database file(world);
    constexpr double aWeek = 7;
    const double days = service::WorldClock::DaysOfRest(file);
    if (days > aWeek)
        throw std::runtime_error(
            fmt::format("The machine's clock says that {0} has rested for {1:.0f} days. If it is right: sqlite3 {0} "
                        "\"DELETE FROM fact WHERE name = 'time'\"",
                        world, days));
}

// A damaged one stays, since a copy may be at hand: a new one would take their places from all who play here.
static std::unique_ptr<service::Service> Open(const std::string& folder) {
    const std::string file = folder + "/world.db";
    try {
        CheckClock(file);
        return service::OpenWorld(folder);
    } catch (const engine::DatabaseError& error) {
        if (!error.IsDamage()) throw;
        throw std::runtime_error(
            fmt::format("{}. Put a copy back, or close each game that has it open and move {}* away to begin anew",
                        error.what(), file));
    }
}

static void Serve(const std::string& folder, int port, const std::string& address) {
    const bool isNew = engine::Files::Length(folder + "/world.db") <= 0;
    Occupy(folder);
    CheckSecret(folder);
    AllowManyConnections();
    KeepMemory();
    const auto world = Open(folder);
    if (isNew) fmt::print("A new world begins in {}.\n", folder);
    if (const char* wish = getenv("GARDEN_TRAVEL")) world->letsTimePass = wish == std::string_view("1");
    world->leavesFree = uintmax_t{2} << 30;
    world->file.Do("PRAGMA cache_size = -256000");  // kB of memory; else each question reads the same pages anew
    const sigset_t ends = HoldSignalsToEnd();
    service::HttpsServer server(*world, folder, port);
    if (!address.empty()) world->address = address;
    const std::string settings = std::filesystem::absolute(folder) / service::Service::gameSettings;
    if (engine::Files::Read(settings) != server.GameSettings())  // else it starts on a full disk, too
        engine::Files::Write(settings, server.GameSettings());
    std::filesystem::permissions(settings, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    KeepContent(*world);
    Watch watch(*world);
    watch.Look();
    fmt::print("{}The service listens at port {}. To play with it:\n\n    GARDEN_SETTINGS={} ./play\n\n", TimeOfLine(),
               server.Port(), settings);
    std::fflush(stdout);
    ListenAndWatch(server, watch, ends);
    fmt::print("{}The service has ended.\n", TimeOfLine());
}

static std::string ChosenWorld() {
    const char* chosen = getenv("GARDEN_WORLD");
    return chosen ? chosen : "";
}

static std::string UsualWorld() {
    const std::string chosen = ChosenWorld();
    return chosen.empty() ? engine::Files::DataFolder() + "-world" : chosen;
}

// The service could read nothing of what another user writes there, and nobody would hear of it.
static void CheckOwner(const std::string& folder) {
    struct stat world{};
    if (stat((folder + "/world.db").c_str(), &world) == 0 && world.st_uid != geteuid())
        throw std::runtime_error(fmt::format(
            "The world in {} belongs to another user. As him: sudo -u '#{}' garden-service …", folder, world.st_uid));
}

// Also of a game that brings its own service, if no world is chosen.
static void SitAtDesk(const std::vector<std::string>& words) {
    std::string folder = UsualWorld();
    if (ChosenWorld().empty() && !engine::Files::Exists(folder)) folder = engine::Files::DataFolder() + "/world";
    if (!engine::Files::Exists(folder + "/world.db")) throw std::runtime_error("There is no world in " + folder);
    CheckOwner(folder);
    if (engine::Files::Exists(folder + "/" + service::Service::inUse)) CheckClock(folder + "/world.db");
    engine::Database file(folder + "/world.db");
    const auto now = static_cast<int64_t>(service::WorldClock(file).Now());
    fmt::print("{}\n", service::AtSupportDesk(file, folder, now, words));
}

// A new world in a folder of this name is begun with "./" before it, or a port behind it.
static bool SeemsMisspelt(const std::vector<std::string>& words) {
    return words.size() == 1 && !words[0].contains('/') && !engine::Files::Exists(words[0]);
}

int main(int count, char** values) {
    std::vector<std::string> words(values + 1, values + count);
    const bool publishes = !words.empty() && words[0] == "--publish";
    if (publishes) words.erase(words.begin());
    const bool isAtDesk = !words.empty() && words[0] == "support";
    if (isAtDesk) words.erase(words.begin());
    if (!isAtDesk &&
        (words.size() > 3 || std::ranges::any_of(words, [](auto& word) { return word.starts_with('-'); }))) {
        fmt::print("{}", help);
        return words[0] == "--help" ? 0 : 2;
    }
    if (!isAtDesk && !publishes && SeemsMisspelt(words)) {
        fmt::print("There is no command or folder '{0}'. To begin a new world there: garden-service ./{0}\n\n{1}",
                   words[0], help);
        return 2;
    }
    const std::string folder = !words.empty() && !isAtDesk ? words[0] : UsualWorld();
    umask(S_IRWXG | S_IRWXO);  // all that it writes is for its owner alone
    try {
        foundation::Log::AddTransport(std::make_shared<foundation::EngineDebugTransport>());
        if (isAtDesk) {
            SitAtDesk(words);
        } else if (publishes) {
            CheckOwner(folder);
            service::Publish(folder);
            fmt::print("Games that ask the service in {} get this build's content now.\n", folder);
        } else {
            engine::EngineLog::BeginLine = TimeOfLine;
            Serve(folder, words.size() > 1 ? ReadPort(words[1]) : 8443, words.size() > 2 ? ReadAddress(words[2]) : "");
        }
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "garden-service: {}\n", error.what());
        return 1;
    }
}
