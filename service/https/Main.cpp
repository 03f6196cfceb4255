// The game's service as a program of its own, so that several games share a world.

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>

#include <charconv>
#include <csignal>
#include <filesystem>

#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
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
    "garden-service support PLAYER        the same, of one: his name, the beginning of his id, or \"next\"\n"
    "garden-service support PLAYER TEXT [GIFT=AMOUNT …]    an answer; not by his name, which anybody may give\n"
    "garden-service support gifts         what can be sent with it\n"
    "garden-service support level=57      whose latest copy of a progress has this level\n"
    "\n"
    "It writes a file by which games find it:  GARDEN_SETTINGS=FOLDER/game-settings ./play\n";

static std::function<void()> stop;
static std::atomic_flag isEnding;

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
    const int file = open((folder + "/in-use").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0)
        throw std::runtime_error("Another service has the world in " + folder);
}

static void AllowManyConnections() {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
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

// Whoever changes the schedule, the keys for signing in, or the machine's clock, reads at once what comes of it, and not when the
// next player asks. So does whoever lets the disk fill up.
static void Watch(const std::stop_token& end, service::Service& world) {
    int64_t keysWritten = 0;
    double tellsOfDisk = 0;  // again
    std::mutex guard;
    std::unique_lock waiting(guard);
    std::condition_variable_any never;
    while (!end.stop_requested()) {
        {
            const auto lock = world.Lock();
            world.schedule->Get();
        }
        world.CompareClocks();
        const int64_t written = engine::Files::WrittenAt(world.Folder() + "/sign-in.json");
        if (std::exchange(keysWritten, written) != written) CheckSignIn(world.Folder());
        if (!world.HasRoom() && world.Now() >= tellsOfDisk) {
            tellsOfDisk = world.Now() + engine::oneDay;
            foundation::Log::Warning(category,
                                     "The disk is nearly full: no new progress, events or pictures are taken");
        }
        never.wait_for(waiting, end, std::chrono::seconds(1), [] { return false; });
    }
}

static void Serve(const std::string& folder, int port, const std::string& address) {
    if (!engine::Files::Exists(folder + "/world.db")) fmt::print("A new world begins in {}.\n", folder);
    Occupy(folder);
    AllowManyConnections();
    const auto world = service::OpenWorld(folder);
    if (const char* wish = getenv("GARDEN_TRAVEL")) world->letsTimePass = wish == std::string_view("1");
    world->leavesFree = uintmax_t{2} << 30;
    service::HttpsServer server(*world, folder, port);
    if (!address.empty()) world->address = address;
    const std::string settings = std::filesystem::absolute(folder) / "game-settings";
    engine::Files::Write(settings, server.GameSettings());
    std::filesystem::permissions(settings, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    const auto time = [&] { return engine::DateTime::FromUnix(world->Now()).Format("yyyy-MM-dd HH:mm:ss"); };
    fmt::print("{} The service listens at port {}. To play with it:\n\n    GARDEN_SETTINGS={} ./play\n\n", time(),
               server.Port(), settings);
    std::fflush(stdout);
    const std::jthread watching(Watch, std::ref(*world));
    stop = [&] { server.Stop(); };
    for (const int signal : {SIGINT, SIGTERM})
        std::signal(signal, [](int) {
            if (!isEnding.test_and_set()) stop();  // who is told twice has nothing left to stop
        });
    server.Listen();
    isEnding.test_and_set();
    fmt::print("{} The service has ended.\n", time());
}

static std::string ChosenWorld() {
    const char* chosen = getenv("GARDEN_WORLD");
    return chosen ? chosen : "";
}

static std::string UsualWorld() {
    const std::string chosen = ChosenWorld();
    return chosen.empty() ? engine::Files::DataFolder() + "-world" : chosen;
}

// Also of a game that brings its own service, if no world is chosen.
static void SitAtDesk(const std::vector<std::string>& words) {
    std::string folder = UsualWorld();
    if (ChosenWorld().empty() && !engine::Files::Exists(folder)) folder = engine::Files::DataFolder() + "/world";
    if (!engine::Files::Exists(folder + "/world.db")) throw std::runtime_error("There is no world in " + folder);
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
    try {
        foundation::Log::AddTransport(std::make_shared<foundation::EngineDebugTransport>());
        if (isAtDesk) {
            SitAtDesk(words);
        } else if (publishes) {
            service::Publish(folder);
            fmt::print("Games that ask the service in {} get this build's content now.\n", folder);
        } else {
            Serve(folder, words.size() > 1 ? ReadPort(words[1]) : 8443, words.size() > 2 ? ReadAddress(words[2]) : "");
        }
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "garden-service: {}\n", error.what());
        return 1;
    }
}
