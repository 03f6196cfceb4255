#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/performance/GamePerformance.h"
#include "game/performance/LiveProfiler.h"
#include "game/performance/MemoryReports.h"
#include "game/performance/spare/Hooks.h"
#include "game/platform/Activity.h"

using namespace performance;
using engine::Application;
using engine::Phone;

namespace {

struct PerformanceTest : testing::Test {
    PerformanceTest() {
        engine::Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
    }
    ~PerformanceTest() override {
        Phone::Get() = phone;
        engine::EngineLog::SetTerminal(true);
        engine::Clock::MakeReal();
    }
    void Configure(const char* module, const char* values) {
        configuration.Update(Json::Parse(fmt::format(R"({{"Version": 2, "{}": {}}})", module, values)));
    }
    std::string Told(const char* event, const char* parameter) const {
        const Json* last = analytics.Last(event);
        return last ? (*last)[parameter].Write() : "";
    }
    int Count(std::string_view event) const {
        return static_cast<int>(std::ranges::count(analytics.Recent(), event, &analytics::LoggedEvent::Name));
    }
    const Phone phone = Phone::Get();
    MemoryStorage storage;
    MemoryString stored, version, boot;
    ConfigurationService configuration{stored, version, 1, true};
    analytics::Analytics analytics;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life{boot, resumed};
};

}  // namespace

TEST(DeviceTierTest, ScoresHaveBounds) {
    struct Case {
        int score, low, high;
        TierType tier;
    };
    for (auto& [score, low, high, tier] : {Case{5500, 5500, 9000, TierType::Low},
                                           {5501, 5500, 9000, TierType::Normal},
                                           {9000, 5500, 9000, TierType::High},
                                           {0, 5500, 9000, TierType::Low},
                                           {0, 0, 0, TierType::None},
                                           {7000, 0, 0, TierType::Normal},
                                           {5600, 9000, 5500, TierType::High}})
        EXPECT_EQ(TierOfScore(score, {"", low, high}), tier) << score << " " << low << " " << high;
}

TEST_F(PerformanceTest, ListsKnowWeakPhonesAndThePlayersChoiceHolds) {
    auto tierOf = [&](const char* model) {
        Phone::Get().model = model;
        DeviceTier tier(configuration.GetConfiguration<TieredPerformanceConfig>(), analytics, storage);
        return fmt::format("{} {}", static_cast<int>(tier.GetTier().CurrentTier), tier.GetTier().DatabaseName);
    };
    EXPECT_EQ(tierOf("SM-J320F"), "1 Passmarks");
    EXPECT_EQ(tierOf("SM-J330F"), "1 Fallback");
    EXPECT_EQ(tierOf("Desktop"), "3 None") << "by its memory and processors";
    Configure("tieredPerformanceConfig", R"({"defaultTierAndroid": 2, "passmarkDatabaseConfigurationAndroid":
        [{"file": "Missing"}]})");
    EXPECT_EQ(tierOf("SM-J320F"), "2 None");
    EXPECT_EQ(Told("clientError", "data0"), R"("Missing")");

    {
        DeviceTier tier(configuration.GetConfiguration<TieredPerformanceConfig>(), analytics, storage);
        int changes = 0;
        On changed{tier.TierChanged, [&](auto&) { ++changes; }};
        tier.SetScore("SM-J320F", 9500);
        tier.ResolveTier();
        EXPECT_EQ(tier.GetTier().CurrentTier, TierType::High) << "by hand";
        EXPECT_EQ(changes, 1);
        tier.SetScore("SM-J320F", 0);
    }
    EXPECT_EQ(tierOf("SM-J320F"), "2 None");

    storage.Signed("TieredPerformance", "PersistedTier")->Save(R"({"Tier":3})");
    EXPECT_EQ(tierOf("SM-J320F"), "3 UserSelected");
    EXPECT_EQ(Told("deviceTierSelected", "MappingInfo"), R"("UserMapping")");
}

TEST(GamePerformanceTest, OnlyListedPhonesAreDrawnCoarser) {
    GamePerformanceConfig config;
    EXPECT_TRUE(IsLowEndDevice(config, "samsung SM-J320F"));
    EXPECT_FALSE(IsLowEndDevice(config, "SAMSUNG SM-J320F"));
    EXPECT_FALSE(IsLowEndDevice({.LowEndDevicesList = {""}}, "SAMSUNG SM-J320F"));
    for (auto [percent, scale] : {std::pair(50, 0.5f), {0, 1.f}, {100, 1.f}, {101, 1.f}, {-5, 1.f}}) {
        config.LowEndDevicesScreenResolutionScale = percent;
        EXPECT_EQ(ResolutionScaleOf(config, true), scale) << percent;
        EXPECT_EQ(ResolutionScaleOf(config, false), 1);
    }
}

TEST_F(PerformanceTest, AStretchOfPlayTellsHowEvenItsFramesWere) {
    Configure("LiveProfilerConfig", R"({"Enabled": true, "EnabledForEveryNthDevice": 3})");
    content::DownloadStatsTracker downloads;
    const auto config = configuration.GetConfiguration<LiveProfilerConfig>();
    {
        LiveProfiler other(config, analytics, life, downloads, 31);
        const ProfiledStretch unseen("A");
    }
    EXPECT_EQ(Count("liveProfilerSample"), 0) << "each third device only";

    LiveProfiler profiler(config, analytics, life, downloads, 30);
    {
        const ProfiledStretch play("PlayLevel", "Level_7");
        const ProfiledStretch one("Fade", "", "", "Fade1"), two("Fade", "", "", "Fade2");
        for (const float seconds : {0.01f, 0.017f, 0.04f, 0.05f, 0.1f, 0.2f}) Application::Step(seconds);
        downloads.DownloadStarted();
        play.Pause();
        Application::Step(3);
        play.Resume();
    }
    const Json& told = *analytics.Last("liveProfilerSample");
    EXPECT_EQ(Count("liveProfilerSample"), 3);
    EXPECT_EQ(told["SampleTrigger"].Text(), "Level_7");
    EXPECT_EQ(told["SampleContext"].Text(), "PlayLevel");
    EXPECT_EQ(told["SampleDurationMS"].Int(), 417) << "without the pause";
    EXPECT_EQ(told["SampleFrameCountAbove55FPS"].Int(), 2);
    EXPECT_EQ(told["SampleFrameCountBelow30FPS"].Int(), 4);
    EXPECT_EQ(told["SampleFrameCountBelow20FPS"].Int(), 3);
    EXPECT_EQ(told["SampleFrameCountBelow10FPS"].Int(), 2);
    EXPECT_EQ(told["NumFramesBelowTargetFPS"].Int(), 4);
    EXPECT_EQ(told["UserInteractionSpikeCount"].Int(), 1);
    EXPECT_EQ(told["AssetBundleDownloadsStarted"].Int(), 1);

    profiler.RecordSample("Shop", "Opened", "", 120);
    EXPECT_EQ(Told("liveProfilerSample", "SampleDurationMS"), "120") << "measured by somebody else";
    SampleTimeSinceBoot("ShopReady");
    EXPECT_EQ(Told("liveProfilerSample", "SampleID"), R"("ShopReady")");
    {
        const ProfiledStretch within("AFrame");
    }
    EXPECT_EQ(Told("liveProfilerSample", "MeanFPS"), "60") << "it was not slow";
    {
        const ProfiledStretch one("Twice"), again("Twice");
    }
    EXPECT_EQ(Told("clientError", "data1"), R"("Trigger: ")") << "it had none";

    life.BootWasCompleted();
    {
        const ProfiledStretch left("A");
        resumed.Raise();
    }
    EXPECT_EQ(Told("liveProfilerSample", "SampleID"), R"("BootCompleted")") << "the player was away";
}

TEST_F(PerformanceTest, AGameThatStoodStillSaysSo) {
    Configure("LiveProfilerConfig", R"({"Enabled": true, "ANRThresholdSeconds": 0})");
    const ANRDetector detector(configuration.GetConfiguration<LiveProfilerConfig>(), analytics, life);
    Application::Step(60);
    life.BootWasCompleted();
    for (const float seconds : {9.f, 0.1f, 4.9f}) Application::Step(seconds);
    EXPECT_EQ(Count("clientError"), 0) << "starting takes its time";
    Application::Step(5.5f);
    EXPECT_EQ(Told("clientError", "data0"), R"("Frame Time 5.5 > 5")");
    Application::PauseChanged.Raise(false);
    Application::Step(500);
    EXPECT_EQ(Count("clientError"), 1) << "the player was away";
}

TEST_F(PerformanceTest, ShortagesOfMemoryAreToldByTheNextStart) {
    auto trim = [](int level) { platform::ActivityManager::onTrimMemoryEvent.Raise(level); };
    {
        const MemoryMonitor monitor(analytics, storage);
        Application::Step(1);
        Application::LowMemory.Raise();
        for (const int level : {5, 5, 15, 80}) trim(level);
        for (int i = 0; i < 10; ++i) Application::Step(0.3f);
    }
    EXPECT_EQ(Count("applicationLowMemory"), 0);
    const MemoryMonitor monitor(analytics, storage);
    EXPECT_EQ(Told("applicationLowMemory", "LowMemoryCount"), "1");
    EXPECT_EQ(analytics.Last("applicationOnTrimMemory")->Write(),
              R"({"TrimMemoryRunningModerate":2,"TrimMemoryRunningLow":0,"TrimMemoryRunningCritical":1,)"
              R"("IntervalDuration":2})");
    platform::ActivityManager::onResumeEvent.Raise();
    const MemoryMonitor next(analytics, storage);
    EXPECT_EQ(Count("applicationLowMemory"), 1);
}
