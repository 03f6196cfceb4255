#include "game/cloud/CloudSynchronizer.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/cloud/CloudConfiguration.h"
#include "game/cloud/spare/FirstSynchronization.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/platform/DeviceUtils.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

using namespace cloud;
using engine::Application;
using engine::Clock;

namespace {

struct CloudSynchronizerTest : testing::Test {
    CloudSynchronizerTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        backend.AddAuthentication(Auth::Device, [this] { return secret; });
        backend.AddAuthentication(Auth::User, [] { return "secret"; });
        for (auto [name, auth, frequency, priority] :
             {std::tuple{"User", Auth::User, SynchronizationFrequency::Resume, 0},
              {"Profile", Auth::Device, SynchronizationFrequency::NewSession, 0},
              {"Features", Auth::Device, SynchronizationFrequency::NewSession, 0},
              {"Configuration", Auth::Device, SynchronizationFrequency::Resume, 10},
              {"Device", Auth::None, SynchronizationFrequency::NewSession, 0}})
            synchronizer.Register(
                {name, auth, frequency, priority, [this, name = std::string(name)] { return Ask(name); }});
    }
    ~CloudSynchronizerTest() override {
        engine::Phone::Get().reachability = 2;
        engine::EngineLog::SetTerminal(true);
        Clock::MakeReal();
    }
    Routine<CloudDelivery> Ask(std::string name) {
        log += name + " ";
        co_await Wait{seconds};
        if (name == breaking)
            backend.OnHeadersReceived.Raise({.code = backend::ReturnCode::ClientConnectionError}, "/features/get");
        co_return [this, name] { log += "<" + name + " "; };
    }
    static Routine<> Keep(CloudSynchronizer& synchronizer, bool isNewSession, std::optional<bool>& result) {
        result = co_await synchronizer.Synchronize(isNewSession);
    }
    std::string Pass(bool isNewSession) {
        std::optional<bool> result;
        Fiber fiber(Keep(synchronizer, isNewSession, result));
        while (!result) Application::Step(0.1f);
        return std::exchange(log, "") + (*result ? "" : "refused");
    }
    std::string Delivered() {
        synchronizer.Deliver();
        return std::exchange(log, "");
    }

    std::optional<std::string> secret = "secret";
    float seconds = 0.2f;
    std::string log, breaking;  // whose line breaks
    backend::FakeBackend backend;
    platform::InternetConnectionStatus connection;
    analytics::Analytics analytics;
    MemoryStorage storage;
    CloudSynchronizer synchronizer{backend, connection, analytics, storage};
};

}  // namespace

TEST_F(CloudSynchronizerTest, APassHasAnOrderAndIsTakenOverLater) {
    EXPECT_EQ(Pass(true), "Device <Device Configuration Profile Features User ");
    EXPECT_EQ((*analytics.Last("cloudSynchronized"))["IsFirstSynchronization"], Json(false));
    EXPECT_EQ(Pass(false), "Configuration User ");
    EXPECT_EQ(Delivered(), "<Configuration <Profile <Features <User <Configuration <User ");
    EXPECT_EQ(Delivered(), "");

    synchronizer.Register({.name = "Broken", .priority = 20, .synchronize = [](this auto) -> Routine<CloudDelivery> {
                               co_return [] { throw std::runtime_error("It can't be read"); };
                           }});
    Pass(true);
    EXPECT_EQ(Delivered(), "<Configuration <Profile <Features <User ") << "one that fails keeps no other from his";

    secret.reset();
    EXPECT_EQ(Pass(true), "Device <Device User ") << "the device is not known yet";
    EXPECT_EQ((*analytics.Last("cloudSynchronized"))["IsFirstSynchronization"], Json(true));
    secret = "secret";
    EXPECT_EQ(Pass(false), "Configuration Profile Features User ") << "what the session still owes";
    EXPECT_EQ(Pass(false), "Configuration User ");
    synchronizer.ToggleSynchronizationForUserAuthenticatedSynchronisers(false);
    EXPECT_EQ(Pass(false), "Configuration ");
    EXPECT_EQ(Delivered(), "<Configuration <Profile <Features <Configuration <Configuration ");

    engine::Phone::Get().reachability = 0;
    EXPECT_EQ(Pass(true), "refused");
    engine::Phone::Get().reachability = 2;
    std::optional<bool> result;
    Fiber first(Keep(synchronizer, true, result));
    log.clear();
    EXPECT_EQ(Pass(true), "refused") << "one is under way";
    first.Terminate();
    EXPECT_EQ(Pass(false), "Device <Device Configuration Profile Features ")
        << "one that was ended leaves all to the next";
}

// Who comes back before the line is up, or loses it on the way, has all that is new in this visit, and not in his next one.
TEST_F(CloudSynchronizerTest, WhatANewVisitOwesIsOwedUntilItWasDone) {
    Pass(false);
    Pass(true);
    EXPECT_EQ((*analytics.Last("cloudSynchronized"))["IsFirstSynchronization"], Json(true)) << "one was through before";
    engine::Phone::Get().reachability = 0;
    EXPECT_EQ(Pass(true), "refused");
    engine::Phone::Get().reachability = 2;
    breaking = "Features";
    EXPECT_EQ(Pass(false), "Device <Device Configuration Profile Features User ");
    breaking.clear();
    EXPECT_EQ(Pass(false), "Configuration Features User ");
    EXPECT_EQ(Pass(false), "Configuration User ");
}

TEST_F(CloudSynchronizerTest, TheStartWaitsForItButNotForever) {
    struct NoTransition : IFullScreenTransition {
        Routine<> TransitionOut() override { co_return; }
        Routine<> TransitionIn() override { co_return; }
        void FullyOut() override {}
    } transition;
    FullScreenManager screens(transition);
    MemoryString session;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(session, resumed);
    story::StoryEvents story;
    CloudSynchronizationController controller(synchronizer, screens, life, story, analytics);

    engine::Phone::Get().reachability = 0;
    Fiber start(controller.Initialize());
    Application::Step(0.1f);
    EXPECT_TRUE(start.IsTerminated()) << "without a network nobody waits";
    engine::Phone::Get().reachability = 2;
    life.BootWasCompleted();
    resumed.Raise();
    for (int i = 0; i < 20; ++i) Application::Step(0.1f);
    EXPECT_TRUE(log.ends_with("<Profile <Features <User ")) << log;

    log.clear();
    story.TaskEnded.Raise(story::ITaskInfo());
    for (int i = 0; i < 20; ++i) Application::Step(0.1f);
    EXPECT_TRUE(log.ends_with("<User ")) << "what a star has bought is known to the service";

    seconds = 8;
    CloudSynchronizationController slow(synchronizer, screens, life, story, analytics);
    start.Start(slow.Initialize());
    for (int i = 0; i < 99; ++i) Application::Step(0.1f);
    EXPECT_FALSE(start.IsTerminated());
    for (int i = 0; i < 3; ++i) Application::Step(0.1f);
    EXPECT_TRUE(start.IsTerminated());
    EXPECT_EQ((*analytics.Last("bootSynchronizationTimedOut"))["MaxTimeout"].Number(), 10);
    log.clear();
    for (int i = 0; i < 400; ++i) Application::Step(0.1f);
    EXPECT_TRUE(log.ends_with("<User ")) << "what comes late is taken over all the same";
}

TEST_F(CloudSynchronizerTest, TheFirstStartIsReadyOnceAPassIsThroughOrHasTakenTooLong) {
    for (const bool hasLine : {true, false}) {
        storage.texts.clear();
        BootCloudSynchronizerWithTimer first(synchronizer, analytics, storage),
            second(synchronizer, analytics, storage);
        int ready = 0;
        const On once{first.Ready, [&] { ++ready; }}, never{second.Ready, [&] { ready += 10; }};
        first.StartSynchronization();
        if (hasLine) Pass(true);
        for (int i = 0; i < 95; ++i) Application::Step(0.1f);
        EXPECT_EQ(ready, hasLine);
        for (int i = 0; i < 10; ++i) Application::Step(0.1f);
        second.StartSynchronization();
        Pass(false);
        EXPECT_EQ(ready, 1);
        EXPECT_EQ(analytics.Last("bootSynchronizationTimedOut") != nullptr, !hasLine);
    }
}

TEST_F(CloudSynchronizerTest, ANewConfigurationReplacesWhatHasChanged) {
    MemoryString configuration, version;
    ConfigurationService settings(configuration, version, 1, true);
    const int before = settings.GetVersion();
    backend::TargetingParameters targeting;
    targeting.RegisterTargetingParametersProvider([] { return Json::Object{{"country", "DE"}}; });
    auto synchronize = [&](Json answer) {
        backend.answers[backend::ConfigurationGetModified.path] = [=](auto&) { return answer; };
        CloudDelivery delivery;
        Fiber fiber([](this auto, auto& self, auto& targeting, auto& settings, auto& delivery) -> Routine<> {
            delivery = co_await SynchronizeConfiguration(self.backend, targeting, settings);
        }(*this, targeting, settings, delivery));
        while (!fiber.IsTerminated()) Application::Step(0.1f);
        if (delivery) delivery();
        return delivery != nullptr;
    };
    EXPECT_FALSE(synchronize(Json::Object{{"returnCode", 1}}));
    EXPECT_FALSE(synchronize(Json::Object{{"returnCode", -1}}));
    EXPECT_FALSE(synchronize(Json::Object{{"returnCode", 0}}));
    EXPECT_EQ(backend.asked.back().parameters.Write(),
              fmt::format(R"({{"version":{},"targetingParameters":{{"country":"DE"}}}})", before));
    EXPECT_TRUE(synchronize(Json::Object{{"configuration", Json::Object{{"Version", 77}}}}));
    EXPECT_EQ(settings.GetVersion(), 77);
}
