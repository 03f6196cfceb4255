#include <benchmark/benchmark.h>

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/BundleSystems.h"

// What the main thread does for bundles, on the real clock: opening one is to cost less than 2 ms, and a download in the
// background less than 0.5 ms in any frame.

using namespace content;
using engine::Files;

// Of this thread alone: others may have the machine meanwhile.
static double BusyMilliseconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

static void OpenEachBundle(benchmark::State& state) {
    const std::string folder = Files::AssetFolder() + "/bundles/";
    std::map<std::string, double> fastest;
    for (auto _ : state)
        for (auto& file : Files::List(folder)) {
            const double start = BusyMilliseconds();
            const auto bundle = engine::Bundle::Open(folder + file);
            benchmark::DoNotOptimize(bundle->List());
            bundle->Unload(true);
            const double busy = BusyMilliseconds() - start;
            const auto known = fastest.emplace(file, busy).first;
            known->second = std::min(known->second, busy);
        }
    const auto slowest = std::ranges::max_element(fastest, {}, [](auto& one) { return one.second; });
    state.counters["ms"] = slowest->second;
    state.SetLabel(slowest->first);
}
BENCHMARK(OpenEachBundle)->Unit(benchmark::kMillisecond)->Iterations(20);

static void Download(benchmark::State& state) {
    engine::EngineLog::SetTerminal(false);
    engine::Clock::MakeReal();
    const std::string folder = testing::TempDir() + "/content-benchmark";
    Files::SetDataFolder(folder);
    engine::BundleRequest::SetFetch(FetchFromWeb);
    const std::string bytes(4 << 20, 'x');
    const auto site =
        engine::WebRequest::Serve("https://bundles.garden", [&](auto&) { return engine::WebAnswer{.body = bytes}; });
    engine::WebNarrow(4 << 20);
    DownloadStatsTracker stats;
    AssetBundleDownloader downloader(stats);
    std::vector<double> frames;
    for (auto _ : state) {
        engine::BundleCache::Clear();
        Fiber fiber([](this auto, AssetBundleDownloader& downloader) -> Routine<> {
            co_await downloader.DownloadAssetBundleIntoCache("https://bundles.garden/Woods.assetbundle", "Woods");
        }(downloader));
        while (!fiber.IsTerminated()) {
            const double start = BusyMilliseconds();
            engine::Application::Frame();
            frames.push_back(BusyMilliseconds() - start);
            std::this_thread::sleep_for(std::chrono::milliseconds(4));
        }
    }
    std::ranges::sort(frames);
    state.counters["longest ms"] = frames.back();
    state.counters["usual ms"] = frames[frames.size() / 2];
    engine::WebOk();
    Files::Delete(folder);
    Files::SetDataFolder("");
}
BENCHMARK(Download)->Unit(benchmark::kMillisecond)->Iterations(5);
