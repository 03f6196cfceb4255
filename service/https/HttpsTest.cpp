#include "service/https/Https.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "game/foundation/Constants.h"
#include "game/foundation/LogTestTypes.h"

using namespace service;
using engine::Clock;
using engine::WebRequest;

TEST(HttpsTest, AnswersWhoTrustsIt) {
    const std::string folder = fmt::format("{}/https-{}", testing::TempDir(), getpid());
    engine::EngineLog::SetTerminal(false);
    {
        Service service(":memory:");
        HttpsServer server(service, folder, 0);
        std::jthread listening([&] { server.Listen(); });
        const auto settings = ReadBuildSettings(server.GameSettings());
        const std::string& address = settings.at("GAME_SERVICE_URL");
        EXPECT_EQ(settings.at("SHARED_GAME_SECRET"), service.GameSecret());

        auto await = [](std::shared_ptr<WebRequest> request) {
            request->Send();
            const double end = Clock::MachineTime() + 20;
            while (!request->IsDone() && Clock::MachineTime() < end) std::this_thread::yield();
            return request;
        };
        auto ask = [&](std::string body) {
            return await(WebRequest::Post(address + "/profile/v1/get", std::move(body)));
        };
        EXPECT_EQ(ask("{}")->Status(), 0) << "nobody vouches for its certificate";
        WebRequest::Trust(address, settings.at("GAME_SERVICE_CERTIFICATE"));
        auto answer = ask("{}");
        EXPECT_EQ(answer->Error(), "");
        EXPECT_EQ(answer->Header("Content-Type"), "application/json");
        EXPECT_EQ(Json::Parse(answer->Body())["returnCode"].Int(), -5);
        EXPECT_NE(ask(std::string(Service::mostBytesOfQuestion + 1, ' '))->Status(), 200);

        service.OnPath("/digits", [](const engine::WebQuestion& question) {
            const bool isRest = question.Header("Range") == "bytes=6-";
            return engine::WebAnswer{isRest ? 206 : 200, {}, isRest ? "6789" : "all of it"};
        });
        auto rest = std::make_shared<WebRequest>(address + "/digits");
        rest->file = folder + "/digits";
        engine::Files::Write(rest->file, "012345");
        EXPECT_EQ(await(rest)->Error(), "");
        EXPECT_EQ(engine::Files::Read(folder + "/digits"), "0123456789") << "a download that broke goes on";

        std::string petals;  // sent in several pieces
        for (int i = 0; i < 50'000; ++i) petals += std::to_string(i);
        engine::Files::Write(folder + "/petals", petals);
        service.OnPath("/files/", [&](const engine::WebQuestion& question) { return HandOut(question, {folder}); });
        for (const size_t begun : {size_t{0}, size_t{1000}, size_t{100'000}}) {
            auto file = std::make_shared<WebRequest>(address + "/files/petals");
            file->file = folder + "/fetched";
            engine::Files::Write(file->file, petals.substr(0, begun));
            EXPECT_EQ(await(file)->Error(), "");
            EXPECT_TRUE(engine::Files::Read(folder + "/fetched") == petals) << begun;
        }

        const foundation::LogLines log;
        service.OnPath("/full", [](auto&) -> engine::WebAnswer { throw std::runtime_error("No space left"); });
        for (int i = 0; i < 3; ++i) EXPECT_EQ(await(WebRequest::Post(address + "/full", "{}"))->Status(), 500);
        EXPECT_TRUE(log.Text().ends_with("Games get no answer: No space left\n")) << log.Text();
        EXPECT_EQ(log.Text().find("No space"), log.Text().rfind("No space")) << "and not for each of them";

        // Nobody can keep it from the others.
        EXPECT_THROW(HttpsServer(service, folder, server.Port()), std::runtime_error) << "one port, one service";
        std::vector<int> silent;
        const sockaddr_in here{.sin_family = AF_INET,
                               .sin_port = htons(static_cast<uint16_t>(server.Port())),
                               .sin_addr = {htonl(INADDR_LOOPBACK)},
                               .sin_zero = {}};
        const double before = Clock::MachineTime();
        for (int i = 0; i < 300; ++i) {
            silent.push_back(socket(AF_INET, SOCK_STREAM, 0));
            EXPECT_EQ(connect(silent.back(), reinterpret_cast<const sockaddr*>(&here), sizeof here), 0);
        }
        EXPECT_EQ(ask("{}")->Status(), 200) << "who says nothing is not waited for";
        EXPECT_LT(Clock::MachineTime() - before, 10) << "many may come at once";
        auto packed = WebRequest::Post(address + "/profile/v1/get", std::string(99, 'x'));
        packed->headers = {{"Content-Encoding", "gzip"}};
        EXPECT_EQ(await(packed)->Status(), 415) << "1 MB may unpack to 1 GB";
        for (const int one : silent) close(one);
        server.Stop();
    }
    engine::EngineLog::SetTerminal(true);
    engine::Files::Delete(folder);
}

TEST(GardenServiceTest, AMisspeltCommandBeginsNoWorld) {
    const std::string folder = fmt::format("{}/misspelt-{}", testing::TempDir(), getpid());
    std::filesystem::create_directories(folder);
    FILE* pipe = popen(fmt::format("cd '{}' && timeout 10 '{}' supprt 2>&1", folder, SERVICE).c_str(), "r");
    std::string said;
    for (int c; (c = fgetc(pipe)) != EOF;) said += static_cast<char>(c);
    EXPECT_NE(pclose(pipe), 0);
    EXPECT_TRUE(said.contains("garden-service support")) << said;
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    engine::Files::Delete(folder);
}
