#include <benchmark/benchmark.h>
#include <unistd.h>

#include "engine/base/Files.h"
#include "game/analytics/AnalyticsTestTypes.h"
#include "game/analytics/EventReporter.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace analytics;

// What an event costs the main thread: with the phone's facts compared, counted, and written for the store.
static void LogEvent(benchmark::State& state) {
    const std::string data = fmt::format("/tmp/events-benchmark-{}", getpid());
    engine::Files::SetDataFolder(data);
    {
        MemoryStorage storage;
        platform::InstallId installId(storage);
        Analytics analytics;
        EventReporter reporter(analytics, storage, installId, nullptr);
        for (auto _ : state) analytics.LogEvent(CoinsFoundEvent{.Amount = 5, .Where = "here"});
    }
    engine::Files::Delete(data);
}
BENCHMARK(LogEvent)->Iterations(20000);
