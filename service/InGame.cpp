/*
 * Runs the game's service within the game's own process and gives the console a way to it. OpenOwn
 * opens a world, Serve answers web requests to ownAddress from it, and SetUp tells the game which
 * address and secret to use. Serve leaves the service in own and SetUp leaves its answer in
 * current, so both must have run before a command is given. Most commands call the service
 * directly through Own, which throws if there is none; Travel sends a signed request to the
 * address in current, so it can reach a service elsewhere too.
 */
#include "service/InGame.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/backend/Signature.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Logging.h"
#include "service/Support.h"

namespace service {

using engine::Clock;
using engine::Files;
using engine::WebRequest;

static const Category category = "Service";
static constexpr const char* ownAddress = "https://service.garden";
// For the console.
static backend::GwsCoreSetupData current;
static Service* own = nullptr;

// Gives the damaged database a free name: world.db becomes world.db.unreadable or, if that is
// taken, world.db.unreadable-2. SQLite finds the -wal and -shm files by the name of their
// database, so they move along; left behind, they would lie beside the new world.
static void PutAside(const std::string& path) {
    std::string aside = path + ".unreadable";
    for (int count = 2; Files::Exists(aside); ++count) aside = fmt::format("{}.unreadable-{}", path, count);
    for (const char* part : {"", "-wal", "-shm"})
        if (Files::Exists(path + part)) Files::Rename(path + part, aside + part);
}

std::unique_ptr<Service> OpenWorld(const std::string& folder) {
    const std::string path = folder + "/world.db";
    try {
        return std::make_unique<Service>(path, Constants::SHARED_GAME_SECRET);
    } catch (const engine::DatabaseError& error) {
        // A service that runs by itself waits for a copy: whoever opens its world at the desk doesn't begin a new one.
        if (!error.IsDamage() || Files::Exists(folder + "/" + Service::inUse)) throw;
        Log::Error(category, "The world can't be read and is put aside: {}", error.what());
    }
    PutAside(path);
    // This stands outside of the try: if the new world fails too, the error goes to the caller and
    // nothing is put aside a second time.
    return std::make_unique<Service>(path, Constants::SHARED_GAME_SECRET);
}

// Ends in one of three ways: a world on disk, a world in memory, or null. Errors are logged here
// and not passed on, since this runs while GameServiceSystem sets up its members.
std::unique_ptr<Service> GameServiceSystem::OpenOwn() {
    if (!Constants::GAME_SERVICE_URL.empty()) return nullptr;
    const char* chosen = getenv("GARDEN_WORLD");
    // A variable that is set but empty counts as not set.
    const std::string folder = chosen && *chosen ? chosen : Files::DataFolder() + "/world";
    try {
        return OpenWorld(folder);
    } catch (const std::exception& error) {
        Log::Error(category, "The world can't be opened: {}", error.what());
    }
    // What is there belongs to somebody, who plays on as without a line. Else nothing can get lost.
    if (Files::Exists(folder + "/world.db")) return nullptr;
    // SQLite keeps such a database in memory alone, so this world ends with the service. It is
    // reached only when the folder holds no world.db that a player could miss.
    return std::make_unique<Service>(":memory:", Constants::SHARED_GAME_SECRET);
}

// The answering function holds a bare pointer, so the service must outlive the returned handle.
// GameServiceSystem declares site after service for this: members are destroyed in reverse order.
// Without a service the address is still taken, and each question gets a 503.
std::shared_ptr<void> GameServiceSystem::Serve(Service* service) {
    own = service;
    if (!service) return WebRequest::Serve(ownAddress, [](auto&) { return engine::WebAnswer{503, {}, ""}; });
    service->address = ownAddress;
    service->letsTimePass = true;  // nobody else asks it
    // Both have travelled together, and the phone has forgotten it.
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + static_cast<int64_t>(service->clock.Travelled() * 1000));
    auto& reachability = engine::Phone::Get().reachability;
    // Any other value than 0 stays as it is.
    if (!reachability) reachability = 2;  // this service can be reached without a network
    return WebRequest::Serve(ownAddress, [service](auto& question) { return service->Answer(question); });
}

// Each way out also fills current, from which LetTimePass takes address and secret. A service in
// the game is asked for its secret; otherwise it comes from the constants.
backend::GwsCoreSetupData GameServiceSystem::SetUp(const Service* service) {
    if (service) return current = {ownAddress, service->GameSecret()};
    // The game should have had its own world, but it couldn't be opened. It still gets ownAddress,
    // where Serve answers with 503.
    if (Constants::GAME_SERVICE_URL.empty()) return current = {ownAddress, Constants::SHARED_GAME_SECRET};
    if (!Constants::GAME_SERVICE_CERTIFICATE.empty())
        WebRequest::Trust(Constants::GAME_SERVICE_URL, Constants::GAME_SERVICE_CERTIFICATE);
    return current = {Constants::GAME_SERVICE_URL, Constants::SHARED_GAME_SECRET};
}

// The service has them, unless the build names a place of their own.
content::AutomaticAssetBundlesParameters GameServiceSystem::BundlesOf(const backend::GwsCoreSetupData& setup) {
    const std::string& host = Constants::AUTOMATIC_ASSETBUNDLES_HOST;
    return {host.empty() ? setup.cloudUrl + "/bundles" : host, Constants::AUTOMATIC_ASSETBUNDLES_GAME_NAME};
}

// The service comes first; a second collector is added to it and doesn't replace it.
std::vector<std::string> GameServiceSystem::CollectorsOf(const backend::GwsCoreSetupData& setup) {
    std::vector<std::string> addresses{setup.cloudUrl};
    if (!Constants::SECOND_COLLECTOR_URL.empty()) addresses.push_back(Constants::SECOND_COLLECTOR_URL);
    return addresses;
}

// For commands that need the world itself. They throw if the game asks a service elsewhere or its
// world couldn't be opened.
static Service& Own() {
    if (!own) throw std::runtime_error("This game has no service of its own");
    return *own;
}
Schedule ScheduleOfWorld() {
    Service& world = Own();
    // Held until the returned Schedule has been made, so the caller can read it without the lock.
    const auto lock = world.Lock();
    return world.schedule->Look();
}
// A count of 0, which is the command's default, or below means 20.
std::string Events(int count, const std::string& name) { return Own().DescribeEvents(count > 0 ? count : 20, name); }

std::string MissingEvents() { return Own().DescribeMissingEvents(); }

std::string Configure(const std::string& module, const std::string& json) {
    // No text becomes null, which only asks what is in force. The text {} is different: it takes
    // all changes of the module back.
    return Own().Configure(module, json.empty() ? Json() : Json::Parse(json)).WriteIndented();
}
void BuyOnTheWeb(backend::Backend& backend, const std::string& product, std::optional<double> euros) {
    Own().BuyOnTheWeb(backend.deviceUid, product, euros.value_or(4.99));
}

// Puts the three arguments together as the list of words that the desk reads. Gifts such as
// "Coin=50 star=1 translation=Here you are" become "Coin=50", "star=1" and "translation=Here you
// are".
std::string Support(const std::string& player, const std::string& words, const std::string& gifts) {
    // Here blanks would end it, and the rest be an answer with gifts.
    if (player.starts_with('\'')) throw std::invalid_argument("An id in quotes is for a shell: garden-service support");
    std::vector<std::string> all;
    // Empty arguments are left out, so the bare command hands over an empty list.
    for (auto* word : {&player, &words})
        if (!word->empty()) all.push_back(*word);
    // If there is no translation, find gives npos and min turns that into the length, so all of
    // the text is split at blanks.
    const size_t translation = std::min(gifts.find("translation="), gifts.size());  // has blanks of its own
    // Two blanks in a row give an empty piece, which is skipped.
    for (auto gift : std::string_view(gifts).substr(0, translation) | std::views::split(' '))
        if (!gift.empty()) all.emplace_back(gift.begin(), gift.end());
    if (translation < gifts.size()) all.push_back(gifts.substr(translation));
    Service& world = Own();
    // The desk works on the world's file directly, so the lock is held for the whole call.
    const auto lock = world.Lock();
    return AtSupportDesk(world.file, world.Folder(), static_cast<int64_t>(world.clock.Now()), all);
}

// Its program has locked this file.
static bool HasAnotherService(const std::string& folder) {
    const int file = open((folder + "/" + Service::inUse).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    // A shared lock is refused only while somebody holds an exclusive one, so two such checks
    // don't take each other for a service. LOCK_NB makes it answer at once instead of waiting.
    // Closing the file gives the lock back.
    const bool isLocked = flock(file, LOCK_SH | LOCK_NB) != 0;
    close(file);
    return isLocked;
}

// Moves the service's time first and the phone's clock only after it has agreed. If the request
// fails, both stay where they were and still match.
static Routine<> LetTimePass(double seconds) {
    if (own && HasAnotherService(own->Folder()))
        co_return Log::Error(category, "No time has passed: it would for all who play in this world");
    auto request = WebRequest::Post(current.cloudUrl + travelPath, fmt::format("{}", seconds));
    // The signature covers the path and the body, so the body must be final before this.
    request->headers = {{std::string(backend::signatureHeader),
                         backend::Sign(travelPath, request->body, "", current.sharedGameSecret, "")}};
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    if (!request->Error().empty()) {
        Log::Error(category, "No time has passed: {}",
                   request->Status() == 403 ? "the service must be started with GARDEN_TRAVEL=1" : request->Error());
        co_return;
    }
    // The clock moves while the game is hidden, so to the game it looks like having been away that
    // long. For 20m, seconds is 1200 and the clock moves by 1,200,000 milliseconds.
    engine::Application::SetHidden(true);  // a hidden game stands still, so this takes no frame
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + static_cast<int64_t>(seconds * 1000));
    engine::Application::SetHidden(false);
}

void Travel(const std::string& time) { FiberCtrl::Pool.Run(LetTimePass(ReadDuration(time)), true); }

}  // namespace service
