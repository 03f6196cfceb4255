/*
 * Checks the HTTPS service from within and from without. The HttpsTest cases build a Service and
 * an HttpsServer in the test's own process, at whatever port is free; where questions are asked,
 * one thread listens while the test sends WebRequests to the address that the server's own game
 * settings give. The GardenServiceTest cases run the finished program in a shell and judge it by
 * what it prints and which files it leaves. Folders carry the process id and are deleted at the
 * end of a case, so that the next one begins without them.
 */
#include "service/https/Https.h"

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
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
    std::filesystem::create_directories(folder);
    {
        // This inner block closes world, server and thread before the folder under them is
        // deleted.
        Service service(folder + "/world.db");
        HttpsServer server(service, folder, 0);
        // Declared after the server, so it is joined first, while the server that it uses still
        // lives.
        std::jthread listening([&] { server.Listen(); });
        const auto settings = ReadBuildSettings(server.GameSettings());
        const std::string& address = settings.at("GAME_SERVICE_URL");
        EXPECT_EQ(settings.at("SHARED_GAME_SECRET"), service.GameSecret());

        // Gives up after 20 seconds and hands back the request as it is, so a missing answer fails
        // the next check instead of hanging the test.
        auto await = [](std::shared_ptr<WebRequest> request) {
            request->Send();
            const double end = Clock::MachineTime() + 20;
            while (!request->IsDone() && Clock::MachineTime() < end) std::this_thread::yield();
            return request;
        };
        auto ask = [&](std::string body) {
            return await(WebRequest::Post(address + "/profile/v1/get", std::move(body)));
        };
        // This has to come before Trust, which lets the same question through. Status 0 means that
        // no HTTP answer came at all.
        EXPECT_EQ(ask("{}")->Status(), 0) << "nobody vouches for its certificate";
        WebRequest::Trust(address, settings.at("GAME_SERVICE_CERTIFICATE"));
        auto answer = ask("{}");
        EXPECT_EQ(answer->Error(), "");
        EXPECT_EQ(answer->Header("Content-Type"), "application/json");
        // The code stands in the JSON and not in the HTTP status: the same question is expected to
        // give 200 further down.
        EXPECT_EQ(Json::Parse(answer->Body())["returnCode"].Int(), -5);
        // One byte beyond the limit. Only "not 200" is asked for, so a refusal and a broken
        // connection both pass.
        EXPECT_NE(ask(std::string(Service::mostBytesOfQuestion + 1, ' '))->Status(), 200);

        // The handler sends back whom the server took for the asker: the address in the header, or
        // nothing if there is no header.
        service.OnPath("/asker", [](auto&) { return engine::WebAnswer{200, {}, FairLock::asker}; });
        for (const std::string asker : {"192.0.2.1", ""}) {
            auto request = WebRequest::Post(address + "/asker", "{}");
            if (!asker.empty()) request->headers = {{askerHeader, asker}};
            EXPECT_EQ(await(request)->Body(), asker);
        }

        // Gives the rest only for exactly "bytes=6-". The file below already holds the six bytes
        // 012345, so the request must ask from offset 6 and append "6789" to them; a request
        // without the range would bring "all of it" into the file.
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
        // The numbers 0 to 49999 in a row make 10 + 180 + 2700 + 36000 + 200000 = 238890 bytes. As
        // they hardly repeat, a piece that is lost, doubled or misplaced shows.
        for (int i = 0; i < 50'000; ++i) petals += std::to_string(i);
        engine::Files::Write(folder + "/petals", petals);
        service.OnPath("/files/", [&](const engine::WebQuestion& question) { return HandOut(question, {folder}); });
        // From an empty file, from a small beginning and from one of nearly half the length; the
        // last is still short of the end.
        for (const size_t begun : {size_t{0}, size_t{1000}, size_t{100'000}}) {
            auto file = std::make_shared<WebRequest>(address + "/files/petals");
            file->file = folder + "/fetched";
            engine::Files::Write(file->file, petals.substr(0, begun));
            EXPECT_EQ(await(file)->Error(), "");
            // Compared within EXPECT_TRUE, so that a failure prints where it began and not both
            // texts.
            EXPECT_TRUE(engine::Files::Read(folder + "/fetched") == petals) << begun;
        }

        // A picture for the team comes as a form.
        const std::string policy = engine::ToBase64(R"({"key":"ann","until":1e18})"), image = "\x89PNG\r\n--b\r\n\r\n";
        // The key with which the signature below is made; the service has to find the same one in
        // its world.
        service.file.Do("INSERT INTO fact VALUES ('uploads', 'secret')");
        auto picture = std::make_shared<WebRequest>(address + "/letters/", "POST");
        // The signature is taken over the Base64 text as it is sent, not over the JSON within. The
        // policy names "ann", and the picture's key begins with that. The image holds line breaks
        // and something like a boundary, so a form that is cut at the wrong place would give back
        // another picture.
        picture->form = {{.name = "policy", .content = policy},
                         {.name = "signature", .content = engine::ToHex(engine::HmacSha256("secret", policy))},
                         {.name = "key", .content = "ann_boat.png"},
                         {.name = "file", .content = image, .fileName = "boat.png", .type = "image/png"}};
        EXPECT_EQ(await(picture)->Body(), "");
        EXPECT_EQ(await(std::make_shared<WebRequest>(address + "/letters/ann_boat.png"))->Body(), image);
        std::string slow =
            "--b\r\nContent-Disposition: form-data; name=\"";  // a pattern would try each quote with each other
        // 400 times 25 characters make one header line of 10000, with quotes that can be paired in
        // very many ways. The boundary "b" set below fits the "--b" written here by hand.
        for (int i = 0; i < 400; ++i) slow += R"(";filename="";filename*=y)";
        auto knot = WebRequest::Post(address + "/profile/v1/get", slow + " x\r\n\r\na\r\n--b--\r\n");
        knot->headers = {{"Content-Type", "multipart/form-data; boundary=b"}};
        const double sent = Clock::MachineTime();
        EXPECT_EQ(await(knot)->Status(), 200);
        EXPECT_LT(Clock::MachineTime() - sent, 5);

        const foundation::LogLines log;
        service.OnPath("/full", [](auto&) -> engine::WebAnswer { throw std::runtime_error("No space left"); });
        for (int i = 0; i < 3; ++i) EXPECT_EQ(await(WebRequest::Post(address + "/full", "{}"))->Status(), 500);
        // This check comes first for a reason: the next one compares the first and last place of
        // the text, which are also equal if it isn't there at all.
        EXPECT_TRUE(log.Text().ends_with("Games get no answer: No space left\n")) << log.Text();
        EXPECT_EQ(log.Text().find("No space"), log.Text().rfind("No space")) << "and not for each of them";

        // Nobody can keep it from the others.
        EXPECT_THROW(HttpsServer(service, folder, server.Port()), std::runtime_error) << "one port, one service";
        // These 300 connections are opened and send not one byte, not even the beginning of TLS.
        // They stay open until they are closed near the end, so the questions in between are
        // answered beside them.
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

        // Nor is what it doesn't read taken for the next question, whose answer somebody else on this line would get.
        const std::string hidden = "GET /digits HTTP/1.1\r\n\r\n";
        for (auto& [header, value, status] : {std::tuple("Content-Encoding", "gzip", 415),  // 1 MB may unpack to 1 GB
                                              {"Transfer-Encoding", "chunked", 411},        // and pieces have no end
                                              {"Content-Length", "", 411}}) {
            // The body is a whole request of its own. If the server refused the header but left
            // the body unread on a line that is used again, the next question would get "all of
            // it" from /digits instead of JSON with -5.
            auto endless = WebRequest::Post(address + "/profile/v1/get", hidden);
            endless->headers = {{header, value}};
            EXPECT_EQ(await(endless)->Status(), status) << header;
            EXPECT_EQ(Json::Parse(ask("{}")->Body())["returnCode"].Int(), -5) << "after " << header;
        }
        for (const int one : silent) close(one);
        // Must come before the block ends: the thread's destructor waits for Listen to return, and
        // nothing else here makes it do so.
        server.Stop();
    }
    engine::EngineLog::SetTerminal(true);
    engine::Files::Delete(folder);
}

// It may be wrong when the world begins, and right afterwards.
TEST(HttpsTest, ItsCertificateHoldsWhateverTheClockSays) {
    const std::string folder = fmt::format("{}/https-{}", testing::TempDir(), getpid());
    {
        Service service(":memory:");
        const HttpsServer server(service, folder, 0);
        // The server doesn't listen here; its constructor alone has to have put the certificate
        // there.
        const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen((folder + "/certificate.pem").c_str(), "r"), fclose);
        const std::unique_ptr<X509, void (*)(X509*)> one(PEM_read_X509(file.get(), nullptr, nullptr, nullptr),
                                                         X509_free);
        for (time_t at : {1'000'000'000L, 4'000'000'000L}) {  // 2001 and 2096
            // X509_cmp_time gives a negative number for an earlier time, a positive one for a
            // later time and 0 for an error, so an unreadable date fails both checks.
            EXPECT_LT(X509_cmp_time(X509_get0_notBefore(one.get()), &at), 0) << at;
            EXPECT_GT(X509_cmp_time(X509_get0_notAfter(one.get()), &at), 0) << at;
        }
    }
    engine::Files::Delete(folder);
}

// Stop comes first, so Listen has to find that out by itself and return at once.
TEST(HttpsTest, EndsAlsoIfItWasToldBeforeItListened) {
    const std::string folder = fmt::format("{}/https-{}", testing::TempDir(), getpid());
    {
        Service service(":memory:");
        HttpsServer server(service, folder, 0);
        server.Stop();
        std::atomic<bool> hasEnded = false;
        const std::jthread listening([&] {
            server.Listen();
            hasEnded = true;
        });
        // Waits 5 seconds at most, 100 times 50 ms.
        for (int i = 0; i < 100 && !hasEnded; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_TRUE(hasEnded);
        // If the first Stop was forgotten, this one still ends Listen, so the test fails rather
        // than waits forever for its thread.
        server.Stop();
    }
    engine::Files::Delete(folder);
}

namespace {

// GoogleTest makes a new object for each case, so each finds the folder empty and leaves none
// behind.
class GardenServiceTest : public testing::Test {
protected:
    GardenServiceTest() { std::filesystem::create_directories(folder); }
    ~GardenServiceTest() override { engine::Files::Delete(folder); }
    // In a folder of its own; gives all that was said. $SERVICE is the program.
    std::string InShell(const std::string& lines) const {
        // The first command sends errors the same way as output. Reading ends only when no process
        // holds the pipe any more, so scripts that start the service in the background send its
        // output to a file and wait for it. The shell's exit code is dropped; scripts say
        // "refused" themselves.
        FILE* pipe = popen(fmt::format("exec 2>&1; cd '{}'; SERVICE='{}'\n{}", folder, SERVICE, lines).c_str(), "r");
        std::string said;
        for (int c; (c = fgetc(pipe)) != EOF;) said += static_cast<char>(c);
        pclose(pipe);
        return said;
    }
    const std::string folder = fmt::format("{}/program-{}", testing::TempDir(), getpid());
};

}  // namespace

TEST_F(GardenServiceTest, AMisspeltCommandBeginsNoWorld) {
    // "refused" alone would prove little, as timeout fails too when it has to end a service that
    // runs. The help text and the empty folder show that no world was begun.
    const std::string said = InShell("timeout 20 $SERVICE supprt || echo refused");
    EXPECT_TRUE(said.contains("garden-service support") && said.ends_with("refused\n")) << said;
    EXPECT_TRUE(std::filesystem::is_empty(folder));
}

TEST_F(GardenServiceTest, NobodyWritesWhatTheServiceCannotRead) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can give a file away";
    const std::string said = InShell(R"(
        mkdir world; touch world/world.db; chown nobody world/world.db
        $SERVICE --publish ./world || echo refused
        GARDEN_WORLD=./world $SERVICE support 1f3c "Hello" || echo refused
        ls world)");
    // The refusal names the owner as '#' and his number, so two of them mean that both commands
    // were refused for this reason. The list at the end shows that neither left a file there.
    EXPECT_EQ(std::ranges::count(said, '#'), 2) << said;
    EXPECT_TRUE(said.ends_with("refused\nworld.db\n")) << said;
}

TEST_F(GardenServiceTest, AnotherSecretLocksNobodyOut) {
    // The world's own settings say "one", the chosen ones "two". The secrets are compared before
    // the settings file is written, so it must still say "one" afterwards.
    const std::string said = InShell(R"(
        mkdir world; echo SHARED_GAME_SECRET=one >world/game-settings; echo SHARED_GAME_SECRET=two >other
        GARDEN_SETTINGS=other timeout 20 $SERVICE ./world 0 || echo refused; cat world/game-settings)");
    EXPECT_TRUE(said.contains("another SHARED_GAME_SECRET")) << said;
    EXPECT_TRUE(said.ends_with("refused\nSHARED_GAME_SECRET=one\n")) << said;
}

TEST_F(GardenServiceTest, NoNewWorldTakesThePlaceOfADamagedOne) {
    // Not empty, so it doesn't count as a new world, and no database either. It must be the same
    // byte for byte after the refusal.
    const std::string noWorld(8192, '.');
    engine::Files::Write(folder + "/world/world.db", noWorld);
    const std::string said = InShell("timeout 20 $SERVICE ./world 0 || echo refused");
    EXPECT_TRUE(said.contains("Put a copy back") && said.ends_with("refused\n")) << said;
    EXPECT_EQ(engine::Files::Read(folder + "/world/world.db"), noWorld);
}

TEST_F(GardenServiceTest, AWrongClockTakesNoDaysFromPlayers) {
    // Waits up to 20 seconds for either outcome: "listens" if it runs, "rested" if it refused. The
    // wait after the signal lets the program finish before the world is changed or started again.
    const auto start = [&] {
        return InShell(R"(
            $SERVICE ./world 0 >log 2>&1 & service=$!
            for i in $(seq 200); do grep -qE 'listens|rested' log && break; sleep 0.1; done
            kill -TERM $service; wait $service; cat log)");
    };
    // The database is open for this one statement only, and closed again before the next start.
    const auto change = [&](const char* what) { engine::Database(folder + "/world/world.db").Do(what); };
    EXPECT_TRUE(start().contains("listens"));
    // Sets the kept time back by 400 * 86400 = 34560000 seconds, far more than the week that is
    // let pass. The message rounds to whole days, so the seconds between the starts don't change
    // the 400.
    change("UPDATE fact SET value = value - 400 * 86400 WHERE name = 'time'");
    change("DELETE FROM fact WHERE name = 'start'");
    EXPECT_TRUE(start().contains("has rested for 400 days"));
    change("DELETE FROM fact WHERE name = 'time'");  // as it says
    EXPECT_TRUE(start().contains("listens"));
}

TEST_F(GardenServiceTest, SaysWhatIsWrongAndEndsOnceHoweverOftenItIsTold) {
    // A mistake here is logged but doesn't keep the service from running. The script waits for
    // that line, which comes when the signals are already held back; so the three of them lead to
    // one orderly end with exit code 0, even if they come before it listens.
    engine::Files::Write(folder + "/world/sign-in.json", R"({"google": {"issuer": "https://provider", "keys": []}})");
    const std::string said = InShell(R"(
        $SERVICE ./world 0 https://garden.example/ >log 2>&1 & service=$!
        for i in $(seq 200); do grep -q sign-in log && break; sleep 0.1; done
        for i in 1 2 3; do kill -TERM $service; done
        wait $service; echo "It gave $?"; cat log)");
    EXPECT_TRUE(said.starts_with("It gave 0")) << said;
    EXPECT_TRUE(said.contains(R"("google" has no "audience")")) << said;
    EXPECT_TRUE(said.contains("The service has ended")) << said;
    const auto settings = ReadBuildSettings(engine::Files::Read(folder + "/world/game-settings").value_or(""));
    // The slash at the end of the given address is gone, so that paths can be appended to it.
    EXPECT_EQ(settings.at("GAME_SERVICE_URL"), "https://garden.example");
    EXPECT_FALSE(settings.contains("GAME_SERVICE_CERTIFICATE")) << "which only its own machine sees";
}
