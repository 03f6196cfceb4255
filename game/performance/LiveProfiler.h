#pragma once

// How well the game runs on the players' phones: for each stretch of play that somebody has marked (LiveProfilerHooks.h)
// it tells analytics how long it took, how even its frames were, and what memory and downloads there were meanwhile. The
// server decides which phones measure.

#include "game/analytics/Events.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/foundation/Proposed.h"
#include "game/performance/DeviceCapabilities.h"

namespace performance {

struct CONFIG("LiveProfilerConfig") REQUIREALL LiveProfilerConfig {
    KEY("Enabled") bool Enabled = false;  // Kill switch
    DESCRIPTION("Only use a subset of all samples")
    KEY("EnabledForEveryNthDevice") int EnabledForEveryNthDevice = 0;  // 0: for none
    DESCRIPTION("Should detect Application Not Responding Errors and send errors to crash reporter")
    KEY("ReportANRErrors") bool ReportANRErrors = true;
    DESCRIPTION("How long frame time before we send an ANR report")
    KEY("ANRThresholdSeconds") PROPOSED(5) float ANRThresholdSeconds = 0;
};

// Reports performance statistics from the live profiler when a sample is concluded.
struct EVENT("liveProfilerSample", "LiveProfiling") LiveProfilerSampleEvent {
    std::string SampleID;
    int SampleDurationMS = 0;
    std::string SampleTrigger, SampleContext;
    int MeanFPS = 0, NumFramesBelowTargetFPS = 0;
    double MeanTargetFPSDifference = 0;  // seconds that a frame took longer than it should
    int SampleDurationFrames = 0;
    int SampleFrameCountBelow10FPS = 0, SampleFrameCountBelow20FPS = 0, SampleFrameCountBelow30FPS = 0;
    int SampleFrameCountAbove55FPS = 0, SampleLongestFrameMS = 0;
    int MaxApplicationMemoryUsageKB = 0, MaxMonoMemoryUsageKB = 0, MaxTextureMemoryUsageKB = 0;
    int UserInteractionCount = 0, UserInteractionSpikeCount = 0;
    int TotalReservedMemoryKB = 0, BatteryLevel = 0, DiskCacheUsageKB = 0;
    int MaxActiveBundleDownloads = 0, AssetBundleDownloadsStarted = 0, AssetBundleDownloadsCompleted = 0;
    int AssetBundleDownloadsFailed = 0, AssetBundleKbDownloaded = 0;
};

class LiveProfilerSample {
public:
    LiveProfilerSample(std::string id, std::string trigger, std::string context);

    void OnFrame(double seconds);
    void OnInteraction();
    void RecordMemory();
    void RecordDownloads(int active);
    void OnDownloaded(int bytes);
    void Pause();
    void Resume();
    void End();  // its duration is known from now on

    bool IsPaused() const { return !runningSince; }
    const LiveProfilerSampleEvent& Result() const { return result; }
    LiveProfilerSampleEvent& Result() { return result; }
    void WriteToLog() const;

private:
    LiveProfilerSampleEvent result;
    const int firstFrame;
    std::optional<double> runningSince;
    double seconds = 0, aboveTarget = 0;
    int64_t downloaded = 0;
    int framesToSpike = 5;  // a slow frame within them is what the player got for his touch
};

class LiveProfiler : public ILiveProfiler {
public:
    LiveProfiler(ConfigGetter<LiveProfilerConfig> config, analytics::IAnalytics& analytics,
                 composition::ApplicationLifeCycleEvents& life, content::DownloadStatsTracker& downloads,
                 int deviceHash);
    ~LiveProfiler() override { LiveProfilerHooks::LiveProfiler = nullptr; }

    Event<const LiveProfilerSample&> SampleStarted, SampleEnded;

    static inline bool ForceEnable = false;  // for who measures on a phone of his own
    bool IsEnabled() const;
    // Of what somebody has measured himself, or how long the game has taken to get here; also on phones that measure
    // nothing else.
    void SampleTimeSinceBoot(const std::string& id) const;
    void RecordSample(const std::string& id, const std::string& trigger, const std::string& context,
                      int milliseconds) const;
    void BeginSample(const std::string& id, const std::string& trigger, const std::string& context,
                     const std::string& uniqueId) override;
    void PauseSample(const std::string& key) override;
    void ResumeSample(const std::string& key) override;
    void EndSample(const std::string& key) override;

private:
    void Frame();
    void Report(const LiveProfilerSample& sample) const;
    LiveProfilerSample* Find(const std::string& key);
    void ForRunning(const std::function<void(LiveProfilerSample&)>& change);

    const ConfigGetter<LiveProfilerConfig> config;
    analytics::IAnalytics& analytics;
    content::DownloadStatsTracker& downloads;
    const int deviceHash;
    std::map<std::string, LiveProfilerSample> samples;
    double sinceMemory = 0;
    On frame, booted, returned, started, completed, failed;
};

// A game that has stood still says so afterwards.
class ANRDetector {
public:
    ANRDetector(ConfigGetter<LiveProfilerConfig> config, analytics::IAnalytics& analytics,
                composition::ApplicationLifeCycleEvents& life);

private:
    void Frame();
    const ConfigGetter<LiveProfilerConfig> config;
    analytics::IAnalytics& analytics;
    double lastFrame = 0;
    bool wasAway = true;  // no frame is late that the player has not waited for
    On booted, frame, paused;
};

struct LiveProfilingSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
        content::DownloadStatsTracker& downloads;
    } needs;
    const ConfigGetter<LiveProfilerConfig> config = needs.configuration.GetConfiguration<LiveProfilerConfig>();
    ANRDetector stalls{config, needs.analytics, needs.life};
    LiveProfiler profiler{config, needs.analytics, needs.life, needs.downloads, HashOfDevice()};
    composition::Step capabilities{[this] { TellCapabilities(needs.analytics); }};

    static int HashOfDevice();
};

}  // namespace performance
