// The game's service as a program of its own, so that several games share a world.
//
//   garden-service [FOLDER [PORT]]       what it knows lies in the folder: $GARDEN_WORLD, or ~/.local/share/garden-world
//   garden-service --publish [FOLDER]    gives this build's content to games that were installed before (Publish.h)
//
// It writes a file by which games find it:  GARDEN_SETTINGS=FOLDER/game-settings ./play

#include <csignal>
#include <filesystem>

#include "engine/base/Files.h"
#include "game/foundation/Logging.h"
#include "service/InGame.h"
#include "service/Publish.h"
#include "service/https/Https.h"

static std::function<void()> stop;

int main(int count, char** values) {
    const bool publishes = count > 1 && values[1] == std::string_view("--publish");
    if (publishes) --count, ++values;
    const char* chosen = getenv("GARDEN_WORLD");
    const std::string folder = count > 1 ? values[1] : chosen ? chosen : engine::Files::DataFolder() + "-world";
    const int port = count > 2 ? std::atoi(values[2]) : 8443;
    try {
        foundation::Log::AddTransport(std::make_shared<foundation::EngineDebugTransport>());
        if (publishes) {
            service::Publish(folder);
            fmt::print("Games that ask the service in {} get this build's content now.\n", folder);
            return 0;
        }
        const auto world = service::OpenWorld(folder);
        service::HttpsServer server(*world, folder, port);
        const std::string settings = std::filesystem::absolute(folder) / "game-settings";
        engine::Files::Write(settings, server.GameSettings());
        std::filesystem::permissions(settings,
                                     std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
        fmt::print("The service listens at port {}. To play with it:\n\n    GARDEN_SETTINGS={} ./play\n\n", port,
                   settings);
        std::fflush(stdout);
        stop = [&] { server.Stop(); };
        for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { stop(); });
        server.Listen();
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "garden-service: {}\n", error.what());
        return 1;
    }
}
