/*
 * Measures stretches of play and reports each as one analytics event. BeginSample opens a sample
 * under a key, Frame and the download events feed the samples that are not paused, and EndSample
 * closes, reports and removes it. RecordSample and SampleTimeSinceBoot build a passing sample that
 * never enters the map, for times measured elsewhere. A separate detector compares the times of
 * successive frames and reports a long standstill.
 */
#include "game/performance/LiveProfiler.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/StableHash.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace performance {

using engine::Application;
using engine::Clock;
using engine::Phone;

static const Category category = "LiveProfiler";

static void KeepLarger(int& most, int now) { most = std::max(most, now); }

// 120 frames in 2 seconds give 60. Under a millisecond the target rate stands in, which also
// avoids dividing by zero.
static int MeanRate(int frames, double seconds) {
    constexpr double shortest = 0.001;  // what is over before the next frame was not slow
    return seconds < shortest ? Application::TargetFrameRate
                              : static_cast<int>(std::min(std::nearbyint(frames / seconds), 1000.));
}

// ---- A stretch of play ----

LiveProfilerSample::LiveProfilerSample(std::string id, std::string trigger, std::string context)
    : firstFrame(Clock::FrameCount()), runningSince(Clock::Stopwatch()) {
    result.SampleID = std::move(id);
    result.SampleTrigger = std::move(trigger);
    result.SampleContext = std::move(context);
}

void LiveProfilerSample::OnFrame(double frame) {
    constexpr double tolerance = 0.0005, target = 1. / Application::TargetFrameRate;
    // Rounded to whole frames per second, so 0.018 seconds count as 56. A frame of no length
    // counts as 1000.
    const int rate = frame > 0 ? static_cast<int>(std::min(std::nearbyint(1 / frame), 1000.)) : 1000;
    result.SampleFrameCountAbove55FPS += rate >= 55;
    // These counts nest: a frame of 0.12 seconds, rate 8, raises all three.
    result.SampleFrameCountBelow30FPS += rate <= 30;
    result.SampleFrameCountBelow20FPS += rate <= 20;
    result.SampleFrameCountBelow10FPS += rate <= 10;
    // Half a millisecond of grace: with a target of 60, a frame of 17.1 ms still passes and one of
    // 17.2 ms is counted.
    result.NumFramesBelowTargetFPS += frame - target > tolerance;
    KeepLarger(result.SampleLongestFrameMS, static_cast<int>(frame * 1000));
    // Signed, so quick frames make up for slow ones in the mean that End works out.
    aboveTarget += frame - target;
    // Open for five frames after a touch. The first of them at 10 frames per second or less counts
    // as a spike and closes the window, so one touch yields at most one.
    if (framesToSpike == 0) return;
    --framesToSpike;
    if (rate > 10) return;
    ++result.UserInteractionSpikeCount;
    framesToSpike = 0;
}

void LiveProfilerSample::OnInteraction() {
    ++result.UserInteractionCount;
    // Another touch starts the five frames afresh and does not add to them.
    framesToSpike = 5;
}

void LiveProfilerSample::RecordMemory() {
    const Phone::GameMemory memory = Phone::GetGameMemory();
    KeepLarger(result.MaxApplicationMemoryUsageKB, Kilobytes(memory.resident));
    KeepLarger(result.MaxMonoMemoryUsageKB, Kilobytes(memory.heap));
    KeepLarger(result.MaxTextureMemoryUsageKB, Kilobytes(engine::Texture::TotalBytes()));
}

void LiveProfilerSample::RecordDownloads(int active) { KeepLarger(result.MaxActiveBundleDownloads, active); }

void LiveProfilerSample::OnDownloaded(int bytes) {
    // The sum is kept in bytes and converted anew each time, so rounding does not add up over many
    // small files.
    downloaded += bytes;
    ++result.AssetBundleDownloadsCompleted;
    result.AssetBundleKbDownloaded = Kilobytes(downloaded);
}

// Adds the running stretch to the total. A second call finds no start time and adds nothing, so
// End can call this on a paused sample too.
void LiveProfilerSample::Pause() {
    if (runningSince) seconds += Clock::Stopwatch() - *runningSince;
    runningSince.reset();
}

// Overwrites the start time, so on a running sample the stretch so far would be lost; ResumeSample
// keeps that from happening.
void LiveProfilerSample::Resume() { runningSince = Clock::Stopwatch(); }

void LiveProfilerSample::End() {
    // The stretch still running must be in the total before the duration and the mean rate are
    // taken from it.
    Pause();
    const int frames = Clock::FrameCount() - firstFrame;
    // Held at the largest int, since converting a larger double to int is undefined.
    result.SampleDurationMS = static_cast<int>(std::min(seconds * 1000, 2147483647.));
    result.SampleDurationFrames = frames;
    result.MeanFPS = MeanRate(frames, seconds);
    result.MeanTargetFPSDifference = frames > 0 ? aboveTarget / frames : 0;
}

void LiveProfilerSample::WriteToLog() const {
    Log::Info(category,
              "[LiveProfiler]Sample:{} - {} - {} - {}ms MeanFPS:{}\n MaxActiveBundleDownloads:{}\n "
              "AssetBundleDownloadsStarted:{}\n AssetBundleDownloadsCompleted:{}\n AssetBundleDownloadsFailed:{}\n "
              "AssetBundleBytesDownloaded:{}\n FramesBelowTargetFPS:{}",
              result.SampleID, result.SampleTrigger, result.SampleContext, result.SampleDurationMS, result.MeanFPS,
              result.MaxActiveBundleDownloads, result.AssetBundleDownloadsStarted, result.AssetBundleDownloadsCompleted,
              result.AssetBundleDownloadsFailed, downloaded, result.NumFramesBelowTargetFPS);
}

// ---- All of them ----

LiveProfiler::LiveProfiler(ConfigGetter<LiveProfilerConfig> config, analytics::IAnalytics& analytics,
                           composition::ApplicationLifeCycleEvents& life, content::DownloadStatsTracker& downloads,
                           int deviceHash)
    : config(config),
      analytics(analytics),
      downloads(downloads),
      deviceHash(deviceHash),
      frame(Application::FrameBegan, [this] { Frame(); }),
      booted(life.BootCompleted, [this] { SampleTimeSinceBoot("BootCompleted"); }),
      returned(life.ApplicationWillEnterForeground,
               [this] {
                   // The dropped samples are not reported, and an EndSample that comes later finds
                   // nothing and at most warns.
                   Log::Info(category, "Application has left the foreground, live profiler samples have been cleared");
                   samples.clear();  // the pause would count
               }),
      started(downloads.OnDownloadStarted,
              [this] { ForRunning([](auto& sample) { ++sample.Result().AssetBundleDownloadsStarted; }); }),
      completed(downloads.OnDownloadCompleted,
                [this](int bytes) { ForRunning([bytes](auto& sample) { sample.OnDownloaded(bytes); }); }),
      failed(downloads.OnDownloadFailed,
             [this] { ForRunning([](auto& sample) { ++sample.Result().AssetBundleDownloadsFailed; }); }) {
    LiveProfilerHooks::LiveProfiler = this;
}

bool LiveProfiler::IsEnabled() const {
    // With 10, a device with hash 1230 takes part and one with 1234 does not. 0 takes none and
    // must be ruled out before the remainder; ForceEnable overrides all of it.
    const int every = config->EnabledForEveryNthDevice;
    return ForceEnable || (config->Enabled && every != 0 && deviceHash % every == 0);
}

// The pointer holds until the sample is erased or the map is cleared.
LiveProfilerSample* LiveProfiler::Find(const std::string& key) {
    const auto found = samples.find(key);
    return found == samples.end() ? nullptr : &found->second;
}

// What happens during a pause counts for no paused sample. The change must not add or remove
// samples, as the map is being walked.
void LiveProfiler::ForRunning(const std::function<void(LiveProfilerSample&)>& change) {
    for (auto& [_, sample] : samples)
        if (!sample.IsPaused()) change(sample);
}

void LiveProfiler::Frame() {
    if (samples.empty()) return;
    constexpr float secondsToMemory = 0.3f;  // asking the system each frame would slow the game down
    const double seconds = Clock::UnscaledFrameTime();
    sinceMemory += seconds;
    // Both are settled once for the whole frame, so all running samples are measured at the same
    // moment.
    const bool asksMemory = sinceMemory > secondsToMemory, isTouched = engine::Input::AnythingWentDown();
    if (asksMemory) sinceMemory = 0;
    ForRunning([&](LiveProfilerSample& sample) {
        // The frame is counted before the touch, so the five frames watched for a spike are those
        // after the one in which the touch was seen.
        sample.OnFrame(seconds);
        if (isTouched) sample.OnInteraction();
        if (asksMemory) sample.RecordMemory();
        sample.RecordDownloads(downloads.NumActiveDownloads());
    });
}

void LiveProfiler::BeginSample(const std::string& id, const std::string& trigger, const std::string& context,
                               const std::string& uniqueId) {
    if (!IsEnabled() || id.empty()) return;
    // A unique id lets several samples with the same id run side by side. Pausing, resuming and
    // ending then need that unique id.
    const std::string& key = uniqueId.empty() ? id : uniqueId;
    // The older sample is ended, logged and told of as a client error. It is not reported as a
    // sample, and SampleEnded is not raised for it.
    if (auto* open = Find(key)) {
        Log::Warning(category, "Overlapping LiveProfilerSamples {} Current samples being terminated", key);
        open->End();
        open->WriteToLog();
        const LiveProfilerSampleEvent& result = open->Result();
        const double seconds = result.SampleDurationMS / 1000.;
        if (!Application::IsQuitting())
            analytics.LogEvent(analytics::ClientErrorEvent{
                .errorName = "LiveProfiler.BeginSampleCalledTwiceForSameID",
                .data0 = "Id (sampleID or uniqueSampleId): " + result.SampleID,
                .data1 = "Trigger: " + result.SampleTrigger,
                .data2 = "Context: " + result.SampleContext,
                .data3 = fmt::format("DurationMS: {}", result.SampleDurationMS),
                .data4 = fmt::format("DurationFrames: {}", result.SampleDurationFrames),
                .data5 = fmt::format("MeanFPS: {:.2f}", seconds > 0 ? result.SampleDurationFrames / seconds : 0)});
        // Must come after the error event, which reads from the sample, and before try_emplace,
        // which would keep an existing entry.
        samples.erase(key);
    }
    auto& sample = samples.try_emplace(key, id, trigger, context).first->second;
    // Measured at once, so that a sample that ends before the next memory reading still has
    // figures.
    sample.RecordMemory();
    SampleStarted.Raise(sample);
}

void LiveProfiler::RecordSample(const std::string& id, const std::string& trigger, const std::string& context,
                                int milliseconds) const {
    if (milliseconds < 0) return;  // nobody has measured that
    LiveProfilerSample sample(id, trigger, context);
    sample.RecordMemory();
    sample.RecordDownloads(downloads.NumActiveDownloads());
    sample.End();
    // Set after End, which writes the sample's own, nearly empty duration.
    sample.Result().SampleDurationMS = milliseconds;
    Report(sample);
}

void LiveProfiler::PauseSample(const std::string& key) {
    auto* sample = Find(key);
    // Pausing twice is logged but does no harm to the time; an unknown key is passed over in
    // silence.
    if (sample && sample->IsPaused())
        Log::Error(category, "Pause requested on a sample that was already paused: {}", key);
    if (sample) sample->Pause();
}

void LiveProfiler::ResumeSample(const std::string& key) {
    auto* sample = Find(key);
    if (sample && !sample->IsPaused())
        Log::Error(category, "Resume requested on a sample that was not paused: {}", key);
    else if (sample)
        sample->Resume();
}

void LiveProfiler::EndSample(const std::string& key) {
    auto* sample = Find(key);
    // While the profiler is off BeginSample opens nothing, so a missing sample is worth a warning
    // only when it is on.
    if (!sample && IsEnabled())
        Log::Warning(category,
                     "Possible BeginSample/EndSample mismatch (Or the application has been in the background) : {}",
                     key);
    if (!sample) return;
    sample->End();
    // Raised after End, so listeners see the final figures, and before the sample is erased, as
    // they get a reference to it.
    SampleEnded.Raise(*sample);
    // Asked again, because the configuration may have changed while the sample ran.
    if (IsEnabled()) Report(*sample);
    samples.erase(key);
}

void LiveProfiler::Report(const LiveProfilerSample& sample) const {
    // A copy, so the texts filled in below go to analytics while the log shows the sample as it
    // was.
    LiveProfilerSampleEvent event = sample.Result();
    for (auto* text : {&event.SampleTrigger, &event.SampleContext})
        if (text->empty()) *text = event.SampleID;  // both are asked for
    // This, the battery and the disk cache are readings at the moment of reporting, unlike the
    // memory peaks gathered along the way.
    event.TotalReservedMemoryKB = Kilobytes(Phone::GetGameMemory().reserved);
    event.BatteryLevel = static_cast<int>(Phone::Get().Battery() * 100);
    event.DiskCacheUsageKB = Kilobytes(engine::BundleCache::Size());
    sample.WriteToLog();
    // While the game quits, the sample goes to the log alone.
    if (!Application::IsQuitting()) analytics.LogEvent(event);
}

void LiveProfiler::SampleTimeSinceBoot(const std::string& id) const {
    LiveProfilerSample boot(id, "Boot", "Boot");
    boot.RecordMemory();
    boot.End();
    // End has measured just the moment since this sample was made, so duration, frames and rate
    // are replaced by the clock's full readings: 300 frames in 10 seconds give 30.
    boot.Result().SampleDurationMS = static_cast<int>(Clock::Stopwatch() * 1000);
    boot.Result().SampleDurationFrames = Clock::FrameCount();
    boot.Result().MeanFPS = MeanRate(Clock::FrameCount(), Clock::Stopwatch());
    Report(boot);
}

// ---- When it stands still ----

ANRDetector::ANRDetector(ConfigGetter<LiveProfilerConfig> config, analytics::IAnalytics& analytics,
                         composition::ApplicationLifeCycleEvents& life)
    : config(config),
      analytics(analytics),
      booted(life.BootCompleted,
             [this] {
                 // Watching starts after boot, so slow frames while booting are not reported.
                 // Enabled is read just this once; the other settings are read at each frame.
                 if (this->config->Enabled) frame = On(Application::FrameBegan, [this] { Frame(); });
             }),
      paused(Application::PauseChanged, [this] { wasAway = true; }) {}

// A standstill is noticed when the next frame begins, so one that never ends is not reported from
// here.
void ANRDetector::Frame() {
    const double now = Clock::RealTime();
    const auto seconds = static_cast<float>(now - std::exchange(lastFrame, now));
    // A threshold of 0 or less stands for 5 seconds.
    const float longest = config->ANRThresholdSeconds > 0 ? config->ANRThresholdSeconds : 5;
    // The exchange comes first so that the mark is cleared at each frame, whatever the other
    // conditions say. The first frame after a pause is therefore let off, however long it took.
    if (std::exchange(wasAway, false) || !config->ReportANRErrors || seconds <= longest) return;
    analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "ANR Detected",
                                                   .data0 = fmt::format("Frame Time {} > {}", seconds, longest)});
}

// ---- The system ----

int LiveProfilingSystem::HashOfDevice() {
    // The hash must be the same at every start, or a device would move in and out of the share
    // that is profiled.
    const int hash = engine::StableHash(std::string_view(platform::SystemInfo::GetDeviceId()));
    // Maps -1 to 0 and the smallest int to the largest. Plain negation would overflow on the
    // smallest, and IsEnabled gets a number that is not negative.
    return hash < 0 ? -(hash + 1) : hash;
}

}  // namespace performance
