#include "game/backend/CloudRequestRunner.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/backend/CallTestTypes.h"
#include "game/backend/Signature.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace backend;
using engine::Application;
using engine::Clock;
using engine::WebAnswer;
using engine::WebQuestion;
using engine::WebRequest;

namespace {

class CloudRequestRunnerTest : public testing::Test {
protected:
    CloudRequestRunnerTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        runner.AddAuthentication(Auth::Device, [this] { return secret; });
        runner.deviceUid = "phone";
    }
    ~CloudRequestRunnerTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        Clock::MakeReal();
    }
    void Frames(int count) {
        while (count-- > 0) Application::Step(0.1f);
    }
    Routine<> Greet_(std::string name, Priority priority) {
        const auto reply = co_await runner.Call(Greet, {.Name = name}, priority);
        replies += fmt::format("{}:{} ", name, static_cast<int>(reply.code));
        last = reply;
    }
    Fiber Start(std::string name, Priority priority = Priority::Default) {
        return Fiber(Greet_(std::move(name), priority));
    }

    MemoryStorage storage;
    platform::InstallId installId{storage};
    CloudRequestRunner runner{{"https://test.garden", "00112233-4455-6677-8899-aabbccddeeff"}, storage, installId};
    std::optional<std::string> secret = "abcde";
    std::vector<WebQuestion> asked;
    std::function<WebAnswer()> answer = [] { return WebAnswer{.body = R"({"greeting":"hello"})"}; };
    std::shared_ptr<void> site = WebRequest::Serve("https://test.garden", [this](const WebQuestion& question) {
        asked.push_back(question);
        return answer();
    });
    std::string Asked() const {
        std::string names;
        for (auto& one : asked) names += Json::Parse(one.body)["name"].Text();
        return names;
    }
    std::string replies;
    Reply<GreetResult> last;
};

}  // namespace

TEST_F(CloudRequestRunnerTest, SignsExactlyWhatIsPosted) {
    EXPECT_EQ(Sign("/game/v1/ab-tests/get", R"({"a":1})", "abcde", "00112233-4455-6677-8899-aabbccddeeff", "n0nce"),
              "3fbdd92f493ad2c37e6afb03d2880cce62a18c89c7d881d00180d772b87b41c7");

    runner.AddContext("buildId", [] { return "12"; });
    runner.AddContext("userId", [] { return ""; });
    runner.AddMetaData("abTests", {"/game/*/greet", "/other"}, [](auto&) { return Json(Json::Array{"t1"}); });
    Fiber call = Start("Rose");
    Frames(3);
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].path, "/game/v1/greet");
    EXPECT_EQ(asked[0].Header("Content-Type"), "application/json");
    EXPECT_EQ(asked[0].Header(signatureHeader),
              Sign(asked[0].path, asked[0].body, "abcde", "00112233-4455-6677-8899-aabbccddeeff", ""));
    const Json body = Json::Parse(asked[0].body);
    EXPECT_EQ(body["nonceValue"], Json(""));
    EXPECT_FALSE(body.Has("nonceSession"));
    EXPECT_EQ(body["abTests"].Write(), R"(["t1"])");
    EXPECT_EQ(body["context"]["deviceUid"].Text(), "phone");
    EXPECT_EQ(body["context"]["buildId"].Text(), "12");
    EXPECT_FALSE(body["context"].Has("userId"));
    EXPECT_FALSE(body["context"].Has("installId"));
    EXPECT_EQ(last.result.Greeting, "hello");
}

TEST_F(CloudRequestRunnerTest, OneCallIsUnderWayAndPlayersGoFirst) {
    engine::WebSlow(0.5f);
    std::vector<Fiber> calls;
    for (auto [name, priority] : {std::pair{"A", Priority::Default},
                                  {"B", Priority::Default},
                                  {"C", Priority::Interactive},
                                  {"D", Priority::Interactive},
                                  {"E", Priority::Default},
                                  {"F", Priority::Interactive}})
        calls.push_back(Start(name, priority));
    calls.pop_back();  // given up while it waits
    Frames(1);
    EXPECT_EQ(Asked(), "A");
    Frames(60);
    EXPECT_EQ(Asked(), "ACDBE");
    EXPECT_EQ(replies, "A:0 C:0 D:0 B:0 E:0 ");

    calls.clear();
    calls.push_back(Start("G"));
    calls.push_back(Start("H"));
    Frames(2);
    calls.erase(calls.begin());  // given up while it is under way
    Frames(2);
    EXPECT_EQ(Asked(), "ACDBEGH");
}

TEST_F(CloudRequestRunnerTest, ANewNonceIsTakenAndTheCallMadeOnceMore) {
    answer = [] { return WebAnswer{.body = R"({"returnCode":-11,"nonce":{"session":"s","value":"v"}})"}; };
    std::string told;
    On started{runner.OnRequestStarted, [&](auto&, const Json& body) { told += body["nonceValue"].Write(); }};
    Fiber call = Start("Rose");
    Frames(9);
    EXPECT_EQ(told, R"("""v")");
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_EQ(Json::Parse(asked[1].body)["nonceValue"].Text(), "v");
    EXPECT_EQ(asked[1].Header(signatureHeader),
              Sign(asked[1].path, asked[1].body, "abcde", "00112233-4455-6677-8899-aabbccddeeff", "v"));
    EXPECT_EQ(replies, "Rose:-11 ");

    answer = [] { return WebAnswer{.body = R"({"nonce":{"session":"t","value":""}})"}; };
    call = Start("Tom");
    Frames(3);
    CloudRequestRunner later({"https://test.garden", ""}, storage, installId);  // after a restart
    later.AddAuthentication(Auth::Device, [] { return "x"; });
    Fiber again([](this auto, Backend& backend) -> Routine<> { co_await backend.Call(Greet, {.Name = "Ann"}); }(later));
    Frames(3);
    EXPECT_EQ(Json::Parse(asked.back().body)["nonceSession"].Text(), "s");
}

TEST_F(CloudRequestRunnerTest, NoFailureThrows) {
    struct Case {
        std::function<void()> trouble;
        ReturnCode code;
        const char* errorInfo;
    };
    auto answers = [this](std::string body) {
        return [this, body] { answer = [=] { return WebAnswer{.body = body}; }; };
    };
    using enum ReturnCode;
    for (auto& [trouble, code, errorInfo] : std::vector<Case>{
             {[] { engine::WebOffline(); }, ClientConnectionError, "The connection broke"},
             {[] { engine::WebFail(502); }, ClientConnectionError, "The server answers 502"},
             {[] { engine::WebSlow(31); }, ClientConnectionError, "Client timeout. Request timed out..."},
             {[] { engine::WebCut(); }, UnexpectedError, "No response data available - errorInfo not available"},
             {answers(""), UnexpectedError, "Unexpected error..."},
             {answers("<html>Sign in to this network</html>"), UnexpectedError,
              "No response data available - errorInfo not available"},
             {answers(std::string(33 << 20, ' ')), ClientConnectionError, "The answer is longer than 33554432 bytes"},
             {answers(R"({"returnCode":-16})"), UnexpectedError, ""},
             {answers(R"({"returnCode":-9,"errorInfo":"a \"name\""})"), ValidationError, "a \"name\""},
             {answers(R"({"returnCode":"NotFound"})"), NotFound, ""},
             {answers(R"({"count":true})"), UnexpectedError, nullptr},
             {[this] { secret.reset(); }, AuthenticationFailed, "Authentication unavailable, request aborted..."},
             {[this] { secret = "abcde"; }, NoError, ""},
             {answers(R"({"returnCode":1})"), NoErrorAlreadyLatestVersion, ""}}) {
        answer = [] { return WebAnswer{.body = R"({"greeting":"hello"})"}; };
        trouble();
        last = {};
        Fiber call = Start("Rose");
        Frames(320);
        EXPECT_EQ(last.code, code) << last.errorInfo;
        if (errorInfo) EXPECT_EQ(last.errorInfo, errorInfo);
        engine::WebOk();
    }
}

TEST_F(CloudRequestRunnerTest, AnswersBringTheTimeAndTheInstallation) {
    int registrations = 0;
    runner.SetDeviceRegistrator([&registrations](this auto) -> Routine<> {
        ++registrations;
        co_await Frame{};
    });
    std::string heard;
    On time{runner.ServerTimeUpdated, [&](int time) { heard += fmt::format("time {} ", time); }};
    On shifted{runner.TimeShiftedUpdated, [&](int) { heard += "shifted "; }};
    On data{runner.MetaDataReceived, [&](const Json& data, auto& endpoint) { heard += data.Write() + endpoint; }};
    answer = [] {
        return WebAnswer{.headers = {{"X-Corvane-Install-Id", "i1"}},
                         .body = R"({"time":1700000000,"isTimeShifted":true,"metaData":{"a":1}})"};
    };
    Fiber call = Start("Rose");
    Frames(4);
    EXPECT_EQ(registrations, 1);
    EXPECT_EQ(heard, R"({"a":1}/game/v1/greetshifted time 1700000000 )");
    EXPECT_EQ(installId.Get(), "i1");
    EXPECT_EQ(CloudRequestRunner({}, storage, installId).GetServerTime(), 1700000000);
    call = Start("Tom");
    Frames(4);
    EXPECT_EQ(registrations, 1);
    EXPECT_EQ(Json::Parse(asked[1].body)["context"]["installId"].Text(), "i1");
}

TEST_F(CloudRequestRunnerTest, AnotherAddressHoldsFromTheNextStartOn) {
    {
        PersistableCloudUrlCache cache(storage);
        EXPECT_EQ(cache.GetCloudUrl(), "");
        ServiceAddress(cache, "https://trial.garden/");
        EXPECT_EQ(ServiceAddress(cache), "https://trial.garden") << "who asks changes nothing";
    }
    PersistableCloudUrlCache cache(storage);
    EXPECT_EQ(cache.GetCloudUrl(), "https://trial.garden");
    ServiceAddress(cache, "own");
    EXPECT_EQ(cache.GetCloudUrl(), "");
}
