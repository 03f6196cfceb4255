#include <benchmark/benchmark.h>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "game/backend/DeviceRegistration.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "service/InGame.h"

// What a call through the service in the game costs the main thread on the real clock: all its frames from the start of
// the call to its answer, less as many empty ones. The second call carries 90 kB, as much as a player's whole progress.

using namespace backend;
using engine::Clock;

// Of this thread alone: others may have the machine meanwhile.
static double BusyTime() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

static void Call(benchmark::State& state) {
    engine::EngineLog::SetTerminal(false);
    Clock::MakeReal();
    service::Service world(testing::TempDir() + "/benchmark-world.db");
    auto site =
        engine::WebRequest::Serve("https://test.garden", [&](auto& question) { return world.Answer(question); });
    MemoryStorage storage;
    platform::InstallId installId(storage);
    CloudRequestRunner runner({"https://test.garden", world.GameSecret()}, storage, installId);
    DeviceRegistrator device(runner, storage, installId, nullptr);
    runner.SetDeviceRegistrator([&] { return device.CreateOrUpdateDevice(); });
    // A record of the size that a player's progress has.
    Json progress = Json::Object{};
    for (int i = 0; i < state.range(0); ++i) progress["record" + std::to_string(i)] = std::string(900, 'x');

    auto frames = [](auto until) {
        double busy = 0;
        do {
            const double start = BusyTime();
            engine::Application::Frame();
            busy += BusyTime() - start;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        } while (!until());
        return busy;
    };
    int calls = 0;
    double longest = 0, idle = 0;
    for (int i = 0; i < 50; ++i) idle += frames([] { return true; }) / 50;
    for (auto _ : state) {
        bool isDone = false;
        int count = 0;
        const double start = BusyTime();
        Fiber fiber([](this auto, Backend& backend, Json progress, bool& isDone) -> Routine<> {
            co_await backend.Call(CreateProfile, {.UserName = "Rose", .PublicData = progress});
            isDone = true;
        }(runner, progress, isDone));
        const double begun = BusyTime() - start;
        const double busy = begun + frames([&] { return ++count, isDone; }) - count * idle;
        longest = std::max(longest, busy);
        state.SetIterationTime(std::max(busy, 1e-9));
        ++calls;
    }
    state.counters["longest_ms"] = longest * 1000;
}
BENCHMARK(Call)->Arg(0)->Arg(100)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(200);
