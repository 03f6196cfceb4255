/*
 * Checks WebRequest from outside, against a small socket server on this machine and against
 * addresses served within the program. The server hands each request's text to a function of the
 * test, which can echo it, answer with an error or hold the answer back. Several tests run on the
 * real and the virtual clock, because requests take different paths there. The clock and the
 * troubles are shared by the whole process, so tests that change them set them back.
 */
#include "engine/device/WebRequest.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/device/WebTrouble.h"
#include "game/backend/Backend.h"

using namespace engine;

namespace {

// Answers each connection with what `answer` makes of the request's text; closes after that.
class TinyServer {
public:
    // Port 0 lets the system choose a free one, which getsockname then reads back for the URL. The
    // socket listens before the constructor returns, so a request sent at once is queued even if
    // the thread has not started.
    explicit TinyServer(std::function<std::string(const std::string&)> answer) : answer(std::move(answer)) {
        sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t length = sizeof address;
        bind(server, reinterpret_cast<sockaddr*>(&address), length);
        getsockname(server, reinterpret_cast<sockaddr*>(&address), &length);
        listen(server, 8);
        url = fmt::format("http://127.0.0.1:{}", ntohs(address.sin_port));
        thread = std::jthread([this] { Serve(); });
    }
    // The shutdown ends the accept in which the thread waits; the socket is closed only after the
    // join. An answer still being made is waited for, so a test that holds one back must release
    // it first.
    ~TinyServer() {
        shutdown(server, SHUT_RDWR);
        thread.join();
        close(server);
    }
    std::string url;

private:
    void Serve() {
        for (int guest; (guest = accept(server, nullptr, nullptr)) >= 0; close(guest)) {
            std::string text;
            char bytes[4096];
            // The size of the whole request is unknown, 0, until the blank line has come. If that
            // begins at 60 and the length given is 3, reading goes on up to 60 + 4 + 3 = 67 bytes.
            // A length found after the blank line belongs to the body and is ignored.
            for (size_t whole = 0; whole == 0 || text.size() < whole;) {
                const ssize_t count = recv(guest, bytes, sizeof bytes, 0);
                if (count <= 0) break;
                text.append(bytes, static_cast<size_t>(count));
                const size_t end = text.find("\r\n\r\n"), length = text.find("Content-Length: ");
                if (end != text.npos) whole = end + 4 + (length < end ? std::stoul(text.substr(length + 16)) : 0);
            }
            const std::string reply = answer(text);
            // A guest that has cancelled may have closed already. Without the flag, writing to it
            // could end the process with a signal.
            send(guest, reply.data(), reply.size(), MSG_NOSIGNAL);
        }
    }
    std::function<std::string(const std::string&)> answer;
    int server = socket(AF_INET, SOCK_STREAM, 0);
    std::jthread thread;
};

// Each line in `headers` must bring its own line end, since the blank line follows directly.
std::string Reply(std::string_view status, std::string_view headers, std::string_view body) {
    return fmt::format("HTTP/1.1 {}\r\nContent-Length: {}\r\nConnection: close\r\n{}\r\n{}", status, body.size(),
                       headers, body);
}

// Measured by machine time, because a virtual clock stands still here and would never reach the
// limit. The assertion leaves only this helper; the test itself goes on.
void Finish(WebRequest& request) {
    request.Send();
    const double end = Clock::MachineTime() + 20;
    while (!request.IsDone() && Clock::MachineTime() < end) std::this_thread::yield();
    ASSERT_TRUE(request.IsDone());
}

}  // namespace

TEST(WebRequestTest, SendsWhatIsAskedAndNothingElse) {
    // Echoes the request, so that the body of the answer shows exactly what went over the line.
    TinyServer server([](const std::string& text) { return Reply("200 OK", "X-Install-Id:  7 \r\n", text); });
    for (const bool isVirtual : {false, true}) {
        isVirtual ? Clock::MakeVirtual() : Clock::MakeReal();
        // The length is given because the text would otherwise end at the zero byte, which must
        // arrive as well.
        auto post = WebRequest::Post(server.url + "/save?a=1", std::string("a\0b", 3));
        post->headers = {{"X-Signature", "abc"}, {"X-Empty", ""}};
        Finish(*post);
        const std::string host = server.url.substr(7);
        // Compares the whole text, so any header that libcurl adds of its own accord, such as
        // Accept or Content-Type, would fail here.
        EXPECT_EQ(post->Body(), "POST /save?a=1 HTTP/1.1\r\nHost: " + host +
                                    "\r\nX-Signature: abc\r\nX-Empty:\r\nContent-Length: 3\r\n\r\n" +
                                    std::string("a\0b", 3));
        EXPECT_EQ(post->Error(), "");
        EXPECT_EQ(post->Status(), 200);
        EXPECT_EQ(post->Header("x-install-ID"), "7");
        EXPECT_EQ(post->Progress(), 1);
    }
    Clock::MakeReal();

    WebRequest upload(server.url, "POST");
    upload.form = {{.name = "user", .content = "me"},
                   {.name = "file", .content = "bytes", .fileName = "save.gz", .type = "application/gzip"}};
    Finish(upload);
    const std::string& sent = upload.Body();
    // Also shows that the parts keep their order.
    EXPECT_LT(sent.find("name=\"user\"\r\n\r\nme"), sent.find("name=\"file\"; filename=\"save.gz\""));
    EXPECT_TRUE(sent.contains("multipart/form-data"));

    WebRequest split(server.url);
    split.headers = {{"X-Name", "a\r\nX-Admin: 1"}};
    EXPECT_THROW(split.Send(), std::invalid_argument);
}

TEST(WebRequestTest, FailuresAreTold) {
    TinyServer server([](const std::string& text) {
        if (text.starts_with("GET /missing")) return Reply("404 Not Found", "", "no such page");
        if (text.starts_with("GET /moved")) return Reply("302 Found", "Location: /end\r\n", "");
        if (text.starts_with("GET /secret")) return Reply("302 Found", "Location: file:///etc/passwd\r\n", "");
        return Reply("200 OK", "", std::string(1000, 'x'));
    });
    auto get = [&](const std::string& url, int64_t mostBytes = -1, int mostRedirects = 10) {
        auto request = std::make_shared<WebRequest>(url);
        request->mostBytes = mostBytes;
        request->mostRedirects = mostRedirects;
        Finish(*request);
        return request;
    };
    auto missing = get(server.url + "/missing");
    EXPECT_EQ(missing->Status(), 404);
    EXPECT_EQ(missing->Body(), "no such page");
    EXPECT_NE(missing->Error(), "");

    // The limit is met exactly: 1000 bytes of 1000. One less, below, and the same answer is
    // refused.
    EXPECT_EQ(get(server.url + "/moved", 1000)->Body().size(), 1000u);
    // With no redirects allowed, the redirect itself is the answer.
    EXPECT_EQ(get(server.url + "/moved", -1, 0)->Status(), 302);
    EXPECT_EQ(get(server.url, 999)->Error(), "The answer is longer than 999 bytes");
    EXPECT_NE(get(server.url + "/secret")->Error(), "") << "a server must not lead to the player's files";
    // Nothing is expected to listen on this port, so the connection is refused and there is no
    // status.
    EXPECT_EQ(get("http://127.0.0.1:1")->Status(), 0);
    EXPECT_NE(get("http://127.0.0.1:1")->Error(), "");
    EXPECT_NE(get("nonsense://x")->Error(), "");

    // The process number keeps test runs at the same time out of each other's files.
    const std::string file = testing::TempDir() + "web-" + std::to_string(getpid());
    Files::Write(file, "local");
    EXPECT_EQ(get("file://" + file)->Body(), "local");
    Files::Delete(file);
}

TEST(WebRequestTest, ACancelledRequestDoesNotHold) {
    std::atomic<bool> isAsked = false, mayAnswer = false;
    TinyServer server([&](auto&) {
        isAsked = true;
        while (!mayAnswer) std::this_thread::yield();
        return Reply("200 OK", "", "late");
    });
    auto request = WebRequest::StartGet(server.url);
    while (!isAsked) std::this_thread::yield();
    const double start = Clock::MachineTime();
    request.reset();
    EXPECT_LT(Clock::MachineTime() - start, 0.5);
    // Without this the server's destructor would wait for its thread for ever.
    mayAnswer = true;
}

TEST(WebRequestTest, ALineThatHasFallenSilentIsGivenUp) {
    std::atomic<bool> mayAnswer = false;
    TinyServer server([&](auto&) {
        while (!mayAnswer) std::this_thread::yield();
        return std::string();
    });
    WebRequest request(server.url);
    // The server stays silent until the end of the test, so only this limit can finish the request
    // within the helper's 20 seconds.
    request.mostSilence = 1;
    Finish(request);
    EXPECT_NE(request.Error(), "");
    mayAnswer = true;
}

TEST(WebRequestTest, AnAddressMayBeServedWithinTheProgram) {
    auto site = WebRequest::Serve("https://garden.here", [](const WebQuestion& asked) {
        if (asked.path == "/broken") throw std::runtime_error("no");
        // The parts are strung together to show what reached the handler: "POST", "/new", " me "
        // and "text". The blanks around the name survive, as headers within the program are not
        // trimmed.
        return WebAnswer{asked.path == "/new" ? 201 : 200,
                         {{"X-Install-Id", "7"}},
                         asked.method + asked.path + asked.Header("x-name") + asked.body};
    });
    for (const bool isVirtual : {false, true}) {
        isVirtual ? Clock::MakeVirtual() : Clock::MakeReal();
        auto post = WebRequest::Post("https://garden.here/new", "text");
        post->headers = {{"X-Name", " me "}};
        Finish(*post);
        EXPECT_EQ(post->Body(), "POST/new me text");
        EXPECT_EQ(post->Status(), 201);
        EXPECT_EQ(post->Header("x-install-id"), "7");
        WebRequest broken("https://garden.here/broken");
        Finish(broken);
        EXPECT_EQ(broken.Status(), 500);
    }
    // From now on the address is looked for on the network, where this name is expected to lead
    // nowhere.
    site.reset();
    WebRequest gone("https://garden.here/");
    Finish(gone);
    EXPECT_EQ(gone.Status(), 0);
    Clock::MakeReal();
}

TEST(WebRequestTest, ABadLineIsMadeOnCommand) {
    // On a virtual clock the handler runs inside Send, so the counter needs no lock and the answer
    // is there as soon as StartGet returns.
    Clock::MakeVirtual();
    int asked = 0;
    auto site = WebRequest::Serve("https://garden.here", [&](auto&) {
        ++asked;
        return WebAnswer{.body = "0123456789"};
    });
    struct Case {
        void (*trouble)();
        // How often the handler was asked tells the troubles apart: Offline and Fail stop the
        // request before it, while after Lose it has done its work and just the answer is missing.
        int status, asked;
        const char* body;
        double seconds;
    };
    for (auto& [trouble, status, times, body, seconds] :
         std::vector<Case>{{[] {}, 200, 1, "0123456789", 0},
                           {[] { WebOffline(); }, 0, 0, "", 0},
                           {[] { WebOffline("/other"); }, 200, 1, "0123456789", 0},
                           {[] { WebFail(503, "/game/*"); }, 503, 0, "", 0},
                           {[] { WebLose(); }, 0, 1, "", 0},
                           {[] { WebCut(); }, 200, 1, "01234", 0},
                           {[] { WebSlow(2), WebNarrow(5); }, 200, 1, "0123456789", 4}}) {
        asked = 0;
        trouble();
        auto request = WebRequest::StartGet("https://garden.here/game/save");
        if (seconds > 0) {
            // Slow adds 2 seconds and Narrow 10 bytes / 5 = 2 more. After 2 of these 4 seconds
            // half of the ten bytes counts as received.
            Clock::Advance(static_cast<float>(seconds / 2));
            EXPECT_FALSE(request->IsDone());
            EXPECT_EQ(request->Progress(), 0.5f);
            EXPECT_EQ(request->ReceivedBytes(), 5);
            Clock::Advance(static_cast<float>(seconds / 2));
        }
        ASSERT_TRUE(request->IsDone());
        EXPECT_EQ(request->Status(), status);
        EXPECT_EQ(request->Body(), body);
        // Holds for the cut answer as well: it is short, yet arrives with status 200 and no error.
        EXPECT_EQ(request->Error().empty(), status == 200);
        EXPECT_EQ(asked, times);
        // Ends the troubles of this case, which would otherwise reach into the next.
        WebOk();
    }
    const std::string file = testing::TempDir() + "/half-a-download";
    // A file left by an earlier run would be taken for the beginning of this download.
    Files::Delete(file);
    WebNarrow(5);
    {
        WebRequest interrupted("https://garden.here/");
        interrupted.file = file;
        interrupted.Send();
        Clock::Advance(1);
        EXPECT_FALSE(interrupted.IsDone());
    }
    EXPECT_EQ(Files::Read(file), "01234") << "the rest had not come yet";
    Files::Delete(file);
    WebOk();
    WebLose();
    EXPECT_EQ(WebRequest::StartGet("https://garden.here/")->Status(), 0);
    EXPECT_EQ(WebRequest::StartGet("https://garden.here/")->Status(), 200) << "only the next answer gets lost";
    Clock::MakeReal();
}
