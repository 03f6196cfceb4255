#include "game/backend/WebQueue.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace backend;
using engine::Application;
using engine::Clock;
using engine::WebRequest;

namespace {

struct WebQueueTest : testing::Test {
    WebQueueTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
    }
    ~WebQueueTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        Clock::MakeReal();
    }
    Routine<> Get_(std::string name, Priority priority) {
        const auto request = co_await queue.Run(std::make_shared<WebRequest>("https://test.garden/" + name), priority);
        log += request ? fmt::format("{}={} ", name, request->Status()) : name + "=none ";
    }
    Fiber Get(std::string name, Priority priority = Priority::Default) {
        return Fiber(Get_(std::move(name), priority));
    }
    std::string Frames(int count) {
        while (count-- > 0) Application::Step(0.5f);
        return std::exchange(log, "");
    }
    bool isPaused = false;
    CorvaneRequest queue{{.pauseRequests = [this] { return isPaused; }}};
    std::string log;
    On entered{queue.RequestEnteredQueue, [this] { log += "+"; }};
    On started{queue.RequestStarted, [this] { log += "!"; }};
    std::shared_ptr<void> site = WebRequest::Serve("https://test.garden/", [](auto&) { return engine::WebAnswer{}; });
};

}  // namespace

TEST_F(WebQueueTest, FewAreUnderWayAtOnce) {
    engine::WebSlow(1);
    std::vector<Fiber> calls;
    for (const char* name : {"a", "b", "c"}) calls.push_back(Get(name));
    calls.push_back(Get("d", Priority::Interactive));
    EXPECT_EQ(std::exchange(log, ""), "+!+!++!") << "c waits, d does not";
    EXPECT_EQ(Frames(2), "a=200 b=200 !d=200 ");
    isPaused = true;
    calls.push_back(Get("e"));
    EXPECT_EQ(Frames(4), "") << "not even c's answer is handed over";
    isPaused = false;
    EXPECT_EQ(Frames(1), "c=200 +!");

    calls.push_back(Get("f"));
    calls.push_back(Get("g"));
    calls.clear();  // given up under way: they leave their places
    log.clear();
    calls.push_back(Get("h"));
    EXPECT_EQ(log, "+!");
}

TEST_F(WebQueueTest, TheSlowestAreGivenUp) {
    engine::WebSlow(100);
    Fiber slow = Get("a"), interactive = Get("b", Priority::Interactive);
    log.clear();
    EXPECT_EQ(Frames(20), "b=none ");
    EXPECT_EQ(Frames(40), "a=none ");

    const auto request = std::make_shared<WebRequest>("https://test.garden/c");
    Fiber givenUp([](this auto, CorvaneRequest& queue, CorvaneRequest::Request request) -> Routine<> {
        co_await queue.Run(request);
    }(queue, request));
    givenUp.Terminate();
    isPaused = true;
    Frames(201);
    EXPECT_GT(request.use_count(), 1) << "it arrives though nobody waits for it, and stays during a level";
    isPaused = false;
    Frames(2);
    EXPECT_GT(request.use_count(), 1) << "the other two go before it, one in a frame";
    Frames(1);
    EXPECT_EQ(request.use_count(), 1);
}

TEST_F(WebQueueTest, ASampleOfAllPhonesTellsHowLongItTook) {
    MemoryString session, configuration, version;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(session, resumed);
    ConfigurationService settings(configuration, version, 1, true);
    analytics::Analytics analytics;
    RequestStatisticsReporter reporter(queue, analytics, settings.GetConfiguration<RequestDiagnosticsConfig>(), life,
                                       "phone");
    auto ask = [&](int every) {
        settings.Update(
            Json::Object{{"Version", every + 2},
                         {"CorvaneRequestDiagnosticsConfig", Json::Object{{"EnabledForEveryNthDevice", every}}}});
        Fiber call = Get("a?secret=1");
        Frames(3);
        return analytics.Recent().size();
    };
    EXPECT_EQ(ask(0), 0u);
    engine::WebSlow(1);
    EXPECT_EQ(ask(1), 1u);
    const Json& told = *analytics.Last("requestExecution");
    EXPECT_EQ(told["Endpoint"].Text(), "https://test.garden/a");
    EXPECT_EQ(told["RequestId"].Text(), "Unknown");
    EXPECT_EQ(told["RoundTripTime"].Number(), 1000);
    EXPECT_EQ(told["ServerExecutionTime"].Number(), -1);
}
