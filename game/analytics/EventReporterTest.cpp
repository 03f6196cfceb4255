#include "game/analytics/EventReporter.h"

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/analytics/AnalyticsTestTypes.h"
#include "game/analytics/CrashReports.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/LogTestTypes.h"
#include "game/platform/SystemInfo.h"

using namespace analytics;
using engine::Application;
using engine::Clock;
using engine::Files;

namespace {

struct EventReporterTest : testing::Test {
    EventReporterTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        Files::SetDataFolder(data);
        installId.Set("i1");
        engine::Phone::Get().reachability = 2;
    }
    ~EventReporterTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        Files::Delete(data);
        Files::SetDataFolder("");
        Clock::MakeReal();
    }
    struct Run {
        Analytics analytics;
        EventReporter reporter;
        explicit Run(EventReporterTest& test) : reporter(analytics, test.storage, test.installId, &test.collector) {}
        void Find(int coins) { analytics.LogEvent(CoinsFoundEvent{.Amount = coins}); }
    };
    static void Seconds(int count) {
        while (count-- > 0) Application::Step(1);
    }
    // What has arrived since the last time; pools that came twice count once.
    std::string Arrived() {
        std::string names;
        for (const Json& event : std::exchange(arrived, {})) {
            const auto& definition = Definitions().find(event["eventName"].Text())->second;
            EXPECT_EQ(event["eventSchemaHash"].Text(), definition.hash);
            names += definition.eventName;
            const Json parameters = definition.Decode(event);
            if (parameters.Has("Amount")) names += parameters["Amount"].Write();
            names += " ";
            if (definition.isState)
                state = event["globalStateIdHash"].Int();
            else
                sessions.push_back(event["sessionId"].Int());
            if (!definition.isState) EXPECT_EQ(event[definition.states.at(0).encodedName].Int(), state);
        }
        return names;
    }

    const std::string data = fmt::format("{}/events-{}", testing::TempDir(), getpid());
    MemoryStorage storage;
    platform::InstallId installId{storage};
    const Collector collector{{"https://test.garden"}, "game", "secret"};
    Json::Array arrived;
    std::set<std::string> known;
    std::vector<int64_t> sessions;
    int64_t state = 0;                  // of the phone, as it was told last
    std::map<std::string, int> counts;  // of events, as the game has told them
    std::string page;                   // that somebody else gives in place of the collector
    std::shared_ptr<void> site =
        engine::WebRequest::Serve("https://test.garden", [this](const engine::WebQuestion& question) {
            if (!page.empty()) return engine::WebAnswer{.body = page};
            const std::string signature = question.Header("x-corvane-analytics-signature");
            EXPECT_EQ(signature, engine::ToHex(engine::HmacSha256("secret", question.body)));
            if (known.insert(signature).second) {
                const Json body = Json::Parse(question.body);
                EXPECT_TRUE(question.path.starts_with(body.Has("packageId") ? "/count/v1/" : "/collect/v6/"));
                for (auto& event : body["eventList"].Items()) arrived.push_back(event);
                for (auto& count : body["eventCounts"].Items())
                    counts[count["eventName"].Text()] += static_cast<int>(count["eventCount"].Int());
            }
            return engine::WebAnswer{.body = R"({"rc":0})"};
        });
};

}  // namespace

TEST_F(EventReporterTest, TellsOfAPlayersDay) {
    {
        Run run(*this);
        run.Find(5);
        Seconds(7);
        EXPECT_EQ(Arrived(), "DeviceGlobalState newPlayer gameStarted coinsFound5 ");
        Application::PauseChanged.Raise(true);
        Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 3'601'000);
        Application::PauseChanged.Raise(false);
        Seconds(7);
        EXPECT_EQ(Arrived(), "gameEnded gameStarted ") << "an hour later another session begins";
        EXPECT_EQ(sessions[0], sessions[2]);
        EXPECT_EQ(sessions[3], sessions[2]) << "what it ends is the one before";
        EXPECT_NE(sessions[4], sessions[2]);
        run.Find(6);
        Seconds(1);
        run.Find(7);  // behind the last frame, as the game ends
    }
    Run next(*this);
    Seconds(7);
    EXPECT_EQ(Arrived(), "coinsFound6 coinsFound7 gameEnded gameStarted ");
    EXPECT_TRUE(next.analytics.Last("gameEnded")) << "who looks on in the game sees it, too";
}

TEST_F(EventReporterTest, APhoneWithoutAnIdSaysAtLeastThatItIsThere) {
    installId.Delete();
    {
        Run run(*this);
        Seconds(7);
        run.Find(1);
        Seconds(1);
    }
    arrived.clear();
    Run next(*this);
    Seconds(7);
    ASSERT_EQ(arrived.size(), 1);
    const auto& definition = Definitions().at("gameStartedUnregisteredDevice");
    const Json told = definition.Decode(arrived[0]);
    EXPECT_EQ(told["LastSessionTotalEvents"].Int(), 5);
    EXPECT_EQ(told["LastSessionDuration"].Int(), 7);
    EXPECT_EQ(told["versionName"].Text(), platform::SystemInfo::GetVersionName())
        << "nothing else is told of this phone";
    EXPECT_TRUE(next.analytics.Last("gameStartedUnregisteredDevice")) << "who looks on in the game sees it, too";
    Application::PauseChanged.Raise(true);
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 3'601'000);
    Application::PauseChanged.Raise(false);
    Seconds(7);
    EXPECT_EQ(arrived.size(), 2) << "he is back after an hour, and the game never ended";
    arrived.clear();
    installId.Set("i1");
    Seconds(7);
    EXPECT_EQ(Arrived(),
              "DeviceGlobalState newPlayer gameStarted coinsFound1 gameEnded gameStarted gameEnded gameStarted ");
}

TEST_F(EventReporterTest, ASessionOfAnEarlierVersionHasTheSameNumberHoweverItIsWritten) {
    installId.Delete();
    std::set<int64_t> numbers;
    for (const char* id : {"6f9619ff-8b86-d011-b42d-00c04fc964ff", "6F9619FF-8B86-D011-B42D-00C04FC964FF"}) {
        storage.Signed("corvane-analytics", "unregistered-device-session")
            ->Save(fmt::format(R"({{"sessionIdHash": 0, "sessionId": "{}"}})", id));
        const Run run(*this);
        numbers.insert((*run.analytics.Last("gameStartedUnregisteredDevice"))["LastSessionId"].Int());
    }
    EXPECT_EQ(numbers.size(), 1u);
    EXPECT_FALSE(numbers.contains(0));
}

TEST_F(EventReporterTest, NoSessionIsShorterThanNothing) {
    installId.Delete();
    {
        Analytics analytics;
        analytics.LogEvent(CoinsFoundEvent{});  // before anybody reports
        Seconds(5);
        const EventReporter reporter(analytics, storage, installId, &collector);
    }
    const Run next(*this);
    EXPECT_EQ((*next.analytics.Last("gameStartedUnregisteredDevice"))["LastSessionDuration"].Number(), 0);
}

TEST_F(EventReporterTest, APhoneWithoutAnIdSaysSoAsSoonAsItHasALine) {
    installId.Delete();
    engine::WebOffline();
    Run run(*this);
    Seconds(60);
    engine::WebOk();
    Seconds(60);
    EXPECT_EQ(arrived.size(), 0) << "nothing happens any more";
    run.Find(1);
    Seconds(7);
    EXPECT_EQ(arrived.size(), 1);
    run.Find(2);
    Seconds(7);
    EXPECT_EQ(arrived.size(), 1) << "it is known";
}

TEST_F(EventReporterTest, EachEventArrivesOnceHoweverBadTheLineIs) {
    Run run(*this);
    Seconds(7);
    Arrived();
    engine::WebLose();
    run.Find(1);
    Seconds(7);
    engine::WebOffline();
    for (int i = 2; i < 500; ++i) {
        run.Find(i);
        Seconds(1);
    }
    engine::WebOk();
    run.Find(500);
    Seconds(20);
    std::string all;
    for (int i = 1; i <= 500; ++i) all += fmt::format("coinsFound{} ", i);
    EXPECT_EQ(Arrived(), all);
}

TEST_F(EventReporterTest, WhatIsToldWhileOthersAreOnTheirWayFollowsThem) {
    Run run(*this);
    engine::WebSlow(4);
    Seconds(7);
    run.Find(1);
    Seconds(20);
    EXPECT_EQ(Arrived(), "DeviceGlobalState newPlayer gameStarted coinsFound1 ") << "and nothing else happens";
    Seconds(36);
    run.Find(2);
    Seconds(100);
    EXPECT_EQ(counts["coinsFound"], 2);
}

TEST_F(EventReporterTest, WhereNobodyAnswersTheNextOneIsAsked) {
    const auto broken =
        engine::WebRequest::Serve("https://broken.garden", [](auto&) { return engine::WebAnswer{.status = 500}; });
    for (const auto& addresses : {std::vector<std::string>{"https://test.garden", "https://broken.garden"},
                                  std::vector<std::string>{"https://broken.garden", "https://test.garden"}}) {
        arrived.clear();
        const Collector both{addresses, "game", "secret"};
        Analytics analytics;
        const EventReporter reporter(analytics, storage, installId, &both);
        Seconds(7);
        analytics.LogEvent(CoinsFoundEvent{.Amount = 9});
        Seconds(14);
        EXPECT_TRUE(Arrived().contains("gameStarted coinsFound9 ")) << addresses[0];
    }
}

TEST_F(EventReporterTest, WhoThePlayerIsStaysOutOfTheLog) {
    Run run(*this);
    const LogLines log;
    run.analytics.LogEvent(PlayerNamedEvent{"Willow"});
    Seconds(7);
    EXPECT_TRUE(Arrived().contains("playerNamed "));
    EXPECT_TRUE(log.Text().contains("'playerNamed'"));
    EXPECT_FALSE(log.Text().contains("Willow")) << log.Text();
}

TEST_F(EventReporterTest, WithoutANetworkNothingIsSentAgainAndAgain) {
    int asked = 0;
    const auto broken = engine::WebRequest::Serve("https://broken.garden", [&](auto&) {
        ++asked;
        return engine::WebAnswer{.status = 500};
    });
    const Collector silent{{"https://broken.garden"}, "game", "secret"};
    Analytics analytics;
    const EventReporter reporter(analytics, storage, installId, &silent);
    engine::Phone::Get().reachability = 0;
    for (int i = 0; i < 40; ++i) {
        analytics.LogEvent(CoinsFoundEvent{.Amount = i});
        Seconds(1);
    }
    EXPECT_EQ(asked, 1);
    engine::Phone::Get().reachability = 2;
    analytics.LogEvent(CoinsFoundEvent{.Amount = 40});
    Seconds(7);
    EXPECT_EQ(asked, 2);
}

TEST_F(EventReporterTest, WhenEventsAndCountsBothFailBothGoOnToTheNextOne) {
    const auto broken =
        engine::WebRequest::Serve("https://broken.garden", [](auto&) { return engine::WebAnswer{.status = 500}; });
    Collector both{{"https://test.garden", "https://test.garden"}, "game", "secret"};
    both.addresses[static_cast<size_t>(UserIdHash()) % 2] = "https://broken.garden";
    Analytics analytics;
    const EventReporter reporter(analytics, storage, installId, &both);
    engine::WebSlow(57);
    Seconds(120);
    EXPECT_EQ(Arrived(), "");
    engine::WebOk();
    analytics.LogEvent(CoinsFoundEvent{.Amount = 9});
    Seconds(7);
    EXPECT_TRUE(Arrived().contains("coinsFound9 "));
}

TEST_F(EventReporterTest, EveryNthPhoneTellsTheSecondCollectorToo) {
    std::string there;
    bool isBusy = false;
    const auto second = engine::WebRequest::Serve("https://staging.garden", [&](const engine::WebQuestion& question) {
        if (isBusy) return engine::WebAnswer{.body = R"({"rc":-1001})"};
        there += question.body;
        return engine::WebAnswer{.body = R"({"rc":0})"};
    });
    const Collector staging{{"https://staging.garden"}, "game", "secret"};
    for (const int modulo : {0, 1}) {
        Analytics analytics;
        const EventReporter reporter(analytics, storage, installId, &collector, &staging, modulo);
        Seconds(7);
        EXPECT_TRUE(Arrived().contains("gameStarted ")) << "as always";
        EXPECT_EQ(there.contains("gameStarted"), modulo == 1);
    }
    {
        Analytics analytics;
        const std::string kept = data + "/CorvaneAnalytics/staging";
        Files::Delete(kept);
        const EventReporter reporter(analytics, storage, installId, &collector, nullptr, 1);
        Seconds(7);
        EXPECT_TRUE(Files::List(kept, "*", true).empty()) << "nobody will ever take it";
    }
    there.clear();
    installId.Delete();
    Analytics analytics;
    const EventReporter withoutId(analytics, storage, installId, &collector, &staging, 1);
    Seconds(7);
    EXPECT_FALSE(there.empty()) << "that it is there";

    there.clear();
    isBusy = true;
    Application::PauseChanged.Raise(true);
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 3'601'000);
    Application::PauseChanged.Raise(false);
    Seconds(7);
    isBusy = false;
    analytics.LogEvent(CoinsFoundEvent{.Amount = 1});
    Seconds(7);
    EXPECT_FALSE(there.empty()) << "also if only the first one has answered before";
}

TEST_F(EventReporterTest, ACollectorMayDoWithoutCounts) {
    Collector plain = collector;
    plain.countsEvents = false;
    Analytics analytics;
    const EventReporter reporter(analytics, storage, installId, &plain);
    Seconds(70);
    EXPECT_TRUE(counts.empty());
    EXPECT_TRUE(Arrived().contains("gameStarted "));
}

TEST_F(EventReporterTest, EachBuildOfAVersionCountsItsOwn) {
    using platform::SystemInfo;
    const auto now = engine::DateTime::UtcNow();
    const EventCountPackage before{.EventDate = now.Format("yyyy-MM-dd"),
                                   .VersionName = SystemInfo::GetVersionName(),
                                   .VersionCode = SystemInfo::GetVersionCode() - 1};
    storage.Signed("", "counts")->Save(JsonSerializer::Encode(StoredCounts{.Counting = {before}}));
    EventStore store(data);
    EventCounts counts(storage, store, "counts");
    counts.Add("coinsFound", "hash", now.ToUnix());
    EXPECT_EQ(counts.PackagesToSend().size(), 2);
}

TEST_F(EventReporterTest, APhoneWithoutAnIdIsCountedOnceForEachStartAlsoIfTheAnswerGetsLost) {
    installId.Delete();
    {
        engine::WebLose();
        const Run run(*this);
        Seconds(7);
        EXPECT_EQ(arrived.size(), 1u);
    }
    const Run next(*this);
    Seconds(7);
    EXPECT_EQ(arrived.size(), 2u);
}

// Such as a page of somebody else's network.
TEST_F(EventReporterTest, WhatNobodyHasAcceptedStays) {
    {
        page = R"({"hello":1})";
        Run run(*this);
        run.Find(3);
        Seconds(7);
    }
    page.clear();
    Run next(*this);
    Seconds(14);
    EXPECT_TRUE(Arrived().contains("coinsFound3 "));
}

TEST_F(EventReporterTest, APhoneWithoutAnIdThatIsRefusedSaysItAgainAtItsNextStart) {
    installId.Delete();
    {
        page = R"({"rc":-2})";
        const Run run(*this);
        Seconds(7);
    }
    page.clear();
    const Run next(*this);
    Seconds(7);
    EXPECT_EQ(arrived.size(), 2u);
}

TEST_F(EventReporterTest, AnEventThatWasCutOffCostsNoOther) {
    const std::string folder = data + "/store";
    Files::Write(folder + "/134000000000000000.rawevents", R"({"a":"}{,\""},{"b":[1,{}]},{"c":"cut o)");
    const std::string hole(9, '\0');
    Files::Write(folder + "/134000000000000001.rawevents",
                 R"({"d":1},{"d":)" + hole + R"(},{"d":3},)" + hole + R"({"d)");
    EventStore store(folder, 3);
    ASSERT_EQ(store.Pools().size(), 2u);
    EXPECT_EQ(store.TakeForUpload(store.Pools()[0]), R"([{"a":"}{,\""},{"b":[1,{}]}])");
    EXPECT_EQ(store.TakeForUpload(store.Pools()[1]), R"([{"d":1},{"d":3}])");
    store.Add(R"({"e":1})");
    EXPECT_EQ(store.TakeForUpload(store.Pools()[0]), R"([{"a":"}{,\""},{"b":[1,{}]}])") << "it takes no more";
    EXPECT_EQ(store.TakeForUpload(store.Pools()[2]), R"([{"e":1}])");
    store.Add(R"({"f":1})");
    store.Flush();
    EXPECT_EQ(store.Pools().size(), 3u) << "the oldest went";
    EXPECT_EQ(EventStore(folder).Pools(), store.Pools());
}

TEST_F(EventReporterTest, APhoneThatCannotSayHowItIsLosesNoEvent) {
    auto& phone = *engine::Plugin::Find("org.corvane.SystemInfo");
    Run run(*this);
    run.Find(1);
    phone.Script("getAvailableInternalStorageSize", {.error = "busy"});
    phone.Script("getTotalExternalStorageSize", {.answer = 5});
    Seconds(70);
    Arrived();
    run.Find(2);
    Seconds(7);
    engine::Plugin::ResetScripts();
    EXPECT_EQ(Arrived(), "DeviceGlobalState coinsFound2 ");
    const Json& facts = *run.analytics.Last("DeviceGlobalState");
    EXPECT_EQ(facts["AvailableInternalStorage"].Number(), double(int64_t(32) << 30)) << "it keeps what it has said";
    EXPECT_EQ(facts["TotalExternalStorage"].Number(), 5);
}

TEST_F(EventReporterTest, PoolsOfEarlierRunsAreThereOldestFirstWithoutEmptyOnes) {
    for (auto& [name, text] : {std::pair("134000000000000001", "{},"), {"134000000000000002", ""}, {"copy", "{},"}})
        Files::Write(fmt::format("{}/store/{}.rawevents", data, name), text);
    EXPECT_EQ(EventStore(data + "/store").Pools(),
              (std::vector<std::string>{"copy.rawevents", "134000000000000001.rawevents"}));
    EXPECT_EQ(Files::List(data + "/store", "*").size(), 2u);
}

TEST_F(EventReporterTest, AFrameThatTellsMuchFillsSeveralPools) {
    EventStore store(data);
    for (int i = 0; i < 40; ++i) store.Add(fmt::format(R"({{"text":"{}"}})", std::string(1000, 'x')));
    EXPECT_TRUE(store.Flush());
    EXPECT_EQ(store.Pools().size(), 3u);
    for (auto& pool : store.Pools()) EXPECT_LT(store.TakeForUpload(pool).size(), 17'100u) << "one request takes it";
}

TEST_F(EventReporterTest, EveryEventHasItsColumns) {
    EXPECT_GT(Definitions().size(), 4u);
    const Json record =
        Definitions()
            .find("coinsFound")
            ->second.Encode(Json::Object{{"UserLives", 3}, {"Amount", 5}, {"Where", "here"}, {"When", 1.5}});
    EXPECT_EQ(record.Write(), R"({"i_param2":3,"i_param4":5,"s_param3":"here","ts_param1":1.5})");
}

TEST_F(EventReporterTest, ACrashIsToldAtTheNextStart) {
    engine::Plugin& telemetry = *engine::Plugin::Find("CrashTelemetry");
    Files::Write(data + "/some", "");
    for (auto& [crash, signal] : std::vector<std::pair<void (*)(), int>>{{ForceCrashNullPointer, SIGSEGV},
                                                                         {ForceCrashThrowException, SIGABRT}}) {
        const pid_t child = fork();
        if (child == 0) {
            telemetry.Call("start", "");
            crash();
            _exit(0);
        }
        int how = 0;
        waitpid(child, &how, 0);
        EXPECT_TRUE(WIFSIGNALED(how) && WTERMSIG(how) == signal) << how;
    }
    telemetry.Call("start", "");
    Run next(*this);
    CrashReports reports{.needs = {next.analytics, next.reporter}};
    EXPECT_EQ((*next.analytics.Last("gameCrashedLastSession"))["CrashedSessionId"].Int(),
              next.reporter.PreviousSessionId());
    EXPECT_GT((*next.analytics.Last("clientError"))["stackTrace"].Text().size(), 20u);
    telemetry.Call("start", "");
    EXPECT_FALSE(telemetry.Call<bool>("didLastRunCrash"));
    EXPECT_EQ(WithoutFolders("/home/ann/garden(+0x1) [0x2]\nCan't read '/home/ann/a b'"),
              "garden(+0x1) [0x2]\nCan't read 'a b'");
}
