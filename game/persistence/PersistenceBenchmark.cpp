#include <benchmark/benchmark.h>

#include "engine/base/Digest.h"
#include "game/persistence/PersistenceTestTypes.h"
#include "game/persistence/Preferences.h"
#include "game/persistence/UserSettings.h"

using namespace persistence;

// What the main thread pays to save one changed record of 44, which hold 40 kB; and if all have been looked at since.
// The yardstick is one digest over the same 40 kB.
static void SaveOne(benchmark::State& state) {
    const std::string folder = "/tmp/garden-benchmark";
    engine::Files::Delete(folder);
    {
        Preferences preferences(folder);
        UserSettings settings(preferences);
        settings.SaveLocalSettingsForAllTypes();
        preferences.Flush();
        std::vector<double> times;
        for (auto _ : state) {
            if (state.range(0)) {
                Json priv, pub;
                settings.GetSettings<Feature11>();
                settings.SaveLocalSettingsForAllTypes();
            }
            const auto start = std::chrono::steady_clock::now();
            ++settings.GetSettings<Feature10>()->Number;
            settings.SaveLocalSettings();
            state.range(0) ? settings.SaveLocalSettingsForAllTypes() : settings.ApplyPendingSave();
            engine::Application::LateUpdates.Raise(engine::Late::Flush);
            const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
            state.SetIterationTime(took.count());
            times.push_back(took.count());
        }
        std::ranges::sort(times);
        const std::string bytes(40'000, 'x');
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 100; ++i) benchmark::DoNotOptimize(engine::Md5(bytes));
        const std::chrono::duration<double> digests = std::chrono::steady_clock::now() - start;
        state.counters["median_us"] = times[times.size() / 2] * 1e6;
        state.counters["p99_us"] = times[times.size() * 99 / 100] * 1e6;
        state.counters["worst_us"] = times.back() * 1e6;
        state.counters["of_yardstick"] = times[times.size() / 2] / (digests.count() / 100);
    }
    engine::Files::Delete(folder);
}
BENCHMARK(SaveOne)->ArgName("all")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMicrosecond);
