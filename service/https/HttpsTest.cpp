#include "service/https/Https.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "game/foundation/Constants.h"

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

        auto ask = [&](std::string body) {
            auto request = WebRequest::Post(address + "/profile/v1/get", std::move(body));
            request->Send();
            const double end = Clock::MachineTime() + 20;
            while (!request->IsDone() && Clock::MachineTime() < end) std::this_thread::yield();
            return request;
        };
        EXPECT_EQ(ask("{}")->Status(), 0) << "nobody vouches for its certificate";
        WebRequest::Trust(address, settings.at("GAME_SERVICE_CERTIFICATE"));
        auto answer = ask("{}");
        EXPECT_EQ(answer->Error(), "");
        EXPECT_EQ(answer->Header("Content-Type"), "application/json");
        EXPECT_EQ(Json::Parse(answer->Body())["returnCode"].Int(), -5);
        EXPECT_NE(ask(std::string(Service::mostBytesOfQuestion + 1, ' '))->Status(), 200);
        server.Stop();
    }
    engine::EngineLog::SetTerminal(true);
    engine::Files::Delete(folder);
}
